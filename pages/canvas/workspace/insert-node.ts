import type { StoreApi } from 'zustand/vanilla';
import type { createBoardView } from '../board/board-view.ts';
import { nextPlace, placeAtDrop } from '../board/new-node-place.ts';
import type { CanvasDocumentBase } from '../document/document.ts';
import type { DocumentChanges } from '../document/document-changes.ts';
import { hintMs, type Say } from './say.ts';
import type { CanvasWorkspace, LinkState } from './workspace.ts';

interface InsertParts {
  document: CanvasDocumentBase;
  changes: DocumentChanges;
  board: ReturnType<typeof createBoardView>;
  link: StoreApi<LinkState>;
  say: Say;
  takeUndoSnapshot: CanvasWorkspace['takeUndoSnapshot'];
  dropPendingLink: CanvasWorkspace['dropPendingLink'];
  selectArrived: (nodeId: string) => void;
  pickReplacementFile: CanvasWorkspace['pickReplacementFile'];
}

/** A new card from an insert menu: in sight, or where a line was dropped, whose card it is then joined to. */
export function createInsertNode(parts: InsertParts): CanvasWorkspace['insertNode'] {
  const { document, changes, board, link, say } = parts;
  return async function insertNode(kind) {
    const { drop } = link.getState();
    parts.dropPendingLink();
    const place = drop
      ? placeAtDrop(drop.point)
      : nextPlace(document.state.getState().nodes.length, board.view.getState(), board.boardRect());
    parts.takeUndoSnapshot();
    const node = await changes.addNode(kind === 'audio' ? 'video' : kind, place);
    if (!node || !document.isOpen()) return;
    parts.selectArrived(node.id);
    board.bringIntoSight(node);
    const isJoined = drop && changes.addEdge(drop.sourceNodeId, node.id, 'instruction');
    if (kind === 'audio') {
      await changes.patchNode(node.id, {
        title: '音频节点',
        editor_state: { ...node.editor_state, media_type: 'audio' },
      });
    }
    if (kind === 'markdown') say('已添加节点，从左侧连接点拉线到下游节点', hintMs);
    else parts.pickReplacementFile(node.id);
    await isJoined;
  };
}
