import { createStore } from 'zustand/vanilla';
import { messageForSeller } from '../../core/api/error-texts/message-for-seller.ts';
import { accountScopeOf, isAccountScopeCurrent } from '../../core/base/account-scope.ts';
import type { StoredGenerationTask } from '../../core/base/stored-generation-task.ts';
import { isOnNewerRoad } from '../../core/contracts/generation-v2/models.ts';
import { refuseUnless } from '../../core/contracts/refuse-unless.ts';
import { isToBeFollowed, isUnsent, type PendingImageRequest } from '../../core/tasks/image-requests/pending-request.ts';
import { initialWorkflowView } from '../../core/tasks/image-requests/workflow-run.ts';
import { createNotice, nothingSaid } from '../../core/tasks/notice.ts';
import type { SavePress } from '../../core/tasks/saving/save-press.ts';
import { hasComeSince } from '../../core/tasks/saving/saving-turns.ts';
import { pageTasks } from '../../core/tasks/store/page-tasks.ts';
import type { OutfitPage } from '../older-road/pending-outfit.ts';
import { initialOutfitLegacyView } from '../older-road/road-view.ts';
import type { OutfitParameters } from '../outfit-models.ts';
import { createDraftStore, type FormDraft } from './draft-store.ts';
import { createRoads } from './roads.ts';
import type { Activity, TwoRoadSetup, TwoRoadView } from './two-road-view.ts';

interface Words {
  busy: string;
  foreignTask: string;
}

/** What nobody has heard of for long may be ordered once more: only the time says so. */
const lookAfterPauseMs = 60_000;

/** With what its files are called by, where that is another name than before. */
type LeftRequest = Pick<StoredGenerationTask, 'id'> & Partial<Pick<StoredGenerationTask, 'title' | 'details'>>;

/**
 * What the two pages share: a form that survives the program, and two roads to paid pictures, of which the chosen model
 * takes one. Both live as long as the page, so each takes up what it has left.
 */
