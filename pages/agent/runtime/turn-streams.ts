import { Refusal } from '../../core/base/refusal.ts';
import { localRunEnded } from '../local/execute-local-run.ts';
import { acceptAgentEventSeq } from '../stream/event-order.ts';
import { type AgentRuntimeEvent, readAgentEventStream } from '../stream/parse-events.ts';
import { newAgentTurn, reduceAgentTurn } from '../stream/turn.ts';
import type { AgentRuntimeState, OpenStream } from './runtime-state.ts';
import { drawSoon } from './shown-conversations.ts';

/** Of all kinds, before a turn has to wait for a later refresh. The host allows twice as many. */
const mostStreams = 8;

/** After these the service knows more than the events tell: a local run, new material or how it ended. */
const eventsToRefreshAfter = ['tool.local.required', 'tool.completed', 'done'];

const stepEnds = ['tool.completed', 'tool.failed'];

/** Registers a stream until the function that comes back is called. */
export function holdStream(state: AgentRuntimeState, key: string, turnId = ''): [OpenStream, close: () => void] {
  const stream = { abort: new AbortController(), turnId };
  state.streams.set(key, stream);
  return [
    stream,
    () => {
      if (state.streams.get(key) === stream) state.streams.delete(key);
    },
  ];
}

export function applyEvent(state: AgentRuntimeState, conversationId: string, event: AgentRuntimeEvent): void {
  if (!state.isLive() || !acceptAgentEventSeq(state.applied, event)) return;
  const id = event.turn_id;
  const turn = reduceAgentTurn(state.turns.get(id) ?? newAgentTurn(id, conversationId), event);
  state.turns.set(id, turn);
  const isKnown = event.seq <= (state.turnRecords.get(id)?.latestSeq ?? 0);
  const isCharged = turn.balance !== undefined && turn.ledgerVersion > state.ledgerVersion;
  if (isCharged) state.ledgerVersion = turn.ledgerVersion;
  const hasEnded = stepEnds.includes(event.event);
  // What has failed gives its points back.
  if ((isCharged || hasEnded) && !state.pastTurns.has(id)) state.announceQuotaChange();
  if (typeof event.run_id === 'string' && hasEnded) localRunEnded(state, event.run_id);
  drawSoon(state);
  if (eventsToRefreshAfter.includes(event.event) && !isKnown) void state.refresh(conversationId, false);
}

/** Follows the turn from its last applied event on. */
export async function openTurnEvents(state: AgentRuntimeState, conversationId: string, turnId: string): Promise<void> {
  const isOpen = [...state.streams.values()].some((stream) => stream.turnId === turnId);
  if (isOpen || state.streams.size >= mostStreams) return;
  const [{ abort }, close] = holdStream(state, turnId, turnId);
  try {
    const response = await state.api.events(turnId, state.applied.get(turnId) ?? 0, abort.signal);
    await readAgentEventStream(response, (event) => applyEvent(state, conversationId, event));
  } catch (error) {
    if (!abort.signal.aborted) state.fail(error, 'refresh');
  } finally {
    close();
  }
}

export async function stopTurn(state: AgentRuntimeState, turnId: string): Promise<void> {
  if (!state.isLive()) return;
  try {
    await state.api.stop(turnId);
  } catch (error) {
    state.fail(error);
    return;
  }
  if (!state.isLive()) return;
  for (const tool of state.runningTools.values())
    if (tool.turnId === turnId) tool.abort.abort(new Refusal('步骤已停止'));
  const turn = state.turns.get(turnId);
  if (turn) await state.refresh(turn.conversationId);
}
