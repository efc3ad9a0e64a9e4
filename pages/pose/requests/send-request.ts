import type { ApiClient } from '../../core/api/client/create-client.ts';
import type { PoseSubmitReceipt } from '../../core/api/pose/receipts.ts';
import type { PoseCapabilities } from '../../core/api/pose/requests.ts';
import { isOnNewerRoad } from '../../core/contracts/generation-v2/models.ts';
import type { PoseRequestTags } from './pending-records.ts';
import type { PosePendingStore } from './pending-store.ts';
import type { PoseRequestInput } from './request-body.ts';

export interface SendingParts {
  api: Pick<ApiClient, 'quotePose' | 'queryPoseTask'>;
  pending: Pick<PosePendingStore, 'submit' | 'submitDirect'>;
  newRequestId(): string;
  /** For the records of all requests of the run. */
  tags?: PoseRequestTags;
  /** Whether what is still unsent is wanted. */
  isCurrent(): boolean;
}

interface Steps extends PoseRequestTags {
  /** The id under which it will leave. Absent: it gets one once the price is known. */
  clientRequestId?: string;
  onStep?(step: 'quoting' | 'submitting'): void;
}

/** One paid request from its price to the service's receipt. Undefined: it was no longer wanted, and nothing has left. */
export async function sendPoseRequest(
  { api, pending, newRequestId, isCurrent, tags: tagsOfAll }: SendingParts,
  input: PoseRequestInput,
  capabilities: PoseCapabilities,
  { clientRequestId, onStep, ...ownTags }: Steps = {},
): Promise<PoseSubmitReceipt | undefined> {
  const tags = { ...tagsOfAll, ...ownTags };
  const named = () => ({ ...input, clientRequestId: clientRequestId ?? newRequestId() });
  if (isOnNewerRoad(input.modelId)) {
    onStep?.('submitting');
    return isCurrent() ? pending.submitDirect(named(), capabilities, tags) : undefined;
  }
  onStep?.('quoting');
  if (!isCurrent()) return undefined;
  const { mode, modelId, count, sizeTier, generationMode, aspectRatio, conditionKind } = input;
  const quote = await api.quotePose({
    mode,
    modelId,
    count,
    sizeTier,
    generationMode,
    aspectRatio: aspectRatio || undefined,
    conditionKind,
  });
  if (!isCurrent()) return undefined;
  onStep?.('submitting');
  return isCurrent() ? pending.submit(named(), capabilities, quote, tags) : undefined;
}
