import { reducedPicture } from '../../images/reduced-picture.ts';
import type { ComposerImage } from '../composer-image.ts';
import type { PromptSegment } from '../reference-tokens.ts';
import type { TextRules } from '../text-rules.ts';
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
  rules: TextRules,
  caret?: number,
): void {
  const segments = rules.segments(prompt, images);
  let place = caret;
  if (!isShown(editor, prompt, segments)) {
    const selection = editorSelection(editor);
    if (selection && document.activeElement === editor) place ??= caretTextOffset(editor, selection);
    // The browser shows an empty last line only when another line break follows.
    const room = prompt.endsWith('\n') ? ['\n'] : [];
    const chips = chipsIn(editor);
    editor.replaceChildren(...segments.map((segment) => nodeOf(segment, chips)), ...room);
  }
  if (place !== undefined) placeCaretAtTextOffset(editor, place);
}

function isShown(editor: HTMLElement, prompt: string, segments: readonly PromptSegment[]): boolean {
  // Only an editor without any node shows its placeholder.
  if (!prompt) return !editor.hasChildNodes();
  const chips = chipsIn(editor).map(({ dataset }) => dataset.image);
  const images = segments.flatMap(({ image }) => (image ? [identityOf(image)] : []));
  // The browser may have written beside a chip or in blocks, or put a line break where something was deleted.
  const isTidy = Array.from(editor.children).every((place) =>
    place instanceof HTMLBRElement
      ? place === editor.lastChild
      : place instanceof HTMLSpanElement && place.childNodes.length === 1,
  );
  return isTidy && chips.join('\n') === images.join('\n') && promptEditorText(editor) === prompt;
}

const chipsIn = (editor: HTMLElement) => Array.from(editor.querySelectorAll<HTMLElement>('[data-image]'));

const identityOf = ({ id, url, label }: ComposerImage) => [id, url, label].join(' ');

/** Takes the chip from those shown before: the picture of a new one would appear a moment later. */
function nodeOf({ text: token, image }: PromptSegment, shown: HTMLElement[]): Node | string {
  if (!image) return token;
  const known = shown.findIndex(({ dataset }) => dataset.token === token && dataset.image === identityOf(image));
  // The browser finds a place for the caret at both sides of the chip only inside a block of its own.
  const place = document.createElement('span');
  place.className = s.place ?? '';
  place.append(shown.splice(known, known < 0 ? 0 : 1)[0] ?? chipOf(token, image));
  return place;
}

function chipOf(token: string, image: ComposerImage): HTMLElement {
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
  return chip;
}

function pictureOf({ file, url, label }: ComposerImage): Node {
  if (!file && !url) return document.createElement('i');
  const picture = new Image();
  picture.alt = label;
  picture.draggable = false;
  if (!file) picture.src = url;
  else {
    reducedPicture(file).then((small) => {
      picture.src = URL.createObjectURL(small);
      const release = () => URL.revokeObjectURL(picture.src);
      picture.decode().then(release, release);
    });
  }
  return picture;
}
