import { canvasErrorText } from '../document/canvas-error-text.ts';
import type { CanvasDocumentBase } from '../document/document.ts';
import type { LocalNodes } from '../document/local-nodes.ts';
import type { RunEntry, RunJournal } from './run-journal.ts';
import { isRunOver } from './run-records.ts';

export const busyCard = '此节点正在处理中，可继续操作其他节点';

/** Which cards a run may begin at, and which wait for the end of their last one. */
export function createOpenRuns(document: CanvasDocumentBase, local: LocalNodes, journal: RunJournal) {
  const { state } = document;
  const entries = new Map<string, RunEntry>();

  function mark(list: 'submittingNodeIds' | 'recoveryNodeIds', nodeId: string, isMarked: boolean): void {
    const ids = new Set(state.getState()[list]);
    if (isMarked) ids.add(nodeId);
    else ids.delete(nodeId);
    document.show({ [list]: ids });
  }

  /** Cards that this run fills beside its own. */
  function markAwaiting({ snapshot: { otherNodeIds = [] } }: RunEntry, isAwaiting: boolean): void {
    for (const id of otherNodeIds) {
      if (isAwaiting) document.awaitingIds.add(id);
      else document.awaitingIds.delete(id);
    }
  }

  /** One thing at a time happens to a card. The function that comes back ends it. */
  function hold(nodeId: string): () => void {
    mark('submittingNodeIds', nodeId, true);
    return () => mark('submittingNodeIds', nodeId, false);
  }

  const isSame = (one: RunEntry | undefined, { request }: RunEntry) =>
    one?.request.client_op_id === request.client_op_id;
  const isKnown = (entry: RunEntry) => isSame(entries.get(entry.nodeId), entry);

  /** The run is over, or was never taken on. Its card may have begun the next one, also where the canvas is open too. */
  function forget(entry: RunEntry): void {
    if (!isKnown(entry)) return;
    if (isSame(journal.read().get(entry.nodeId), entry)) journal.settle(entry.nodeId, entry.request.client_op_id);
    markAwaiting(entry, false);
    entries.delete(entry.nodeId);
    mark('recoveryNodeIds', entry.nodeId, false);
  }

  /** The service has said that the run has ended. */
  function isOver({ nodeId, runId }: Pick<RunEntry, 'nodeId' | 'runId'>): boolean {
    const run = state.getState().runs[nodeId];
    return run !== undefined && run.run_id === runId && isRunOver(run);
  }

  const isAwaited = ({ snapshot: { otherNodeIds = [] } }: RunEntry) =>
    otherNodeIds.some((id) => document.awaitingIds.has(id));

  /** The canvas may have been open before, and still write to it. What is settled there is still to be found here. */
  function readJournal(): boolean {
    try {
      for (const entry of journal.read().values()) {
        // Its run may have been named here only.
        if (isKnown(entry) && !entry.runId) continue;
        if (!isKnown(entry)) markAwaiting(entry, true);
        entries.set(entry.nodeId, entry);
      }
      // The last card that lacked its picture may have been deleted.
      for (const entry of entries.values()) if (isOver(entry) && !isAwaited(entry)) forget(entry);
      return true;
    } catch (error) {
      document.show({ notice: canvasErrorText(error) });
      return false;
    }
  }

  return {
    forget,
    isOver,
    entryOf: (nodeId: string) => entries.get(nodeId),
    nodeIds: () => entries.keys(),

    /** What was sent before the canvas was closed and opened again may have been answered since. */
    isSettled(nodeId: string): boolean {
      try {
        return !journal.read().has(nodeId);
      } catch {
        return false;
      }
    },

    /** Nobody knows what became of the card's last request. */
    markUncertain: (nodeId: string) => mark('recoveryNodeIds', nodeId, true),
    markFound: (nodeId: string) => mark('recoveryNodeIds', nodeId, false),

    /** Whatever was left open blocks its card until it is found again. */
    start(): void {
      if (!readJournal()) return;
      for (const nodeId of entries.keys()) mark('recoveryNodeIds', nodeId, true);
    },

    /** Undefined: no run may begin at this card. The function that comes back ends the submission. */
    beginSubmission(nodeId: string): (() => void) | undefined {
      if (!document.isOpen() || !readJournal()) return undefined;
      const entry = entries.get(nodeId);
      if (entry && !isOver(entry)) mark('recoveryNodeIds', nodeId, true);
      const { submittingNodeIds, recoveryNodeIds } = state.getState();
      const node = document.nodeOf(nodeId);
      if (!node || submittingNodeIds.has(nodeId) || node.active_run) return undefined;
      const isRunning = node.status === 'running' || node.status === 'pending';
      if (isRunning && !local.isDerivativePending(nodeId)) return undefined;
      if (entry || recoveryNodeIds.has(nodeId)) {
        document.show({ notice: busyCard });
        return undefined;
      }
      local.endDerivative(nodeId);
      // Why the last one failed is of no use any more.
      document.show({ notice: '' });
      return hold(nodeId);
    },

    /** What it throws keeps a run from being sent. */
    remember(entry: RunEntry): void {
      journal.put(entry);
      entries.set(entry.nodeId, entry);
      markAwaiting(entry, true);
    },

    /** When it can't be written down, it is known here all the same. */
    nameRun(entry: RunEntry, runId: string): void {
      const named = { ...entry, runId };
      entries.set(entry.nodeId, named);
      journal.put(named);
    },
  };
}

export type OpenRuns = ReturnType<typeof createOpenRuns>;
