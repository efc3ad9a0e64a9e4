import { type KeyboardEvent, type ReactNode, useId, useState } from 'react';
import type { ComposerImage } from '../composer-image.ts';
import { ComposerPicture } from '../composer-picture.tsx';
import { atMentionRange } from './editor-text.ts';
import s from './reference-menu.module.css';

const menuSize = { width: 260, height: 328, gap: 4 };

/**
 * The images that a typed "@" offers. The focus stays in the text: the editor hands its keys over, and learns which of
 * them were meant for the menu.
 */
export function useReferenceMenu(images: readonly ComposerImage[], choose: (image: ComposerImage) => void) {
  const id = useId();
  const [open, setOpen] = useState<{ at: DOMRect; entry: number }>();
  const close = () => setOpen(undefined);

  function follow(editor: HTMLElement) {
    const typed = images.length > 0 ? atMentionRange(editor) : undefined;
    setOpen(typed && { at: typed.getBoundingClientRect(), entry: 0 });
  }

  function takeKey({ key }: KeyboardEvent): boolean {
    if (!open) return false;
    const chosen = images[open.entry];
    const move = (by: number) => setOpen({ ...open, entry: (open.entry + by + images.length) % images.length });
    if (key === 'ArrowDown') move(1);
    else if (key === 'ArrowUp') move(-1);
    else if ((key === 'Enter' || key === 'Tab') && chosen) choose(chosen);
    else if (key === 'Escape') close();
    else {
      // Other keys that move the caret leave the "@" behind.
      if (/^(Arrow|Home|End|Page)/.test(key)) close();
      return false;
    }
    return true;
  }

  const menu: ReactNode = open && (
    <div
      id={id}
      role="listbox"
      aria-label="@ 引用参考图"
      className={s.menu}
      style={placeAt(open.at)}
      // The editor keeps focus and caret.
      onMouseDown={(event) => event.preventDefault()}
    >
      <p className="hint">@ 引用参考图</p>
      {images.map((image, index) => (
        <button
          key={image.id}
          ref={index === open.entry ? keepInSight : undefined}
          id={`${id}-${index}`}
          type="button"
          role="option"
          tabIndex={-1}
          aria-selected={index === open.entry}
          // Only a pointer that moves chooses: the menu often opens under one that rests in the text.
          onMouseMove={() => index !== open.entry && setOpen({ ...open, entry: index })}
          onClick={() => choose(image)}
        >
          <ComposerPicture image={image} />
          <span>{image.label}</span>
          <small className="cut">{image.fileName}</small>
        </button>
      ))}
    </div>
  );
  const aria = open && { 'aria-controls': id, 'aria-activedescendant': `${id}-${open.entry}` };
  return { menu, aria, follow, takeKey, close };
}

const keepInSight = (entry: HTMLElement | null) => entry?.scrollIntoView({ block: 'nearest' });

/** Under the "@", or above it where the window ends. */
function placeAt(typed: DOMRect) {
  const left = Math.min(typed.left, innerWidth - menuSize.width - menuSize.gap);
  const fits = typed.bottom + menuSize.gap + menuSize.height < innerHeight;
  if (fits) return { left, top: typed.bottom + menuSize.gap };
  return { left, bottom: innerHeight - typed.top + menuSize.gap };
}
