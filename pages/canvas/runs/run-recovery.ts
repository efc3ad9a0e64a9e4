import type { Clock } from '../../core/tasks/clock.ts';
import { createRecoveryPollThrottle } from '../../core/tasks/restore/poll-throttle.ts';
import type { CanvasDocumentBase } from '../document/document.ts';
import { isNodeBusy } from '../document/node-reading.ts';
import { type NodeRuns, reconnecting } from './node-runs.ts';
import type { RunEntry } from './run-journal.ts';

const sweepPauseMs = 15_000;

/** So long may a request that got no answer still be on its way. */
const lateArrivalMs = 300_000;

interface RunRecoveryParts {
  document: CanvasDocumentBase;
  runs: NodeRuns;
  clock: Clock;
  onQuotaChanged: () => void;
}

/** Finds the runs again that nobody follows: after a lost answer, a restart, or a start on another computer. */
export function createRunRecovery({ document, runs, clock, onQuotaChanged }: RunRecoveryParts) {
  const pacing = createRecoveryPollThrottle(clock.now);
  /** When the service first showed no run for a request that got no answer. */
  const missingSince = new Map<string, number>();
  const isGivenUp = (nodeId: string) => clock.now() - (missingSince.get(nodeId) ?? clock.now()) >= lateArrivalMs;

  async function takeUp(nodeId: string, runId: string): Promise<void> {
    runs.stopFollowing(nodeId);
    if (await runs.askWhetherOver(nodeId, runId)) await runs.finish(nodeId);
    else void runs.follow(nodeId, runId);
  }

  /**
   * The service may still be working on the request, and shows nothing until it has. Nothing is saved on the canvas for
   * this: a raised revision could make it refuse a run that is on its way.
   */
  async function lookForRun(entry: RunEntry): Promise<void> {
    const { nodeId } = entry;
    if (!(await document.reload())) return;
    const node = document.nodeOf(nodeId);
    if (node?.active_run) {
      runs.remember({ ...entry, runId: node.active_run });
      await takeUp(nodeId, node.active_run);
    } else if (node && isNodeBusy(node)) {
      missingSince.delete(nodeId);
    } else if (!missingSince.has(nodeId)) {
      missingSince.set(nodeId, clock.now());
    } else if (isGivenUp(nodeId)) {
      // It never arrived, or its run has ended by now.
      missingSince.delete(nodeId);
      runs.forget(nodeId);
      onQuotaChanged();
    }
  }

  /** Looks for the card's run once. */
  async function recoverGeneration(nodeId: string): Promise<void> {
    const entry = runs.entryOf(nodeId);
    const runId = entry ? entry.runId : document.nodeOf(nodeId)?.active_run;
    const isHeld = document.state.getState().submittingNodeIds.has(nodeId);
    if (!document.isOpen() || isHeld || !(entry || runId)) return;
    const end = runs.hold(nodeId);
    try {
      if (runId) await takeUp(nodeId, runId);
      else if (entry) await lookForRun(entry);
      const { notice, recoveryNodeIds } = document.state.getState();
      if (notice === reconnecting && recoveryNodeIds.size === 0) document.show({ notice: '' });
    } catch {
      document.show({ notice: reconnecting });
    } finally {
      end();
    }
  }

  function sweep(): void {
    const { nodes, submittingNodeIds } = document.state.getState();
    for (const node of nodes) {
      const isOpen = runs.entryOf(node.id) || (isNodeBusy(node) && node.active_run);
      const isLookedAfter = runs.isFollowed(node.id) || submittingNodeIds.has(node.id);
      if (!isOpen || isLookedAfter || !(isGivenUp(node.id) || pacing.begin(node.id))) continue;
      // Every try counts as a failed one: so they get rarer.
      void recoverGeneration(node.id).finally(() => pacing.finish(node.id, true));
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
