/*
 * Turns what the seller does on the page into steps on the journal, the sender and the follow-up.
 * `submitTasks` writes a batch down and sends it in one go, while `beginQuote` only writes it down
 * and `confirmQuote` sends it later. Sending and cancelling pass through `operate`, which lets one
 * run at a time; recovery and a change of folder don't wait for it. `start` has to come first,
 * since until then the run isn't current and the operations do nothing.
 */
import { Refusal } from '../../core/base/refusal.ts';
import type { StoredGenerationTask } from '../../core/base/stored-generation-task.ts';
import { refuseUnless } from '../../core/contracts/refuse-unless.ts';
import { isWholeNumber } from '../../core/contracts/whole-number.ts';
import { runWithConcurrency } from '../../core/tasks/concurrency.ts';
import { mayHaveLeft } from '../../core/tasks/image-requests/pending-request.ts';
import { saveStoredTask } from '../../core/tasks/image-requests/save-selected-task.ts';
import { createSelection } from '../../core/tasks/image-requests/selected-task.ts';
import type { ImageWorkflowCapability } from '../../core/tasks/image-requests/workflow-capability.ts';
import { isLostForLong } from '../../core/tasks/repeated-order.ts';
import { joinMoves } from '../../core/tasks/saving/move-to-folder.ts';
import { pressedSave, type SavePress } from '../../core/tasks/saving/save-press.ts';
import { outfitLegacyCapability } from './capability.ts';
import { assertOutfitLegacyRecord } from './check-record.ts';
import { createOutfitFollowUp } from './follow.ts';
import { type OutfitLegacyPendingRequest, outfitPairKey } from './pending-outfit.ts';
import type { OutfitLegacyReview, OutfitLegacySetup } from './road-view.ts';
import { createOutfitLegacyRun } from './run.ts';
import { submitOutfitLegacyRequest } from './send.ts';

type BuildRecords = () => Promise<readonly StoredGenerationTask[]>;

const mostRequests = 100;

/**
 * The paid pictures on the older road, with the members of the workflow for the newer one. It goes on while the page is
 * hidden; what is unfinished when it ends is taken up from the journal by the next one.
 */
