import type { OutfitDiagnosticEvent } from '../../../bridge/cloud.ts';
import { messageForSeller } from '../../core/api/error-texts/message-for-seller.ts';
import { accountScopeOf, isAccountScopeCurrent } from '../../core/base/account-scope.ts';
import { isRecord } from '../../core/base/read-first.ts';
import { Refusal } from '../../core/base/refusal.ts';
import { recordOrEmpty } from '../../core/base/reply-readers.ts';
import type { StoredGenerationTask } from '../../core/base/stored-generation-task.ts';
import { isAt } from '../../core/base/task-states.ts';
import { refuseUnless } from '../../core/contracts/refuse-unless.ts';
import { createEventDelivery } from '../../core/tasks/image-requests/event-delivery.ts';
import { leftRequest, mayHaveLeft } from '../../core/tasks/image-requests/pending-request.ts';
import { errorStatusOf } from '../../core/tasks/image-requests/request-messages.ts';
import { isInTaskList } from '../../core/tasks/image-requests/task-store-match.ts';
import { createRequestNotice } from '../../core/tasks/request-notice.ts';
import { isGenerationTaskFresh } from '../../core/tasks/store/task-records.ts';
import { storageBlocked } from './journal.ts';
import { type OutfitLegacyPendingRequest, sentBody } from './pending-outfit.ts';
import {
  initialOutfitLegacyView,
  type OutfitEventState,
  type OutfitLegacyEvent,
  type OutfitLegacySetup,
  type OutfitLegacyView,
} from './road-view.ts';

type Changes = Partial<OutfitLegacyPendingRequest>;

