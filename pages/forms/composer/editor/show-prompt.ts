import { reducedPicture } from '../../images/reduced-picture.ts';
import type { ComposerImage } from '../composer-image.ts';
import { type PromptSegment, promptTokenSegments } from '../reference-tokens.ts';
import { caretTextOffset, editorSelection, placeCaretAtTextOffset, promptEditorText } from './editor-text.ts';
import s from './prompt-editor.module.css';

/**
 * Shows a prompt with a chip for each reference. What is shown already stays untouched, and with it the caret, which
 * goes elsewhere only when a place is given.
 */
export function showPrompt(
  editor: HTMLElement,
  prompt: string,
  images: readonly ComposerImage[],
  caret?: number,
): void {
  const segments = promptTokenSegments(prompt, images);
  let place = caret;
  if (!isShown(editor, prompt, segments)) {
    const selection = editorSelection(editor);
    if (selection && document.activeElement === editor) place ??= caretTextOffset(editor, selection);
    // The browser shows an empty last line only when another line break follows.
    const room = prompt.endsWith('\n') ? ['\n'] : [];
    editor.replaceChildren(...segments.map(nodeOf), ...room);
  }
  if (place !== undefined) placeCaretAtTextOffset(editor, place);
}

function isShown(editor: HTMLElement, prompt: string, segments: readonly PromptSegment[]): boolean {
  // Only an editor without any node shows its placeholder.
  if (!prompt) return !editor.hasChildNodes();
  const chips = Array.from(editor.querySelectorAll<HTMLElement>('[data-image]'), ({ dataset }) => dataset.image);
  const images = segments.flatMap(({ image }) => (image ? [identityOf(image)] : []));
  // The browser may have written beside a chip, or put a line break where something was deleted.
  const isTidy = Array.from(editor.children).every((place) =>
    place instanceof HTMLBRElement ? place === editor.lastChild : place.childNodes.length === 1,
  );
  return isTidy && chips.join('\n') === images.join('\n') && promptEditorText(editor) === prompt;
}

const identityOf = ({ id, url, label }: ComposerImage) => [id, url, label].join(' ');

function nodeOf({ text: token, image }: PromptSegment): Node | string {
  if (!image) return token;
  const chip = document.createElement('span');
  chip.className = `picture-ref ${s.chip}`;
  chip.contentEditable = 'false';
  chip.title = image.label;
  chip.dataset.token = token;
  chip.dataset.image = identityOf(image);
  const remove = document.createElement('button');
  remove.type = 'button';
  remove.tabIndex = -1;
  remove.title = '移除引用';
  // Only the label is text: behind a chip with more of it the browser loses what an input method composes.
  chip.append(pictureOf(image), image.label, remove);
  // The browser finds a place for the caret at both sides of the chip only inside a block of its own.
  const place = document.createElement('span');
  place.className = s.place ?? '';
  place.append(chip);
  return place;
}

function pictureOf({ file, url, label }: ComposerImage): Node {
  if (!file && !url) return document.createElement('i');
  const picture = new Image();
  picture.alt = label;
  picture.draggable = false;
  if (!file) picture.src = url;
  else {
    reducedPicture(file).then((small) => {
      picture.onload = () => URL.revokeObjectURL(picture.src);
      picture.src = URL.createObjectURL(small);
    });
  }
  return picture;
}
