import { normalizePromptText } from '../prompt-text.ts';

/**
 * The editor holds text nodes and chips side by side. The browser adds line breaks of its own: a last one only makes
 * room for the caret and is no part of the text.
 */
function textOf(node: ChildNode): string {
  if (node instanceof HTMLElement && node.dataset.token) return node.dataset.token;
  return node instanceof HTMLBRElement ? '\n' : (node.textContent ?? '');
}

/** A chip counts as its token. */
export function promptNodeToText(parent: ParentNode): string {
  return Array.from(parent.childNodes, textOf).join('');
}

export function promptEditorText(editor: HTMLElement): string {
  return promptNodeToText(editor).replace(/\n$/, '');
}

export function normalizedPromptEditorText(editor: HTMLElement): string {
  return normalizePromptText(promptEditorText(editor));
}

export function rangeInsideElement(element: Element, range: AbstractRange): boolean {
  return element.contains(range.startContainer) && element.contains(range.endContainer);
}

/** The selection, when it lies in the editor. */
export function editorSelection(editor: HTMLElement): Range | undefined {
  const selection = getSelection();
  const range = selection?.rangeCount ? selection.getRangeAt(0) : undefined;
  return range && rangeInsideElement(editor, range) ? range : undefined;
}

/** In 16-bit units, as texts are cut. */
export function caretTextOffset(editor: HTMLElement, range: AbstractRange, atEnd = false): number {
  const container = atEnd ? range.endContainer : range.startContainer;
  const offset = atEnd ? range.endOffset : range.startOffset;
  const next = container === editor ? (editor.childNodes[offset] ?? null) : container;
  let length = container instanceof Text ? offset : 0;
  for (const node of editor.childNodes) {
    if (node.contains(next)) break;
    length += textOf(node).length;
  }
  return length;
}

export function placeCaretAtTextOffset(editor: HTMLElement, offset: number): void {
  let rest = offset;
  for (const node of editor.childNodes) {
    const { length } = textOf(node);
    if (rest <= length) {
      placeCaret(editor, node, rest);
      return;
    }
    rest -= length;
  }
  getSelection()?.collapse(editor, editor.childNodes.length);
}

function placeCaret(editor: HTMLElement, node: ChildNode, offset: number): void {
  const range = new Range();
  if (node instanceof Text) range.setStart(node, offset);
  else if (offset === 0) range.setStartBefore(node);
  else range.setStartAfter(node);
  getSelection()?.setPosition(range.startContainer, range.startOffset);

  // The browser keeps the caret in sight only while it is typed or moved with keys.
  const caret = (node instanceof Element ? node : range).getBoundingClientRect();
  const frame = editor.getBoundingClientRect();
  editor.scrollTop += Math.max(0, caret.bottom - frame.bottom) + Math.min(0, caret.top - frame.top);
}

/** The "@" that was typed last, when the caret stands right behind it. */
export function atMentionRange(editor: HTMLElement): Range | undefined {
  const caret = editorSelection(editor);
  if (!caret?.collapsed || !(caret.startContainer instanceof Text)) return undefined;
  if (caret.startContainer.data[caret.startOffset - 1] !== '@') return undefined;
  const range = caret.cloneRange();
  range.setStart(caret.startContainer, caret.startOffset - 1);
  return range;
}
