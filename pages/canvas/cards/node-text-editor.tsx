import { type KeyboardEvent, useEffect, useRef, useState } from 'react';
import { useLatest } from '../../forms/use-latest.ts';
import s from './node-card.module.css';

interface NodeTextEditorProps {
  /** As the canvas holds it. */
  text: string;
  /** A file is on its way into a card, and would take what is typed with it. */
  readOnly: boolean;
  onCommit: (text: string) => Promise<boolean>;
}

/** What is typed stays here until it is saved, whatever arrives meanwhile. */
export function NodeTextEditor({ text, readOnly, onCommit }: NodeTextEditorProps) {
  const [typed, setTyped] = useState<string>();
  /** On its way to the canvas. */
  const sent = useRef<string>(undefined);

  async function commit(): Promise<void> {
    if (typed === undefined || typed === sent.current) return;
    sent.current = typed;
    const isSaved = typed === text || (await onCommit(typed));
    sent.current = undefined;
    // Typing may have gone on while it was being saved.
    if (isSaved) setTyped((now) => (now === typed ? undefined : now));
  }

  // Leaving the canvas is the last chance for a text that could not be saved before.
  const latestCommit = useLatest(commit);
  useEffect(() => () => void latestCommit()(), [latestCommit]);

  const onKeyDown = (event: KeyboardEvent<HTMLTextAreaElement>) => {
    event.stopPropagation();
    if (event.key === 'Escape' && !event.nativeEvent.isComposing) event.currentTarget.blur();
  };

  return (
    <textarea
      className={s.text}
      aria-label="节点正文"
      placeholder="请输入您的指令、提示词或脚本等..."
      spellCheck={false}
      readOnly={readOnly}
      value={typed ?? text}
      onChange={(event) => setTyped(event.currentTarget.value)}
      onKeyDown={onKeyDown}
      onBlur={() => void commit()}
    />
  );
}
