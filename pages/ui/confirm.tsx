import { createContext, type ReactNode, useCallback, useContext, useEffect, useRef, useState } from 'react';
import { Button } from './button.tsx';
import { Dialog } from './dialog.tsx';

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

/** A question before a step that can't be taken back. The keyboard starts on the way out. */
export function ConfirmDialog(props: ConfirmDialogProps) {
  const { title, children, action, cancel = '取消', danger, busy, onConfirm, onClose } = props;
  const out = useRef<HTMLButtonElement>(null);
  return (
    <Dialog
      title={title}
      size="s"
      locked={Boolean(busy)}
      focus={out}
      onClose={onClose}
      actions={
        <>
          <Button ref={out} disabled={Boolean(busy)} onClick={onClose}>
            {cancel}
          </Button>
          <Button kind="primary" danger={danger} busy={busy} onClick={onConfirm}>
            {action}
          </Button>
        </>
      }
    >
      {children}
    </Dialog>
  );
}

export type Question = Pick<ConfirmDialogProps, 'title' | 'action' | 'cancel' | 'danger'> & { body?: ReactNode };

const AskContext = createContext<((question: Question) => Promise<boolean>) | undefined>(undefined);

/** `if (!(await confirm({ title, action }))) return;` */
export function useConfirm() {
  const ask = useContext(AskContext);
  if (!ask) throw new Error('useConfirm needs a Layer around it');
  return ask;
}

/** Shows the questions of `useConfirm`, one at a time. */
export function ConfirmHost({ children }: { children: ReactNode }) {
  const [question, setQuestion] = useState<Question>();
  const answer = useRef<(yes: boolean) => void>(undefined);
  const settle = useCallback((yes: boolean) => {
    answer.current?.(yes);
    answer.current = undefined;
    setQuestion(undefined);
  }, []);
  const ask = useCallback(
    (next: Question) =>
      new Promise<boolean>((resolve) => {
        settle(false);
        answer.current = resolve;
        setQuestion(next);
      }),
    [settle],
  );
  // Who still waits when the page goes gets a no.
  useEffect(() => () => answer.current?.(false), []);
  return (
    <AskContext value={ask}>
      {children}
      {question && (
        <ConfirmDialog {...question} onConfirm={() => settle(true)} onClose={() => settle(false)}>
          {question.body}
        </ConfirmDialog>
      )}
    </AskContext>
  );
}
