import { refuseFullDisk } from '../../core/base/full-disk.ts';
import { Refusal } from '../../core/base/refusal.ts';
import { isRefused } from '../../core/base/request-errors.ts';
import { repeatRefusal } from '../../core/tasks/repeated-order.ts';
import { type AgentConversation, newAgentId } from '../conversation.ts';
import { without } from '../prompt-box.ts';
import { readAgentEventStream } from '../stream/parse-events.ts';
import { draftRevision, flushContextDraft } from './context-drafts.ts';
import {
  type AgentPendingMessage,
  addPendingMessage,
  isStillHere,
  messageArrived,
  noteRefusal,
  pendingMessages,
  removePendingMessage,
} from './pending-messages.ts';
import { agentReferenceToWire } from './records.ts';
import {
  type AgentRuntimeState,
  activeConversation,
  conversationOf,
  type OpenStream,
  saysReconnecting,
} from './runtime-state.ts';
import { applyEvent, holdStream } from './turn-streams.ts';

const mostReferences = 100;
const cameBack = '消息可能未送达，已放回输入框';

/** Sends what was typed, once. False: it didn't leave, or nobody knows whether it has arrived. */
export async function sendMessage(state: AgentRuntimeState, text: string): Promise<boolean> {
  const { view } = state;
  const conversation = activeConversation(state);
  if (!state.isLive() || !text.trim() || view.getState().planning || !conversation) return false;
  view.setState({ planning: true });
  state.clearError();
  state.clearError('message', conversation.id);
  try {
    if (conversation.selectedAssetIds.length > mostReferences) throw new Refusal('每条消息最多引用 100 个素材');
    const message = { ...messageOf(conversation, text.trim()), createdAt: state.clock.now() };
    const { conversationId, body } = message;
    const showSending = () =>
      view.setState({ sending: { conversationId, requestId: body.client_request_id, text: body.text } });
    showSending();
    // Before any wait: found meanwhile, the first one would no longer stand in the way of the second.
    refuseRepeat(state, message);
    const chosen = state.selections.get(conversationId) ?? [];
    const revision = draftRevision(state, conversationId);
    const lost = lostMessagesIn(state, message);
    if (lost.length > 0 && !(await state.refresh(conversationId))) throw new Refusal(cameBack);
    await flushContextDraft(state, conversationId, revision);
    if (body.references.length < chosen.length) {
      // A result can be chosen before the record lists it. Without it the agent would draw something else.
      await state.refresh(conversationId);
      body.references = referencesTo(chosen, conversationOf(state, conversationId) ?? conversation);
    }
    await refuseFullDisk();
    if (!state.isLive()) return false;
    if (lost.length > 0) {
      // After all waits: what was found during any of them doesn't leave either.
      body.text = withoutArrived(state, body.text, lost);
      if (!body.text) return true;
      state.box.sendOnly(body.text);
      refuseRepeat(state, message);
      showSending();
    }
    addPendingMessage(state, message);
    return await sendPendingMessage(state, message);
  } catch (error) {
    state.fail(error, 'message', conversation.id);
    return false;
  } finally {
    view.setState({ planning: false, sending: undefined });
  }
}

function messageOf(conversation: AgentConversation, text: string): AgentPendingMessage {
  const { id, settings, instructions, canvasId, selectedAssetIds } = conversation;
  const { model, resolution, ratio } = settings;
  return {
    conversationId: id,
    body: {
      text,
      client_request_id: newAgentId(),
      references: referencesTo(selectedAssetIds, conversation),
      context: { settings: { model, resolution, ratio }, instructions, ...(canvasId && { canvas_id: canvasId }) },
    },
  };
}

const referencesTo = (ids: readonly string[], { assets }: AgentConversation) =>
  assets.filter(({ id }) => ids.includes(id)).map(agentReferenceToWire);

function refuseRepeat(state: AgentRuntimeState, message: AgentPendingMessage): void {
  const open = pendingMessages(state).find((pending) => isSameMessage(pending, message));
  if (!open) return;
  const waitedMs = state.clock.now() - (open.createdAt ?? 0);
  throw new Refusal(repeatRefusal('相同消息正在查询原请求，不会重复发送', waitedMs));
}

/** Messages that came back for want of an answer, and that the seller sends again together with other words. */
function lostMessagesIn(state: AgentRuntimeState, { conversationId, body: { text } }: AgentPendingMessage) {
  const lost = pendingMessages(state).filter(
    (pending) => pending.conversationId === conversationId && without(text, pending.body.text) !== text,
  );
  return lost.every(({ body }) => body.text === text) ? [] : lost;
}

/** What has arrived meanwhile would be paid for again. The longest first: it may hold another one. */
function withoutArrived(state: AgentRuntimeState, text: string, lost: readonly AgentPendingMessage[]): string {
  const arrived = lost.map(({ body }) => body).filter((body) => hasArrived(state, body.client_request_id));
  const texts = arrived.map((body) => body.text).toSorted((one, other) => other.length - one.length);
  return texts.reduce(without, text).trim();
}

function isSameMessage(one: AgentPendingMessage, other: AgentPendingMessage): boolean {
  const content = ({ conversationId, body: { text, context, references } }: AgentPendingMessage) =>
    JSON.stringify([conversationId, text, context, references]);
  return content(one) === content(other);
}

/** The only place from which a message leaves, right after its record was written. What is stored is never sent again. */
async function sendPendingMessage(state: AgentRuntimeState, message: AgentPendingMessage): Promise<boolean> {
  const { conversationId, body } = message;
  const [stream, close] = holdStream(state, `request:${body.client_request_id}`);
  let response: Response;
  try {
    response = await state.api.send(conversationId, { ...body }, stream.abort.signal);
  } catch (error) {
    close();
    if (!state.isLive()) return false;
    if (isStillHere(error)) removePendingMessage(state, conversationId, body.client_request_id);
    else if (isRefused(error, 'agentMessage')) noteRefusal(state, message);
    state.fail(error, 'message', conversationId);
    await state.refresh(conversationId);
    if (hasArrived(state, body.client_request_id)) {
      // Only the answer was lost: the turn runs, and the text must not go back into the box.
      state.clearError('message', conversationId);
      return true;
    }
    // No answer comes by itself. Another message that was found has taken the reason away.
    const reason = saysReconnecting(error) ? new Refusal(cameBack) : error;
    state.fail(reason, 'message', conversationId);
    return false;
  }
  if (!state.isLive()) {
    stream.abort.abort();
    close();
    return false;
  }
  await state.refresh(conversationId, false);
  void readTurn(state, message, response, stream)
    .finally(close)
    .catch((error) => {
      if (stream.abort.signal.aborted) return;
      state.fail(error, 'refresh');
      void state.refresh(conversationId);
    });
  return true;
}

const hasArrived = ({ turnRecords }: AgentRuntimeState, id: string): boolean =>
  [...turnRecords.values()].some(({ requestId }) => requestId === id);

const readTurn = (
  state: AgentRuntimeState,
  { conversationId, body }: AgentPendingMessage,
  response: Response,
  stream: OpenStream,
): Promise<void> =>
  readAgentEventStream(response, (event) => {
    if (!stream.turnId && state.isLive()) messageArrived(state, conversationId, body.client_request_id);
    stream.turnId = event.turn_id;
    applyEvent(state, conversationId, event);
  });
