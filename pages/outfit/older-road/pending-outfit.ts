import type { BusinessMode } from '../../core/base/business-mode.ts';
import type { RegenerateRequest, StoredGenerationTask } from '../../core/base/stored-generation-task.ts';

export type OutfitPage = 'outfit_batch' | 'pose_generation';

/**
 * One picture of the older road that isn't finished. `unconfirmed`: never sent. `unknown`: may have left, and is looked up
 * from then on; its `taskId` says that the service has taken it.
 */
export interface OutfitLegacyPendingRequest extends StoredGenerationTask {
  readonly businessMode: BusinessMode;
  readonly page: OutfitPage;
  readonly storageAccountScope: string;
  readonly selectedClientModel: string;
  readonly generationBatchId: string;
  readonly generationSubmissionState: 'unconfirmed' | 'unknown';
  readonly outputDir: string;
  readonly regenerateRequest: RegenerateRequest;
}

/** The detail that holds the body exactly as it was handed over for sending. */
export const sentBody = 'outfitLegacySerializedBody';
/** The detail that holds what a failed reply said about the request. */
export const receipt = 'outfitLegacyReceipt';

type PairFields = Pick<StoredGenerationTask, 'page' | 'selectedClientModel' | 'details'>;

/** What the picture is of: a pair of the one page, a place in a batch of the other. */
export function pairIdentity({ page, details }: PairFields): string {
  return (page === 'pose_generation' ? details?.poseGenerationJobId : details?.outfitPairId) ?? '';
}

/** Two open requests with the same key would make the same picture twice. */
export const outfitPairKey = (task: PairFields): string =>
  JSON.stringify([task.selectedClientModel, pairIdentity(task)]);
