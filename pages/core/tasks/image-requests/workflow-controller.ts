import { Refusal } from '../../base/refusal.ts';
import type { StoredGenerationTask } from '../../base/stored-generation-task.ts';
import { refuseUnless } from '../../contracts/refuse-unless.ts';
import { formChanged, subjectOfFailure } from '../notice.ts';
import { shownFolderOf } from '../output-folders.ts';
import { joinMoves } from '../saving/move-to-folder.ts';
import { pressedSave } from '../saving/save-press.ts';
import { createFollowUp } from './follow-up.ts';
import { type BuildRequests, createIndependentImages } from './independent-images.ts';
import {
  cancelledRequest,
  isToBeFollowed,
  isUnsent,
  leftRequest,
  mayHaveLeft,
  type PendingImageRequest,
  unsentOfDraft,
} from './pending-request.ts';
import type { ImageWorkflowReview } from './request-events.ts';
import { errorMessageOf } from './request-messages.ts';
import { createSelectedTaskSaver } from './save-selected-task.ts';
import { createResultSaver } from './save-terminal-result.ts';
import { withoutSaved } from './saved-from-card.ts';
import { capabilityBeingRead, closedCapability, workflowCapability } from './workflow-capability.ts';
import { createWorkflowRun, type WorkflowSetup } from './workflow-run.ts';

/** How often a closed workflow is asked for. A dozen pages may be open. */
const capabilityPauseMs = 30_000;

interface BeginOptions {
  /** The draft that the requests are made from: its unsent ones are sent in place of new ones. */
  draftKey?: string;
  /** The same draft may be sent anew as soon as the service has taken it. */
  mayRepeat?: boolean;
  /** Makes one image of a set anew, beside all other work. */
  independentKey?: string;
  /** Stops before sending; `confirmQuote` goes on. */
  quoteOnly?: boolean;
}

/**
 * The paid image work of one page: prepares requests, sends them once, follows them and saves their pictures. It goes on
 * while the page is hidden; what is unfinished when it ends is taken up from the ledger by the next one.
 */
