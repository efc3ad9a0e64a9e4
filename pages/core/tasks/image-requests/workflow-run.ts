import type { ApiClient } from '../../api/client/create-client.ts';
import { type AccountScopeSnapshot, accountScopeOf, isAccountScopeCurrent } from '../../base/account-scope.ts';
import type { BusinessMode } from '../../base/business-mode.ts';
import type { LoginSession } from '../../base/login-session.ts';
import type { StoredGenerationTask } from '../../base/stored-generation-task.ts';
import { refuseUnless } from '../../contracts/refuse-unless.ts';
import { createVoice, type Notice, nothingSaid, type Said } from '../notice.ts';
import { createRequestNotice } from '../request-notice.ts';
import type { ResultImages } from '../slicing/result-images.ts';
import type { TaskParts } from '../task-parts.ts';
import { createBatchEnds } from './batch-ends.ts';
import { createImageRequestCoordinator } from './coordinator.ts';
import { createEventDelivery } from './event-delivery.ts';
import type { ImageRecoveryLedger } from './ledger.ts';
import type { PendingWorkflow } from './ledger-pairs.ts';
import { isUnsent, type PendingImageRequest } from './pending-request.ts';
import type { ImageRequestEvent, ImageWorkflowReview, RequestWords } from './request-events.ts';
import { errorMessageOf } from './request-messages.ts';
import { createSelection } from './selected-task.ts';
import { capabilityBeingRead, type ImageWorkflowCapability } from './workflow-capability.ts';

/** What a page says about its image work. */
export interface ImageWorkflowOptions {
  apiClient: ApiClient;
  session: LoginSession | null;
  businessMode: BusinessMode;
  /** Names the ledger of the page's requests. */
  pendingWorkflow: PendingWorkflow;
  capabilityWorkflowId: string;
  /** A counter that the page raises whenever its form changes. */
  draftRevisionRef: { current: number };
  /** The page's: its requests speak there. */
  notice?: Pick<Notice, 'requests'>;
  enabled?: boolean;
  /** How many requests leave at once: four, where the page doesn't say. */
  concurrency?: number;
  /** Hands on every picture, not only those of the selected task. */
  allTaskPreviews?: boolean;
  /** False: the first query of an accepted request belongs to the operation that sent it. */
  backgroundPolling?: boolean;
  onEvent?: (event: ImageRequestEvent) => void;
  words?: RequestWords;
  /** What got no connection waits for the next press, which sends nothing else. Unless given, it has failed. */
  keepsUnsent?: boolean;
  onPreview?: (task: StoredGenerationTask, images: readonly string[]) => void;
  /** Makes the images to save of a completed reply, such as the tiles of a collage. */
  prepareResult?: (task: PendingImageRequest, reply: unknown) => Promise<ResultImages> | ResultImages;
}

/** With what its requests say last. */
export interface ImageWorkflowView extends Said {
  capability: ImageWorkflowCapability;
  pending: readonly PendingImageRequest[];
  /** Quoted requests that wait for `confirmQuote`. */
  review: ImageWorkflowReview | null;
  busy: boolean;
  /** Requests are leaving. The form may change meanwhile without harm, but a page does better to lock it. */
  isSending: boolean;
}

export const initialWorkflowView: ImageWorkflowView = {
  ...nothingSaid,
  capability: capabilityBeingRead,
  pending: [],
  review: null,
  busy: false,
  isSending: false,
};

export interface WorkflowParts extends TaskParts {
  ledger: ImageRecoveryLedger;
  /** Whether the host can save results at all. */
  canSave: () => boolean;
}

export interface WorkflowSetup {
  account: AccountScopeSnapshot;
  /** Where these change, the page needs another workflow. */
  settings: Pick<
    ImageWorkflowOptions,
    'apiClient' | 'businessMode' | 'pendingWorkflow' | 'capabilityWorkflowId' | 'enabled' | 'backgroundPolling'
  >;
  /** As they are now: a page gives new ones with every rendering. */
  options: () => ImageWorkflowOptions;
  parts: WorkflowParts;
}

