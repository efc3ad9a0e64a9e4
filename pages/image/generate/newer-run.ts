import { isAt } from '../../core/base/task-states.ts';
import { refuseUnless } from '../../core/contracts/refuse-unless.ts';
import { isWholeNumber } from '../../core/contracts/whole-number.ts';
import { draftSignature } from '../../core/tasks/draft-keys.ts';
import { defaultPendingWorkflow } from '../../core/tasks/image-requests/ledger-pairs.ts';
import { isUnsent, mayHaveLeft, type PendingImageRequest } from '../../core/tasks/image-requests/pending-request.ts';
import type { ImageRequestEvent, RequestWords } from '../../core/tasks/image-requests/request-events.ts';
import { refusalReason } from '../../core/tasks/image-requests/request-messages.ts';
import { capabilityBeingRead } from '../../core/tasks/image-requests/workflow-capability.ts';
import { createImageWorkflow } from '../../core/tasks/image-requests/workflow-controller.ts';
import { publicTaskCode } from '../../core/tasks/public-texts.ts';
import { openOrderText } from '../../core/tasks/repeated-order.ts';
import { makeClientRequestId } from '../../core/tasks/request-ids.ts';
import type { PageWorkBase } from './page-work-base.ts';
import { type FormContents, filesOf, pendingRequests, type Submission, startText } from './task-records.ts';

const mostImages = 10;
const sentText = '这份图片任务正在处理，结果会自动更新';
const priceChangedText = '服务端价格已更新，本项未提交';

/**
 * One request for each image on the newer road. The page brings the requests and its words; the shared workflow does
 * the rest, from the press to the saved file.
 */
