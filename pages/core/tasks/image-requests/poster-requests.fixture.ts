/*
 * Builds the workflow options and the unsent request records that tests of paid poster work start
 * from. Both sides must agree: the business mode, page and payload workspace of the records match
 * those in the options, or the request steps refuse the body. Nothing is stored or sent here.
 */
import { currentAccountScope } from '../../base/account-scope.ts';
import { buildGenerationV2Body } from '../../contracts/generation-v2/request/canonical-body.ts';
import { makeClientRequestId } from '../request-ids.ts';
import type { PendingImageRequest } from './pending-request.ts';
import type { ImageWorkflowOptions } from './workflow-run.ts';

/** What the poster page sets up its paid work with. */
export function posterWorkflow(
  apiClient: Partial<ImageWorkflowOptions['apiClient']>,
  session: ImageWorkflowOptions['session'],
): ImageWorkflowOptions {
  // The cast lets a test supply just the client methods it expects to be called; calling one it
  // left out fails at run time. Each call gets its own revision counter.
  return {
    apiClient: apiClient as ImageWorkflowOptions['apiClient'],
    session,
    businessMode: 'domestic',
    pendingWorkflow: { page: 'poster', workspace: 'poster' },
    capabilityWorkflowId: 'poster',
    draftRevisionRef: { current: 0 },
  };
}

/** New requests for one picture each, as the poster page makes them. */
export function posterRequests(count: number, outputDir: string, draftKey = 'draft'): PendingImageRequest[] {
  // Made once, outside the callback, so that all records of one call share a batch.
  const generationBatchId = makeClientRequestId('batch');
  return Array.from({ length: count }, () => {
    // Used again below as `client_request_id`, because a body whose id differs from its record's
    // is refused.
    const id = makeClientRequestId('poster');
    const now = new Date().toISOString();
    return {
      id,
      storageAccountScope: currentAccountScope().accountScope,
      businessMode: 'domestic',
      page: 'poster',
      workspace: '单图生成',
      title: '保温杯',
      outputCount: '1',
      status: '准备生成',
      progress: 0,
      operator: '演示店铺',
      selectedClientModel: 'image_gpt_2_5',
      generationRoute: 'v2',
      generationBatchId,
      generationSubmissionState: 'unconfirmed',
      resultIndex: 0,
      outputDir,
      targetOutputSize: '1024x1024',
      details: { generationDraftKey: draftKey, 模型: 'Ombrix3.5', 比例: '1:1', 分辨率: '1K' },
      regenerateRequest: {
        submitMethod: 'generation-v2',
        payload: buildGenerationV2Body(
          {
            model: 'image_gpt_2_5',
            business_mode: 'domestic',
            workspace: 'poster',
            client_request_id: id,
            prompt: '晨光中的保温杯',
            output_count: 1,
            aspect_ratio: '1:1',
          },
          'quote',
        ),
      },
      createdAt: now,
      updatedAt: now,
    };
  });
}
