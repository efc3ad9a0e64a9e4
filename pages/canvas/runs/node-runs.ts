import { type Fields, isRecord } from '../../core/base/read-first.ts';
import { ApiRequestError } from '../../core/base/request-errors.ts';
import { isHiddenVideoModelId } from '../../core/contracts/video/capability/model-ids.ts';
import type { Clock } from '../../core/tasks/clock.ts';
import { isLostReply } from '../../core/tasks/older-request-run.ts';
import { canvasErrorText, canvasRevisionConflict } from '../document/canvas-error-text.ts';
import type { CanvasNode, CanvasRun } from '../document/canvas-records.ts';
import type { CanvasDocumentBase } from '../document/document.ts';
import type { LayoutSaving } from '../document/layout-saving.ts';
import type { LocalNodes } from '../document/local-nodes.ts';
import type { RunEntry, RunJournal } from './run-journal.ts';
import { isCanvasRun, isRunOver, runSnapshot } from './run-records.ts';

export interface NodeRunParts {
  document: CanvasDocumentBase;
  layout: LayoutSaving;
  local: LocalNodes;
  journal: RunJournal;
  clock: Clock;
  /** Points were charged or given back. */
  onQuotaChanged: () => void;
}

export interface RunReply {
  run: CanvasRun;
  /** The service knew the request: it has changed nothing. */
  replayed?: boolean;
}

export const reconnecting = '正在恢复连接';

const pollMs = 4_000;
const latePollMs = 60_000;
const lateAfterMs = 1_200_000;

export const isRetiredModel = ({ type }: Pick<CanvasNode, 'type'>, model: unknown) =>
  type === 'video' && isHiddenVideoModelId(model);

export const retiredModel = '该视频模型已下线，历史结果仍可查看';

/**
 * The paid runs of the cards. A run is written down and read back before it leaves, and leaves once. What has left is only
 * looked up, until it is over or the service says that it was never taken on.
 */
