/*
 * Shows the title of a card with its icon and, after a failed run, a badge, and lets the title be
 * edited in place. The field hands its trimmed text to the rename, which closes the field, shows
 * the new name over the node's own and drops it again when the call has settled.
 */
import { type KeyboardEvent, useState } from 'react';
import { Badge, Icon } from '../../ui/index.ts';
import { canvasErrorText } from '../document/canvas-error-text.ts';
import type { CanvasNode } from '../document/canvas-records.ts';
import { isDeletedNode } from '../document/node-reading.ts';
import s from './node-card.module.css';
import { nodeKindIcon } from './node-kind-icon.ts';

interface NodeTitleProps {
  node: CanvasNode;
  onRename: (title: string) => Promise<unknown>;
}

/** Stands above the card. A double click makes it a field. */
export function NodeTitle({ node, onRename }: NodeTitleProps) {
  const [isEditing, setEditing] = useState(false);
  /** A new one, until the canvas has it or has refused it. */
  const [sent, setSent] = useState<string>();
  // The sent name wins, so the old one doesn't flash back while the canvas is still saving.
  const shown = sent ?? node.title;
  const error = node.last_run_error
    ? canvasErrorText(new Error(node.last_run_error), '生成失败，请稍后重试')
    : undefined;

  async function rename(title: string): Promise<void> {
    setEditing(false);
    // Compared with what is shown, not with the node, so a name already on its way isn't sent
    // twice.
    if (!title || title === shown) return;
    setSent(title);
    await onRename(title);
    // A later rename may have put another name here meanwhile. That one stays until its own call
    // has settled.
    setSent((now) => (now === title ? undefined : now));
  }

  return (
    <header className={s.title}>
      <Icon of={nodeKindIcon(node)} />
      {isEditing ? (
        <TitleField title={shown} onEnd={(title) => void rename(title)} />
      ) : (
        // biome-ignore lint/a11y/noStaticElementInteractions: the keyboard has the menu of the card
        <span className="cut" title={shown} data-node-title onDoubleClick={() => setEditing(!isDeletedNode(node))}>
          {shown}
        </span>
      )}
      {node.status === 'failed' && (
        <span title={error}>
          <Badge state="fail">失败</Badge>
        </span>
      )}
    </header>
  );
}

/** '' says that the title stays as it was. */
function TitleField({ title, onEnd }: { title: string; onEnd: (title: string) => void }) {
  const [text, setText] = useState(title);
  const onKeyDown = (event: KeyboardEvent) => {
    event.stopPropagation();
    // Enter and Escape belong to the input method while it is composing, and must not end the
    // field.
    if (event.nativeEvent.isComposing) return;
    if (event.key === 'Enter') onEnd(text.trim());
    if (event.key === 'Escape') onEnd('');
  };
  return (
    <input
      ref={selectAll}
      aria-label="节点标题"
      value={text}
      onChange={(event) => setText(event.currentTarget.value)}
      onKeyDown={onKeyDown}
      onBlur={() => onEnd(text.trim())}
    />
  );
}

const selectAll = (field: HTMLInputElement | null) => field?.select();
