import { boxOf } from '../board/boxes.ts';
import { freePlace, newRowHeight } from '../board/new-node-place.ts';
import { canvasErrorText } from '../document/canvas-error-text.ts';
import {
  type CanvasNode,
  canvasNodeDefaultSize,
  isLocalNode,
  localEdgeId,
  type Point,
} from '../document/canvas-records.ts';
import type { CanvasDocumentBase } from '../document/document.ts';
import type { DocumentChanges } from '../document/document-changes.ts';
import type { LocalNodes } from '../document/local-nodes.ts';
import { deletedForGood, isDeletedNode } from '../document/node-reading.ts';
import { findActiveShotSplit } from '../runs/active-shot-split.ts';
import type { GenerationPreparation } from '../runs/generation-preparation.ts';
import { isRunOver } from '../runs/run-records.ts';
import type { RunReply } from '../runs/send-run.ts';
import { doneMs, type Say } from '../workspace/say.ts';
import type { CanvasWorkspace } from '../workspace/workspace.ts';
import { actionRefusal, type DerivedCards, derivedCards, notOffered } from './derivative-spec.ts';

interface DerivativeParts {
  document: CanvasDocumentBase;
  local: LocalNodes;
  changes: DocumentChanges;
  preparation: GenerationPreparation;
  say: Say;
  select: CanvasWorkspace['select'];
  takeUndoSnapshot: CanvasWorkspace['takeUndoSnapshot'];
}

const besideSource = 120;

/** New cards that the service fills from a video: frames, clips, its sound or a script. */
export function createDerivativeActions(parts: DerivativeParts): Pick<CanvasWorkspace, 'runDerivative'> {
  const { document, local, changes, preparation, say, select, takeUndoSnapshot } = parts;
  const { state, isOpen } = document;
  const underWay = new Set<string>();

  /** To the right of the video, below what has been made of it before. */
  function placeBeside({ position, size }: CanvasNode, count: number): Point {
    const { width, height } = canvasNodeDefaultSize;
    const stack = { width, height: (count - 1) * newRowHeight + height };
    return freePlace(
      { ...stack, x: position.x + size.width + besideSource, y: position.y },
      state.getState().nodes.map(boxOf),
    );
  }

  /** They show at once. When one of them can't be kept, none stays. */
  async function makeCards(source: CanvasNode, { count, type, ...fields }: DerivedCards): Promise<string[]> {
    const { x, y } = placeBeside(source, count);
    const shown = Array.from({ length: count }, (_, row) =>
      local.addNodeOptimistic(type, { x, y: y + row * newRowHeight }, fields, source.id),
    );
    const ids: string[] = [];
    try {
      for (const { id } of shown) {
        const node = await local.persistOptimisticNode(id);
        if (node) ids.push(node.id);
        if (!node || !isOpen()) throw new Error('派生节点创建失败');
        const isJoined = await changes.addEdge(source.id, node.id, 'derived', localEdgeId(id));
        if (!isJoined || !isOpen()) throw new Error('派生连线创建失败');
      }
      return ids;
    } catch (error) {
      for (const { id } of shown) if (isLocalNode(id)) local.removeNodeLocal(id);
      for (const id of ids) await changes.removeNode(id);
      throw error;
    }
  }

  async function order(source: CanvasNode, cards: DerivedCards): Promise<void> {
    takeUndoSnapshot();
    const [first = ''] = await makeCards(source, cards);
    const reply = (await preparation.runNode(first)) as RunReply | undefined;
    // The cards have said that they run since they were made.
    if (!reply) await document.reload();
    else if (reply.run && isRunOver(reply.run) && reply.run.status !== 'succeeded') {
      throw new Error(reply.run.error_message || '派生任务失败');
    }
  }

  return {
    async runDerivative(sourceId, action, params = {}) {
      const key = `${sourceId}:${action}`;
      const source = document.nodeOf(sourceId);
      if (!source || !isOpen() || underWay.has(key)) return;
      const { nodes, recoveryNodeIds, models } = state.getState();
      const split =
        action === 'video_shot_clips' && findActiveShotSplit(nodes, source, (id) => recoveryNodeIds.has(id));
      if (split) {
        select(split.id);
        say('这个视频正在按镜头拆分，可以继续操作其他视频', doneMs);
        return;
      }
      const refusal = isDeletedNode(source) ? deletedForGood : actionRefusal(models, action, notOffered);
      if (refusal) {
        say(refusal);
        return;
      }
      underWay.add(key);
      try {
        await order(source, derivedCards(source, action, params));
      } catch (error) {
        say(canvasErrorText(error, '派生操作失败'));
      } finally {
        underWay.delete(key);
      }
    },
  };
}
