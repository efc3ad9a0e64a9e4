import type { createBoardView } from '../board/board-view.ts';
import { boxOf } from '../board/boxes.ts';
import { freePlace, nextPlace } from '../board/new-node-place.ts';
import { canvasNodeDefaultSize } from '../document/canvas-records.ts';
import type { CanvasDocumentBase } from '../document/document.ts';
import type { DocumentChanges } from '../document/document-changes.ts';
import type { Say } from './say.ts';
import type { CanvasWorkspace } from './workspace.ts';

interface PlaceScriptParts {
  board: ReturnType<typeof createBoardView>;
  document: CanvasDocumentBase;
  changes: DocumentChanges;
  say: Say;
  takeUndoSnapshot: CanvasWorkspace['takeUndoSnapshot'];
  setNodePrompt: CanvasWorkspace['setNodePrompt'];
}

const besideVideo = 100;

/** What the director desk has written comes onto the board, beside the video for which it was written. */
export function createPlaceScript(parts: PlaceScriptParts): Pick<CanvasWorkspace, 'placeScript'> {
  const { board, document, changes, say, takeUndoSnapshot, setNodePrompt } = parts;
  return {
    async placeScript(videoId, script) {
      if (!document.isOpen()) return;
      takeUndoSnapshot();
      const { nodes } = document.state.getState();
      // It may have been deleted while the script was written.
      const video = document.nodeOf(videoId);
      const wanted = video
        ? { x: video.position.x - canvasNodeDefaultSize.width - besideVideo, y: video.position.y }
        : nextPlace(nodes.length, board.view.getState(), board.boardRect());
      const place = freePlace({ ...canvasNodeDefaultSize, ...wanted }, nodes.map(boxOf));
      const card = await changes.addNode('markdown', place);
      if (card && (await changes.writeNodePayload(card.id, { markdown: script, text: script }, 'edit'))) {
        board.bringIntoSight(card);
        if (video) await changes.addEdge(card.id, videoId, 'instruction');
        return;
      }
      // It was paid for.
      setNodePrompt(videoId, script);
      say('脚本未能保存为文本节点，已放入这个视频的生成指令');
    },
  };
}
