/*
 * Makes new cards from a video and starts the run that fills them. runDerivative first decides
 * whether the order may start, then order has makeCards show, save and connect the cards before it
 * runs the first of them. Failures while ordering are thrown up to runDerivative, which tells the
 * seller and doesn't pass them on. The set underWay lives as long as the returned actions and
 * keeps the same order from being started twice at once.
 */
import { newRowHeight, placeBeside } from '../board/new-node-place.ts';
import { canvasErrorText } from '../document/canvas-error-text.ts';
import { type CanvasNode, isLocalNode, localEdgeId } from '../document/canvas-records.ts';
import type { CanvasDocumentBase } from '../document/document.ts';
import type { DocumentChanges } from '../document/document-changes.ts';
import type { LocalNodes } from '../document/local-nodes.ts';
import { deletedForGood, isDeletedNode } from '../document/node-reading.ts';
import type { SetbackSince } from '../document/setbacks.ts';
import { findActiveShotSplit } from '../runs/active-shot-split.ts';
import type { GenerationPreparation } from '../runs/generation-preparation.ts';
import { isRunOver } from '../runs/run-records.ts';
import type { RunReply } from '../runs/send-run.ts';
import { doneMs, type Say } from '../workspace/say.ts';
import type { CanvasWorkspace } from '../workspace/workspace.ts';
import { actionRefusal, type DerivedCards, derivedCards, notOffered, type VideoAction } from './derivative-spec.ts';

interface DerivativeParts {
  document: CanvasDocumentBase;
  local: LocalNodes;
  changes: DocumentChanges;
  preparation: GenerationPreparation;
  say: Say;
  select: CanvasWorkspace['select'];
  takeUndoSnapshot: CanvasWorkspace['takeUndoSnapshot'];
  bringIntoSight: (node: CanvasNode) => void;
}

/** What isn't ordered a second time while it is being made. */
const stillMade: Partial<Record<VideoAction, string>> = {
  video_shot_clips: '这个视频正在按镜头拆分，可以继续操作其他视频',
  video_script_breakdown: '这个视频正在拆解脚本，可以继续操作其他视频',
};

/** New cards that the service fills from a video: frames, clips, its sound or a script. */
export function createDerivativeActions(parts: DerivativeParts): Pick<CanvasWorkspace, 'runDerivative'> {
  const { document, local, changes, preparation, say, select, takeUndoSnapshot, bringIntoSight } = parts;
  const { state, isOpen } = document;
  // Keys join the video and the action, so one video can have different actions under way
  // together, but not the same one twice.
  const underWay = new Set<string>();

  /** They show at once. When one of them can't be kept, none stays. */
  async function makeCards(source: CanvasNode, { type, title, editorStates }: DerivedCards): Promise<string[]> {
    // One place is found for the whole column and each card goes a row lower: three cards stand at
    // y, y + newRowHeight and y + 2 * newRowHeight.
    const { x, y } = placeBeside(source, state.getState().nodes, editorStates.length);
    const shown = editorStates.map((editor_state, row) =>
      local.addNodeOptimistic(type, { x, y: y + row * newRowHeight }, { title, editor_state }, source.id),
    );
    if (shown[0]) bringIntoSight(shown[0]);
    const ids: string[] = [];
    try {
      for (const { id } of shown) {
        const node = await local.persistOptimisticNode(id);
        // The id is noted before the checks, so a card that was saved just as the canvas closed is
        // still removed below.
        if (node) ids.push(node.id);
        if (!node || !isOpen()) throw new Error('派生节点创建失败');
        const isJoined = await changes.addEdge(source.id, node.id, 'derived', localEdgeId(id));
        if (!isJoined || !isOpen()) throw new Error('派生连线创建失败');
      }
      return ids;
    } catch (error) {
      // Cards that are still local are dropped from view, and those already saved are removed by
      // their new ids. The local ids in shown can't serve for that.
      for (const { id } of shown) if (isLocalNode(id)) local.removeNodeLocal(id);
      for (const id of ids) await changes.removeNode(id);
      throw error;
    }
  }

  async function order(source: CanvasNode, cards: DerivedCards, setbackSince: SetbackSince): Promise<void> {
    takeUndoSnapshot();
    // Only the first card is run, even when several were made.
    const [first = ''] = await makeCards(source, cards);
    const reply = (await preparation.runNode(first, { setbackSince })) as RunReply | undefined;
    // The cards have said that they run since they were made.
    if (!reply) await document.reload();
    else if (reply.run && isRunOver(reply.run) && reply.run.status !== 'succeeded') {
      // A run that is already over without success counts as a failure here. One that is still
      // going passes, and its outcome isn't awaited. The cards stay either way, since the clean-up
      // in makeCards covers only their making.
      throw new Error(reply.run.error_message || '派生任务失败');
    }
  }

  return {
    async runDerivative(sourceId, action, params = {}) {
      const key = `${sourceId}:${action}`;
      const source = document.nodeOf(sourceId);
      if (!source || !isOpen()) return;
      const { nodes, recoveryNodeIds, models } = state.getState();
      const reason = stillMade[action];
      // Looked up only for actions with a text in stillMade. Instead of ordering again, the card
      // already being made is selected and the reason told.
      const made = reason && findActiveShotSplit(nodes, source, (id) => recoveryNodeIds.has(id), action);
      if (made) {
        select(made.id);
        say(reason, doneMs);
        return;
      }
      if (underWay.has(key)) return;
      // The same watch serves the check of the source and later the run, so both judge setbacks
      // from this moment on. Taking a new one after the cards are made would miss what happened in
      // between.
      const setbackSince = document.setbacks.watch();
      // The first reason wins: a deleted card, then an action that isn't offered, then a setback
      // of the source.
      const refusal = isDeletedNode(source)
        ? deletedForGood
        : actionRefusal(models, action, notOffered) || preparation.watchSources(setbackSince)(source.id);
      if (refusal) {
        say(refusal);
        return;
      }
      underWay.add(key);
      try {
        await order(source, derivedCards(source, action, params), setbackSince);
      } catch (error) {
        say(canvasErrorText(error, '派生操作失败'));
      } finally {
        // Released after failure as well; otherwise this action would stay blocked for the video.
        underWay.delete(key);
      }
    },
  };
}
