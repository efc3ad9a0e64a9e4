import { Refusal } from '../../core/base/refusal.ts';
import { recordOrEmpty } from '../../core/base/reply-readers.ts';
import type { StoredGenerationTask } from '../../core/base/stored-generation-task.ts';
import type { ImageWorkflowOptions } from '../../core/tasks/image-requests/workflow-run.ts';
import type { ResultImages } from '../../core/tasks/slicing/result-images.ts';
import { slicedImagesFromResult } from '../../core/tasks/slicing/slice-result.ts';
import { cachedResultImagesForTask } from '../../core/tasks/store/preview-cache.ts';
import { type ImageGenerationWorkflow, useImageGenerationWorkflow } from '../../forms/use-image-generation-workflow.ts';

const photosOfShow = 4;

const buyerShowStyleLabels = {
  real_user_photo: '真实用户照片',
  home_natural: '居家自然',
  street_natural: '街拍自然',
  handheld: '手持展示',
  outfit: '穿搭上身',
  daily_use: '日常使用',
};

export type BuyerShowStyle = keyof typeof buyerShowStyleLabels;

export const buyerShowStyleOptions = Object.entries(buyerShowStyleLabels).map(([value, label]) => ({ value, label }));

export function buyerShowStyleLabel(style: string | undefined): string {
  return buyerShowStyleOptions.find(({ value }) => value === style)?.label ?? buyerShowStyleLabels.real_user_photo;
}

/** The four photos of the one picture that the service has made. */
export async function buyerShowPrepareResult(
  { regenerateRequest }: Pick<StoredGenerationTask, 'regenerateRequest'>,
  reply: unknown,
): Promise<ResultImages> {
  const payload = recordOrEmpty(regenerateRequest?.payload);
  const isBuyerShow = payload.workspace === 'buyer_show' && payload.task_type === 'buyer_show';
  if (regenerateRequest?.submitMethod !== 'generation-v2' || !isBuyerShow) {
    throw new Refusal('原任务不属于Ombrix3.5买家秀，请从任务记录恢复');
  }
  return slicedImagesFromResult(reply, {
    serverOutputCount: 1,
    displayOutputCount: photosOfShow,
    rows: 2,
    cols: 2,
    tileRatio: String(payload.aspect_ratio || '3:4'),
    sourceBaseName: 'buyer_show_source',
    singleOutput: false,
  });
}

type BuyerShowWorkflowOptions = Pick<
  ImageWorkflowOptions,
  'apiClient' | 'session' | 'businessMode' | 'draftRevisionRef' | 'onEvent' | 'onPreview'
> & { page: 'buyer_show' | 'buyer_show_batch' };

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
  const cached = cachedResultImagesForTask(task);
  return (cached.length > 0 ? cached : (task.resultImages ?? [])).filter(Boolean).slice(0, photosOfShow);
}
