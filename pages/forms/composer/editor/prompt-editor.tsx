import {
  type ClipboardEvent,
  type KeyboardEvent,
  type MouseEvent,
  type Ref,
  useEffect,
  useEffectEvent,
  useImperativeHandle,
  useLayoutEffect,
  useRef,
} from 'react';
import type { ComposerImage } from '../composer-image.ts';
import { promptRules, type TextRules } from '../text-rules.ts';
import { editorSelection, placeCaretAtTextOffset } from './editor-text.ts';
import s from './prompt-editor.module.css';
import {
  composedText,
  insertedReference,
  type PromptEdit,
  textOfRange,
  textToWrite,
  typedText,
  type Writer,
  writerAt,
} from './prompt-edits.ts';
import { endOfChange, type PromptHistory } from './prompt-history.ts';
import { useReferenceMenu } from './reference-menu.tsx';
import { showPrompt } from './show-prompt.ts';

export interface PromptEditorHandle {
  /** Puts the reference at the caret, else at the end. */
  insertReference: (image: ComposerImage) => void;
  /** Goes on where the caret was, else at the end. */
  focus: () => void;
}

export interface EditedPrompt {
  prompt: string;
  /** Those that can be cited. */
  images: readonly ComposerImage[];
  history: PromptHistory;
  onChange: (prompt: string) => void;
}

type PromptEditorProps = EditedPrompt & {
  ref: Ref<PromptEditorHandle>;
  'aria-label': string;
  placeholder: string;
  editable: boolean;
  /** Those of the composer, unless the page has its own. */
  rules?: TextRules;
  /** The seller goes on writing here as soon as it appears. */
  takesFocus?: boolean;
};