export function createImageWorkflow(setup: WorkflowSetup) {
  const run = createWorkflowRun(setup);
  const saver = createResultSaver(run);
  const followUp = createFollowUp(run, saver);
  const independentImages = createIndependentImages(run, followUp);
  const saveSelectedTask = createSelectedTaskSaver(run, saver, followUp, coordinator);

  let mainCoordinator: ReturnType<typeof run.createCoordinator> | undefined;
  let review: ImageWorkflowReview | undefined;
  let isOperating = false;
  /** The running operation makes requests that aren't in the ledger yet. */
  let isPreparing = false;
  /** What becomes of the unsent requests of the running operation, which the seller has stopped. */
  let afterStop: (() => Promise<void>) | undefined;
  let lastCapabilityRequest = 0;
  let stopWatching = () => {};
  let leaveMoves = () => {};

  function coordinator() {
    mainCoordinator ??= run.createCoordinator();
    return mainCoordinator;
  }

  /** Admits one operation at a time; its failure becomes the message. */
  async function operate<Result>(work: () => Promise<Result>): Promise<Result | null> {
    if (!run.isCurrent()) return null;
    if (isOperating) {
      run.tell('原操作正在进行，请勿重复提交');
      return null;
    }
    isOperating = true;
    run.tell('');
    run.show({ busy: true });
    try {
      return await work();
    } catch (error) {
      if (run.isCurrent()) {
        const unsentText = isPreparing ? '图片请求暂不可用，本次未提交' : undefined;
        run.tell(errorMessageOf(error, unsentText), true, subjectOfFailure(error));
        followUp.followLeftRequests();
      }
      return null;
    } finally {
      isOperating = false;
      isPreparing = false;
      if (run.isCurrent()) {
        run.show({ busy: false });
        const endStop = afterStop;
        afterStop = undefined;
        if (endStop) void operate(endStop);
        showLeftUnsent(run.publish());
      }
    }
  }

  /** Unless their page holds them for `confirmQuote`, these wait for the seller, and the list of tasks says so. */
  function showLeftUnsent(requests: readonly PendingImageRequest[]): void {
    if (review || isOperating) return;
    const left = requests.filter((request) => leftRequest(request) !== request && !independentImages.covers(request));
    if (left.length > 0) run.tasks.upsertGenerationTasks(left.map(leftRequest));
  }

  function start(): void {
    run.begin();
    if (!run.isCurrent()) {
      run.show({ capability: closedCapability(run.enabled === false ? '当前工作流未启用新模型' : '请先登录') });
      return;
    }
    letGoOfSaved();
    const requests = run.publish();
    stopWatching = run.tasks.watchGenerationTasks(letGoOfSaved);
    const { page } = run.pendingWorkflow;
    const pending = () => run.view().pending;
    leaveMoves = joinMoves({ page, businessMode: run.businessMode, pending, changeFolder, save: followUp.bring });
    run.tasks.upsertGenerationTasks(requests.map(leftRequest));
    void followUp.recoverInBackground(requests.filter(isToBeFollowed).map(({ id }) => id));
    void refreshCapability();
  }

  /** The seller saves pictures from their cards, and the history page closes requests. */
  function letGoOfSaved(): void {
    if (run.isCurrent() && withoutSaved(run, run.publish()).length < run.view().pending.length) run.publish();
  }

  async function refreshCapability(): Promise<boolean> {
    if (!run.isCurrent()) return false;
    // What is open stays so while the service is asked again, as before every start.
    if (!run.view().capability.available) run.show({ capability: capabilityBeingRead });
    return readCapability();
  }

  async function readCapability(): Promise<boolean> {
    const request = ++lastCapabilityRequest;
    const capability = await run.apiClient
      .getGenerationV2Capabilities()
      .then((document) => workflowCapability(document, run.capabilityWorkflowId))
      .catch((error: unknown) => closedCapability(errorMessageOf(error, '服务端能力暂不可用')));
    if (!run.isCurrent() || request !== lastCapabilityRequest) return false;
    run.show({ capability });
    if (!capability.available) void readCapabilityLater(request);
    return capability.available;
  }

  /** Pages stay open all day. What was closed, or couldn't be asked for, may be open by now. */
  async function readCapabilityLater(request: number): Promise<void> {
    await run.clock.pause(capabilityPauseMs);
    if (run.isCurrent() && request === lastCapabilityRequest) await readCapability();
  }

  async function beginQuote(
    build: BuildRequests,
    { draftKey, mayRepeat = false, independentKey, quoteOnly = false }: BeginOptions = {},
  ): Promise<ImageWorkflowReview | null> {
    if (independentKey) {
      await independentImages.begin(build, independentKey);
      run.show({ busy: isOperating });
      showLeftUnsent(run.publish());
      return null;
    }
    return operate(async () => {
      const isOfDraft = ({ details }: PendingImageRequest) => !draftKey || details?.generationDraftKey === draftKey;
      const ledger = run.readLedger();
      const unsent = unsentOfDraft(ledger, draftKey).map(inShownFolder);
      const buildsAnew = run.pendingWorkflow.page === 'outfit_batch' || unsent.length === 0;
      const isUnderWay = (request: PendingImageRequest) =>
        isOfDraft(request) && mayHaveLeft(request) && !(mayRepeat && request.taskId);
      // What never left goes on, whatever has become of the others.
      refuseUnless(!buildsAnew || !draftKey || !ledger.some(isUnderWay), '这份任务正在处理，结果会自动更新');
      isPreparing = true;
      const { draftRevisionRef } = run.options();
      const draftRevision = draftRevisionRef.current;
      refuseUnless(await refreshCapability(), '服务端能力不可用，尚未提交生成');

      const requests = buildsAnew ? await build() : unsent;
      run.assertCurrent();
      const isUnchanged = requests.every(isOfDraft) && draftRevisionRef.current === draftRevision;
      refuseUnless(isUnchanged, '生成参数已变化，尚未提交；请重新点击生成', formChanged);
      const haveFolder = requests.every(({ outputDir }) => outputDir?.trim());
      refuseUnless(haveFolder, '请先选择保存目录');
      return quoteAndSend(requests, draftRevision, quoteOnly);
    });
  }

  async function quoteAndSend(
    requests: readonly PendingImageRequest[],
    draftRevision: number | undefined,
    quoteOnly: boolean,
  ): Promise<ImageWorkflowReview | null> {
    dropReview();
    const quoted = await coordinator().quote(requests, draftRevision);
    run.assertCurrent();
    if (quoteOnly) {
      review = quoted;
      run.show({ review });
      return review;
    }
    const takeBack = run.tell('正在提交生成，最终消耗以服务端回执为准');
    await send(quoted);
    // What the requests have to say is told first.
    run.publish();
    takeBack();
    return null;
  }

  function send(quoted: ImageWorkflowReview, onReady?: () => Promise<void>): Promise<void> {
    isPreparing = false;
    return run.whileSending(quoted.tasks, () => followUp.sendQuoted(quoted, coordinator(), onReady));
  }

  /** `onReady` is waited for once all is checked: for workflows whose requests leave together or not at all. */
  async function confirmQuote(onReady?: () => Promise<void>): Promise<void> {
    await operate(async () => {
      const quoted = review;
      if (!quoted) throw new Refusal('本次准备已失效，请重新点击生成');
      dropReview();
      await send(quoted, onReady);
    });
  }

  function dropReview(): void {
    review = undefined;
    if (run.isCurrent()) run.show({ review: null });
  }

  function invalidateQuote(): void {
    run.options().draftRevisionRef.current += 1;
    run.followDraft();
    dropReview();
  }

  const matchingRequests = (ids: readonly string[] | undefined) =>
    run.readLedger().filter(({ id }) => !ids || ids.includes(id));

  /** Goes on with requests of the ledger: sent ones are looked after, unsent ones are quoted and sent. */
  function recoverPending(
    ids?: readonly string[],
    { quoteOnly = false }: Pick<BeginOptions, 'quoteOnly'> = {},
  ): Promise<ImageWorkflowReview | null> {
    const requests = run.isCurrent() ? matchingRequests(ids) : [];
    if (requests.length > 0 && requests.every(isToBeFollowed)) {
      return followUp.recoverNow(requests.map(({ id }) => id)).then(() => null);
    }
    return operate(async () => {
      // Whoever sees the price first may change the form instead. What is sent at once is sent as it was left.
      const draftRevision = quoteOnly ? run.options().draftRevisionRef.current : undefined;
      const pending = matchingRequests(ids).filter((request) => !independentImages.covers(request));
      if (pending.length === 0) return null;
      const isOpen = pending.some((request) => !request.taskId && request.generationSubmissionState === 'unknown');
      refuseUnless(!(quoteOnly && isOpen), '原请求受理状态尚未确认，系统会继续查询；尚未提交其他生成');
      const sent = pending.filter(isToBeFollowed);
      isPreparing = sent.length < pending.length;
      const unsent = quoteOnly ? pending : pending.map(inShownFolder);
      if (sent.length === 0) return quoteAndSend(unsent, draftRevision, quoteOnly);
      const events = await coordinator().recover(sent.map(({ id }) => id));
      await followUp.handleImageRequestEvents(events, { coordinator: coordinator() });
      return null;
    });
  }

  /** Gives up what hasn't left yet. Whatever is still being prepared stops before its next step. */
  async function cancelPending(ids?: readonly string[]): Promise<void> {
    if (!run.isCurrent()) return;
    const requests = matchingRequests(ids);
    if (!requests.some(isUnsent) && (ids || !isPreparing)) {
      run.tell('已发出的任务不能放弃，系统会继续查询结果');
      return;
    }
    invalidateQuote();
    coordinator().holdBack();
    if (isOperating) {
      afterStop = () => cancelUnsent(ids);
      run.tell('已停止后续提交，正在结束当前准备操作');
      return;
    }
    await operate(() => cancelUnsent(ids));
  }

  async function cancelUnsent(ids: readonly string[] | undefined): Promise<void> {
    const unsent = matchingRequests(ids).filter(isUnsent);
    coordinator().cancelUnconfirmed(unsent.map(({ id }) => id));
    run.tasks.upsertGenerationTasks(unsent.map((request) => ({ ...request, ...cancelledRequest })));
    dropReview();
    run.tell('已取消未提交的生成请求');
  }

  /** Stops before the next request leaves. What hasn't left by then waits for a later press. */
  function holdPending(): void {
    if (!run.isCurrent() || !isOperating) return;
    // A stop may come before the quote, which lets the coordinator go on, but not with another form.
    invalidateQuote();
    coordinator().holdBack();
    afterStop = keepUnsent;
  }

  /** What was stopped in the instant before it left hasn't failed. */
  async function keepUnsent(): Promise<void> {
    const stopped = run.readLedger().filter((request) => isUnsent(request) && request.status === '准备失败');
    for (const request of stopped) run.record({ ...request, status: '等待继续生成', message: '' });
  }

  function selectTask(task: StoredGenerationTask, images: readonly string[] = task.resultImages ?? []): void {
    if (run.isCurrent() && task.storageAccountScope === run.account.accountScope) run.select(task, images);
  }

  /** Where the pictures of an unfinished request will be saved. `named`: what its files are called by there. */
  function changeFolder(id: string, outputDir: string, named: Partial<PendingImageRequest> = {}): void {
    const request = run.isCurrent() && run.publish().find((pending) => pending.id === id);
    if (request && outputDir.trim()) run.record({ ...request, ...named, outputDir });
  }

  async function saveSelected(press = pressedSave(run.apiClient)): Promise<void> {
    run.expectAnswer();
    await operate(() => saveSelectedTask(press));
  }

  return {
    view: run.view,
    subscribe: run.subscribe,
    start,
    stop(): void {
      stopWatching();
      leaveMoves();
      run.end();
      followUp.end();
    },
    operations: {
      beginQuote,
      confirmQuote,
      recoverPending,
      cancelPending,
      holdPending,
      giveUp: run.giveUpUnsent,
      selectTask,
      changeFolder,
      saveSelected,
      invalidateQuote,
      refreshCapability,
    },
  };
}

/** What was left comes where the page saves by now. */
const inShownFolder = (request: PendingImageRequest): PendingImageRequest => ({
  ...request,
  outputDir: shownFolderOf(request) || request.outputDir,
});

export type ImageWorkflow = ReturnType<typeof createImageWorkflow>;
