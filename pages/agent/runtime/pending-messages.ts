import { type Fields, isRecord } from '../../core/base/read-first.ts';
import { Refusal } from '../../core/base/refusal.ts';
import { ApiRequestError, hasNeverLeft } from '../../core/base/request-errors.ts';
import { writeAgentStorage } from '../conversation.ts';
import type { AgentWireReference } from './records.ts';
import type { AgentRuntimeState } from './runtime-state.ts';

/** A message that may start a turn. Its record is written before it leaves and stays until the service has shown it. */
export interface AgentPendingMessage {
  conversationId: string;
  body: {
    text: string;
    client_request_id: string;
    references: readonly AgentWireReference[];
    context: Fields;
  };
  /** Milliseconds. Earlier versions didn't write it down. */
  createdAt?: number;
  /** The service, or a gateway before it, said no. It leaves the list once the conversation shows no turn of it. */
  refused?: true;
}

const pendingKey = 'plrn-agent-pending-v1';

/** Throws when the list can't be read: without it nobody knows what was sent already. */
export function pendingMessages({ storage, key }: AgentRuntimeState): AgentPendingMessage[] {
  const text = storage.getItem(key(pendingKey));
  if (text === null) return [];
  let list: unknown;
  try {
    list = JSON.parse(text);
  } catch {
    // Told below, as for every other value that is no list.
  }
  if (!Array.isArray(list) || !list.every(isPendingMessage)) {
    throw new Refusal('本地消息记录无法读取，为避免重复扣点，暂时不能发送新消息');
  }
  return list;
}

const isPendingMessage = (entry: unknown): entry is AgentPendingMessage =>
  isRecord(entry) && typeof entry.conversationId === 'string' && isRecord(entry.body);

function write({ storage, key }: AgentRuntimeState, list: readonly AgentPendingMessage[]): void {
  writeAgentStorage(storage, key(pendingKey), list);
  if (storage.getItem(key(pendingKey)) !== JSON.stringify(list)) {
    throw new Refusal('对话保存失败，请释放本地空间后重试；本次操作未继续提交');
  }
}

export const addPendingMessage = (state: AgentRuntimeState, message: AgentPendingMessage): void =>
  write(state, [...pendingMessages(state), message]);

const isThis =
  (conversationId: string, requestId: string) =>
  (message: AgentPendingMessage): boolean =>
    message.conversationId === conversationId && message.body.client_request_id === requestId;

export function removePendingMessage(
  state: AgentRuntimeState,
  conversationId: string,
  requestId: string,
): AgentPendingMessage | undefined {
  const list = pendingMessages(state);
  const removed = list.find(isThis(conversationId, requestId));
  if (removed)
    write(
      state,
      list.filter((message) => message !== removed),
    );
  return removed;
}

export function noteRefusal(state: AgentRuntimeState, { conversationId, body }: AgentPendingMessage): void {
  const isRefused = isThis(conversationId, body.client_request_id);
  write(
    state,
    pendingMessages(state).map((message) => (isRefused(message) ? { ...message, refused: true } : message)),
  );
}

export const refusedMessages = (state: AgentRuntimeState, id: string): AgentPendingMessage[] =>
  pendingMessages(state).filter(({ conversationId, refused }) => conversationId === id && refused);

/** The service has the message. What came back into the box for want of an answer is taken out again. */
export function messageArrived(state: AgentRuntimeState, conversationId: string, requestId: string): void {
  const { view, box } = state;
  if (view.getState().sending?.requestId === requestId) view.setState({ sending: undefined });
  const message = removePendingMessage(state, conversationId, requestId);
  if (!message) return;
  box.withdraw(conversationId, message.body.text);
  state.clearError('message', conversationId);
}

/** Refusals of our own host: nothing has left. */
const refusedByHost = ['untrusted_sender', 'invalid_sender', 'invalid_stream_request', 'stream_limit'];

/** Whether it is certain that the message is still here. */
export function isStillHere(error: unknown): boolean {
  if (!(error instanceof ApiRequestError)) return false;
  const code = isRecord(error.payload) ? String(error.payload.code) : '';
  return (error.status === 0 && refusedByHost.includes(code)) || hasNeverLeft(error);
}
