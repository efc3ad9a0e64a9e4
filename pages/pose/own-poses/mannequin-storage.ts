import { readStoredJson } from '../../core/base/page-storage.ts';
import { recordOrEmpty } from '../../core/base/reply-readers.ts';
import { refuseUnless } from '../../core/contracts/refuse-unless.ts';
import { isFilled } from '../assets/pose-condition.ts';
import { notStored, type PoseStorage } from '../requests/pending-storage.ts';
import { isUuid } from '../requests/request-body.ts';
import type { PreparationStatus } from './mannequin-receipts.ts';

/** One picture on its way to a pose. */
export interface PoseMannequinRecord {
  clientRequestId: string;
  referenceAssetId: string;
  /** "confirming": the paid request may have left, so it is looked up and never sent again. */
  phase: 'preparing' | 'prepared' | 'confirming';
  startedAt: number;
  /** False: only the seller confirms it. */
  autoConfirm: boolean;
  preparationId?: string;
  preparationStatus?: PreparationStatus;
  /** Only while it is being confirmed. */
  confirmationRequestId?: string;
  /** The service refused the confirmation. It is open until the service doesn't know it either. */
  wasRefused?: true;
}

export const isLowerUuid = (id: unknown): id is string => isUuid(id) && id === id.toLowerCase();

const isRecord = (value: unknown): value is PoseMannequinRecord => {
  const { clientRequestId, referenceAssetId, phase } = recordOrEmpty(value);
  const isPhase = ['preparing', 'prepared', 'confirming'].includes(String(phase));
  return isLowerUuid(clientRequestId) && isFilled(referenceAssetId) && isPhase;
};

/** The account's pictures on their way, one record for each. */
export function createMannequinStorage(storage: PoseStorage, accountScope: string) {
  const key = `pose:mannequin:${accountScope}`;

  const readAll = (): PoseMannequinRecord[] => {
    const records = readStoredJson(storage, key);
    return Array.isArray(records) ? records.filter(isRecord) : [];
  };
  const find = (id: string) => readAll().find(({ clientRequestId }) => clientRequestId === id);
  const without = (id: string) => readAll().filter(({ clientRequestId }) => clientRequestId !== id);
  function write(record: PoseMannequinRecord): void {
    const text = JSON.stringify([...without(record.clientRequestId), record]);
    storage.setItem(key, text);
    refuseUnless(storage.getItem(key) === text, notStored);
  }
  function drop(id: string): void {
    const rest = without(id);
    if (rest.length > 0) storage.setItem(key, JSON.stringify(rest));
    else storage.removeItem(key);
  }

  return { readAll, find, write, drop };
}
