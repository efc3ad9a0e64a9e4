import type { BusinessMode } from '../../base/business-mode.ts';
import type {
  GenerationSubmissionState,
  RegenerateRequest,
  StoredGenerationTask,
} from '../../base/stored-generation-task.ts';
import { isAt } from '../../base/task-states.ts';

/**
 * A paid image request that isn't finished. Its id is also the service's name for it and never changes, so that a
 * request that is started again can't be charged as another one.
 */
export interface PendingImageRequest extends StoredGenerationTask {
  readonly businessMode: BusinessMode;
  readonly page: string;
  readonly storageAccountScope: string;
  readonly selectedClientModel: 'image_gpt_2_5';
  readonly generationRoute: 'v2';
  readonly generationBatchId: string;
  /**
   * - unconfirmed: never sent
   * - unknown: may have left; it is looked up and never sent again
   * - quote_changed: refused because of its price, or kept when it got no connection; may be sent again under the same id
   * - rejected: the service never took it and charged nothing
   *
   * With a `taskId` the request was accepted, whatever this says.
   */
  readonly generationSubmissionState: GenerationSubmissionState;
  readonly outputDir: string;
  readonly regenerateRequest: RegenerateRequest;
}

type Submission = Pick<StoredGenerationTask, 'taskId' | 'generationSubmissionState'>;

/** May have cost points: the service has the last word on it. */
export function mayHaveLeft({ taskId, generationSubmissionState: state }: Submission): boolean {
  return Boolean(taskId) || state === 'unknown';
}

/** To be followed until its end, without anybody asking for it. */
export function isToBeFollowed(request: Submission): boolean {
  return mayHaveLeft(request) || request.generationSubmissionState === 'rejected';
}

/** Never left, or refused for its price: it may still be sent, and can be given up without a trace. */
export const isUnsent = ({ taskId, generationSubmissionState: state }: Submission): boolean =>
  !taskId && (state === 'unconfirmed' || state === 'quote_changed');

/**
 * As the list of tasks has what an earlier start has left. Nothing goes on with an unsent request before the seller does
 * something, and its card must not look as if it were being made.
 */
export function leftRequest<Request extends StoredGenerationTask>(request: Request): Request {
  const { status, generationSubmissionState: state } = request;
  const isSaidToLeave = state === 'unconfirmed' && isAt(request, 'open');
  // Earlier versions called it a failure when no connection came about.
  const isSaidToHaveFailed = state === 'quote_changed' && status === '准备失败';
  const isLeft = isUnsent(request) && (isSaidToLeave || isSaidToHaveFailed);
  return isLeft ? { ...request, status: '等待继续生成', message: '' } : request;
}

/** What the list of tasks says of an unsent request that was given up. */
export const cancelledRequest = {
  status: '已取消生成',
  message: '未提交生成，已取消此请求',
  chargedPoints: '0',
} as const;

/**
 * What the main button of a page sends before it makes anything new: the unsent requests of the form that is shown.
 * Where requests don't carry the key of their form, all of them.
 */
export function unsentOfDraft(pending: readonly PendingImageRequest[], draftKey?: string): PendingImageRequest[] {
  return pending.filter(
    ({ details, ...request }) =>
      isUnsent(request) &&
      !details?.ecommerceRegenerationKey &&
      (!draftKey || details?.generationDraftKey === draftKey),
  );
}
