import { refuse } from '../app.ts';
import { notCharged } from '../generation-tasks.ts';
import type { Hundredths } from '../records.ts';
import type { ServiceState } from '../state.ts';

/** A private picture. Its file lies beside the uploads, under the same name. */
export interface PoseAssetRow {
  id: string;
  accountId: number;
  kind: string;
  mime: string;
  size: number;
  /** SHA-256: the same picture makes the same pose. */
  digest: string;
  /** 32 hexadecimal digits and the extension. */
  file: string;
  createdAt: number;
  deleted: boolean;
}

interface PreparationRow {
  id: string;
  clientRequestId: string;
  assetId: string;
  accountId: number;
  readyAt: number;
}

interface ConfirmationRow {
  clientRequestId: string;
  preparationId: string;
  assetId: string;
  accountId: number;
  receiptId: string;
  cached: boolean;
  points: Hundredths;
}

export interface PoseRecords {
  assets: PoseAssetRow[];
  preparations: PreparationRow[];
  confirmations: ConfirmationRow[];
}

export function poseRecords({ records }: ServiceState): PoseRecords {
  records.pose ??= { assets: [], preparations: [], confirmations: [] };
  return records.pose;
}

export const poseCondition = { conditionKind: 'mannequin', conditionVersion: 'pose-mannequin-condition-v1' };

/** These routes name the reason of a refusal as `code`. */
export function refusePose(status: number, detail: string, code: string): never {
  return refuse(status, detail, undefined, { code, ...notCharged });
}