export function createNewerRun(work: PageWorkBase) {
  const { account, apiClient, businessMode } = work;
  const draftRevisionRef = { current: 0 };
  /** What the last press sends. */
  let sentIds: readonly string[] = [];
  const isOfPress = ({ id }: PendingImageRequest) => sentIds.includes(id);
  /** The page goes on with this one as soon as it is in the list. */
  let firstId = '';
  let takeBackPrice = () => {};
  const settings = {
    apiClient,
    businessMode,
    pendingWorkflow: defaultPendingWorkflow,
    capabilityWorkflowId: 'poster',
    draftRevisionRef,
    // Each image stands for itself: none waits for another.
    concurrency: mostImages,
    // Every image tells how it ended, whichever the page has shown first.
    allTaskPreviews: true,
    keepsUnsent: true,
    words: {
      unknown: () => '提交中，正在确认任务状态',
      accepted: (task) => `${publicTaskCode(task?.task_id)}，正在等待生成`,
      quote_changed: () => priceChangedText,
    } satisfies RequestWords,
    onEvent,
    onPreview(task: Pick<PendingImageRequest, 'id' | 'status' | 'message'>) {
      if (isAt(task, 'saved')) work.showMessageFor(task.id, '本地处理完成，已自动保存到输出目录');
      if (isAt(task, 'unsaved')) work.showMessageFor(task.id, task.message ?? '', true);
    },
  };
  const options = () => ({ ...settings, session: work.session() });
  const workflow = createImageWorkflow({ account, settings, options, parts: work });
  const { beginQuote, recoverPending, cancelPending } = workflow.operations;

  workflow.subscribe(() => {
    const before = work.view.getState().workflow;
    const now = workflow.view();
    // While it is read again, the last answer stays.
    const isKnown = now.capability !== capabilityBeingRead;
    work.view.setState({ workflow: now, ...(isKnown && { capability: now.capability }) });
    // What it says of single requests, the page says in its own words.
    if (!now.hasFailed || now.about.length > 0 || now.message === before.message) return;
    const mayBePaid = now.pending.some((request) => isOfPress(request) && mayHaveLeft(request));
    if (mayBePaid) work.show('部分任务可能已提交，正在恢复连接');
    else work.show(now.message, true, { fields: now.fields });
  });

  function onEvent(event: ImageRequestEvent): void {
    const { id } = event.task;
    const text = wordsFor(event, workflow.view().busy);
    // What was left for days is in the list only once it has left.
    const first = id === firstId && (work.storedTask(id) ?? (text && event.task));
    if (first) {
      firstId = '';
      work.select(first);
    }
    if (text)
      work.showMessageFor(id, text, ['rejected', 'terminal_failed', 'awaiting_confirmation'].includes(event.state));
  }

  /** The page speaks of the first of them. */
  function goOnWith(unsent: readonly PendingImageRequest[]): void {
    sentIds = unsent.map(({ id }) => id);
    firstId = sentIds[0] ?? '';
    if (unsent[0]) work.select(unsent[0]);
  }

  async function startOmbrix35Run(submission: Submission): Promise<void> {
    if (!isWholeNumber(submission.form.count, 1, mostImages)) {
      work.show('图片张数必须为 1–10 的整数，本次未提交', true);
      return;
    }
    const draftKey = formSignature(submission);
    const left = leftOfForm(workflow.view().pending, draftKey);
    // What never left goes first, whatever has become of the others.
    const unsent = left.filter(isUnsent);
    const open = unsent.length === 0 && left.find(mayHaveLeft);
    if (open) {
      work.select(open);
      work.show(openOrderText(sentText, [open], work.clock.now()), false, { fields: 'all' });
      return;
    }
    goOnWith(unsent);
    // While the service is asked, the seller may choose the folder of the next product.
    const outputDir = work.outputDir();
    await beginQuote(() => build(submission, draftKey, outputDir), { draftKey, mayRepeat: true });
    // All of its cards may have been closed before they left.
    if (!workflow.view().pending.some(isOfPress)) takeBackPrice();
  }

  async function build(submission: Submission, draftKey: string, outputDir: string): Promise<PendingImageRequest[]> {
    const files = filesOf(submission.images);
    refuseUnless(submission.form.prompt.trim() !== '', '请填写有效生成提示词');
    refuseUnless(outputDir !== '', '请先选择保存目录，再生成图片');
    work.show(startText(files));
    const uploaded = await work.upload(apiClient, files);
    const id = makeClientRequestId(`${businessMode}-multi-image-gpt25`, work.session());
    const requests = pendingRequests(work, submission, uploaded, { id, draftKey, outputDir });
    sentIds = requests.map((request) => request.id);
    firstId = sentIds[0] ?? '';
    if (work.isWanted()) takeBackPrice = work.show('按每张 1.50 点提交生成；实际扣点以服务端回执为准');
    return requests;
  }

  return {
    ...workflow,
    startOmbrix35Run,
    formChanged(): void {
      draftRevisionRef.current += 1;
    },
    /** Sends what other forms have left. */
    async sendUnsent(ids: readonly string[]): Promise<void> {
      work.notice.press();
      goOnWith(workflow.view().pending.filter(({ id }) => ids.includes(id)));
      await recoverPending(ids);
    },
    async cancelUnsubmittedRequests(): Promise<void> {
      await cancelPending();
      const { pending, message, hasFailed } = workflow.view();
      // While others are being sent, these go a little later.
      const isDone = !pending.some(isUnsent);
      if (work.isWanted() && !hasFailed) work.show(isDone ? '已取消尚未提交的请求' : message);
    },
  };
}

/** Nothing where the list says enough. */
function wordsFor({ state, task, message = '' }: ImageRequestEvent, isBusy: boolean): string {
  const reason = task.details?.[refusalReason];
  if (state === 'accepted' || state === 'result_ready') return '';
  if (state === 'awaiting_confirmation') return message;
  if (state === 'quote_changed') return priceChangedText;
  if (state === 'terminal_failed') return task.message ?? '';
  if (state === 'rejected') return reason || '生成请求未受理';
  if (state === 'storage_blocked') return isBusy ? '任务已受理，正在恢复连接' : '本地记录暂时无法保存';
  return task.details?.generationProtocolError ? '任务状态异常，请联系支持' : reason || '正在恢复连接';
}

/** Requests of a form that the service hasn't taken as far as the page knows. */
export function leftOfForm(pending: readonly PendingImageRequest[], draftKey: string): PendingImageRequest[] {
  return pending.filter(({ taskId, details }) => !taskId && details?.generationDraftKey === draftKey);
}

/** What the seller has put together, as one text. */
export function formSignature({ form, images }: FormContents): string {
  const { model, prompt, ratio, resolution, format, count, ...others }: FormContents['form'] = form;
  const references = images.map(({ id, url, asset_id, image_id, fileName, file }) => [
    ...[id, url, asset_id, image_id, fileName],
    ...[file?.size, file?.lastModified],
  ]);
  return draftSignature([model, prompt.trim(), ratio, resolution, format, count, references], others);
}
