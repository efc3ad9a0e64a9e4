import { isRefusal, refusal } from '../../core/api/transport/reply-envelope.ts';
import { ApiRequestError } from '../../core/base/request-errors.ts';
import type { Clock } from '../../core/tasks/clock.ts';
import type { CanvasRun } from '../document/canvas-records.ts';
import type { CanvasDocumentBase } from '../document/document.ts';
import type { DeliverKeyframes } from '../video-actions/keyframe-images.ts';
import type { OpenRuns } from './open-runs.ts';
import type { RunEntry } from './run-journal.ts';
import { isCanvasRun, isRunOver } from './run-records.ts';

export const reconnecting = '正在恢复连接';

const pollMs = 4_000;
const latePollMs = 60_000;
const lateAfterMs = 1_200_000;

interface FollowParts {
  document: CanvasDocumentBase;
  openRuns: OpenRuns;
  deliverKeyframes: DeliverKeyframes;
  clock: Clock;
  /** Points were charged or given back. */
  onQuotaChanged: () => void;
}

/** Follows runs that the service has named, to their end. */
export function createRunFollower(parts: FollowParts) {
  const { document, openRuns, deliverKeyframes, clock, onQuotaChanged } = parts;
  const { apiClient, canvasId, state } = document;
  /** One for each card. */
  const loops = new Map<string, symbol>();

  const showRun = (run: CanvasRun) => document.show({ runs: { ...state.getState().runs, [run.node_id]: run } });

  /** Fails without a usable answer. */
  async function askWhetherOver(nodeId: string, runId: string): Promise<boolean> {
    try {
      const run = await apiClient.refreshCanvasRun(canvasId, runId);
      const isAnswer = isCanvasRun(run) && run.run_id === runId && run.node_id === nodeId;
      if (!isAnswer || (run.canvas_id && run.canvas_id !== canvasId)) throw new Error(reconnecting);
      showRun(run);
      return isRunOver(run);
    } catch (error) {
      // The service has no such run, so nothing can come of it any more.
      if (error instanceof ApiRequestError && error.status === 404) return true;
      throw error;
    }
  }

  /** A grid stays open until its other cards have their pictures too: it is taken up again like a run that got lost. */
  async function settle(entry: RunEntry): Promise<void> {
    if (await deliverKeyframes(entry)) openRuns.forget(entry);
    else openRuns.markFound(entry.nodeId);
  }

  /** The service has put the result on the card, or its failure. */
  async function finish(nodeId: string, runId: string): Promise<void> {
    const entry = openRuns.entryOf(nodeId);
    // The card has begun its next run.
    if (entry && entry.runId !== runId) return;
    if (entry) await settle(entry);
    // Until then the card looks as if nobody followed its run.
    await document.reload();
    loops.delete(nodeId);
    if (document.isWanted()) onQuotaChanged();
  }

  async function follow(nodeId: string, runId: string): Promise<void> {
    const loop = Symbol(runId);
    loops.set(nodeId, loop);
    openRuns.markFound(nodeId);
    const startedAt = clock.now();
    while (true) {
      await clock.pause(clock.now() - startedAt > lateAfterMs ? latePollMs : pollMs);
      if (!document.isOpen() || loops.get(nodeId) !== loop) return;
      try {
        if (!(await askWhetherOver(nodeId, runId))) continue;
        if (!document.isWanted() || loops.get(nodeId) !== loop) return;
        await finish(nodeId, runId);
        if (loops.get(nodeId) === loop) loops.delete(nodeId);
        return;
      } catch {
        // Asked again in a moment.
      }
    }
  }

  return {
    showRun,
    follow,
    settle,
    finish,
    isFollowed: (nodeId: string) => loops.has(nodeId),

    /** Asks at once, and goes on from there. */
    async takeUp(nodeId: string, runId: string): Promise<void> {
      loops.delete(nodeId);
      const isOver = openRuns.isOver({ nodeId, runId }) || (await askWhetherOver(nodeId, runId));
      if (isOver) await finish(nodeId, runId);
      else void follow(nodeId, runId);
    },

    async refreshRun(nodeId: string): Promise<void> {
      const run = state.getState().runs[nodeId];
      if (!run) return;
      try {
        await askWhetherOver(nodeId, run.run_id);
      } catch (error) {
        document.handleFailure(error, '状态查询失败');
      }
    },

    async cancelRun(nodeId: string): Promise<boolean> {
      const run = state.getState().runs[nodeId];
      if (!run) return false;
      try {
        const reply = await apiClient.cancelCanvasRun(canvasId, run.run_id);
        if (!document.isWanted()) return false;
        const entry = openRuns.entryOf(nodeId);
        // The answer was slow, and the card has begun its next run.
        if (entry && entry.runId !== run.run_id) return true;
        if (!isCanvasRun(reply) && isRefusal(reply)) throw refusal(reply);
        if (isCanvasRun(reply)) showRun(reply);
        // Otherwise it is followed until the service has stopped it.
        if (isCanvasRun(reply) && isRunOver(reply)) await finish(nodeId, run.run_id);
        else await document.reload();
        return true;
      } catch (error) {
        document.handleFailure(error, '取消失败');
        return false;
      }
    },
  };
}

export type RunFollower = ReturnType<typeof createRunFollower>;
