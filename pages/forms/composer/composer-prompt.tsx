/*
 * Shows the prompt editor with its counter and buttons, and on request a second, larger editor
 * over the same text. The prompt lives in the parent: both editors get the same value and report
 * to the same `onChange`, so what is written in one appears in the other. References, whether they
 * come from the parent through `ref` or from the large editor's own images, take one path to
 * whichever editor is in use.
 */
import { type ReactNode, type Ref, useImperativeHandle, useRef, useState } from 'react';
import { Button, PromptBox, SectionHead } from '../../ui/index.ts';
import type { ComposerImage } from './composer-image.ts';
import { type EditedPrompt, PromptEditor, type PromptEditorHandle } from './editor/prompt-editor.tsx';
import { ExpandedEditor } from './expanded-editor.tsx';
import { characterCount, fullTextNotice, promptMaxCharacters } from './prompt-text.ts';

type ComposerPromptProps = EditedPrompt & {
  ref: Ref<Pick<PromptEditorHandle, 'insertReference'>>;
  placeholder: string;
  readOnly: boolean;
  disabled: boolean;
  compact: boolean;
  /** Such as 3/9; left out where images aren't counted here. */
  imageCount: string | undefined;
  /**
   * Handed on to the large editor as it is; the form itself shows none of it.
   */
  expansion: { variant: 'default' | 'canvas'; title: string; parameters: ReactNode };
  onClear: () => void;
};

/** The prompt in the form and, when asked for, once more with room to write. */
export function ComposerPrompt(props: ComposerPromptProps) {
  const { ref, placeholder, readOnly, disabled, imageCount, expansion, onClear, ...rest } = props;
  const { prompt, images, history, onChange } = rest;
  const [isExpanded, setIsExpanded] = useState(false);
  const inline = useRef<PromptEditorHandle>(null);
  const large = useRef<PromptEditorHandle>(null);
  // Read-only also hides the button that opens the large editor, while disabled leaves it there
  // with an editor that can't be changed.
  const editable = !disabled && !readOnly;
  // The refs are read at the moment of the call. `large` is filled only while the large editor is
  // open, and then it takes the reference at its own caret; otherwise the inline one does.
  const insertReference = (image: ComposerImage) => (large.current ?? inline.current)?.insertReference(image);
  useImperativeHandle(ref, () => ({ insertReference }));

  // Sharing `history` lets a step made in one editor be taken back in the other.
  const edited = { prompt, images, history, onChange, placeholder, editable };
  const length = characterCount(prompt);
  const count = `${length}/${promptMaxCharacters}`;
  const error = fullTextNotice(length, promptMaxCharacters);
  return (
    <>
      <SectionHead title="提示词" end={editable && images.length > 0 && '输入 @ 引用图片'} />
      <PromptBox
        size={props.compact ? 's' : 'm'}
        error={error}
        foot={
          <>
            <span>{imageCount && `${imageCount} 参考图`}</span>
            {prompt && editable && (
              <Button
                kind="quiet"
                size="xs"
                onClick={() => {
                  onClear();
                  // Once the prompt is empty this button disappears and would take the focus with
                  // it, so the editor gets it.
                  inline.current?.focus();
                }}
              >
                清空
              </Button>
            )}
            {!readOnly && (
              <Button kind="quiet" size="xs" onClick={() => setIsExpanded(true)}>
                展开
              </Button>
            )}
            <span>{count}</span>
          </>
        }
      >
        <PromptEditor {...edited} ref={inline} aria-label="生成提示词" />
      </PromptBox>
      {isExpanded && (
        <ExpandedEditor
          {...expansion}
          images={images}
          disabled={disabled}
          count={count}
          error={error}
          onInsert={insertReference}
          onClose={() => setIsExpanded(false)}
        >
          <PromptEditor {...edited} ref={large} takesFocus aria-label="完整生成提示词" />
        </ExpandedEditor>
      )}
    </>
  );
}
