import { runWithConcurrency } from '../concurrency.ts';
import { unlessClaimed, whileClaimed } from '../poll-claims.ts';
import type { SavePress } from '../saving/save-press.ts';
import { whilePressed } from '../saving/saving-turns.ts';
import type { ImageRequestCoordinator } from './coordinator.ts';
import { isToBeFollowed } from './pending-request.ts';
import type { ImageRequestEvent, ImageRequestState, ImageWorkflowReview } from './request-events.ts';
import { errorMessageOf, refusalReason } from './request-messages.ts';
import type { ResultSaver } from './save-terminal-result.ts';
import { withoutSaved } from './saved-from-card.ts';
import type { WorkflowRun } from './workflow-run.ts';

/** How long to wait before a request is asked about again. */
export function requeryDelayMs(failuresInRow: number, sinceFirstRecoveryMs: number): number {
  const base = sinceFirstRecoveryMs >= 900_000 ? 60_000 : 3_000;
  const backOff = failuresInRow === 0 ? 0 : 3_000 * 2 ** Math.min(failuresInRow - 1, 7);
  return Math.max(base, Math.min(backOff, 300_000));
}

/** How often a batch that is still being sent is looked through for requests that can be followed already. */
const batchPauseMs = 60_000;

interface EventHandling {
  coordinator: ImageRequestCoordinator;
  /** False: an accepted request isn't asked about at once, but after a pause. */
  followUp?: boolean;
  /** The caller keeps other loops away from the task already. */
  holdsClaim?: boolean;
  /** The seller has asked for the files. */
  press?: SavePress;
}

