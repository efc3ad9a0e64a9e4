import { ChevronLeft, ChevronRight, X } from 'lucide-react';
import { type FocusEvent, type KeyboardEvent, type ReactNode, useEffect, useEffectEvent, useState } from 'react';
import { IconButton } from './button.tsx';
import { Modal } from './modal.tsx';
import { keepFocus } from './stray-keys.ts';
import s from './viewer.module.css';

declare global {
  interface Window {
    /** Absent in browsers of 2023 and before. */
    CloseWatcher?: new () => EventTarget & { destroy(): void };
  }
}

type ViewerProps = {
  /** What it is, for its name and that of its close button. */
  label?: string;
  closeLabel?: string;
  title: string;
  /** Follows the title. */
  note?: string;
  /** Counted from 1. */
  position?: number;
  count?: number;
  onMove?: (position: number) => void;
  onClose: () => void;
  /** The image or video. */
  children: ReactNode;
};

/** One result as large as the window allows, with nothing else near it. Arrow keys move through several. */
export function Viewer({
  label = '生成结果预览',
  closeLabel = `关闭${label}`,
  title,
  note,
  position = 1,
  count = 1,
  onMove,
  onClose,
  children,
}: ViewerProps) {
  const player = usePlayerEscape(onClose);
  const move = (by: number) => {
    const next = position + by;
    if (next >= 1 && next <= count) onMove?.(next);
  };
  const onKeyDown = (event: KeyboardEvent) => {
    if (event.key === 'ArrowLeft') move(-1);
    if (event.key === 'ArrowRight') move(1);
  };
  return (
    <Modal label={label} light onClose={onClose} onKeyDown={onKeyDown} onBlur={keepFocus} className={s.viewer}>
      <header className={s.head}>
        <p className="cut">
          <b>{title}</b>
          {count > 1 && ` · ${position} / ${count}`}
          {note && ` · ${note}`}
        </p>
        <IconButton icon={X} label={closeLabel} onClick={onClose} />
      </header>
      {count > 1 && (
        <IconButton
          icon={ChevronLeft}
          label="上一张"
          kind="plain"
          size="l"
          aria-disabled={position <= 1}
          onClick={() => move(-1)}
        />
      )}
      <div {...player} className={s.stage}>
        {children}
      </div>
      {count > 1 && (
        <IconButton
          icon={ChevronRight}
          label="下一张"
          kind="plain"
          size="l"
          aria-disabled={position >= count}
          onClick={() => move(1)}
        />
      )}
    </Modal>
  );
}

/** No key reaches the page from the buttons of a player, but the browser itself knows that Escape closes something. */
function usePlayerEscape(onClose: () => void) {
  const [hasFocus, setFocus] = useState(false);
  const close = useEffectEvent(onClose);
  useEffect(() => {
    if (!hasFocus || !window.CloseWatcher) return undefined;
    const watcher = new window.CloseWatcher();
    watcher.addEventListener('close', () => close());
    return () => watcher.destroy();
  }, [hasFocus]);
  return {
    onFocus: ({ target }: FocusEvent) => setFocus(target instanceof HTMLMediaElement),
    onBlur: () => setFocus(false),
  };
}
