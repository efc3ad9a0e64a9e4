/*
 * Draws the conversation history, from which the user picks a conversation, begins one or loads
 * older ones. Picking and beginning share one wrapper that first drops clicks not meant for the
 * entry and afterwards reports the choice. Loading older ones and closing bypass it, so they don't
 * count as a choice.
 */
import { Plus, X } from 'lucide-react';
import { Button, IconButton, isMeantClick, keepFocus, OlderButton } from '../../ui/index.ts';
import type { AgentWorkspaceState } from '../workspace-state.ts';
import s from './conversation-list.module.css';

type ConversationListProps = Pick<
  AgentWorkspaceState,
  'conversations' | 'older' | 'loadOlder' | 'activeId' | 'setActiveId' | 'create'
> & {
  /**
   * Changes only the wording of the footer.
   */
  isPreview: boolean;
  /** A conversation was chosen or begun. */
  onChosen: () => void;
  /** Only where the list lies over the conversation. */
  onClose?: (() => void) | undefined;
};

export function ConversationList(props: ConversationListProps) {
  const { conversations, older, loadOlder, activeId, setActiveId, create, isPreview, onChosen, onClose } = props;
  // Called while drawing; the function it returns is the click handler.
  const choose = (act: () => void) => () => {
    // Older conversations come under the hand that called for them.
    if (!isMeantClick()) return;
    // Creation is only started here: onChosen follows at once and doesn't wait for the new
    // conversation.
    act();
    onChosen();
  };
  // Escape pressed on anything inside bubbles up to the nav, and does nothing without onClose.
  // takeFocus is defined outside the component so that its identity stays the same and a redraw
  // doesn't pull the focus back to the close button.
  return (
    <nav
      className={s.list}
      aria-label="对话历史"
      tabIndex={-1}
      onBlur={keepFocus}
      onKeyDown={({ key }) => key === 'Escape' && onClose?.()}
    >
      <header>
        <b>Ombrix Agent</b>
        <p className="hint">你的连续创作空间</p>
        {onClose && (
          <IconButton ref={takeFocus} kind="quiet" size="s" icon={X} label="关闭对话历史" onClick={onClose} />
        )}
      </header>
      <Button wide icon={Plus} onClick={choose(() => void create())}>
        新建对话
      </Button>
      <h2>最近对话</h2>
      <ul>
        {conversations.map(({ id, title }) => (
          <li key={id}>
            <button
              type="button"
              className="cut"
              title={title}
              aria-current={id === activeId || undefined}
              onClick={choose(() => setActiveId(id))}
            >
              {title}
            </button>
          </li>
        ))}
        {older && (
          <li className={s.older}>
            <OlderButton of="对话" {...older} onClick={loadOlder} />
          </li>
        )}
      </ul>
      <footer className="hint">
        <p>{isPreview ? '预览记录保存在本机' : '对话按登录账号保存'}</p>
        <p>{isPreview ? '预览记录与正式账号分开保存' : '断线后可恢复记录和执行进度'}</p>
      </footer>
    </nav>
  );
}

/** The button that opened the list lies under it. */
const takeFocus = (element: HTMLElement | null) => element?.focus();