/** Follows requests that have left until they are saved, failed or refused. Each has one timer at most. */
export function createFollowUp(run: WorkflowRun, { saveTerminalResult }: ResultSaver) {
  const timers = new Map<string, symbol>();
  const failuresInRow = new Map<string, number>();
  const firstRecoveries = new Map<string, number>();
  const recovering = new Set<string>();

  /** Sends what was quoted and follows it. The first pictures of a long batch come while the last requests still leave. */
  async function sendQuoted(
    { reviewKey }: ImageWorkflowReview,
    coordinator: ImageRequestCoordinator,
    onReady?: () => Promise<void>,
  ): Promise<void> {
    let isSending = true;
    const followMeanwhile = async (): Promise<void> => {
      await run.clock.pause(batchPauseMs);
      if (!isSending) return;
      followLeftRequests();
      await followMeanwhile();
    };
    void followMeanwhile();
    const events = await coordinator.confirm(reviewKey, onReady).finally(() => {
      isSending = false;
    });
    await handleImageRequestEvents(events, { coordinator });
  }

  const isPending = (id: string) => run.readLedger().some((request) => request.id === id);

  /** Acts on what a coordinator has found out. */
  async function handleImageRequestEvents(events: readonly ImageRequestEvent[], handling: EventHandling) {
    const { coordinator, followUp = true, holdsClaim = false, press } = handling;
    const forAnswers = { ...handling, followUp: false };
    const idsOf = (...states: ImageRequestState[]) =>
      events.filter(({ state }) => states.includes(state)).map(({ task }) => task.id);
    run.assertCurrent();

    const finished = events.filter(({ state }) => state === 'result_ready' || state === 'terminal_failed');
    const save = (event: ImageRequestEvent) => {
      const saving = () => saveTerminalResult(event, coordinator, press);
      return holdsClaim ? saving() : whileClaimed(event.taskId ?? '', saving);
    };
    await runWithConcurrency(finished, save, { assertCurrent: run.assertCurrent });

    for (const id of idsOf('query_paused', 'unknown', 'storage_blocked')) scheduleRequery(id, true);
    for (const id of idsOf('result_ready', 'terminal_failed', 'rejected')) {
      if (idsOf('result_ready').includes(id) && isPending(id)) scheduleRequery(id, true);
      else forget(id);
    }

    // The service has refused these: a look-up tells at once whether that is their end. In a long batch it may have told.
    const isRefused = ({ state, task }: ImageRequestEvent) =>
      state === 'unknown' && task.details?.[refusalReason] && isPending(task.id);
    const refused = followUp ? events.filter(isRefused) : [];
    if (refused.length > 0) {
      const answers = await coordinator.recover(refused.map(({ task }) => task.id));
      await handleImageRequestEvents(answers, forAnswers);
    }

    const accepted = idsOf('accepted').filter(isPending);
    if (!followUp) {
      for (const id of accepted) scheduleRequery(id);
    } else if (run.backgroundPolling ?? true) {
      void recoverInBackground(accepted);
    } else if (accepted.length > 0) {
      const answers = await coordinator.recover(accepted);
      await handleImageRequestEvents(answers, forAnswers);
    }
  }

  /** Never fails: what goes wrong is shown, and tried again later. */
  function recoverInBackground(ids: readonly string[], isWanted = false): Promise<unknown> {
    const recover = (id: string) => recoverPendingInBackground(id, isWanted);
    return runWithConcurrency(ids, recover, { assertCurrent: run.assertCurrent }).catch(() => {});
  }

  /** `isWanted`: the seller asks for it, so it waits for another loop that follows the task instead of giving way. */
  async function recoverPendingInBackground(id: string, isWanted = false): Promise<void> {
    if (!run.isCurrent() || recovering.has(id)) return;
    recovering.add(id);
    try {
      const request = run.readLedger().find((pending) => pending.id === id);
      if (!request || !isToBeFollowed(request) || withoutSaved(run, [request]).length === 0) {
        // The history page may have closed it.
        run.publish();
        return;
      }
      if (!firstRecoveries.has(id)) firstRecoveries.set(id, run.clock.now());
      const { taskId } = request;
      const recover = async () => {
        // Whoever followed the task until now may have ended it.
        if (!isPending(id)) return;
        const coordinator = run.createCoordinator();
        const events = await coordinator.recover([id]);
        await handleImageRequestEvents(events, { coordinator, followUp: false, holdsClaim: Boolean(taskId) });
      };
      if (!taskId) await recover();
      else if (isWanted) await whileClaimed(taskId, recover);
      else if (!(await unlessClaimed(taskId, recover))) scheduleRequery(id);
    } catch (error) {
      if (!run.isCurrent()) return;
      run.tell(errorMessageOf(error), false, { tasks: [id] });
      scheduleRequery(id, true);
    } finally {
      recovering.delete(id);
    }
  }

  function scheduleRequery(id: string, hasFailed = false): void {
    if (!run.isCurrent() || timers.has(id)) return;
    const now = run.clock.now();
    const first = firstRecoveries.get(id) ?? now;
    const failures = hasFailed ? (failuresInRow.get(id) ?? 0) + 1 : 0;
    const timer = Symbol(id);
    firstRecoveries.set(id, first);
    failuresInRow.set(id, failures);
    timers.set(id, timer);
    void run.clock.pause(requeryDelayMs(failures, now - first)).then(() => {
      if (timers.get(id) !== timer) return;
      timers.delete(id);
      void recoverPendingInBackground(id);
    });
  }

  /** Requests that have left and that nobody follows, because their operation has broken off or still goes on. */
  function followLeftRequests(): void {
    for (const request of run.publish()) {
      if (isToBeFollowed(request) && !recovering.has(request.id)) scheduleRequery(request.id);
    }
  }

  function forget(id: string): void {
    timers.delete(id);
    failuresInRow.delete(id);
    firstRecoveries.delete(id);
  }

  return {
    sendQuoted,
    handleImageRequestEvents,
    followLeftRequests,
    recoverInBackground,
    isRecovering: (id: string) => recovering.has(id),

    /** The seller's wish starts the pauses anew. */
    recoverNow(ids: readonly string[]): Promise<unknown> {
      run.expectAnswer();
      for (const id of ids) if (!recovering.has(id)) forget(id);
      return recoverInBackground(ids, true);
    },

    /** Saves what the service has made, also while the program is trying the same on a drive that has gone. */
    async bring(id: string, press: SavePress): Promise<void> {
      const taskId = run.readLedger().find((request) => request.id === id)?.taskId ?? '';
      await whilePressed(taskId, async () => {
        if (!run.isCurrent() || !isPending(id)) return;
        run.expectAnswer();
        const coordinator = run.createCoordinator();
        const events = await coordinator.recover([id]);
        await handleImageRequestEvents(events, { coordinator, followUp: false, holdsClaim: true, press });
      });
    },

    end: () => timers.clear(),
  };
}

export type FollowUp = ReturnType<typeof createFollowUp>;
