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

/** Writes into the text as it stands now, in place of a range. */
export type Writer = (insert: string) => PromptEdit;

export function writerAt(editor: HTMLElement, range: AbstractRange, normalize: Normalize): Writer {
  const [start, end] = offsetsOf(editor, range);
  const old = promptEditorText(editor);
  return (insert) => {
    const before = old.slice(0, start) + insert.replace(/\r\n?/g, '\n');
    return { text: normalize(before + old.slice(end)), caret: normalize(before).length };
  };
}

/**
 * What an input method has written since `writer` was made. The browser puts further lines into blocks, and not always
 * where they belong: then `composed` tells the text. Where nothing came of it, it loses the caret beside a chip.
 */
export function composedText(
  editor: HTMLElement,
  composed: string,
  writer: Writer | undefined,
  normalize: Normalize,
): PromptEdit {
  const written = typedText(editor, normalize);
  const told = writer?.(composed);
  const hasLines = editor.querySelector('div') !== null;
  return told && (hasLines || (!composed && told.text === written.text)) ? told : written;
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
  // Input methods also insert whole phrases.
  if (inputType === 'insertText') return data && /[\r\n]/.test(data) ? data : undefined;
  if (inputType !== 'insertFromPaste' && inputType !== 'insertFromDrop') return undefined;
  return (dataTransfer?.getData('text/plain') ?? data) || undefined;
}
