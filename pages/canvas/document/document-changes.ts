import type { Fields } from '../../core/base/read-first.ts';
import {
  type CanvasEdge,
  type CanvasEdgeType,
  type CanvasNode,
  type CanvasNodeType,
  type CanvasRecord,
  canvasNodeDefaultSize,
  isLocalNode,
  type Point,
} from './canvas-records.ts';
import type { CanvasDocumentBase } from './document.ts';
import { joinedBy, upstreamNodes } from './document-state.ts';
import type { LayoutSaving } from './layout-saving.ts';
import type { LocalNodes } from './local-nodes.ts';
import { feedAlike, isDeletedNode, nodeTypeLabel } from './node-reading.ts';
import { madeCanvasNode, readCanvasRecord } from './read-records.ts';
import { stillUploading, unsavedChange, unsavedMedia, unsavedText } from './setbacks.ts';

/** Changes of cards, lines and title. Each is one request; what it answers takes the place of what the page had. */
export function createDocumentChanges(document: CanvasDocumentBase, layout: LayoutSaving, local: LocalNodes) {
  const { apiClient, canvasId, state, currentId, setbacks } = document;
  const { flushLayout } = layout;

  /** What saves the texts that show in their fields and that the canvas doesn't have, by the ids of their cards. */
  const saveTextAgain = new Map<string, () => Promise<unknown>>();

  let lastRemoval: Promise<unknown> = Promise.resolve();

  const showEdges = (edges: readonly CanvasEdge[]) => document.show({ edges });

  const contentChanges = (change: CanvasDocumentBase['change']) => {
    async function patchNode(
      nodeId: string,
      changes: Fields | (() => Fields),
      fallback = '节点未能保存',
      isNeeded?: () => boolean,
    ): Promise<boolean> {
      const isSaved = await change(
        fallback,
        async (mark) => {
          document.checkHeld(currentId(nodeId));
          const fields = typeof changes === 'function' ? changes() : changes;
          return apiClient.patchCanvasNode(canvasId, currentId(nodeId), { ...fields, ...mark });
        },
        (reply) => {
          document.takeNode(reply);
          return true;
        },
        isNeeded,
      );
      return isSaved === true;
    }

    async function writeNodePayload(
      nodeId: string,
      payload: Fields,
      reason = 'manual_edit',
      isNeeded?: () => boolean,
    ): Promise<boolean> {
      const content = { current_payload: payload, commit_reason: reason };
      const isSaved = await patchNode(nodeId, content, '内容未能保存', isNeeded);
      if (isSaved) {
        setbacks.clearContent(nodeId);
        local.endDerivative(currentId(nodeId));
      } else {
        setbacks.add('content', nodeId, document.nodeOf(nodeId)?.type === 'markdown' ? unsavedText : unsavedMedia);
      }
      return isSaved;
    }

    /** New settings from the press on. The instruction stays the one that the card has when their turn comes. */
    function patchSettings(nodeId: string, settings: Fields, isNeeded?: () => boolean): Promise<boolean> {
      // Undo may have hidden it meanwhile.
      const node = () => document.nodeOf(nodeId) ?? document.heldNode(currentId(nodeId));
      const message = () => node()?.editor_state?.message;
      return patchNode(nodeId, () => ({ editor_state: { ...settings, message: message() } }), undefined, isNeeded);
    }

    return { patchNode, patchSettings, writeNodePayload };
  };

  /** A card that is gone already counts as removed. It takes its turn at once, so that no later run comes before it. */
  async function removeNode(nodeId: string): Promise<boolean> {
    const isLayoutSaved = flushLayout();
    const isHeld = () => document.isHeld(currentId(nodeId));
    await document.change(
      '节点删除失败',
      ({ expected_revision }) => apiClient.deleteCanvasNode(canvasId, currentId(nodeId), expected_revision),
      () => document.release(currentId(nodeId)),
      async () => (await isLayoutSaved) && isHeld(),
    );
    const id = currentId(nodeId);
    const isStillToBeMade = isLocalNode(id) && document.nodeOf(id) !== undefined;
    if (isHeld() || isStillToBeMade) {
      // Nor does a run leave that was pressed before.
      setbacks.add('content', id, unsavedChange);
      for (const edge of state.getState().edges) {
        if (edge.source_node_id === id) setbacks.add('lines', edge.target_node_id, unsavedChange);
      }
      return false;
    }
    local.removeNodeLocal(id);
    return true;
  }

  const edgeChanges = (change: CanvasDocumentBase['change']) => ({
    /** A second line would send the same picture twice, so it isn't drawn. */
    async addEdge(
      sourceId: string,
      targetId: string,
      type: CanvasEdgeType = 'instruction',
      replacedEdgeId?: string,
    ): Promise<boolean> {
      if (sourceId === targetId) return false;
      const others = () => state.getState().edges.filter(({ id }) => id !== replacedEdgeId);
      const wanted = () => others().filter((edge) => !document.isUnwanted(edge));
      const isFed = () =>
        type !== 'derived' &&
        upstreamNodes({ ...state.getState(), edges: wanted() }, currentId(targetId)).some(
          ({ id }) => id === currentId(sourceId),
        );
      void flushLayout();
      const isAdded = await change(
        '连线未能创建',
        (mark) =>
          apiClient.createCanvasEdge(canvasId, {
            ...mark,
            source_node_id: currentId(sourceId),
            target_node_id: currentId(targetId),
            edge_type: type,
          }),
        (reply) => {
          const edge = reply as CanvasEdge;
          const { edges } = state.getState();
          const isReplacing = edges.some(({ id }) => id === replacedEdgeId);
          showEdges(isReplacing ? edges.map((old) => (old.id === replacedEdgeId ? edge : old)) : [...edges, edge]);
          return true;
        },
        () => !isFed(),
      );
      if (isAdded === true) return true;
      if (replacedEdgeId) showEdges(others());
      if (isFed()) return true;
      setbacks.add('lines', targetId, unsavedChange);
      return false;
    },

    async removeEdge(edgeId: string): Promise<boolean> {
      const chosen = state.getState().edges.find(({ id }) => id === edgeId);
      // It may be drawn, or drawn anew by undo, before its turn comes.
      const edge = () => chosen && state.getState().edges.find((now) => joinedBy(now) === joinedBy(chosen, currentId));
      void flushLayout();
      const isGone = await change(
        '连线删除失败',
        ({ expected_revision }) => apiClient.deleteCanvasEdge(canvasId, edge()?.id ?? edgeId, expected_revision),
        () => {
          const gone = edge();
          showEdges(state.getState().edges.filter((other) => other !== gone));
          return true;
        },
        // It may have gone with its card.
        () => edge() !== undefined,
      );
      const { target_node_id: targetId } = edge() ?? {};
      if (targetId) setbacks.add('lines', targetId, unsavedChange);
      return isGone === true;
    },
  });

  return {
    ...contentChanges(document.change),
    saveTextAgain,

    addNode: (type: CanvasNodeType, { x, y }: Point): Promise<CanvasNode | undefined> =>
      document.change(
        '节点创建失败',
        (mark) =>
          apiClient.createCanvasNode(canvasId, {
            ...mark,
            node_type: type,
            title: `${nodeTypeLabel({ type, editor_state: null })}节点`,
            position_x: Math.round(x),
            position_y: Math.round(y),
            ...canvasNodeDefaultSize,
          }),
        (reply) => {
          const node = madeCanvasNode(reply);
          document.hold(node);
          document.showNodes([...state.getState().nodes, node]);
          return node;
        },
      ),

    removeNode(nodeId: string): Promise<boolean> {
      const removal = removeNode(nodeId);
      lastRemoval = removal;
      return removal;
    },

    /** Comes back once all cards are gone that were to be deleted until now. */
    removalsDone: () => lastRemoval,

    /** The copy shows at once, and is handed to `onShown`. */
    async duplicateNode(nodeId: string, onShown?: (copy: CanvasNode) => void): Promise<CanvasNode | undefined> {
      const source = document.nodeOf(nodeId);
      if (!source || isDeletedNode(source) || !document.isWanted()) return undefined;
      const position = { x: source.position.x + 40, y: source.position.y + 40 };
      const copy = local.addNodeOptimistic(source.type, position, {
        title: `${source.title} 副本`,
        // It shows its content already, and can't run yet.
        status: 'pending',
        size: source.size,
        editor_state: source.editor_state,
        current_payload: source.current_payload,
        last_output_payload: source.last_output_payload,
        current_version: source.current_version,
      });
      onShown?.(copy);
      void flushLayout();
      // Whatever is done with the copy meanwhile waits behind it.
      const made = await local.replaceWith(copy.id, '复制失败', (mark) =>
        apiClient.duplicateCanvasNode(canvasId, {
          ...mark,
          source_node_id: currentId(nodeId),
          position_x: position.x,
          position_y: position.y,
        }),
      );
      // A file that was on its way into the card has reached the copy, too.
      if (made && !feedAlike(made, copy)) setbacks.add('content', made.id, stillUploading);
      return made;
    },

    ...edgeChanges(document.change),
    /** For use inside a turn. */
    inTurn: { ...contentChanges(document.changeInTurn), ...edgeChanges(document.changeInTurn) },

    /** Names no revision and raises none. */
    rename: (title: string): Promise<boolean> =>
      document.turn(async () => {
        if (!document.isWanted()) return false;
        try {
          const reply = (await apiClient.renameCanvas(canvasId, title)) as CanvasRecord;
          document.show({ record: readCanvasRecord({ ...state.getState().record, ...reply }) });
          return true;
        } catch (error) {
          document.handleFailure(error, '标题未能保存');
          return false;
        }
      }),
  };
}

export type DocumentChanges = ReturnType<typeof createDocumentChanges>;
