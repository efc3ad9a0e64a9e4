/*
 * Adds cards from the insert menu and gives media to cards that have none. A card is first put on
 * the local board, then pressed and brought into sight, and only then does the code wait for the
 * service to make it. Lines from a drop are added last, since they need the card that the service
 * returned. `insertMedia` first decides whether the selected card can be filled or a new one is
 * needed, and shares the same insertion.
 */
import type { StoreApi } from 'zustand/vanilla';
import type { createBoardView } from '../board/board-view.ts';
import { nextPlace, placeAtDrop, placeBeside } from '../board/new-node-place.ts';
import type { CanvasNode } from '../document/canvas-records.ts';
import type { CanvasDocumentBase } from '../document/document.ts';
import type { DocumentChanges } from '../document/document-changes.ts';
import type { LocalNodes } from '../document/local-nodes.ts';
import { isAudioNode, isDeletedNode, isNodeBusy, nodeMediaAddress } from '../document/node-reading.ts';
import { hintMs, type Say } from './say.ts';
import type { CanvasWorkspace, LinkState, ScreenState } from './workspace.ts';

interface InsertParts {
  document: CanvasDocumentBase;
  local: LocalNodes;
  changes: DocumentChanges;
  board: ReturnType<typeof createBoardView>;
  link: StoreApi<LinkState>;
  screen: StoreApi<ScreenState>;
  say: Say;
  takeUndoSnapshot: CanvasWorkspace['takeUndoSnapshot'];
  dropPendingLink: CanvasWorkspace['dropPendingLink'];
  pressNode: CanvasWorkspace['pressNode'];
  pickReplacementFile: CanvasWorkspace['pickReplacementFile'];
  openAssetPicker: CanvasWorkspace['openAssetPicker'];
  /** What was typed into cards that the service has then not made. */
  restoreText: (nodeId: string) => void;
}

type InsertKind = Parameters<CanvasWorkspace['insertNode']>[0];

const chooseFirst = '先选中要换素材的节点，或用「图片」新建一个';

/** New cards from an insert menu: in sight, or where lines were dropped, whose cards they are then joined with. */
export function createInsertNode(parts: InsertParts): Pick<CanvasWorkspace, 'insertNode' | 'insertMedia'> {
  const { document, local, changes, board, link, screen, say } = parts;
  const { state } = document;

  /** It shows at once, and can be written in or be given a file while the service still makes it. */
  async function insert(kind: InsertKind, fill = parts.pickReplacementFile, neighbour?: CanvasNode): Promise<void> {
    // Read before `dropPendingLink`, so that the place and the source cards of this drop are still
    // at hand after that call.
    const { drop } = link.getState();
    parts.dropPendingLink();
    parts.takeUndoSnapshot();
    // Taken before the new card is added, so `nextPlace` counts only the earlier ones.
    const { nodes } = state.getState();
    const otherwise = () =>
      neighbour ? placeBeside(neighbour, nodes) : nextPlace(nodes.length, board.view.getState(), board.boardRect());
    // A drop decides the place even when there is a neighbour. The neighbour only lends its place:
    // no line is drawn to it.
    const place = drop ? placeAtDrop(drop.point) : otherwise();
    // There is no card type for audio: it is a video card whose `editor_state` has the media type
    // `audio`.
    const isAudio = kind === 'audio';
    const shown = local.addNodeOptimistic(isAudio ? 'video' : kind, place, {
      status: 'pending',
      editor_state: isAudio ? { media_type: 'audio' } : {},
    });
    parts.pressNode(shown.id, false);
    board.bringIntoSight(shown);
    // Started here but awaited only after the text or file step, so a slow service doesn't hold
    // that step up. It also keeps `fill` within the click, which browsers want before they open a
    // file chooser.
    const making = local.persistOptimisticNode(shown.id);
    if (kind === 'markdown') {
      screen.setState({ newTextId: shown.id });
      // Its turn comes once the card is made.
      parts.restoreText(shown.id);
    } else {
      fill(shown.id);
    }
    const node = await making;
    // Without a made card there is nothing to join, and the canvas may have been closed during the
    // wait.
    if (!node || !document.isOpen()) return;
    if (kind === 'markdown') say('已添加节点，从左侧连接点拉线到下游节点', hintMs);
    await Promise.all(drop?.sourceNodeIds.map((id) => changes.addEdge(id, node.id, 'instruction')) ?? []);
  }

  /** Neither holds anything nor waits for it. */
  function isEmpty(node: CanvasNode): boolean {
    const { submittingNodeIds, recoveryNodeIds } = state.getState();
    const isAwaiting =
      isNodeBusy(node) ||
      submittingNodeIds.has(node.id) ||
      recoveryNodeIds.has(node.id) ||
      document.arrivals.has(document.keyOf(node.id));
    // A card whose media is still on its way has no address yet either, so the address alone would
    // not show that it is free.
    return !isAwaiting && !isDeletedNode(node) && nodeMediaAddress(node) === '';
  }

  return {
    insertNode: (kind) => insert(kind),

    async insertMedia(from) {
      const fill = from === 'library' ? parts.openAssetPicker : parts.pickReplacementFile;
      const selected = document.nodeOf(state.getState().selectedId ?? '');
      if (selected && selected.type !== 'markdown') {
        // A card that holds or awaits something is left as it is, and one of the same kind is made
        // beside it. An empty one is filled itself, without a new card.
        if (!isEmpty(selected)) return insert(isAudioNode(selected) ? 'audio' : selected.type, fill, selected);
        parts.dropPendingLink();
        return fill(selected.id);
      }
      // Reached with no card or a text card selected. A file then gets a new image card, while the
      // library only gives advice.
      if (from === 'file') return insert('image');
      parts.dropPendingLink();
      // `notice` and `hint` are the same text, which is how the notices tell advice from a
      // failure.
      screen.setState({ notice: chooseFirst, hint: chooseFirst });
    },
  };
}
