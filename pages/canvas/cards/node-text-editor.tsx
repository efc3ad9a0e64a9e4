import { type KeyboardEvent, useEffect, useRef, useState } from 'react';
import { useLatest } from '../../forms/use-latest.ts';
import type { UnsavedText } from '../document/unsaved-texts.ts';
import s from './node-card.module.css';

export interface NodeTextEditorProps {
  /** As the canvas holds it. */
  text: string;
  /** A file is on its way into a card, and would take what is typed with it. */
  readOnly: boolean;
  autoFocus?: boolean;
  /** What was typed the last time and could not be saved. */
  unsaved?: () => UnsavedText | undefined;
  /** It may take the place of the texts in `began` only. `again` sends what could not be saved. */
  onCommit: (text: string, began: readonly string[], again: () => Promise<unknown>) => Promise<boolean>;
}

/** What is typed stays here until it is saved, whatever arrives meanwhile. */
export function NodeTextEditor({ text, readOnly, autoFocus, unsaved, onCommit }: NodeTextEditorProps) {
  const [before] = useState(unsaved);
  const [typed, setTyped] = useState(before?.text);
  /** What the typing began from, and what of it was sent since. */
  const began = useRef<readonly string[]>(before?.began ?? []);
  /** What was sent last, while it is on its way to the canvas. */
  const sent = useRef<{ text: string }>(undefined);

  async function commit(): Promise<void> {
    if (typed === undefined || typed === sent.current?.text) return;
    const own = { text: typed };
    sent.current = own;
    const saving = onCommit(typed, began.current, commitAgain);
    began.current = [...began.current, typed.trim() && typed];
    const isSaved = await saving;
    if (sent.current !== own) return;
    sent.current = undefined;
    // Typing may have gone on while it was being saved.
    if (isSaved) setTyped((now) => (now === typed ? undefined : now));
  }

  function type(next: string): void {
    if (typed === undefined) began.current = [text];
    const isReplacedElsewhere = !began.current.includes(text);
    if (next !== '' || !isReplacedElsewhere) {
      setTyped(next);
      return;
    }
    // Whoever has cut his own text out goes on with the newer one.
    setTyped(undefined);
    void onCommit(text, [text], commitAgain);
  }

  // A text that could not be saved before is sent again when the canvas is left, and when it is opened.
  const latestCommit = useLatest(commit);
  const commitAgain = () => latestCommit()();
  useEffect(() => {
    void latestCommit()();
    return () => void latestCommit()();
  }, [latestCommit]);

  // Whoever has got a text back in a new card goes on behind it.
  const field = useRef<HTMLTextAreaElement>(null);
  useEffect(() => {
    const { length = 0 } = field.current?.value ?? '';
    if (autoFocus) field.current?.setSelectionRange(length, length);
  }, [autoFocus]);

  const onKeyDown = (event: KeyboardEvent<HTMLTextAreaElement>) => {
    event.stopPropagation();
    if (event.key === 'Escape' && !event.nativeEvent.isComposing) event.currentTarget.blur();
  };

  return (
    <textarea
      ref={field}
      className={s.text}
      aria-label="节点正文"
      placeholder="请输入您的指令、提示词或脚本等..."
      spellCheck={false}
      readOnly={readOnly}
      // biome-ignore lint/a11y/noAutofocus: only when the seller has just added the card to write in it
      autoFocus={autoFocus}
      value={typed ?? text}
      onChange={(event) => type(event.currentTarget.value)}
      onKeyDown={onKeyDown}
      onBlur={() => void commit()}
    />
  );
}
