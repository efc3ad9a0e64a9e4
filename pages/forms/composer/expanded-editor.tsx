import type { ReactNode } from 'react';
import { Button, Dialog, PromptBox } from '../../ui/index.ts';
import type { ComposerImage } from './composer-image.ts';
import { ComposerPicture } from './composer-picture.tsx';
import s from './expanded-editor.module.css';

type ExpandedEditorProps = {
  variant: 'default' | 'canvas';
  /** Of the composer. */
  title: string;
  images: readonly ComposerImage[];
  disabled: boolean;
  count: string;
  /** What is wrong with the prompt. */
  error: ReactNode;
  /** Extra parameters of the page; the canvas shows them here too. */
  parameters: ReactNode;
  onInsert: (image: ComposerImage) => void;
  onClose: () => void;
  /** The editor itself. */
  children: ReactNode;
};

/** The prompt with room to write. */
export function ExpandedEditor({ variant, title, count, error, onClose, children, ...rest }: ExpandedEditorProps) {
  const box = (
    <PromptBox size="l" error={error} foot={<span>{count}</span>}>
      {children}
    </PromptBox>
  );
  if (variant === 'default') {
    return (
      <Dialog
        title="展开编辑"
        label="展开编辑提示词"
        note="支持换行，输入 @ 可引用参考图片。"
        unsaved={false} // what is typed stands in the form at once
        closeLabel="关闭展开编辑"
        size="l"
        onClose={onClose}
      >
        {box}
      </Dialog>
    );
  }
  return (
    <KeptFromCanvas onEscape={onClose}>
      <Dialog
        title={`${title || '生成'} · 指令编辑`}
        unsaved={false}
        closeLabel={null}
        size="l"
        light
        onClose={onClose}
        actions={<Button onClick={onClose}>收起</Button>}
      >
        {box}
        <div className={s.rail}>
          {rest.images.map((image) => (
            <button
              key={image.id}
              type="button"
              aria-label={`引用${image.label}`}
              disabled={rest.disabled}
              onClick={() => rest.onInsert(image)}
            >
              <ComposerPicture image={image} />
              <span className="cut">{image.label}</span>
            </button>
          ))}
        </div>
        {rest.parameters}
      </Dialog>
    </KeptFromCanvas>
  );
}

/** What happens in a dialog reaches the parts of the page that opened it. A canvas would pan, zoom and delete nodes. */
function KeptFromCanvas({ onEscape, children }: { onEscape: () => void; children: ReactNode }) {
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: nothing to press
    <div
      className={s.around}
      onPointerDown={(event) => event.stopPropagation()}
      onWheel={(event) => event.stopPropagation()}
      onKeyDown={(event) => {
        event.stopPropagation();
        // The dialog listens further out and no longer hears of it. An input method has its own use for the key.
        if (event.key === 'Escape' && !event.nativeEvent.isComposing) onEscape();
      }}
    >
      {children}
    </div>
  );
}
