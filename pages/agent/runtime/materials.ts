import { agentHandoffKey } from '../../core/base/agent-conversation-key.ts';
import { isRecord } from '../../core/base/read-first.ts';
import { Refusal } from '../../core/base/refusal.ts';
import type { CanvasAgentHandoff } from '../../forms/workspace-page.ts';
import { agentDefaultImageSettings, newAgentId } from '../conversation.ts';
import { changeContext, chooseAdded } from './context-drafts.ts';
import { agentFileKind } from './file-kind.ts';
import { agentReferenceToWire, conversationFromServer, conversationIdOf } from './records.ts';
import { mergeConversation } from './refresh.ts';
import { type AgentRuntimeState, activeConversation, conversationOf } from './runtime-state.ts';
import { draw } from './shown-conversations.ts';

const mostSelected = 100;

/** Where the box keeps what is typed for a conversation that is being made. */
const newPlace = 'new';

/**
 * Makes `show` see a new conversation. False when there is none. A second press while one is being made makes no other.
 * Until it is there no old one is active, or what is typed for it would be sent to that.
 */
export async function createConversation(
  state: AgentRuntimeState,
  show: (id: string) => void,
  handoff?: CanvasAgentHandoff,
): Promise<boolean> {
  while (handoff && state.creation) await state.creation;
  if (!state.isLive()) return false;
  const { activeId } = state.view.getState();
  state.view.setState({ activeId: '', creating: true });
  state.box.open(newPlace);
  draw(state);
  state.creation ??= makeConversation(state, show, activeId, handoff).finally(() => {
    state.creation = undefined;
  });
  return (await state.creation) !== '';
}

async function makeConversation(
  state: AgentRuntimeState,
  show: (id: string) => void,
  previous: string,
  handoff: CanvasAgentHandoff | undefined,
): Promise<string> {
  const id = await requestConversation(state, handoff);
  state.view.setState({ creating: false });
  const { activeId } = state.view.getState();
  state.box.rename(newPlace, id || previous || activeId);
  // Who has opened another one meanwhile stays there.
  if (!activeId) show(id || previous);
  return id;
}

async function requestConversation(state: AgentRuntimeState, handoff: CanvasAgentHandoff | undefined): Promise<string> {
  const context = {
    settings: agentDefaultImageSettings,
    instructions: handoff?.instruction ?? '',
    ...(handoff && {
      canvas_id: handoff.canvasId,
      references: handoff.assets.map(agentReferenceToWire),
      selected_asset_ids: handoff.assets.map(({ id }) => id),
    }),
  };
  try {
    const record = await state.api.create(context, handoff ? '来自画布的创作' : '新的创作');
    if (!state.isLive()) return '';
    mergeConversation(state, record);
    state.clearError();
    return conversationIdOf(record);
  } catch (error) {
    state.fail(error);
    return '';
  }
}

/** Uploads a file into the active conversation and lets the next message speak of it. */
export async function addFile(state: AgentRuntimeState, file: File): Promise<void> {
  const { view } = state;
  if (!state.isLive() || view.getState().uploading) return;
  try {
    const kind = agentFileKind(file);
    view.setState({ uploading: true });
    state.clearError();
    // It belongs to what is open now, also when that is still being made or read.
    const chosen = view.getState().activeId || (await state.creation) || '';
    while (state.isLive() && !activeConversation(state)) await state.clock.pause(100);
    const conversation = conversationOf(state, chosen) ?? activeConversation(state);
    if (!conversation) return;
    const [url] = await state.upload(state.apiClient, [file], kind === 'video' ? 'video_reference' : 'product');
    if (!state.isLive()) return;
    if (!url) throw new Refusal('素材上传未完成');
    const reference = agentReferenceToWire({ id: newAgentId(), name: file.name, url, kind, role: 'reference' });
    const { id } = conversation;
    const changesTaken = state.changesTaken.get(id) ?? 0;
    const record = await changeContext(state, id, { references: [reference] });
    if (!state.isLive()) return;
    const added = conversationFromServer(record).assets.find((asset) => asset.url === url);
    if (added) {
      const others = (state.selections.get(id) ?? conversation.selectedAssetIds).filter((one) => one !== added.id);
      chooseAdded(state, id, [...others, added.id].slice(-mostSelected));
    }
    // The record may be older than another change that the service took meanwhile, and would undo it here.
    if (state.changesTaken.get(id) === changesTaken + 1) mergeConversation(state, record);
    else await state.refresh(id);
  } catch (error) {
    state.fail(error);
  } finally {
    view.setState({ uploading: false });
  }
}

/** Takes over what the canvas has left. It stays there until a conversation exists for it. */
export async function takeHandoff(state: AgentRuntimeState, show: (id: string) => void): Promise<void> {
  if (!state.isLive() || !state.view.getState().ready || state.isTakingHandoff) return;
  const key = agentHandoffKey(state.account.accountScope);
  const text = state.runStorage.getItem(key);
  if (text === null) return;
  state.isTakingHandoff = true;
  try {
    for (let next: string | null = text; next !== null; next = state.runStorage.getItem(key)) {
      if (!(await createConversation(state, show, parseHandoff(next)))) return;
      // The canvas may have left another one meanwhile.
      if (state.runStorage.getItem(key) === next) state.runStorage.removeItem(key);
    }
  } catch (error) {
    state.fail(error);
  } finally {
    state.isTakingHandoff = false;
  }
}

function parseHandoff(text: string): CanvasAgentHandoff {
  let handoff: unknown;
  try {
    handoff = JSON.parse(text);
  } catch {
    // Told below, as for every other record without pictures.
  }
  if (!isRecord(handoff) || !Array.isArray(handoff.assets)) throw new Refusal('画布素材读取失败');
  return handoff as unknown as CanvasAgentHandoff;
}
