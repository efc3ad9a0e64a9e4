import { X } from 'lucide-react';
import type { ReactNode } from 'react';
import { IconButton } from './button.tsx';
import s from './dialog.module.css';
import { Modal, type ModalProps } from './modal.tsx';

export type DialogProps = Pick<ModalProps, 'onClose' | 'locked' | 'light' | 'unasked' | 'focus'> & {
  title: string;
  /** Its name for screen readers, when that isn't the title. */
  label?: string;
  /** One line under the title. */
  note?: ReactNode;
  /** 420, 500 or 560 wide; `full` takes the room there is, for pickers. */
  size?: 's' | 'm' | 'l' | 'full';
  /** The buttons at its end, the main one last. */
  actions?: ReactNode;
  /** The safe way out, on the left. */
  aside?: ReactNode;
  /** Names the cross in its corner; null leaves it out. */
  closeLabel?: string | null;
  children?: ReactNode;
};

/** A choice that must be made now, or a short form. Render it to open it. */
export function Dialog({
  title,
  label = title,
  note,
  size = 'm',
  actions,
  aside,
  closeLabel = '关闭',
  children,
  ...modal
}: DialogProps) {
  return (
    <Modal {...modal} label={label} className={s.dialog} data-size={size}>
      <header className={s.head}>
        <h2>{title}</h2>
        {note && <p>{note}</p>}
      </header>
      {children && <div className={s.body}>{children}</div>}
      {(actions || aside) && (
        <footer className={s.foot}>
          <div className={s.aside}>{aside}</div>
          {actions}
        </footer>
      )}
      {/* Last in the order of the keyboard, so that the focus starts in the content. */}
      {closeLabel && (
        <IconButton
          className={s.close}
          icon={X}
          label={closeLabel}
          size="s"
          disabled={modal.locked}
          onClick={modal.onClose}
        />
      )}
    </Modal>
  );
}