/** What the parts of a workflow share: whose work it is, whether it is still wanted, and what its page sees. */
export function createWorkflowRun({ account, settings, options, parts }: WorkflowSetup) {
  const { apiClient, businessMode, pendingWorkflow, capabilityWorkflowId, enabled = true } = settings;
  const { page, workspace } = pendingWorkflow;
  const listeners = new Set<() => void>();
  let isAlive = false;
  let stopListening = () => {};
  let stopWatchingCards = () => {};
  let view = initialWorkflowView;
  /** What the running operation sends. */
  let leavingIds: readonly string[] = [];
  const selection = createSelection(parts.tasks);
  const ends = createBatchEnds();
  const delivery = createEventDelivery({ tasks: parts.tasks, clock: parts.clock, tell: hear });
  const { said, followDraft, expectAnswer, tell, tellTrouble, troubleIsOver } = createRequestNotice({
    voice: options().notice?.requests ?? createVoice(parts.tasks),
    draftRevision: () => options().draftRevisionRef.current,
    isWanted: () => isAlive,
    deliver: delivery.deliver,
  });
  const tasks = {
    loadGenerationTasks: () => parts.tasks.loadGenerationTasks(),
    upsertGenerationTasks: delivery.upsertGenerationTasks,
    writeGenerationTasks: parts.tasks.writeGenerationTasks,
    watchGenerationTasks: parts.tasks.watchGenerationTasks,
  };

  function show(changes: Partial<ImageWorkflowView>): void {
    delivery.deliver();
    if (!isAlive) return;
    view = { ...view, ...changes };
    for (const notify of listeners) notify();
  }

  function isCurrent(): boolean {
    const { session, pendingWorkflow: latest } = options();
    return (
      isAlive &&
      enabled &&
      isAccountScopeCurrent(account) &&
      accountScopeOf(session) === account.accountScope &&
      latest.page === page &&
      latest.workspace === workspace
    );
  }

  function assertCurrent(): void {
    refuseUnless(isCurrent(), '账号或页面已切换，原操作已停止');
  }

  const readLedger = () => parts.ledger.readImageRecoveryLedger(businessMode, account, pendingWorkflow);

  /** Shows and gives the ledger as it is now; where it can't be read, the reason is shown. */
  function publish(): readonly PendingImageRequest[] {
    delivery.deliver();
    try {
      const pending = readLedger();
      const isSending = pending.some((request) => isUnsent(request) && leavingIds.includes(request.id));
      const isKnown = pending === view.pending;
      if (!isKnown || isSending !== view.isSending) show({ pending, isSending });
      return pending;
    } catch (error) {
      tell(errorMessageOf(error), true);
      return [];
    }
  }

  /** A request that hasn't left yet ends with its card. One that has left is followed, and its card comes back. */
  function giveUpUnsent(ids: readonly string[]): void {
    if (!isCurrent()) return;
    try {
      const unsent = readLedger().flatMap((request) =>
        ids.includes(request.id) && isUnsent(request) ? request.id : [],
      );
      if (unsent.length === 0) return;
      parts.ledger.removeImageRecoveryRecords(businessMode, unsent, 'cancel-unconfirmed', account, pendingWorkflow);
      delivery.close(unsent);
    } catch {
      // Nothing leaves from a ledger that can't be read or written.
    }
  }

  const tellEnd = ({ ids, message, hasFailed }: ReturnType<typeof ends.saved>) =>
    tell(message, hasFailed, { tasks: ids, fields: 'all' });

  function hear(events: readonly ImageRequestEvent[]): void {
    if (!isCurrent()) return;
    publish();
    for (const event of events) {
      const { task, state, message } = event;
      // What was wrong with it before.
      troubleIsOver(task.id);
      if (state === 'rejected' || state === 'terminal_failed')
        tellEnd(ends.failed(task, message || task.message || ''));
      else if (message) {
        // Without a message it was only prepared; with one, that has failed. The next press sends it, unless the form changes.
        const fields = isUnsent(task) ? 'all' : [];
        tellTrouble(task.id, message, state === 'awaiting_confirmation', fields);
      }
      options().onEvent?.(event);
    }
    // What a page says of a lost request changes with time alone, also where its look-up brings no news.
    if (events.some(({ state }) => state === 'unknown')) show({});
  }

  return {
    ...parts,
    ...settings,
    tasks,
    account,
    options,
    show,
    tell,
    giveUpUnsent,
    followDraft,
    expectAnswer,
    isCurrent,
    assertCurrent,
    readLedger,
    publish,
    view: () => view,
    subscribe(listener: () => void): () => void {
      listeners.add(listener);
      return () => listeners.delete(listener);
    },
    begin(): void {
      isAlive = true;
      show(initialWorkflowView);
      stopListening = said.subscribe(show);
      stopWatchingCards = parts.tasks.watchClosedTasks(giveUpUnsent);
    },
    end(): void {
      delivery.deliver();
      isAlive = false;
      stopListening();
      stopWatchingCards();
    },

    /** Says which requests leave now, until the work is over. */
    async whileSending(requests: readonly PendingImageRequest[], work: () => Promise<void>): Promise<void> {
      leavingIds = requests.map(({ id }) => id);
      ends.begin(requests);
      publish();
      await work().finally(() => {
        leavingIds = [];
      });
    },

    /** Writes a request into its ledger, and then where the seller sees it. */
    record(task: PendingImageRequest): void {
      parts.ledger.mergeImageRecoveryRecords(businessMode, [task], account, pendingWorkflow);
      tasks.upsertGenerationTasks([task]);
      publish();
    },

    /** `isWhole`: all that was ordered is there. Else its record says what is missing. */
    tellSaved(task: PendingImageRequest, isWhole: boolean): void {
      const end = ends.saved(task);
      tellEnd(isWhole ? end : { ...end, message: task.message ?? '' });
    },

    ...selection,
    select(task: StoredGenerationTask, images: readonly string[]): void {
      delivery.deliver();
      const selected = { ...task, resultImages: [...images] };
      selection.select(selected);
      options().onPreview?.(selected, images);
    },

    /** Several may work on one ledger: each reads it afresh before every step. */
    createCoordinator(independentTaskKey?: string) {
      return createImageRequestCoordinator({
        api: apiClient,
        ledger: parts.ledger,
        clock: parts.clock,
        scope: account,
        businessMode,
        pendingWorkflow,
        capabilityWorkflowId,
        independentTaskKey,
        concurrency: options().concurrency,
        words: options().words,
        keepsUnsent: options().keepsUnsent,
        isClosed: delivery.isClosed,
        isLifecycleCurrent: isCurrent,
        isDraftCurrent: (revision) =>
          isCurrent() && (independentTaskKey !== undefined || options().draftRevisionRef.current === revision),
        ensureOutputDirectory: async (folder) => folder.trim() !== '' && parts.canSave(),
        onTasksChanged(events) {
          assertCurrent();
          const records = events.map(({ task }) => task);
          delivery.add(records, events);
          // The ledger won't hold these: one leaves it next, the other found no room.
          if (events.some(({ state }) => state === 'rejected' || state === 'storage_blocked')) delivery.deliver();
        },
        onLeaving: (request) => delivery.add([request]),
      });
    },
  };
}

export type WorkflowRun = ReturnType<typeof createWorkflowRun>;
