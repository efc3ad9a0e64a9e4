/*
 * Draws the messages of the current conversation together with what is still under way. Each
 * logged message gets its assets and the turns that belong to it, and is drawn again only if one
 * of these changed. Below them come the message being sent, the image runs that aren't completed
 * and the planning notice. Choices travel back up through callbacks: using an asset, stopping a
 * turn or starting from the welcome.
 */
import { memo } from 'react';
import { publicStatusText } from '../../core/api/error-texts/customer-message.ts';
import { Message } from '../../ui/index.ts';
import type { AgentAsset, AgentConversation, AgentImageRun, AgentMessage } from '../conversation.ts';
import type { AgentTurnState } from '../stream/turn.ts';
import type { AgentWorkspaceState } from '../workspace-state.ts';
import { AgentMediaThumb } from './media-thumb.tsx';
import s from './message-log.module.css';
import { AgentToolCards } from './tool-cards.tsx';
import { useLogEnd } from './use-log-end.ts';
import { Welcome } from './welcome.tsx';

type MessageLogProps = {
  state: AgentWorkspaceState;
  isPreview: boolean;
  /** The next message speaks of this asset alone. */
  onUse: (assetId: string) => void;
  onStart: (text: string) => void;
};

export function MessageLog({ state, isPreview, onUse, onStart }: MessageLogProps) {
  // While a conversation is being made there is no current one, so creating has to be asked
  // separately for the welcome to appear.
  const { current, creating = false, error, planning, sending, runtime, activeId } = state;
  const log = useLogEnd(activeId, planning);
  const messages = current?.messages ?? [];
  // The reading notice needs all three conditions: with an error and no conversation it would
  // otherwise stay busy. The welcome gives way as soon as planning starts, even though the list of
  // messages is still empty.
  return (
    <div ref={log} className={s.log} role="log" aria-label="对话消息">
      <div className={s.column}>
        {!current && !creating && !error && (
          <Message bare busy>
            正在读取对话
          </Message>
        )}
        {(current || creating) && messages.length === 0 && !planning && (
          <Welcome isPreview={isPreview} onStart={onStart} />
        )}
        {current &&
          messages.map((message) => (
            <LoggedMessage
              key={message.id}
              message={message}
              assets={current.assets}
              turns={turnsOf(message, runtime?.turns)}
              onUse={onUse}
              onStop={runtime?.stop}
            />
          ))}
        {sending && (
          <article className={s.message}>
            <h3>{senders.user}</h3>
            <p>{sending.text}</p>
          </article>
        )}
        {unfinishedRuns(current).map((run) => (
          <p key={run.id} className={s.run}>
            <b>{run.state === 'failed' ? '生成未完成' : '生成任务'}</b>
            {run.error ? publicStatusText(run.error) : '任务处理中，可以继续聊天。'}
          </p>
        ))}
        {planning && (
          <Message bare busy className={s.planning}>
            正在结合这段对话整理…
          </Message>
        )}
      </div>
    </div>
  );
}

/**
 * Stands in when there is no runtime and hence no turns.
 */
const none: readonly AgentTurnState[] = [];

/** A turn stands below its answer, and until that has begun below the message that waits for it. */
const turnsOf = ({ id, turnId }: AgentMessage, turns = none): readonly AgentTurnState[] =>
  turns.filter((turn) => (turn.messageId ? turn.messageId === id : turn.id === turnId));

/**
 * Failed runs are included: all states but 'completed' stay listed, and the drawing tells failed
 * ones apart.
 */
const unfinishedRuns = (conversation?: AgentConversation): AgentImageRun[] =>
  conversation?.runs.filter(({ state }) => state !== 'completed') ?? [];

/**
 * Looked up by the message's role, so a further role needs an entry here.
 */
const senders = { user: '你', assistant: 'Ombrix Agent', tool: '生成记录' };

interface LoggedMessageProps {
  message: AgentMessage;
  assets: readonly AgentAsset[];
  turns: readonly AgentTurnState[];
  onUse: (assetId: string) => void;
  /**
   * Undefined without a runtime; the tool cards still get a handler, which then does nothing.
   */
  onStop: ((turnId: string) => void) | undefined;
}

/**
 * The turns are compared one by one because turnsOf makes a new array at each drawing. The
 * callbacks are not compared: a message keeps those of its last drawing, so they must not rely on
 * values that change in between. Assets are compared as a list, so a new list redraws all
 * messages.
 */
const isSame = (one: LoggedMessageProps, other: LoggedMessageProps): boolean =>
  one.message === other.message &&
  one.assets === other.assets &&
  one.turns.length === other.turns.length &&
  one.turns.every((turn, index) => turn === other.turns[index]);

/** Drawn again only when it has changed: a long conversation receives several pieces of text with each frame. */
const LoggedMessage = memo(function LoggedMessage({ message, assets, turns, onUse, onStop }: LoggedMessageProps) {
  const { role, content, assetIds } = message;
  // Cuts the reference line only where it is the last one: "改成白底\n引用素材：a" becomes "改成白底". The same
  // words further up stay, as $ without the m flag matches just the end of the text.
  const text = role === 'tool' ? publicStatusText(content) : content.replace(/\n引用素材：[^\n]*$/, '');
  // Assets appear in the conversation's order, not in that of assetIds, and an id without an asset
  // draws nothing.
  return (
    <article className={s.message}>
      <h3>{senders[role]}</h3>
      {text && <p>{text}</p>}
      {assets
        .filter(({ id }) => assetIds.includes(id))
        .map((asset) => (
          <AssetButton key={asset.id} asset={asset} onUse={onUse} />
        ))}
      {turns.map((turn) => (
        <AgentToolCards key={turn.id} turn={turn} onUse={onUse} onStop={() => onStop?.(turn.id)} />
      ))}
    </article>
  );
}, isSame);

/**
 * The thumb gets no onOpen, since the click belongs to the whole button around it.
 */
function AssetButton({ asset, onUse }: { asset: AgentAsset; onUse: (assetId: string) => void }) {
  return (
    <button type="button" className={s.asset} title={`继续使用：${asset.name}`} onClick={() => onUse(asset.id)}>
      <AgentMediaThumb asset={asset} fill className={s.thumb} />
      <span>
        <span className="cut">{asset.name}</span>
        <small>点击继续使用</small>
      </span>
    </button>
  );
}
