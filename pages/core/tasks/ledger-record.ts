import { currentAccountScope } from '../base/account-scope.ts';
import type { StoredGenerationTask } from '../base/stored-generation-task.ts';
import type { GenerationV2Body } from '../contracts/generation-v2/request/canonical-body.ts';
import type { PendingImageRequest } from './image-requests/pending-request.ts';

type OwnFields = Pick<PendingImageRequest, 'id' | 'businessMode' | 'page' | 'workspace' | 'outputDir'> &
  Partial<StoredGenerationTask>;

/**
 * The record of a paid image request that has not been sent: what its page says of it, and what all of them share.
 * Requests that start together carry the same `generationBatchId`; without one a request stands for itself.
 */
export function newPendingRequest(body: GenerationV2Body, own: OwnFields): PendingImageRequest {
  const now = new Date().toISOString();
  return {
    storageAccountScope: currentAccountScope().accountScope,
    generationBatchId: own.id,
    status: '准备生成',
    progress: 0,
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
