import type { StoredGenerationTask } from '../base/stored-generation-task.ts';
import type { GenerationV2Body } from '../contracts/generation-v2/request/canonical-body.ts';
import type { PendingImageRequest } from './image-requests/pending-request.ts';

type OwnFields = Pick<PendingImageRequest, 'id' | 'storageAccountScope' | 'businessMode' | 'page' | 'outputDir'> &
  Pick<PendingImageRequest, 'workspace' | 'generationBatchId'> &
  Partial<StoredGenerationTask>;

/** The record of a paid image request that has not been sent: what its page says of it, and what all of them share. */
export function newPendingRequest(body: GenerationV2Body, own: OwnFields): PendingImageRequest {
  const now = new Date().toISOString();
  return {
    createdAt: now,
    updatedAt: now,
    resultIndex: 0,
    ...own,
    selectedClientModel: 'image_gpt_2_5',
    generationRoute: 'v2',
    generationSubmissionState: 'unconfirmed',
    regenerateRequest: { submitMethod: 'generation-v2', payload: body },
  };
}
