import { type Fields, isRecord } from '../../core/base/read-first.ts';
import { Refusal } from '../../core/base/refusal.ts';
import { writeAgentStorage } from '../conversation.ts';
import { type AgentContextDraft, type AgentRuntimeState, activeConversation } from './runtime-state.ts';
import { draw } from './shown-conversations.ts';

const draftsKey = 'plrn-agent-context-draft-v1';

/** What was changed before the program ended and never reached the service. Throws when it can't be read. */
export function readContextDrafts(state: AgentRuntimeState): void {
  const text = state.storage.getItem(state.key(draftsKey));
  if (text === null) return;
  let drafts: unknown;
  try {
    drafts = JSON.parse(text);
  } catch {
    // Told below, as for every other value that is no record.
  }
  if (!isRecord(drafts)) throw new Refusal('本地对话设置无法读取，Agent 暂时不能打开');
  state.drafts = drafts as Record<string, AgentContextDraft>;
}

function storeDrafts(state: AgentRuntimeState, drafts: Record<string, AgentContextDraft>): void {
  // A full store takes nothing new, but lets go of what isn't needed any more.
  if (Object.keys(drafts).length === 0) state.storage.removeItem(state.key(draftsKey));
  else writeAgentStorage(state.storage, state.key(draftsKey), drafts);
  state.drafts = drafts;
}

export interface ConversationChanges {
  settings?: AgentContextDraft['settings'];
  instructions?: string;
  selectedAssetIds?: readonly string[];
}

/** Changes the active conversation. The service gets it with the next message or refresh. */
export function patchConversation(state: AgentRuntimeState, changes: ConversationChanges): void {
  const conversation = activeConversation(state);
  if (!conversation || !state.isLive()) return;
  const { id } = conversation;
  const { selectedAssetIds, ...context } = changes;
  const draft = { ...state.drafts[id], ...context, ...(selectedAssetIds && { selected_asset_ids: selectedAssetIds }) };
  try {
    storeDrafts(state, { ...state.drafts, [id]: draft });
  } catch (error) {
    state.fail(error);
    return;
  }
  draftChanged(state, id);
  if (selectedAssetIds) state.selections.set(id, selectedAssetIds);
  state.conversations = state.conversations.map((known) => (known.id === id ? { ...known, ...changes } : known));
  draw(state);
}

/**
 * Chooses what was just added to a conversation, also for the next start. It stays chosen when the page store is full:
 * the service gets it all the same.
 */
export function chooseAdded(state: AgentRuntimeState, id: string, ids: readonly string[]): void {
  state.selections.set(id, ids);
  const drafts = { ...state.drafts, [id]: { ...state.drafts[id], selected_asset_ids: ids } };
  draftChanged(state, id);
  try {
    storeDrafts(state, drafts);
  } catch {
    state.drafts = drafts;
  }
}

export const draftRevision = ({ draftRevisions }: AgentRuntimeState, id: string): number => draftRevisions.get(id) ?? 0;

function draftChanged(state: AgentRuntimeState, id: string): void {
  state.draftRevisions.set(id, draftRevision(state, id) + 1);
}

/**
 * Brings the changes of a conversation to the service. What changes meanwhile stays for the next time. One after another:
 * older settings that arrive last would hold for the next pictures. So nothing is brought before a message if anything was
 * changed since its `revision`: the message has the older settings.
 */
export async function flushContextDraft(
  state: AgentRuntimeState,
  id: string,
  revision = draftRevision(state, id),
): Promise<void> {
  const { flushes } = state;
  while (flushes.has(id)) await Promise.allSettled([flushes.get(id)]);
  if (draftRevision(state, id) !== revision) return;
  const flush = bringDraft(state, id).finally(() => flushes.delete(id));
  flushes.set(id, flush);
  await flush;
}

/** Changes a conversation at the service, and gives its new record. Readings under way may know nothing of it. */
export async function changeContext(state: AgentRuntimeState, id: string, context: Fields): Promise<Fields> {
  const record = await state.api.patch(id, context);
  state.changesTaken.set(id, (state.changesTaken.get(id) ?? 0) + 1);
  return record;
}

async function bringDraft(state: AgentRuntimeState, id: string): Promise<void> {
  const draft = state.drafts[id];
  if (!draft) return;
  const revision = draftRevision(state, id);
  await changeContext(state, id, { ...draft });
  if (!state.isLive()) return;
  if (draftRevision(state, id) !== revision) return;
  const { [id]: _taken, ...others } = state.drafts;
  storeDrafts(state, others);
}

/** Never rejects. A message on its way brings settings of its own, and newer ones must come after it. */
export async function flushAllDrafts(state: AgentRuntimeState): Promise<void> {
  for (const id of Object.keys(state.drafts)) {
    if (!state.isLive()) return;
    const isBusy = state.flushes.has(id) || state.view.getState().sending?.conversationId === id;
    if (!isBusy) await flushContextDraft(state, id).catch((error) => state.fail(error, 'refresh'));
  }
}
