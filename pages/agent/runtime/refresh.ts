import type { AgentConversation } from '../conversation.ts';
import { isTurnOver, newAgentTurn } from '../stream/turn.ts';
import { messageArrived, pendingMessages, refusedMessages, removePendingMessage } from './pending-messages.ts';
import { type AgentTurnRecord, conversationFromServer, onlyAssetsOf, recordsOf, textOf, turnsOf } from './records.ts';
import { type AgentRuntimeState, conversationOf } from './runtime-state.ts';
import { draw } from './shown-conversations.ts';
import { openTurnEvents } from './turn-streams.ts';

/** A record with what the seller has changed since, which the service may not have yet. */
export function withDraft(state: AgentRuntimeState, conversation: AgentConversation): AgentConversation {
  const { settings, instructions, selected_asset_ids: selected } = state.drafts[conversation.id] ?? {};
  return {
    ...conversation,
    settings: settings ?? conversation.settings,
    instructions: instructions ?? conversation.instructions,
    selectedAssetIds: selected ? onlyAssetsOf(conversation.assets, selected) : conversation.selectedAssetIds,
  };
}

/** Puts a record of the service into memory. */
export function mergeConversation(state: AgentRuntimeState, record: unknown): AgentConversation {
  const conversation = withDraft(state, conversationFromServer(record));
  const { id, assets } = conversation;
  // The selection in memory alone knows what was just added or made. It stays whole: this record may be older.
  const chosen = state.selections.get(id) ?? conversation.selectedAssetIds;
  state.selections.set(id, chosen);
  const merged = { ...conversation, selectedAssetIds: onlyAssetsOf(assets, chosen) };
  state.conversations = conversationOf(state, id)
    ? state.conversations.map((known) => (known.id === id ? merged : known))
    : [merged, ...state.conversations];
  draw(state);
  return merged;
}

/**
 * Reads a conversation again: its record, the events of unfinished turns and the steps that wait for this computer.
 * While one reading runs, all further wishes together become one more after it. Never rejects; false when it failed.
 */
export function refreshConversation(state: AgentRuntimeState, id: string, resume = true): Promise<boolean> {
  const running = state.refreshes.get(id);
  if (!running) return startRefresh(state, id, resume);
  running.next ??= running.done.then(() => startRefresh(state, id, running.resume));
  return running.next;
}

function startRefresh(state: AgentRuntimeState, id: string, resume: boolean): Promise<boolean> {
  const refresh = { resume, done: Promise.resolve(false), next: undefined as Promise<boolean> | undefined };
  state.refreshes.set(id, refresh);
  refresh.done = readConversation(state, id, resume)
    .catch((error) => {
      if (id === state.view.getState().activeId) state.fail(error, 'refresh');
      return false;
    })
    .finally(() => {
      if (!refresh.next) state.refreshes.delete(id);
    });
  return refresh.done;
}

async function readConversation(state: AgentRuntimeState, id: string, resume: boolean): Promise<boolean> {
  if (!state.isLive()) return false;
  const changesTaken = state.changesTaken.get(id);
  const refused = refusedMessages(state, id);
  const record = await state.api.detail(id);
  if (!state.isLive()) return false;
  // The record may be older than a change that the service took meanwhile, and would undo it here.
  if (changesTaken !== state.changesTaken.get(id)) return readConversation(state, id, resume);

  const turns = turnsOf(record);
  const sent = pendingMessages(state).map(({ body }) => body.client_request_id);
  for (const turn of turns) {
    const isNew = !state.turnRecords.has(turn.id) && !sent.includes(turn.requestId);
    if (isNew && isTurnOver(turn.status)) state.pastTurns.add(turn.id);
    state.turnRecords.set(turn.id, turn);
    // No event tells of it yet, but it can be stopped.
    if (turn.status === 'queued' && !state.turns.has(turn.id)) state.turns.set(turn.id, newAgentTurn(turn.id, id));
  }
  mergeConversation(state, record);
  state.clearError('refresh');
  for (const turn of turns.toReversed()) {
    if (turn.requestId) messageArrived(state, id, turn.requestId);
    if (resume && hasMoreToTell(state, turn)) void openTurnEvents(state, id, turn.id);
  }
  for (const { body } of refused) removePendingMessage(state, id, body.client_request_id);
  const localRuns = recordsOf(record.pending_local_runs);
  if (localRuns.length === 0) state.clearError('local');
  for (const run of localRuns) state.runLocally(id, textOf(run.run_id) || textOf(run.id));
  return true;
}

function hasMoreToTell({ turns, applied }: AgentRuntimeState, { id, status, latestSeq }: AgentTurnRecord): boolean {
  return !turns.has(id) || !isTurnOver(status) || latestSeq > (applied.get(id) ?? 0);
}
