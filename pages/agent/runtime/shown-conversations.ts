import type { AgentConversation, AgentMessage } from '../conversation.ts';
import { type AgentTurnState, isTurnOver } from '../stream/turn.ts';
import type { AgentRuntimeState } from './runtime-state.ts';

/**
 * Whether the turn's events only repeat what its record tells. Until they have caught up, a finished answer keeps the
 * text and the state that were stored. Of a running turn the events know more than the record, once there are any.
 */
function isReplayed({ turnRecords }: AgentRuntimeState, { id, seq }: AgentTurnState): boolean {
  const record = turnRecords.get(id);
  return record !== undefined && (seq === 0 || (isTurnOver(record.status) && seq < record.latestSeq));
}

/** Brings on the screen what the memory holds. */
export function draw(state: AgentRuntimeState): void {
  const { activeId } = state.view.getState();
  const turns = [...state.turns.values()].filter(({ conversationId }) => conversationId === activeId);
  state.view.setState({
    error: state.errorIn(activeId),
    conversations: state.conversations.map((conversation) =>
      conversation.id === activeId ? withAnswers(state, conversation, turns) : conversation,
    ),
    turns: turns.map((turn) => {
      const status = isReplayed(state, turn) ? state.turnRecords.get(turn.id)?.status : undefined;
      return status ? { ...turn, status } : turn;
    }),
  });
}

const waiting = new WeakSet<AgentRuntimeState>();

/** For events, which come faster than a screen can show them. */
export function drawSoon(state: AgentRuntimeState): void {
  if (waiting.has(state)) return;
  waiting.add(state);
  state.onFrame(() => {
    waiting.delete(state);
    if (state.isLive()) draw(state);
  });
}

/** The conversation with its answers as far as they have arrived. */
function withAnswers(
  state: AgentRuntimeState,
  conversation: AgentConversation,
  turns: readonly AgentTurnState[],
): AgentConversation {
  const answers = new Map(
    turns.filter((turn) => turn.messageId && !isReplayed(state, turn)).map(({ messageId, text }) => [messageId, text]),
  );
  // An unchanged message stays the same object and isn't drawn again.
  const messages = conversation.messages.map((message) => {
    const content = answers.get(message.id) ?? message.content;
    return content === message.content ? message : { ...message, content };
  });
  for (const { id } of messages) answers.delete(id);
  const createdAt = new Date(state.clock.now()).toISOString();
  const added = [...answers].map(
    ([id, content]): AgentMessage => ({ id, role: 'assistant', content, createdAt, assetIds: [] }),
  );
  return { ...conversation, messages: [...messages, ...added] };
}
