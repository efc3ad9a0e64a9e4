/*
 * Turns a yes-or-no dialog into a promise that callers can await. The host passes its ask function
 * down by context; asking keeps the promise's resolver in a ref and the question in state, which
 * renders the dialog. Confirming or closing it resolves the promise and clears both.
 */
import { createContext, type ReactNode, useCallback, useContext, useEffect, useRef, useState } from 'react';
import { ConfirmDialog, type ConfirmDialogProps } from './dialog.tsx';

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
  // Stays the same function between renders, so showing a question doesn't rerender the readers of
  // the context.
  const ask = useCallback(
    (next: Question) =>
      new Promise<boolean>((resolve) => {
        // Answers no to a question still open; otherwise its resolver would be overwritten and its
        // caller would wait forever.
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