export function createOutfitLegacyWorkflow(setup: OutfitLegacySetup) {
  const run = createOutfitLegacyRun(setup);
  const followUp = createOutfitFollowUp(run);
  const selection = createSelection(run.tasks);
  const { businessMode, account, page } = setup;
  // The workflow's own copy of the review. The page gets clones, so nothing it does to them can
  // alter what `confirmQuote` compares.
  let prepared: OutfitLegacyReview | undefined;
  let reviews = 0;
  // Raised by `cancelPending` during an operation, read before each further request, and lowered
  // when that operation ends.
  let isHeldBack = false;
  let leaveMoves = () => {};
  // Wrapped in an object because `ids` may itself be undefined, which means every unsent request;
  // a bare undefined means that no cancel is waiting.
  let deferredCancel: { ids: readonly string[] | undefined } | undefined;

  const draftRevision = () => run.options().draftRevisionRef.current;

  // Compares numbers only. A submission begun at revision 4 is refused here once `invalidateQuote`
  // has made it 5.
  function assertDraft(revision: number): void {
    run.assertCurrent();
    refuseUnless(draftRevision() === revision, '换装参数已变化，请重新提交新任务');
  }

  function assertSavable(): void {
    refuseUnless(run.canSave(), '当前环境无法保存图片，请在桌面客户端生成');
  }

  function dropReview(): void {
    prepared = undefined;
    run.show({ review: null });
  }

  /** Admits one operation at a time; its failure becomes the message. */
  async function operate<Result>(work: () => Promise<Result>): Promise<Result | null> {
    // Null here comes without a message, so a caller can't tell a busy workflow from a failed
    // operation by the result alone.
    if (!run.isCurrent() || run.view().busy) return null;
    run.tell('');
    run.show({ busy: true });
    try {
      return await work();
    } catch (error) {
      run.showError(error);
      return null;
    } finally {
      // `busy` has to fall before the deferred cancel starts, or `operate` would turn that cancel
      // away. The hold is lifted too, so that it doesn't stop the next batch.
      run.show({ busy: false });
      const cancel = deferredCancel;
      deferredCancel = undefined;
      isHeldBack = false;
      if (cancel) void operate(() => cancelUnsent(cancel.ids, true));
    }
  }

  function start(): void {
    run.begin();
    if (!run.isCurrent()) return;
    const pending = () => run.view().pending;
    const save = (id: string, press: SavePress) => followUp.follow(id, true, press);
    leaveMoves = joinMoves({ page, businessMode, pending, changeFolder, save });
    try {
      // The whole journal is shown in the list, but only what may have left is taken up. Unsent
      // requests wait until the seller goes on with them or gives them up.
      const left = run.mirror().filter(mayHaveLeft);
      const resume = ({ id }: OutfitLegacyPendingRequest) => followUp.follow(id);
      void runWithConcurrency(left, resume, { assertCurrent: run.assertCurrent }).catch(() => {
        if (run.isCurrent()) run.tell('部分原任务暂时无法恢复', true, { tasks: left.map(({ id }) => id) });
      });
    } catch (error) {
      run.showError(error);
    }
  }

  /** Writes a batch down and sends it. Gives the ids of its requests. */
  async function submitTasks(build: BuildRecords): Promise<string[] | null> {
    return operate(async () => {
      // Taken before the records are built, so that a change of the draft during the wait is
      // noticed afterwards.
      const revision = draftRevision();
      const records = checked(await build());
      assertDraft(revision);
      // A cancel may have come while the records were being built. Nothing is in the journal yet,
      // so stopping here leaves nothing behind.
      refuseUnless(!isHeldBack, '已停止后续提交，未提交的请求没有发出');
      refuseUnless(isWholeNumber(records.length, 1, mostRequests), '每批换装需要1–100个任务，请减少组合或分批提交');
      assertSavable();
      const areNew = records.every((record) => !mayHaveLeft(record));
      // Two records with different ids but the same pair key give a set of one for two keys, and
      // the whole batch is refused.
      const isDistinct = (keys: string[]) => new Set(keys).size === keys.length;
      refuseUnless(
        areNew && isDistinct(records.map(({ id }) => id)) && isDistinct(records.map(outfitPairKey)),
        '本批存在重复或已提交的换装任务，不能重复提交',
      );
      refuseOpenPairs(records, '此模型与配对已有处理中任务，系统会继续查询，不能重复提交');
      // The whole batch is written before its first request goes out, so a batch that is cut off
      // can be continued from the journal.
      run.add(records);
      dropReview();
      // Once it is written down, the other page may go on with its form.
      await send(records, page === 'pose_generation' ? revision : undefined);
      // Reached only if `send` didn't throw. Otherwise the caller gets null, although the batch
      // had been written down.
      return records.map(({ id }) => id);
    });
  }

  // One record that fails its check throws and stops the batch. The records are passed on as they
  // are, only with the narrower type.
  function checked(records: readonly StoredGenerationTask[]): OutfitLegacyPendingRequest[] {
    return records.map((record) => {
      assertOutfitLegacyRecord(record, { businessMode, account, page });
      return record;
    });
  }

  // A journal record with the same id blocks only if it may have left, which lets `beginQuote`
  // take up its own unsent ones. Under another id, the same pair blocks even when unsent, unless
  // it has been lost for long.
  function refuseOpenPairs(records: readonly OutfitLegacyPendingRequest[], message: string): void {
    const ids = new Set(records.map(({ id }) => id));
    const keys = new Set(records.map(outfitPairKey));
    const isOther = (record: OutfitLegacyPendingRequest) =>
      keys.has(outfitPairKey(record)) && !isLostForLong(record, run.clock.now());
    const isOpen = run.readRecords().some((record) => (ids.has(record.id) ? mayHaveLeft(record) : isOther(record)));
    refuseUnless(!isOpen, message);
  }

  async function send(records: readonly OutfitLegacyPendingRequest[], revision: number | undefined): Promise<void> {
    // Asked before a request is taken up and again just before its body leaves, so a cancel, a
    // changed draft or a blocked journal stops the rest. Without a revision the draft isn't looked
    // at.
    const assertWanted = () => {
      run.assertCurrent();
      if (revision !== undefined) assertDraft(revision);
      refuseUnless(!isHeldBack, '已停止后续提交，未提交的请求没有发出');
      run.assertStorage();
    };
    const submit = (record: OutfitLegacyPendingRequest) =>
      submitOutfitLegacyRequest(run, followUp, record, assertWanted);
    await runWithConcurrency(records, submit, { assertCurrent: assertWanted });
  }

  /** Writes the requests down without sending them; `confirmQuote` goes on. Unsent ones of the journal come first. */
  async function beginQuote(build: BuildRecords): Promise<OutfitLegacyReview | null> {
    return operate(async () => {
      const unsent = run.readRecords().filter((record) => !mayHaveLeft(record));
      const revision = draftRevision();
      // While anything unsent is left in the journal, `build` isn't called at all and the review
      // consists of those older requests.
      const records = unsent.length > 0 ? unsent : checked(await build());
      assertDraft(revision);
      refuseUnless(records.length > 0, '请先选择换装组合');
      assertSavable();
      refuseUnless(!records.some(mayHaveLeft), '原任务已提交，系统将继续查询');
      refuseOpenPairs(records, '此模型与配对已有处理中任务，不能重复提交');
      // Naming their own ids as replaced keeps unsent requests from standing in the journal twice.
      run.add(
        records,
        records.map(({ id }) => id),
      );
      reviews += 1;
      const reviewKey = `${account.accountScope}:${account.generation}:legacy-${reviews}`;
      // Read back from the journal, because `confirmQuote` compares these records with the
      // journal's as text.
      const tasks = run.readRecords().filter(({ id }) => records.some((record) => record.id === id));
      prepared = { reviewKey, totalPoints: null, tasks, revision };
      run.show({ review: structuredClone(prepared) });
      return structuredClone(prepared);
    });
  }

  async function confirmQuote(): Promise<void> {
    await operate(async () => {
      if (!prepared) throw new Refusal('本次换装准备已失效，请重新点击生成');
      const { tasks, revision } = prepared;
      // A review can be confirmed once. It is gone even if one of the checks below fails, and the
      // seller has to prepare a new one.
      dropReview();
      assertDraft(revision);
      // A request that has left the journal gives undefined here, which equals no text, so it
      // counts as changed.
      const areUnchanged = tasks.every((task) => JSON.stringify(run.recordOf(task.id)) === JSON.stringify(task));
      refuseUnless(areUnchanged, '换装参数已变化，请重新点击生成');
      await send(tasks, revision);
    });
  }

  // No `ids` means the whole journal, whereas an empty list matches nothing.
  const matching = (ids: readonly string[] | undefined) =>
    run.readRecords().filter(({ id }) => !ids || ids.includes(id));

  /** Goes on with a batch that was cut off. */
  async function sendUnsent(ids: readonly string[]): Promise<void> {
    await operate(async () => {
      assertSavable();
      await send(
        matching(ids).filter((record) => !mayHaveLeft(record)),
        draftRevision(),
      );
    });
  }

  /** Asks about what has left, at once. It never sends. */
  async function recoverPending(ids?: readonly string[]): Promise<null> {
    // Doesn't go through `operate`, so it also works while a batch is being sent.
    if (!run.isCurrent()) return null;
    try {
      const records = matching(ids);
      if (records.length > 0) dropReview();
      const recover = async (record: OutfitLegacyPendingRequest) => {
        if (mayHaveLeft(record)) await followUp.follow(record.id, true);
        else run.tell('任务尚未提交，请确认后再生成');
      };
      await runWithConcurrency(records, recover, { assertCurrent: run.assertCurrent });
    } catch (error) {
      run.showError(error);
    }
    return null;
  }

  /** Gives up what hasn't left yet. A batch that is being sent stops before its next request. */
  async function cancelPending(ids?: readonly string[]): Promise<void> {
    if (!run.isCurrent()) return;
    if (run.view().busy) {
      // The running operation sees the flag at its next check and fails there. The `finally` of
      // `operate` then carries out the cancel noted here.
      isHeldBack = true;
      deferredCancel = { ids };
      run.tell('已停止后续提交，正在结束当前准备操作');
      return;
    }
    await operate(() => cancelUnsent(ids));
  }

  /** `hasStopped`: a batch has been held back, whether or not any of it was written down. */
  async function cancelUnsent(ids: readonly string[] | undefined, hasStopped = false): Promise<void> {
    const unsent = matching(ids).filter((record) => !mayHaveLeft(record) && !followUp.isAccepted(record.id));
    // Raises the draft revision as well, so a review prepared earlier can't be confirmed any more.
    invalidateQuote();
    if (unsent.length === 0 && !hasStopped) {
      run.tell('已发出的换装任务不能放弃，系统会继续查询');
      return;
    }
    const cancelled = { status: '已取消生成', message: '尚未提交，已取消此请求', chargedPoints: '0' } as const;
    // With no state given, `drop` updates the seller's list but sends the page no event.
    run.drop(
      unsent.map(({ id }) => id),
      undefined,
      cancelled,
    );
    run.tell('已取消未提交的换装请求');
  }

  function selectTask(task: StoredGenerationTask, images: readonly string[] = task.resultImages ?? []): void {
    if (run.isCurrent() && task.storageAccountScope === account.accountScope)
      selection.select({ ...task, resultImages: images });
  }

  /** Where the picture of an unfinished request will be saved. */
  function changeFolder(id: string, outputDir: string, named: Partial<OutfitLegacyPendingRequest> = {}): void {
    // A blank folder is ignored. For a request that is no longer in the journal the update changes
    // nothing.
    if (!run.isCurrent() || !outputDir.trim()) return;
    run.updateOutfitLegacyRequest(id, 'save_directory_changed', { ...named, outputDir });
  }

  /** Saves the picture of the selected task, whether its request is still in the journal or not. */
  async function saveSelected(press = pressedSave(run.apiClient)): Promise<void> {
    await operate(async () => {
      const selected = selection.selected();
      if (!selected) throw new Refusal('请先选择换装结果');
      const { id, outputDir = '' } = selected;
      // While the journal has the request, the follow-up does the saving, so that the record is
      // kept in step. Otherwise the selected copy is all there is, and it is saved directly.
      if (run.recordOf(id)) {
        changeFolder(id, outputDir);
        await followUp.follow(id, true, press);
        return;
      }
      refuseUnless(selected.resultImages?.length === 1, '换装结果尚未齐全，系统会继续查询');
      await saveStoredTask(selected, press, run, (saved) => {
        run.keepInList(saved);
        run.preview(saved, saved.resultImages ?? []);
      });
    });
  }

  // The revision rises even when the run isn't current; only the review on show depends on that.
  function invalidateQuote(): void {
    run.options().draftRevisionRef.current += 1;
    run.followDraft();
    if (run.isCurrent()) dropReview();
  }

  const isAvailable = () => run.isCurrent() && run.canSave();

  return {
    view: run.view,
    subscribe: run.subscribe,
    start,
    stop(): void {
      // The run ends before the timers are cleared: it delivers its waiting events while still
      // alive. A pause that runs out later finds its timer gone and does nothing.
      leaveMoves();
      run.end();
      followUp.timers.end();
    },
    capability: (model: string): ImageWorkflowCapability => outfitLegacyCapability(model, isAvailable()),
    operations: {
      submitTasks,
      sendUnsent,
      beginQuote,
      confirmQuote,
      recoverPending,
      cancelPending,
      giveUp: run.giveUpUnsent,
      selectTask,
      changeFolder,
      saveSelected,
      invalidateQuote,
      refreshCapability: async () => isAvailable(),
    },
  };
}
