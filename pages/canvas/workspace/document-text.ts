import type { StoreApi } from 'zustand/vanilla';
import type { createBoardView } from '../board/board-view.ts';
import { boxOf } from '../board/boxes.ts';
import { freePlace, nextPlace } from '../board/new-node-place.ts';
import { canvasErrorText } from '../document/canvas-error-text.ts';
import { canvasNodeDefaultSize } from '../document/canvas-records.ts';
import type { CanvasDocumentBase } from '../document/document.ts';
import type { DocumentChanges } from '../document/document-changes.ts';
import { nodeDocumentText } from '../document/node-reading.ts';
import type { Say } from './say.ts';
import type { CanvasWorkspace, FlightState, ScreenState } from './workspace.ts';

interface DocumentTextParts {
  board: ReturnType<typeof createBoardView>;
  document: CanvasDocumentBase;
  changes: DocumentChanges;
  screen: StoreApi<ScreenState>;
  flights: StoreApi<FlightState>;
  say: Say;
  takeUndoSnapshot: CanvasWorkspace['takeUndoSnapshot'];
  setNodePrompt: CanvasWorkspace['setNodePrompt'];
}

const besideVideo = 100;

/** The text of a card, worked on outside of it. It never takes the place of one that was written meanwhile. */
export function createDocumentText(parts: DocumentTextParts) {
  const { board, document, changes, screen, flights, say, takeUndoSnapshot, setNodePrompt } = parts;
  const write = (nodeId: string, text: string) => changes.writeNodePayload(nodeId, { markdown: text, text }, 'edit');

  const texts = {
    /** The canvas may have changed elsewhere, so a refused text gets a second try. */
    saveCardText: async (nodeId, text) => (await write(nodeId, text)) || write(nodeId, text),

    openScriptAssist(node) {
      const text = nodeDocumentText(node);
      if (document.isOpen()) screen.setState({ textWork: { nodeId: node.id, baseText: text, text, mode: 'assist' } });
    },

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
      if (card && (await write(card.id, script))) {
        board.bringIntoSight(card);
        if (video) await changes.addEdge(card.id, videoId, 'instruction');
        return;
      }
      // It was paid for.
      setNodePrompt(videoId, script);
      say('脚本未能保存为文本节点，已放入这个视频的生成指令');
    },

    async saveDocumentText(text) {
      const { textWork } = screen.getState();
      if (!textWork || !document.isOpen() || flights.getState().savingText) return false;
      flights.setState({ savingText: true });
      try {
        const node = document.nodeOf(textWork.nodeId);
        if (node?.type !== 'markdown') throw new Error('原文档已删除');
        if (![textWork.baseText, textWork.text].includes(nodeDocumentText(node))) {
          throw new Error('原文档已更新，请重新打开后编辑');
        }
        if (!(await write(node.id, text))) return false;
        if (screen.getState().textWork === textWork) screen.setState({ textWork: null });
        return true;
      } catch (error) {
        say(canvasErrorText(error, '文档保存失败，草稿已保留'));
        return false;
      } finally {
        flights.setState({ savingText: false });
      }
    },
  } satisfies Partial<CanvasWorkspace>;
  return texts;
}
