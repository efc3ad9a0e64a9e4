import type { StoreApi } from 'zustand/vanilla';
import type { Fields } from '../../core/base/read-first.ts';
import { canvasErrorText } from '../document/canvas-error-text.ts';
import { isLocalNode } from '../document/canvas-records.ts';
import type { CanvasDocumentBase } from '../document/document.ts';
import type { DocumentChanges } from '../document/document-changes.ts';
import { isBeingMade } from '../document/local-nodes.ts';
import { isDeletedNode, nodeDocumentText } from '../document/node-reading.ts';
import type { UnsavedTexts } from '../document/unsaved-texts.ts';
import type { Say } from './say.ts';
import type { CanvasWorkspace, FlightState, ScreenState } from './workspace.ts';

interface DocumentTextParts {
  document: CanvasDocumentBase;
  changes: DocumentChanges;
  unsavedTexts: UnsavedTexts;
  screen: StoreApi<ScreenState>;
  flights: StoreApi<FlightState>;
  say: Say;
}

/** What was typed into one card and is on its way to the canvas. */
interface Typing {
  /** In the order in which they were typed. */
  texts: string[];
  /** They may take the place of these, and of each other. */
  began: readonly string[];
  /** What the card holds meanwhile, and what it held before. */
  shown?: Fields;
  before: Fields | null;
}

const writtenElsewhere = '这段文字已在别处更新，你输入的内容未保存；剪切后可看到新的文字';
const keptForNextCard = '节点未能创建，你输入的文字已保留，会出现在下一个新建的文本节点里';

/** The text of a card, worked on outside of it. It never takes the place of one that was written meanwhile. */
export function createDocumentText(parts: DocumentTextParts) {
  const { document, changes, unsavedTexts, screen, flights, say } = parts;

  const textOf = (nodeId: string) => {
    const node = document.nodeOf(nodeId);
    return node && nodeDocumentText(node);
  };

  /** Another one was written elsewhere. */
  function isReplaced(nodeId: string, known: readonly string[]): boolean {
    const text = textOf(nodeId);
    return text !== undefined && !known.includes(text);
  }

  /** So is every new card at first. One that still is when its text has its turn never will be made. */
  const isUnmade = (nodeId: string) => isLocalNode(document.currentId(nodeId));

  /** The card may have the text already, when only the answer to an earlier try was lost. */
  const write = (nodeId: string, text: string, began: readonly string[], own: readonly string[] = []) =>
    changes.writeNodePayload(
      nodeId,
      { markdown: text, text },
      'edit',
      () => !isUnmade(nodeId) && !isReplaced(nodeId, [...began, ...own, text]),
    );

  /** By the key of the card. */
  const typings = new Map<string, Typing>();

  function typingOf(nodeId: string): Typing {
    const key = document.keyOf(nodeId);
    const { began = [] } = unsavedTexts.of(document.currentId(nodeId)) ?? {};
    const typing = typings.get(key) ?? { texts: [], began, before: null };
    typings.set(key, typing);
    return typing;
  }

  const showPayload = (nodeId: string, known: Fields | null | undefined, next: Fields | null) =>
    document.updateNode(document.currentId(nodeId), (node) =>
      node.current_payload === known ? { ...node, current_payload: next } : node,
    );

  /** Copies of the card begin from it while it is still on its way. */
  function showText(nodeId: string, text: string, typing: Typing): void {
    const now = document.nodeOf(nodeId)?.current_payload ?? null;
    if (now !== typing.shown) typing.before = now;
    typing.shown = { ...now, markdown: text, text };
    showPayload(nodeId, now, typing.shown);
  }

  // A reading of the canvas, or the answer to an earlier text, still brings an older one.
  document.state.subscribe(() => {
    for (const [key, typing] of typings) {
      const { texts: own, began, shown } = typing;
      const node = document.nodeOf(key);
      const isOlder = shown && node && node.current_payload !== shown;
      if (isOlder && !isReplaced(key, [...began, ...own])) showText(key, own.at(-1) ?? '', typing);
    }
  });

  const texts = {
    async saveCardText(nodeId, text, given, again?: () => Promise<unknown>) {
      const shown = textOf(nodeId) ?? '';
      const from = given ?? [shown];
      const known = document.nodeOf(nodeId);
      if (known ? isDeletedNode(known) : !isUnmade(nodeId)) {
        // Undo may show the card again.
        unsavedTexts.keep(document.currentId(nodeId), { text, began: from });
        return false;
      }
      const typing = typingOf(nodeId);
      // Otherwise an earlier text may still be on its way.
      const isSameAsBefore = text === shown && from.length === 1 && typing.texts.length === 0;
      // It may take the place of whatever an earlier one of the seller may.
      const began = [...new Set([...typing.began, ...from])];
      typing.texts.push(text);
      typing.began = began;
      changes.saveTextAgain.delete(document.currentId(nodeId));
      const count = typing.texts.length;
      const isLast = () => typing.texts.length === count;
      if (!isSameAsBefore && !isReplaced(nodeId, [...began, ...typing.texts])) showText(nodeId, text, typing);
      // The program may end first, or the service not make the card.
      if (!isSameAsBefore) unsavedTexts.keep(document.currentId(nodeId), { text, began });
      const save = () => write(nodeId, text, began, typing.texts);
      // Something else on the canvas may have changed elsewhere, so a refused text gets a second try.
      const isSaved = isSameAsBefore || (await save()) || (isLast() && (await save()));
      const id = document.currentId(nodeId);
      // What he typed after it decides what becomes of the card.
      if (!isLast()) return isSaved;
      typings.delete(document.keyOf(nodeId));
      if (isSaved) {
        // A card shows its text before the service has made it.
        if (!isUnmade(id)) unsavedTexts.keep(id);
        return true;
      }
      if (isUnmade(nodeId)) {
        if (text.trim()) say(keptForNextCard);
        return false;
      }
      showPayload(nodeId, typing.shown, typing.before);
      changes.saveTextAgain.set(id, again ?? (() => texts.saveCardText(nodeId, text, began)));
      if (isReplaced(nodeId, [...began, ...typing.texts])) say(writtenElsewhere);
      return false;
    },

    unsavedText: (nodeId) => unsavedTexts.of(document.currentId(nodeId)),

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
        const began = [textWork.baseText, textWork.text];
        if (isReplaced(node.id, began)) throw new Error('原文档已更新，请重新打开后编辑');
        if (!(await write(node.id, text, began))) return false;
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

  return {
    ...texts,
    /** Goes on in this new card with what was typed into those that the service has not made. */
    restoreText(nodeId: string): void {
      const isGone = (id: string) => isLocalNode(id) && !document.nodeOf(id) && !isBeingMade(id);
      const unmade = unsavedTexts.all().filter(([id]) => isGone(id));
      const written = unmade.map(([, { text }]) => text).filter((text) => text.trim() !== '');
      if (written.length > 0) void texts.saveCardText(nodeId, written.join('\n\n'), ['']);
      for (const [id] of unmade) unsavedTexts.keep(id);
    },
  };
}