/** What the steps of this road share: whose work it is, its journal, and what the page sees of it. */
export function createOutfitLegacyRun(setup: OutfitLegacySetup) {
  const { account, businessMode, page, options, parts } = setup;
  const owner = { account, businessMode, page };
  const listeners = new Set<() => void>();
  let view = initialOutfitLegacyView;
  let isAlive = false;
  let isBlocked = false;
  let stopWatching = () => {};
  const delivery = createEventDelivery<OutfitLegacyEvent>({ tasks: parts.tasks, clock: parts.clock, tell: hear });
  const notice = createRequestNotice({
    voice: options().notice.requests,
    draftRevision: () => options().draftRevisionRef.current,
    isWanted: () => isAlive,
    deliver: delivery.deliver,
  });

  function show(changes: Partial<OutfitLegacyView>): void {
    if (!isAlive) return;
    view = { ...view, ...changes };
    for (const notify of listeners) notify();
  }

  function isCurrent(): boolean {
    const { session } = options();
    const isSignedIn = Boolean(session?.access_token) && accountScopeOf(session) === account.accountScope;
    return isAlive && isSignedIn && isAccountScopeCurrent(account);
  }

  function assertCurrent(): void {
    refuseUnless(isCurrent(), '账号或页面已切换，请在原账号恢复换装任务');
  }

  const readRecords = () => parts.journal.readOutfitLegacyPending(businessMode, account, page);
  const recordOf = (id: string) => readRecords().find((record) => record.id === id);

  function write(records: readonly OutfitLegacyPendingRequest[], step: 'adds' | 'sends' | 'follows'): void {
    assertCurrent();
    try {
      const pending = parts.journal.writeOutfitLegacyPending(owner, records, step);
      isBlocked = false;
      show({ pending });
    } catch (error) {
      if (error instanceof Refusal && error.code === storageBlocked) isBlocked = true;
      throw error;
    }
  }

  /** A picture that hasn't left yet ends with its card. One that has left is followed, and its card comes back. */
  function giveUpUnsent(ids: readonly string[]): void {
    if (!isCurrent()) return;
    try {
      const records = readRecords();
      const unsent = records.filter((record) => ids.includes(record.id) && !mayHaveLeft(record));
      if (unsent.length === 0) return;
      write(
        records.filter((record) => !unsent.includes(record)),
        'follows',
      );
      delivery.close(unsent.map(({ id }) => id));
    } catch {
      // Nothing leaves from a journal that can't be read or written.
    }
  }

  function hear(events: readonly OutfitLegacyEvent[]): void {
    if (isCurrent()) for (const event of events) options().onEvent?.(event);
  }

  /**
   * As the seller's list of tasks gets it: without the body, which nobody reads there. What is older than the list keeps
   * its records counts from now on, since it isn't finished.
   */
  function listed(record: OutfitLegacyPendingRequest): OutfitLegacyPendingRequest {
    const { [sentBody]: _body, ...details } = record.details ?? {};
    const now = parts.clock.now();
    if (isGenerationTaskFresh(record, now)) return { ...record, details };
    const outfitOriginalCreatedAt = record.createdAt ?? '';
    return { ...record, createdAt: new Date(now).toISOString(), details: { ...details, outfitOriginalCreatedAt } };
  }

  /** While the program tries to save a picture, or has failed to, the seller may have saved it on another page. */
  function isSavedElsewhere(record: OutfitLegacyPendingRequest): boolean {
    if (!isAt(record, 'made', 'unsaved')) return false;
    const task = parts.tasks.loadGenerationTasks().find(({ id }) => id === record.id);
    return task !== undefined && task.taskId === record.taskId && isAt(task, 'saved');
  }

  /** On a drive that hangs the program's own try may never end, and until then the picture would be in work. */
  function letGoOfSaved(): void {
    if (!isCurrent()) return;
    try {
      const records = readRecords();
      const open = records.filter((record) => !isSavedElsewhere(record));
      if (open.length < records.length) write(open, 'follows');
    } catch {
      // Whoever works with the journal says so.
    }
  }

  return {
    ...setup,
    ...parts,
    ...notice,
    view: () => view,
    subscribe(listener: () => void): () => void {
      listeners.add(listener);
      return () => listeners.delete(listener);
    },
    show,
    isCurrent,
    assertCurrent,
    readRecords,
    recordOf,
    giveUpUnsent,
    begin(): void {
      isAlive = true;
      show(initialOutfitLegacyView);
      letGoOfSaved();
      const stops = [parts.tasks.watchClosedTasks(giveUpUnsent), parts.tasks.watchGenerationTasks(letGoOfSaved)];
      stopWatching = () => {
        for (const stop of stops) stop();
      };
    },
    end(): void {
      delivery.deliver();
      stopWatching();
      isAlive = false;
    },

    /** Stops a batch whose journal can't be written. The next one tries it anew: only that tells whether there is room. */
    assertStorage(): void {
      refuseUnless(!isBlocked, '原请求存储异常，已停止后续提交');
    },

    add(records: readonly OutfitLegacyPendingRequest[], replaced: readonly string[] = []): void {
      write([...readRecords().filter(({ id }) => !replaced.includes(id)), ...records], 'adds');
      delivery.upsertGenerationTasks(records.map(listed));
    },

    /**
     * Writes down a step of a request, and gives its record. Nothing for one that has left the journal: that was its end,
     * and a late reply doesn't bring it back.
     */
    updateOutfitLegacyRequest(
      id: string,
      state: OutfitEventState,
      changes: Changes,
    ): OutfitLegacyPendingRequest | undefined {
      assertCurrent();
      const records = readRecords();
      const before = records.find((record) => record.id === id);
      if (!before) return undefined;
      // Most answers about a running task say nothing new.
      if (Object.entries(changes).every(([name, value]) => value === before[name as keyof Changes])) return before;
      const after = { ...before, ...changes };
      refuseUnless(mayBecome(before, after), '不能更改已保留的原换装请求');
      const leaves =
        before.generationSubmissionState === 'unconfirmed' && after.generationSubmissionState === 'unknown';
      const others = records.map((record) => (record === before ? after : record));
      write(others, leaves || !mayHaveLeft(after) ? 'sends' : 'follows');
      const { message = '' } = after;
      delivery.add([listed(after)], [{ task: structuredClone(after), state, message }]);
      return after;
    },

    /** Lets unsent or refused requests go. The list of tasks keeps them, and says why. */
    drop(ids: readonly string[], state: OutfitEventState | undefined, changes: Changes): void {
      if (ids.length === 0) return;
      const records = readRecords();
      const leaving = records.filter(({ id }) => ids.includes(id));
      const told = leaving.map((record): OutfitLegacyPendingRequest => ({ ...record, ...changes }));
      // The list first: after a crash in between, the record is still here.
      delivery.upsertGenerationTasks(told.map(listed));
      write(
        records.filter((record) => !leaving.includes(record)),
        'follows',
      );
      if (state) hear(told.map((task) => ({ task, state, message: task.message ?? '' })));
    },

    /** Lets a finished request go, once the seller's list shows its outcome. */
    settleOutfitLegacyRequest(id: string): void {
      assertCurrent();
      delivery.deliver();
      const records = readRecords();
      const record = records.find((one) => one.id === id);
      if (!record) return;
      const isListed = () => isInTaskList(record, parts.tasks.loadGenerationTasks(), parts.clock.now());
      // Its card may have been taken away meanwhile.
      if (!isListed()) delivery.upsertGenerationTasks([listed(record)]);
      refuseUnless(isListed(), '换装结果尚未完整写入历史，原结果已保留');
      write(
        records.filter((one) => one !== record),
        'follows',
      );
    },

    /** The whole journal, as the seller's list has it. */
    mirror(): readonly OutfitLegacyPendingRequest[] {
      const records = readRecords();
      show({ pending: records });
      if (records.length > 0) delivery.upsertGenerationTasks(records.map(listed).map(leftRequest));
      return records;
    },

    keepInList: (task: StoredGenerationTask) => delivery.upsertGenerationTasks([task]),

    preview(task: StoredGenerationTask, images: readonly string[]): void {
      delivery.deliver();
      parts.keepPreviews(task.id, images, account.accountScope);
      options().onPreview?.(structuredClone(task), images);
    },

    sendOutfitDiagnostic(
      { id, selectedClientModel: model }: OutfitLegacyPendingRequest,
      phase: OutfitDiagnosticEvent['phase'],
      error: unknown,
    ): void {
      const { code } = recordOrEmpty(isRecord(error) ? error.payload : undefined);
      const isPlain = typeof code === 'string' && /^[\w-]{1,48}$/.test(code);
      parts.report({ requestId: id, model, phase, status: errorStatusOf(error), code: isPlain ? code : 'unknown' });
    },

    showError(error: unknown): void {
      if (isCurrent()) notice.tell(messageForSeller(error), true);
    },
  };
}

export type OutfitLegacyRun = ReturnType<typeof createOutfitLegacyRun>;

/** A request stays what it was when it was written down, and what has left can't be made unsent. */
function mayBecome(before: OutfitLegacyPendingRequest, after: OutfitLegacyPendingRequest): boolean {
  const kept = before.details?.[sentBody];
  return (
    JSON.stringify(before.regenerateRequest) === JSON.stringify(after.regenerateRequest) &&
    before.generationBatchId === after.generationBatchId &&
    (!before.taskId || before.taskId === after.taskId) &&
    (kept === undefined || kept === after.details?.[sentBody]) &&
    !(mayHaveLeft(before) && !mayHaveLeft(after))
  );
}
