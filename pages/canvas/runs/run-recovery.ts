import type { Clock } from '../../core/tasks/clock.ts';
import { createRecoveryPollThrottle } from '../../core/tasks/older-requests/poll-throttle.ts';
import { isLocalNode } from '../document/canvas-records.ts';
import type { CanvasDocumentBase } from '../document/document.ts';
import { isNodeBusy } from '../document/node-reading.ts';
import { type RunFollower, reconnecting } from './follow-runs.ts';
import type { OpenRuns } from './open-runs.ts';
import type { RunEntry } from './run-journal.ts';
import { hasNewResult } from './run-records.ts';

const sweepPauseMs = 15_000;

/** So long may a request that got no answer still be on its way. */
const lateArrivalMs = 300_000;

interface RecoveryParts {
  document: CanvasDocumentBase;
  openRuns: OpenRuns;
  follower: RunFollower;
  clock: Clock;
  onQuotaChanged: () => void;
}

/** Finds the runs again that nobody follows: after a lost answer, a restart, or a start on another computer. */
export function createRunRecovery(parts: RecoveryParts) {
  const { document, openRuns, follower, clock, onQuotaChanged } = parts;
  const pacing = createRecoveryPollThrottle(clock.now);
  const looking = new Set<string>();
  /** When the service first showed no run for a request that got no answer, by the id of the request. */
  const missingSince = new Map<string, number>();

  function isGivenUp(entry: RunEntry | undefined): boolean {
    const since = entry && missingSince.get(entry.request.client_op_id);
    return since !== undefined && clock.now() - since >= lateArrivalMs;
  }

  /**
   * The service may still be working on the request, and shows nothing until it has. Nothing is saved on the canvas for
   * this: a raised revision could make it refuse a run that is on its way.
   */
  async function lookForRun(entry: RunEntry): Promise<void> {
    const { nodeId, request } = entry;
    if (!(await document.reload())) return;
    const node = document.nodeOf(nodeId);
    if (node?.active_run) {
      openRuns.nameRun(entry, node.active_run);
      await follower.takeUp(nodeId, node.active_run);
      return;
    }
    if (node && isNodeBusy(node)) {
      missingSince.delete(request.client_op_id);
      return;
    }
    const hasEnded = openRuns.isSettled(nodeId) || (node !== undefined && hasNewResult(node, entry));
    if (!hasEnded && !missingSince.has(request.client_op_id)) {
      missingSince.set(request.client_op_id, clock.now());
    } else if (hasEnded || isGivenUp(entry)) {
      // Otherwise it never arrived, or has ended without a trace.
      missingSince.delete(request.client_op_id);
      await follower.settle(entry);
      onQuotaChanged();
    }
  }

  const isLookedAfter = (nodeId: string) =>
    looking.has(nodeId) || document.state.getState().submittingNodeIds.has(nodeId);

  /** Looks for the card's run once. */
  async function recoverGeneration(nodeId: string): Promise<void> {
    const entry = openRuns.entryOf(nodeId);
    const node = document.nodeOf(nodeId);
    const runId = entry ? entry.runId : node?.active_run;
    if (!document.isOpen() || isLookedAfter(nodeId) || !(entry || (node && isNodeBusy(node)))) return;
    looking.add(nodeId);
    try {
      if (runId) await follower.takeUp(nodeId, runId);
      else if (entry) await lookForRun(entry);
      // Started elsewhere, and not named yet when the canvas was read.
      else await document.reload();
      const { notice, recoveryNodeIds } = document.state.getState();
      if (notice === reconnecting && recoveryNodeIds.size === 0) document.show({ notice: '' });
    } catch {
      document.show({ notice: reconnecting });
    } finally {
      looking.delete(nodeId);
    }
  }

  /** A card may have been deleted while nobody knew what became of its run. */
  function sweep(): void {
    const { nodeById } = document.state.getState();
    for (const id of new Set([...nodeById.keys(), ...openRuns.nodeIds()])) {
      const entry = openRuns.entryOf(id);
      const node = nodeById.get(id);
      const isOpen = entry || (node && isNodeBusy(node) && !isLocalNode(id) && !document.awaitingIds.has(id));
      if (!isOpen || follower.isFollowed(id) || isLookedAfter(id) || !(isGivenUp(entry) || pacing.begin(id))) continue;
      // Every try counts as a failed one: so they get rarer.
      void recoverGeneration(id).finally(() => pacing.finish(id, true));
    }
  }

  return {
    recoverGeneration,

    /** Goes on until the canvas is closed. */
    async start(): Promise<void> {
      while (document.isOpen()) {
        sweep();
        await clock.pause(sweepPauseMs);
      }
    },
  };
}