/** Plain text in which references to images are chips. */
export function PromptEditor(props: PromptEditorProps) {
  const { ref, placeholder, prompt, images, history, editable, takesFocus, rules = promptRules, onChange } = props;
  const box = useRef<HTMLDivElement>(null);
  const isComposing = useRef(false);
  /** Writes in place of what an input method has half written, which is `composed`; and the prompt as it was before. */
  const composer = useRef<{ write: Writer; prompt: string }>(undefined);
  const composed = useRef('');
  const { menu, ...mention } = useReferenceMenu(images, insertReference);

  useLayoutEffect(() => {
    // An input method would lose what it has half written; its end brings the text up to date.
    if (box.current && !isComposing.current) showPrompt(box.current, prompt, images, rules);
  }, [prompt, images, rules]);

  function apply(editor: HTMLElement, { text, caret }: PromptEdit, typedAt?: number) {
    showPrompt(editor, text, images, rules, caret);
    if (text !== prompt) {
      history.keep(prompt, typedAt);
      onChange(text);
    }
    mention.follow(editor);
  }

  // React's own event of this name doesn't tell what is going to happen.
  const beforeInput = useEffectEvent((event: InputEvent) => {
    const editor = box.current;
    if (editor && event.inputType === 'insertText' && !event.isComposing && endLost(editor, event.data ?? '')) {
      event.preventDefault();
      return;
    }
    const text = textToWrite(event);
    const range = editor && (event.getTargetRanges()[0] ?? editorSelection(editor));
    if (text === undefined || !range) return;
    event.preventDefault();
    apply(editor, writerAt(editor, range, rules.normalize)(text));
  });
  useEffect(() => {
    const editor = box.current;
    const listen = (event: InputEvent) => beforeInput(event);
    editor?.addEventListener('beforeinput', listen);
    return () => editor?.removeEventListener('beforeinput', listen);
  }, []);

  /**
   * The browser loses sight of a composition that begins with a line break, and never tells its end. What an input method
   * writes next takes its place.
   */
  function endLost(editor: HTMLElement, words: string): boolean {
    if (!composer.current) return false;
    endComposition(editor, words, composer.current.write(words));
    return true;
  }

  /** Where nothing came of it, what was written from outside meanwhile stays. */
  function endComposition(editor: HTMLElement, words: string, edit: PromptEdit, typedAt?: number): void {
    const isOutdated = !words && composer.current && composer.current.prompt !== prompt;
    isComposing.current = false;
    composer.current = undefined;
    apply(editor, isOutdated ? { text: prompt } : edit, typedAt);
  }

  function insertReference(image: ComposerImage) {
    if (!box.current || !editable) return;
    const edit = insertedReference(box.current, image, rules);
    box.current.focus();
    apply(box.current, edit);
  }
  function focus() {
    if (!box.current) return;
    if (!editorSelection(box.current)) placeCaretAtTextOffset(box.current, prompt.length);
    box.current.focus();
  }
  useImperativeHandle(ref, () => ({ insertReference, focus }));
  const focusFirst = useEffectEvent(() => takesFocus && focus());
  useEffect(() => {
    focusFirst();
  }, []);

  function copy(event: ClipboardEvent<HTMLElement>) {
    const editor = event.currentTarget;
    const range = editorSelection(editor);
    if (!range || range.collapsed) return;
    event.preventDefault();
    event.clipboardData.setData('text/plain', textOfRange(editor, range));
    if (event.type === 'cut' && editable) apply(editor, writerAt(editor, range, rules.normalize)(''));
  }

  function removeChip({ target, currentTarget }: MouseEvent<HTMLElement>) {
    if (!(target instanceof HTMLButtonElement && target.parentElement) || !editable) return;
    const range = new Range();
    range.selectNode(target.parentElement);
    apply(currentTarget, writerAt(currentTarget, range, rules.normalize)(''));
  }

  function onKeyDown(event: KeyboardEvent<HTMLElement>) {
    if (event.nativeEvent.isComposing || !editable) return;
    const isCommand = event.ctrlKey || event.metaKey;
    const key = isCommand ? event.key.toLowerCase() : '';
    if (key === 'z' || key === 'y') stepBack(event.currentTarget, key === 'y' || event.shiftKey);
    else if (!mention.takeKey(event)) return;
    event.preventDefault();
    // Escape closes the menu, not the dialog around the editor.
    event.stopPropagation();
  }

  function stepBack(editor: HTMLElement, forth: boolean) {
    const text = forth ? history.redo(prompt) : history.undo(prompt);
    if (text === undefined) return;
    showPrompt(editor, text, images, rules, endOfChange(prompt, text));
    onChange(text);
    mention.follow(editor);
  }

  return (
    <>
      {/* biome-ignore lint/a11y/useSemanticElements: a text area can't hold chips */}
      <div
        ref={box}
        role="textbox"
        tabIndex={0}
        aria-multiline
        aria-label={props['aria-label']}
        aria-readonly={!editable}
        {...mention.aria}
        data-main-control={takesFocus ? undefined : true}
        className={s.editor}
        contentEditable={editable ? 'plaintext-only' : false}
        data-placeholder={placeholder}
        spellCheck={false}
        onBlur={({ currentTarget }) => {
          endLost(currentTarget, composed.current);
          mention.close();
        }}
        onPointerDown={mention.close}
        onKeyDown={onKeyDown}
        onInput={({ currentTarget, timeStamp }) => {
          if (!isComposing.current) apply(currentTarget, typedText(currentTarget, rules.normalize), timeStamp);
        }}
        onCompositionStart={({ currentTarget }) => {
          isComposing.current = true;
          const range = editorSelection(currentTarget);
          composer.current ??= range && { write: writerAt(currentTarget, range, rules.normalize), prompt };
        }}
        onCompositionUpdate={({ data }) => {
          composed.current = data;
          // Behind an "@" they are no longer about images. Where nothing comes of them, the end opens the menu again.
          if (data) mention.close();
        }}
        onCompositionEnd={({ currentTarget, timeStamp, data }) => {
          const edit = composedText(currentTarget, data, composer.current?.write, rules.normalize);
          endComposition(currentTarget, data, edit, timeStamp);
        }}
        onCopy={copy}
        onCut={copy}
        onDragStart={(event) => event.preventDefault()}
        onClick={removeChip}
      />
      {menu}
    </>
  );
}
