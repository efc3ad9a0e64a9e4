import { X } from 'lucide-react';
import { type ComponentProps, createContext, type ReactNode, use, useRef, useState } from 'react';
import { Button, IconButton } from './button.tsx';
import s from './dialog.module.css';
import { Modal, type ModalProps } from './modal.tsx';

/** What closing the dialog would lose: "照片还没有添加", "现在关闭，…不会保留。", "继续选择". */
export type Unsaved = { title: string; body: string; stay: string };

export type DialogProps = Pick<ModalProps, 'onClose' | 'locked' | 'light' | 'unasked' | 'focus'> & {
  title: string;
  /** What he typed or ticked in it and would lose; false where he has done nothing yet, or nothing can be lost. */
  unsaved: Unsaved | false;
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

type Leave = (first?: () => void) => void;

const AroundContext = createContext<{ leave: Leave; locked: boolean | undefined } | undefined>(undefined);

function useDialogAround() {
  const around = use(AroundContext);
  if (!around) throw new Error('Only what lies in a dialog can leave it');
  return around;
}

/** Closes the dialog around it as its cross does. `first` runs before, unless he stays. */
export const useLeaveDialog = (): Leave => useDialogAround().leave;

/** 取消, 关闭 and the like. */
export function CloseButton(props: Omit<ComponentProps<typeof Button>, 'onClick'>) {
  const { leave, locked } = useDialogAround();
  return <Button disabled={locked} {...props} onClick={() => leave()} />;
}

/**
 * A choice that must be made now, or a short form. Render it to open it. Whoever leaves it is asked about what he would lose;
 * when its work is done, the page just ends it.
 */
export function Dialog({
  title,
  unsaved,
  onClose,
  label = title,
  note,
  size = 'm',
  actions,
  aside,
  closeLabel = '关闭',
  children,
  ...modal
}: DialogProps) {
  const { locked } = modal;
  /** He wants to leave, and is being asked. The question goes when there is nothing left to lose. */
  const [leaving, setLeaving] = useState<{ first: (() => void) | undefined }>();
  if (leaving && !unsaved) setLeaving(undefined);

  function close(first?: () => void) {
    setLeaving(undefined);
    first?.();
    onClose();
  }
  const leave: Leave = (first) => (unsaved ? setLeaving({ first }) : close(first));
  return (
    <AroundContext value={{ leave, locked }}>
      <Modal {...modal} onClose={leave} label={label} className={s.dialog} data-size={size}>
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
            paid // the question that it brings has its own cross here
            className={s.close}
            icon={X}
            label={closeLabel}
            size="s"
            disabled={locked}
            onClick={() => leave()}
          />
        )}
      </Modal>
      {/* It says what is lost by now: a script that was still being written may have come since. */}
      {leaving && unsaved && (
        <ConfirmDialog
          title={unsaved.title}
          action="仍然关闭"
          cancel={unsaved.stay}
          danger
          onConfirm={() => close(leaving.first)}
          onClose={() => setLeaving(undefined)}
        >
          {unsaved.body}
        </ConfirmDialog>
      )}
    </AroundContext>
  );
}

export type ConfirmDialogProps = {
  title: string;
  children?: ReactNode;
  /** The word on the button that does it, such as "确认删除". */
  action: string;
  cancel?: string;
  /** It deletes or gives up something. */
  danger?: boolean;
  /** The word while it runs; nothing can be pressed meanwhile. */
  busy?: string | false;
  onConfirm: () => void;
  onClose: () => void;
};

/**
 * A question before a step that can't be taken back. The keyboard starts on the way out. The second click of a double one
 * answers nothing: the first may have brought the question, or answered the one before it at the same place.
 */
export function ConfirmDialog(props: ConfirmDialogProps) {
  const { title, children, action, cancel = '取消', danger, busy, onConfirm, onClose } = props;
  const out = useRef<HTMLButtonElement>(null);
  return (
    <Dialog
      title={title}
      unsaved={false}
      size="s"
      locked={Boolean(busy)}
      focus={out}
      onClose={onClose}
      actions={
        <>
          <CloseButton paid ref={out}>
            {cancel}
          </CloseButton>
          <Button paid kind="primary" danger={danger} busy={busy} onClick={onConfirm}>
            {action}
          </Button>
        </>
      }
    >
      {children}
    </Dialog>
  );
}
