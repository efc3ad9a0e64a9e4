import type { StoreApi } from 'zustand/vanilla';
import { canvasErrorText } from '../document/canvas-error-text.ts';
import type { CanvasDocumentBase } from '../document/document.ts';
import type { DocumentChanges } from '../document/document-changes.ts';
import { nodeDocumentText } from '../document/node-reading.ts';
import type { Say } from './say.ts';
import type { CanvasWorkspace, FlightState, ScreenState } from './workspace.ts';

interface DocumentTextParts {
  document: CanvasDocumentBase;
  changes: DocumentChanges;
  screen: StoreApi<ScreenState>;
  flights: StoreApi<FlightState>;
  say: Say;
}

/** The text of a card, worked on outside of it. It never takes the place of one that was written meanwhile. */
export function createDocumentText({ document, changes, screen, flights, say }: DocumentTextParts) {
  const texts = {
    openScriptAssist(node) {
      const text = nodeDocumentText(node);
      if (document.isOpen()) screen.setState({ textWork: { nodeId: node.id, baseText: text, text, mode: 'assist' } });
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
        if (!(await changes.writeNodePayload(node.id, { markdown: text, text }, 'edit'))) return false;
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