export function createTwoRoadWork<Form extends { settings: OutfitParameters }>(
  { account, apiClient, businessMode, state, parts }: TwoRoadSetup,
  page: OutfitPage,
  draft: FormDraft<Form>,
  words: Words,
) {
  const view = createStore<TwoRoadView<Form>>(() => ({
    form: draft.first,
    activity: 'loading',
    isBlocked: false,
    ...nothingSaid,
    progress: '',
    tasks: [],
    newer: initialWorkflowView,
    older: initialOutfitLegacyView,
  }));
  const drafts = createDraftStore(draft, { storage: parts.storage, account, businessMode });
  /** Rises with every change: what was prepared before must not be sent after it. */
  const draftRevisionRef = { current: 0 };
  /** Rises with every start and end: what waits belongs to one of them. */
  let epoch = 0;
  let isAlive = false;
  let cancelRequested = false;

  const notice = createNotice(parts.tasks);
  notice.said.subscribe((said) => view.setState(said));
  const shared = { draftRevisionRef, notice };
  const roads = createRoads({ account, apiClient, businessMode, state, parts }, page, shared, readTasks);
  const { newer, older, roadOf } = roads;
  newer.subscribe(() => view.setState({ newer: newer.view() }));
  older.subscribe(() => view.setState({ older: older.view() }));

  const form = () => view.getState().form;
  const areRoadsBusy = () => newer.view().busy || older.view().busy;
  const formChanged = (outputDir = state().outputDir) => notice.follow({ form: form(), outputDir });

  /** What the page says of its form ends with the next change; what is under way stays. */
  function show(message: string, hasFailed = false, isUnderWay = false): void {
    notice.tell(message, hasFailed, { fields: isUnderWay ? [] : 'all' });
    formChanged();
  }

  function isCurrent(): boolean {
    return isAlive && isAccountScopeCurrent(account) && accountScopeOf(state().session) === account.accountScope;
  }

  /** For work that waits: whether anybody still wants it. */
  function watch(): () => boolean {
    const begun = epoch;
    return () => isCurrent() && epoch === begun;
  }

  function showError(error: unknown): void {
    if (isCurrent()) show(messageForSeller(error), true);
  }

  function readTasks(): void {
    if (!isCurrent()) return;
    const stored = pageTasks(page, businessMode, parts.tasks.loadGenerationTasks());
    view.setState({ tasks: stored.filter((task) => task.storageAccountScope === account.accountScope) });
    noteTasks();
  }

  async function lookAfter(): Promise<void> {
    const begun = epoch;
    for (; epoch === begun; await parts.clock.pause(lookAfterPauseMs)) readTasks();
  }

  /** No change by the seller: an order that is being prepared goes on, and a full store locks nothing. */
  function noteTasks(): void {
    const { activity, isBlocked, tasks } = view.getState();
    // Until its draft is read, this isn't the seller's form.
    if (activity === 'loading' || isBlocked || !draft.withTasks) return;
    keepNoted(draft.withTasks(form(), tasks));
  }

  /** Writes down what the form notes of its requests. */
  function keepNoted(noted: Form): void {
    if (noted === form()) return;
    view.setState({ form: noted });
    try {
      drafts.write(noted);
    } catch {
      // The next change writes it down, too.
    }
  }

  function assertFree(): void {
    stopUnless(isCurrent());
    const { isBlocked, activity } = view.getState();
    refuseUnless(!isBlocked, '工作区草稿无法读取，请保留本地数据并联系支持');
    refuseUnless(!activity && !areRoadsBusy(), words.busy);
  }

  /** Writes the form down before it shows: what the seller sees is what the next start finds. */
  function saveWorkspaceDraft(next: Form): void {
    stopUnless(isCurrent());
    try {
      drafts.write(next);
    } catch (error) {
      view.setState({ isBlocked: true });
      throw error;
    }
    view.setState({ form: next });
    formChanged();
    roadOf(next.settings.model).operations.invalidateQuote();
  }

  /** Every change of the form by the seller's hand. One that can't be made says why, and leaves the form as it is. */
  function change(make: (form: Form) => Form): void {
    try {
      assertFree();
      saveWorkspaceDraft(make(form()));
    } catch (error) {
      showError(error);
    }
  }

  /**
   * Work that waits and during which nothing can be changed. It gets the check that it asks after each wait, and gives the
   * message at its end.
   */
  async function during(
    activity: Activity,
    message: string,
    work: (assertWanted: () => void) => Promise<string>,
  ): Promise<void> {
    try {
      assertFree();
    } catch (error) {
      showError(error);
      return;
    }
    const isWanted = watch();
    view.setState({ activity, progress: '' });
    show(message, false, true);
    try {
      const outcome = await work(() => stopUnless(isWanted()));
      if (isWanted()) show(outcome);
    } catch (error) {
      if (isWanted()) showError(error);
    }
    if (!isWanted()) return;
    view.setState({ activity: undefined, progress: '' });
    readTasks();
  }

  async function loadWorkspaceDraft(): Promise<void> {
    const isWanted = watch();
    view.setState({ activity: 'loading', isBlocked: false });
    show('');
    try {
      const read = await drafts.read(async () => (await parts.listAssets({ kind: 'image' })).items);
      if (!isWanted()) return;
      if (read) view.setState({ form: read.form });
      show(read?.message ?? '');
    } catch (error) {
      if (!isWanted()) return;
      view.setState({ isBlocked: true });
      showError(error);
    }
    view.setState({ activity: undefined });
    noteTasks();
  }

  /** Hands a batch to the road of its model. What fails there is that road's own message. */
  async function send(
    model: string,
    build: (assertWanted: () => void) => Promise<readonly StoredGenerationTask[]>,
    draftKey?: string,
  ): Promise<void> {
    const isWanted = watch();
    cancelRequested = false;
    const assertWanted = () => {
      stopUnless(isWanted());
      refuseUnless(!cancelRequested, '本批尚未提交的任务已停止');
    };
    const records = () => build(assertWanted);
    if (isOnNewerRoad(model)) {
      // The ledger checks each of them before it takes it.
      const requests = async () => (await records()) as readonly PendingImageRequest[] as PendingImageRequest[];
      await newer.operations.beginQuote(requests, draftKey ? { draftKey } : {});
    } else await older.operations.submitTasks(records);
  }

  /** Sends what an earlier press has left unsent, into the folder that is chosen now. */
  async function sendLeft(model: string, left: readonly LeftRequest[]): Promise<void> {
    cancelRequested = false;
    for (const { id, ...named } of left) roadOf(model).operations.changeFolder(id, state().outputDir, named);
    const ids = left.map(({ id }) => id);
    if (isOnNewerRoad(model)) await newer.operations.recoverPending(ids);
    else await older.operations.sendUnsent(ids);
  }

  function isTaken(): boolean {
    const { activity } = view.getState();
    return activity === 'materials' || activity === 'batch' || areRoadsBusy();
  }

  const nextChange = () =>
    new Promise<void>((go) => {
      const stop = view.subscribe(() => {
        stop();
        go();
      });
    });

  /** Something about tasks that exist already. It goes on while the form is blocked. */
  async function aboutTasks(work: (assertWanted: () => void) => Promise<void>): Promise<void> {
    if (!isCurrent() || isTaken()) return;
    const isWanted = watch();
    show('');
    try {
      await work(() => stopUnless(isWanted()));
    } catch (error) {
      if (isWanted()) showError(error);
    }
    readTasks();
  }

  return {
    ...parts,
    account,
    apiClient,
    businessMode,
    view,
    form,
    session: () => state().session,
    outputDir: () => state().outputDir,
    draftRevision: () => draftRevisionRef.current,
    show,
    tellProgress: (progress: string) => view.setState({ progress }),
    readTasks,
    change,
    saveWorkspaceDraft,
    keepNoted,
    during,
    capabilityOf: roads.capabilityOf,
    offeredTiers: roads.offeredTiers,
    assertOffered: roads.assertOffered,
    readPending: roads.readPending,
    send,
    sendLeft,

    start(): void {
      epoch += 1;
      isAlive = true;
      newer.start();
      older.start();
      void lookAfter();
      void loadWorkspaceDraft();
    },
    stop(): void {
      epoch += 1;
      isAlive = false;
      newer.stop();
      older.stop();
    },

    /** Reads the draft once more: what kept it from being read may be over. */
    reload: loadWorkspaceDraft,

    chooseOutputDir(folder: string): void {
      try {
        assertFree();
        state().chooseOutputDir(folder);
        formChanged(folder);
      } catch (error) {
        showError(error);
      }
    },

    /** Saves the picture of a task again, into another folder where its own is no longer the right one. */
    async saveTask(task: StoredGenerationTask, outputDir = task.outputDir, press?: SavePress): Promise<void> {
      // Cards are pressed one after the other, and each press waits for what was begun before it.
      while (isCurrent() && isTaken()) await nextChange();
      const listed = parts.tasks.loadGenerationTasks().find(({ id }) => id === task.id) ?? task;
      // Into another folder the seller wants it all the same.
      if (hasComeSince(task, listed) && listed.outputDir === outputDir) return;
      await aboutTasks(async () => {
        const { storageAccountScope: owner } = task;
        const isOwn = task.page === page && task.businessMode === businessMode && owner === account.accountScope;
        refuseUnless(isOwn, words.foreignTask);
        const { operations } = roadOf(task.selectedClientModel);
        operations.selectTask({ ...task, ...(outputDir && { outputDir }) }, task.resultImages);
        await operations.saveSelected(press);
      });
    },

    /** Asks about what has left. It never sends anything again. */
    recover: (ids?: readonly string[]) =>
      aboutTasks(async (assertWanted) => {
        const idsOf = (requests: readonly { id: string }[]) =>
          requests.map(({ id }) => id).filter((id) => !ids || ids.includes(id));
        // The newer road would send the others, whose pictures may have been ordered anew since.
        const newerIds = idsOf(newer.view().pending.filter(isToBeFollowed));
        const olderIds = idsOf(older.view().pending);
        if (olderIds.length > 0) await older.operations.recoverPending(olderIds);
        assertWanted();
        if (newerIds.length > 0) await newer.operations.recoverPending(newerIds);
        else if (newer.view().pending.length > 0) show('任务尚未提交，请确认后再生成');
      }),

    /** Requests that never left make room for others, and so do their cards. */
    giveUp(ids: readonly string[]): void {
      for (const { operations } of [newer, older]) operations.giveUp(ids);
      parts.tasks.writeGenerationTasks(parts.tasks.loadGenerationTasks().filter(({ id }) => !ids.includes(id)));
    },

    /** Gives up what never left. A batch that is being prepared or sent stops before its next step. */
    async cancelUnsubmitted(): Promise<void> {
      if (!isCurrent()) return;
      cancelRequested = true;
      show('');
      for (const road of [older, newer]) {
        const { busy, pending } = road.view();
        if (busy || pending.some(isUnsent)) await road.operations.cancelPending();
      }
      readTasks();
    },
  };
}

export type TwoRoadWork<Form extends { settings: OutfitParameters }> = ReturnType<typeof createTwoRoadWork<Form>>;

function stopUnless(isWanted: boolean): void {
  refuseUnless(isWanted, '账号或工作区已切换，原操作已停止');
}
