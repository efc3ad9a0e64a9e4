import { Dialog as Base } from '@base-ui/react/dialog';
import { type FocusEvent, type KeyboardEvent, type ReactNode, type RefObject, useRef, useState } from 'react';
import { useGround } from './ground.ts';
import s from './modal.module.css';
import { useOpenDialog } from './open-dialogs.ts';

export type ModalProps = {
  /** Its name for screen readers. */
  label: string;
  onClose: () => void;
  /** Nothing closes it while its work runs. */
  locked?: boolean | undefined;
  /** A press beside it closes it too. */
  light?: boolean | undefined;
  /** It opened by itself: what was pressed last must not be pressed again by whoever closes it with a key. */
  unasked?: boolean | undefined;
  /** Takes the focus first. */
  focus?: RefObject<HTMLElement | null> | undefined;
  className?: string | undefined;
  'data-size'?: string;
  onKeyDown?: (event: KeyboardEvent) => void;
  onBlur?: (event: FocusEvent<HTMLElement>) => void;
  children: ReactNode;
};

const typedIn = 'input, textarea, [contenteditable="true"], [contenteditable="plaintext-only"]';

/**
 * A sheet above the dimmed page: it takes the focus, keeps it and gives it back. Render it to open it.
 * The top bar stays free, so that the window can still be moved, minimised and closed.
 */
export function Modal({ label, onClose, locked, light, unasked, focus, children, ...popup }: ModalProps) {
  const { element, active } = useGround();
  const [opener] = useState(() => document.activeElement as HTMLElement | null);
  const wasTyping = opener?.matches(typedIn) === true;
  const getsFocusBack = opener !== document.body && (!unasked || wasTyping);
  const scrim = useRef<HTMLDivElement>(null);
  const sheet = useRef<HTMLDivElement>(null);
  const isOnTop = useOpenDialog(active);
  return (
    <Base.Root
      open={active}
      modal="trap-focus"
      onOpenChange={(_open, { reason, event }) => {
        const asked = reason === 'outside-press' ? light && event.target === scrim.current : isOnTop();
        // A key that is held down means one dialog, not also the question that it brought.
        const isHeld = reason === 'escape-key' && event.repeat;
        if (asked && !isHeld && !locked) onClose();
      }}
    >
      <Base.Portal keepMounted container={element}>
        <Base.Viewport ref={scrim} className={s.scrim}>
          <Base.Popup
            {...popup}
            aria-label={label}
            ref={sheet}
            // What is being typed must not press a button of what came unasked.
            initialFocus={focus ?? (unasked && wasTyping ? sheet : undefined)}
            // The body would pass the focus on to the first button of the page.
            finalFocus={() => getsFocusBack && (opener?.isConnected ? opener : null)}
          >
            {children}
          </Base.Popup>
        </Base.Viewport>
      </Base.Portal>
    </Base.Root>
  );
}
