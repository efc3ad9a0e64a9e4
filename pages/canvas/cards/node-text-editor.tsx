import { type KeyboardEvent, useState } from 'react';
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

  async function commit(): Promise<void> {
    if (typed === undefined) return;
    if (typed === text || (await onCommit(typed))) {
      // Typing may have gone on while it was being saved.
      setTyped((now) => (now === typed ? undefined : now));
    }
  }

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
