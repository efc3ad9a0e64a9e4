/*
 * Sets up the shared image workflow for the single buyer-show page and the batch page, and turns
 * one generated picture into four photos. The hook gets the page's options together with the fixed
 * buyer-show settings. A reply from the service goes through the prepare step, which first checks
 * that the stored request was a buyer show and then has the picture sliced. For display, the
 * photos of a stored task come from the preview cache or from the task itself.
 */
import { Refusal } from '../../core/base/refusal.ts';
import { recordOrEmpty } from '../../core/base/reply-readers.ts';
import type { SliceSpec, StoredGenerationTask } from '../../core/base/stored-generation-task.ts';
import type { ImageWorkflowOptions } from '../../core/tasks/image-requests/workflow-run.ts';
import type { ResultImages } from '../../core/tasks/slicing/result-images.ts';
import { slicedImagesFromResult } from '../../core/tasks/slicing/slice-result.ts';
import { cachedResultImagesForTask } from '../../core/tasks/store/preview-cache.ts';
import { type ImageGenerationWorkflow, useImageGenerationWorkflow } from '../../forms/use-image-generation-workflow.ts';

export type BuyerShowPageId = 'buyer_show' | 'buyer_show_batch';

/**
 * Has to equal rows times columns of the slice, here 2 × 2. It also limits the previews.
 */
export const photosOfShow = 4;

/** How the one picture is cut into photos of the ratio. */
export const buyerShowSlice = (tileRatio: string): SliceSpec => ({
  serverOutputCount: 1,
  displayOutputCount: photosOfShow,
  rows: 2,
  cols: 2,
  tileRatio,
  sourceBaseName: 'buyer_show_source',
  singleOutput: false,
});

/** The four photos of the one picture that the service has made. */
async function buyerShowPrepareResult(
  { regenerateRequest }: Pick<StoredGenerationTask, 'regenerateRequest'>,
  reply: unknown,
): Promise<ResultImages> {
  const payload = recordOrEmpty(regenerateRequest?.payload);
  const isBuyerShow = payload.workspace === 'buyer_show' && payload.task_type === 'buyer_show';
  // A task without a stored request has no submit method, so it is refused here too, before
  // anything is cut.
  if (regenerateRequest?.submitMethod !== 'generation-v2' || !isBuyerShow) {
    throw new Refusal('原任务不属于Ombrix3.5买家秀，请从任务记录恢复');
  }
  return slicedImagesFromResult(reply, buyerShowSlice(String(payload.aspect_ratio || '3:4')));
}

type BuyerShowWorkflowOptions = Pick<
  ImageWorkflowOptions,
  'apiClient' | 'session' | 'businessMode' | 'draftRevisionRef' | 'onEvent' | 'onPreview'
> & { page: BuyerShowPageId };

/** The paid work of a buyer-show page. The batch waits for the first answer before its next line. */
export function useBuyerShowWorkflow({ page, ...options }: BuyerShowWorkflowOptions): ImageGenerationWorkflow {
  return useImageGenerationWorkflow({
    ...options,
    pendingWorkflow: { page, workspace: 'buyer_show' },
    capabilityWorkflowId: 'buyer_show',
    allTaskPreviews: true,
    backgroundPolling: page === 'buyer_show',
    prepareResult: buyerShowPrepareResult,
  });
}

export function taskPreviewImages(task: StoredGenerationTask): string[] {
  // The cache wins as a whole if it holds anything. Blank entries go before the cut to four, so
  // five entries with one blank still give four photos.
  const cached = cachedResultImagesForTask(task);
  return (cached.length > 0 ? cached : (task.resultImages ?? [])).filter(Boolean).slice(0, photosOfShow);
}
