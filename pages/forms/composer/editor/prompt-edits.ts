import type { ComposerImage } from '../composer-image.ts';
import { insertTokenAt } from '../prompt-text.ts';
import { insertedTokenOf } from '../reference-tokens.ts';
import type { TextRules } from '../text-rules.ts';
import { atMentionRange, caretTextOffset, editorSelection, promptEditorText } from './editor-text.ts';

/** What the prompt becomes. Without a caret it stays where it is. */
export interface PromptEdit {
  text: string;
  caret?: number;
}

type Normalize = TextRules['normalize'];

/** What the browser or the input method has written. */
export function typedText(editor: HTMLElement, normalize: Normalize): PromptEdit {
  const written = promptEditorText(editor);
  const text = normalize(written);
  const caret = editorSelection(editor);
  if (text === written || !caret) return { text };
  return { text, caret: normalize(written.slice(0, caretTextOffset(editor, caret))).length };
}

export function replacedRange(
  editor: HTMLElement,
  range: AbstractRange,
  insert: string,
  normalize: Normalize,
): PromptEdit {
  const [start, end] = offsetsOf(editor, range);
  const old = promptEditorText(editor);
  const before = old.slice(0, start) + insert;
  return { text: normalize(before + old.slice(end)), caret: normalize(before).length };
}

/** In place of the "@" just typed or of the selection, else at the end. */
export function insertedReference(
  editor: HTMLElement,
  image: ComposerImage,
  { normalize, hasNumberedNames }: TextRules,
): PromptEdit {
  const old = normalize(promptEditorText(editor));
  const range = atMentionRange(editor) ?? editorSelection(editor);
  const [start, end] = range ? offsetsOf(editor, range) : [old.length, old.length];
  const isLastOfLine = /^(?:\n|$)/.test(old.slice(end));
  const token = insertedTokenOf(image) + (hasNumberedNames && isLastOfLine ? ' ' : '');
  const text = normalize(insertTokenAt(old, token, start, end));
  // One blank further, whether it stands before the token or behind it; but never on the next line.
  const caret = Math.min(text.length, start + token.length + 1);
  return { text, caret: text[caret - 1] === '\n' ? caret - 1 : caret };
}

export function textOfRange(editor: HTMLElement, range: AbstractRange): string {
  return promptEditorText(editor).slice(...offsetsOf(editor, range));
}

function offsetsOf(editor: HTMLElement, range: AbstractRange): [start: number, end: number] {
  return [caretTextOffset(editor, range), caretTextOffset(editor, range, true)];
}

/**
 * The text that the browser is about to write, when it would bring elements or line breaks of its own with it.
 * `undefined`: let it write.
 */
export function textToWrite({ inputType, dataTransfer, data }: InputEvent): string | undefined {
  if (inputType === 'insertParagraph' || inputType === 'insertLineBreak') return '\n';
  if (inputType !== 'insertFromPaste' && inputType !== 'insertFromDrop') return undefined;
  const text = dataTransfer?.getData('text/plain') ?? data ?? '';
  return text.replace(/\r\n?/g, '\n') || undefined;
}
