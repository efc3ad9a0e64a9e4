import { type ComponentProps, type MouseEvent, useState } from 'react';
import { Button, Picture, Thumb } from '../../ui/index.ts';
import { useFileAddress } from '../file-preview-image.tsx';
import type { ComposerImage } from './composer-image.ts';
import s from './composer-thumb.module.css';

type ComposerThumbProps = {
  image: ComposerImage;
  /** Left out while the prompt can't be changed. */
  onInsert: (() => void) | undefined;
  onPreview: () => void;
  onRemove: (() => void) | undefined;
  /** What lets it be dragged. */
  drag?: ComponentProps<'div'> | undefined;
};

/** The focus would keep the larger picture open, also when it comes back from the preview. */
const leaveFocus = (event: MouseEvent) => event.preventDefault();

/** A small picture; where the pointer or the keyboard rests on it, a larger one with what can be done. */
export function ComposerThumb({ image, onInsert, onPreview, onRemove, drag }: ComposerThumbProps) {
  const { label, fileName, file, url } = image;
  const small = useFileAddress(file);
  const address = file ? small : url;
  /** A pointer that rests where the picture came to lie doesn't ask for it. After a press the larger one is in the way. */
  const [pointer, setPointer] = useState<'resting' | 'moved' | 'done'>('resting');
  return (
    <div
      className={s.item}
      data-pointer={pointer}
      onPointerMove={() => pointer === 'resting' && setPointer('moved')}
      onPointerLeave={() => setPointer('resting')}
    >
      <div {...drag}>
        <Thumb src={address} label={label} onOpen={onPreview} onRemove={onRemove} />
      </div>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: the buttons inside are what is pressed */}
      {/* biome-ignore lint/a11y/useKeyWithClickEvents: they bring their keys */}
      <div className={s.panel} onMouseDown={leaveFocus} onClick={() => setPointer('done')}>
        <Picture src={address} alt="" />
        <b>{label}</b>
        <span className="hint cut" title={fileName}>
          {fileName}
        </span>
        <span className={s.actions}>
          <Button size="xs" aria-label={`引用${label}`} disabled={!onInsert} onClick={onInsert}>
            插入提示词
          </Button>
          <Button size="xs" aria-label={`预览${label}`} onClick={onPreview}>
            预览
          </Button>
        </span>
      </div>
    </div>
  );
}