export function createNodeRuns({ document, layout, local, journal, clock, onQuotaChanged }: NodeRunParts) {
  const { apiClient, canvasId, state } = document;
  let entries = new Map<string, RunEntry>();
  /** The loop that follows the run of a card. */
  const loops = new Map<string, symbol>();

  function mark(list: 'submittingNodeIds' | 'recoveryNodeIds', nodeId: string, isMarked: boolean): void {
    const ids = new Set(state.getState()[list]);
    if (isMarked) ids.add(nodeId);
    else ids.delete(nodeId);
    document.show({ [list]: ids });
  }

  /** One thing at a time happens to a card. The function that comes back ends it. */
  function hold(nodeId: string): () => void {
    mark('submittingNodeIds', nodeId, true);
    return () => mark('submittingNodeIds', nodeId, false);
  }

  /** Another window may have written to it. */
  function readJournal(): boolean {
    try {
      entries = journal.read();
      return true;
    } catch (error) {
      document.show({ notice: canvasErrorText(error) });
      return false;
    }
  }

  /** Undefined: no run may begin at this card. The function that comes back ends the submission. */
  function beginSubmission(nodeId: string): (() => void) | undefined {
    if (!document.isOpen() || !readJournal()) return undefined;
    if (entries.has(nodeId)) mark('recoveryNodeIds', nodeId, true);
    const { submittingNodeIds, recoveryNodeIds } = state.getState();
    const node = document.nodeOf(nodeId);
    if (!node || submittingNodeIds.has(nodeId) || node.active_run) return undefined;
    const isRunning = node.status === 'running' || node.status === 'pending';
    if (isRunning && !local.isDerivativePending(nodeId)) return undefined;
    if (recoveryNodeIds.has(nodeId)) {
      document.show({ notice: '此节点正在处理中，可继续操作其他节点' });
      return undefined;
    }
    local.endDerivative(nodeId);
    // Why the last one failed is of no use any more.
    document.show({ notice: '' });
    return hold(nodeId);
  }

  /** The run is over, or was never taken on: the card can be used again. */
  function forget(nodeId: string): void {
    const entry = entries.get(nodeId);
    if (entry) journal.settle(nodeId, entry.request.client_op_id);
    entries.delete(nodeId);
    mark('recoveryNodeIds', nodeId, false);
  }

  function remember(entry: RunEntry): void {
    journal.put(entry);
    entries.set(entry.nodeId, entry);
  }

  /** Sends what the card holds. New settings are saved in the same turn, so that nothing comes between. */
  async function send(nodeId: string, settings?: Fields): Promise<RunReply | undefined> {
    const node = document.nodeOf(nodeId);
    if (!node) return undefined;
    if (isRetiredModel(node, (settings ?? node.editor_state)?.logical_model_key)) {
      document.show({ notice: retiredModel });
      return undefined;
    }
    if (!(await layout.flushLayout())) return undefined;
    return document.turn(async () => {
      const entry = await prepare(nodeId, settings);
      return entry && leave(entry);
    });
  }

  async function prepare(nodeId: string, settings: Fields | undefined): Promise<RunEntry | undefined> {
    if (!document.isOpen()) return undefined;
    try {
      if (settings) {
        const change = { editor_state: settings, ...(await document.nextChange()) };
        const reply = await apiClient.patchCanvasNode(canvasId, nodeId, change);
        document.raiseRevision();
        document.takeNode(reply as CanvasNode);
      }
      const request = await document.nextChange();
      const { nodeById, edges } = state.getState();
      const node = nodeById.get(nodeId);
      // It may have been started elsewhere, or the canvas been closed.
      if (!document.isOpen() || !node || node.active_run) return undefined;
      const entry = { nodeId, request, snapshot: runSnapshot(node, edges, nodeById) };
      remember(entry);
      return entry;
    } catch (error) {
      document.reportFailure(error, '任务提交失败');
      return undefined;
    }
  }

  /** Between the journal and this request nothing is waited for. */
  async function leave(entry: RunEntry): Promise<RunReply | undefined> {
    const { nodeId } = entry;
    try {
      const reply = await apiClient.runCanvasNode(canvasId, nodeId, entry.request);
      if (!document.isWanted()) return undefined;
      if (isRecord(reply) && isCanvasRun(reply.run)) {
        accept(entry, reply.run, reply.replayed === true);
      } else {
        mark('recoveryNodeIds', nodeId, true);
        document.show({ notice: '任务正在处理中' });
      }
      return reply as RunReply;
    } catch (error) {
      if (document.isWanted()) endUnaccepted(nodeId, error);
      return undefined;
    }
  }

  function accept(entry: RunEntry, run: CanvasRun, isReplayed: boolean): void {
    const { nodeId } = entry;
    const named = { ...entry, runId: run.run_id };
    entries.set(nodeId, named);
    if (!isReplayed) document.raiseRevision();
    document.show({ runs: { ...state.getState().runs, [nodeId]: run } });
    document.updateNode(nodeId, (node) => ({ ...node, status: 'running', active_run: run.run_id }));
    try {
      if (isRunOver(run)) forget(nodeId);
      else journal.put(named);
    } catch (error) {
      // Without its id the run is found through its card.
      document.show({ notice: canvasErrorText(error) });
    }
    if (isRunOver(run)) void document.reload();
    else void follow(nodeId, run.run_id);
  }

  /** A refusal ends the run. Without an answer it may be on its way to being charged. */
  function endUnaccepted(nodeId: string, error: unknown): void {
    const isRefused = error instanceof ApiRequestError && !isLostReply(error);
    document.reportFailure(error, '任务提交失败');
    if (isRefused) {
      try {
        forget(nodeId);
      } catch (cause) {
        document.show({ notice: canvasErrorText(cause) });
      }
    } else {
      mark('recoveryNodeIds', nodeId, true);
      document.show({ notice: reconnecting });
    }
    if (!canvasRevisionConflict(error)) void document.reload();
  }

  /** Fails without a usable answer. */
  async function askWhetherOver(nodeId: string, runId: string): Promise<boolean> {
    try {
      const run = await apiClient.refreshCanvasRun(canvasId, runId);
      const isAnswer = isCanvasRun(run) && run.run_id === runId && run.node_id === nodeId;
      if (!isAnswer || (run.canvas_id && run.canvas_id !== canvasId)) throw new Error(reconnecting);
      document.show({ runs: { ...state.getState().runs, [nodeId]: run } });
      return isRunOver(run);
    } catch (error) {
      // The service has no such run, so nothing can come of it any more.
      if (error instanceof ApiRequestError && error.status === 404) return true;
      throw error;
    }
  }

  /** The service has put the result on the card, or its failure. */
  async function finish(nodeId: string): Promise<void> {
    forget(nodeId);
    // Until then the card looks as if nobody followed its run.
    await document.reload();
    loops.delete(nodeId);
    if (document.isWanted()) onQuotaChanged();
  }

  async function follow(nodeId: string, runId: string): Promise<void> {
    const loop = Symbol(runId);
    loops.set(nodeId, loop);
    mark('recoveryNodeIds', nodeId, false);
    const startedAt = clock.now();
    while (true) {
      await clock.pause(clock.now() - startedAt > lateAfterMs ? latePollMs : pollMs);
      if (!document.isOpen() || loops.get(nodeId) !== loop) return;
      try {
        if (await askWhetherOver(nodeId, runId)) {
          if (document.isWanted() && loops.get(nodeId) === loop) await finish(nodeId);
          return;
        }
      } catch {
        // Asked again in a moment.
      }
    }
  }

  return {
    beginSubmission,
    send,
    hold,

    /** Whatever was left open blocks its card until it is found again. */
    start(): void {
      if (readJournal()) for (const nodeId of entries.keys()) mark('recoveryNodeIds', nodeId, true);
    },

    remember,
    forget,
    finish,
    follow,
    askWhetherOver,
    entryOf: (nodeId: string) => entries.get(nodeId),
    isFollowed: (nodeId: string) => loops.has(nodeId),
    stopFollowing: (nodeId: string) => loops.delete(nodeId),

    /** Costs nothing and changes nothing. */
    async tryOut(nodeId: string): Promise<unknown> {
      if (!(await layout.flushLayout())) return undefined;
      try {
        return await apiClient.runCanvasNode(canvasId, nodeId, { dry_run: true });
      } catch (error) {
        document.reportFailure(error, '任务提交失败');
        return undefined;
      }
    },

    async refreshRun(nodeId: string): Promise<void> {
      const run = state.getState().runs[nodeId];
      if (!run) return;
      try {
        await askWhetherOver(nodeId, run.run_id);
      } catch (error) {
        document.reportFailure(error, '状态查询失败');
      }
    },

    async cancelRun(nodeId: string): Promise<boolean> {
      const run = state.getState().runs[nodeId];
      if (!run) return false;
      try {
        const reply = await apiClient.cancelCanvasRun(canvasId, run.run_id);
        if (!document.isWanted()) return false;
        loops.delete(nodeId);
        if (isCanvasRun(reply)) document.show({ runs: { ...state.getState().runs, [nodeId]: reply } });
        await document.reload();
        return true;
      } catch (error) {
        document.reportFailure(error, '取消失败');
        return false;
      }
    },
  };
}

export type NodeRuns = ReturnType<typeof createNodeRuns>;
