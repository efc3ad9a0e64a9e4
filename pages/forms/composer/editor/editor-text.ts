/** A text or a chip. Line breaks lie in the texts: an element for one only keeps the browser's caret company. */
type Piece = Text | HTMLElement;

function piecesOf(parent: Node): Piece[] {
  return Array.from(parent.childNodes).flatMap((node) => {
    const isPiece = node instanceof Text || (node instanceof HTMLElement && node.dataset.token);
    return isPiece ? [node] : piecesOf(node);
  });
}

function textOf(piece: Piece): string {
  return piece instanceof Text ? piece.data : (piece.dataset.token ?? '');
}

/** A chip counts as its token. */
function promptNodeToText(parent: Node): string {
  return piecesOf(parent).map(textOf).join('');
}

/** An empty last line needs one more line break to be seen, which is no part of the text. */
export function promptEditorText(editor: HTMLElement): string {
  const text = promptNodeToText(editor);
  return editor.lastChild instanceof HTMLBRElement ? text : text.replace(/\n$/, '');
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
  const before = new Range();
  before.setStart(editor, 0);
  if (atEnd) before.setEnd(range.endContainer, range.endOffset);
  else before.setEnd(range.startContainer, range.startOffset);
  let length = 0;
  for (const piece of piecesOf(editor)) {
    if (piece === before.endContainer) return length + before.endOffset;
    if (!before.intersectsNode(piece)) break;
    length += textOf(piece).length;
  }
  return length;
}

export function placeCaretAtTextOffset(editor: HTMLElement, offset: number): void {
  let rest = offset;
  for (const piece of piecesOf(editor)) {
    const text = textOf(piece);
    // Behind a line break the caret belongs to what follows.
    if (rest < text.length || (rest === text.length && !text.endsWith('\n'))) {
      placeCaret(editor, piece, rest);
      return;
    }
    rest -= text.length;
  }
  // The browser's own <br> at the end is the empty last line. Behind it the next composition would begin twice.
  const end = editor.lastChild instanceof HTMLBRElement ? 1 : 0;
  getSelection()?.collapse(editor, editor.childNodes.length - end);
}

function placeCaret(editor: HTMLElement, piece: Piece, offset: number): void {
  const range = new Range();
  if (piece instanceof Text) range.setStart(piece, offset);
  else if (offset === 0) range.setStartBefore(piece);
  else range.setStartAfter(piece.parentElement ?? piece);
  getSelection()?.setPosition(range.startContainer, range.startOffset);

  // The browser keeps the caret in sight only while it is typed or moved with keys.
  const caret = (piece instanceof Text ? range : piece).getBoundingClientRect();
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
