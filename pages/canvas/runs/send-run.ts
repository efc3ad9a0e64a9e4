import { refuseFullDisk } from '../../core/base/full-disk.ts';
import { type Fields, isRecord } from '../../core/base/read-first.ts';
import { isRefused } from '../../core/base/request-errors.ts';
import { canvasErrorText, canvasRevisionConflict } from '../document/canvas-error-text.ts';
import type { CanvasRun } from '../document/canvas-records.ts';
import type { CanvasDocumentBase } from '../document/document.ts';
import type { LayoutSaving } from '../document/layout-saving.ts';
import { otherGridNodeIds } from '../video-actions/keyframe-images.ts';
import { type RunFollower, reconnecting } from './follow-runs.ts';
import type { OpenRuns } from './open-runs.ts';
import type { RunEntry } from './run-journal.ts';
import { isCanvasRun, isRunOver, runSnapshot } from './run-records.ts';

interface SendParts {
  document: CanvasDocumentBase;
  layout: LayoutSaving;
  openRuns: OpenRuns;
  follower: RunFollower;
}

export interface RunReply {
  run: CanvasRun;
  /** The service knew the request: it has changed nothing. */
  replayed?: boolean;
}

export const underWay = '任务正在处理中';

/**
 * Sends the paid runs of the cards. A run is written down and read back before it leaves, and leaves once. What has left is
 * only looked up, until it is over or the service says that it was never taken on.
 */
export function createRunSender({ document, layout, openRuns, follower }: SendParts) {
  const { apiClient, canvasId, state } = document;

  async function prepare(nodeId: string, ready: () => Fields | undefined): Promise<RunEntry | undefined> {
    if (!document.isWanted()) return undefined;
    try {
      const mark = await document.nextChange();
      document.checkHeld(nodeId);
      const settings = ready();
      if (settings) {
        const change = { editor_state: settings, ...mark };
        const reply = await apiClient.patchCanvasNode(canvasId, nodeId, change);
        document.raiseRevision();
        document.takeNode(reply);
      }
      // Who has left the canvas orders nothing, and finds his instruction on the card.
      if (!document.isOpen()) return undefined;
      await refuseFullDisk();
      // The canvas may have been read again.
      const request = await document.nextChange();
      ready();
      const { nodeById, edges } = state.getState();
      const node = nodeById.get(nodeId);
      // It may have been started elsewhere, or the canvas been closed.
      if (!document.isOpen() || !node || node.active_run) return undefined;
      const otherNodeIds = otherGridNodeIds(node, document.heldNodes());
      const entry = { nodeId, request, snapshot: runSnapshot(node, edges, nodeById, otherNodeIds) };
      openRuns.remember(entry);
      return entry;
    } catch (error) {
      document.handleFailure(error, '任务提交失败');
      return undefined;
    }
  }

  /** Between the journal and this request nothing is waited for. */
  async function leave(entry: RunEntry): Promise<RunReply | undefined> {
    const { nodeId, request } = entry;
    try {
      const reply = await apiClient.runCanvasNode(canvasId, nodeId, request);
      if (!document.isWanted()) return undefined;
      if (isRecord(reply) && isCanvasRun(reply.run)) {
        accept(entry, reply.run, reply.replayed === true);
      } else {
        openRuns.markUncertain(nodeId);
        document.show({ notice: underWay });
      }
      return reply as RunReply;
    } catch (error) {
      if (document.isWanted()) endUnaccepted(entry, error);
      return undefined;
    }
  }

  function accept(entry: RunEntry, run: CanvasRun, isReplayed: boolean): void {
    const { nodeId } = entry;
    if (!isReplayed) document.raiseRevision();
    follower.showRun(run);
    document.updateNode(nodeId, (node) => ({ ...node, active_run: run.run_id }));
    for (const id of [nodeId, ...(entry.snapshot.otherNodeIds ?? [])]) {
      document.updateNode(id, (node) => ({ ...node, status: 'running' }));
    }
    try {
      openRuns.nameRun(entry, run.run_id);
    } catch (error) {
      // Without its id the run is found through its card.
      document.show({ notice: canvasErrorText(error) });
    }
    if (isRunOver(run)) follower.finish(nodeId, run.run_id).catch(() => document.show({ notice: reconnecting }));
    else void follower.follow(nodeId, run.run_id);
  }

  /** A refusal ends the run. Without an answer it may be on its way to being charged. */
  function endUnaccepted(entry: RunEntry, error: unknown): void {
    document.handleFailure(error, '任务提交失败');
    if (isRefused(error, 'canvasRun')) {
      try {
        openRuns.forget(entry);
      } catch (cause) {
        document.show({ notice: canvasErrorText(cause) });
      }
    } else {
      openRuns.markUncertain(entry.nodeId);
      document.show({ notice: reconnecting });
    }
    if (!canvasRevisionConflict(error)) void document.reload();
  }

  return {
    /**
     * Sends what the card holds, in the turn that it takes at once: what is changed from now on comes after it. `ready` gives
     * new settings, which are saved in the same turn, or fails with the reason why nothing may be sent.
     */
    async send(nodeId: string, ready: () => Fields | undefined): Promise<RunReply | undefined> {
      // Begun before the turn: inside it the layout would wait for ever.
      const isLayoutSaved = layout.flushLayout();
      return document.turn(async () => {
        const entry = (await isLayoutSaved) && (await prepare(nodeId, ready));
        return entry ? leave(entry) : undefined;
      });
    },

    /** Costs nothing and changes nothing. */
    async tryOut(nodeId: string): Promise<unknown> {
      if (!(await layout.flushLayout())) return undefined;
      try {
        return await apiClient.runCanvasNode(canvasId, nodeId, { dry_run: true });
      } catch (error) {
        document.handleFailure(error, '任务提交失败');
        return undefined;
      }
    },
  };
}

export type RunSender = ReturnType<typeof createRunSender>;
