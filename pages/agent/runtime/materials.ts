import { agentHandoffKey } from '../../core/base/agent-conversation-key.ts';
import { isRecord } from '../../core/base/read-first.ts';
import { Refusal } from '../../core/base/refusal.ts';
import type { CanvasAgentHandoff } from '../../forms/workspace-page.ts';
import { agentDefaultImageSettings, newAgentId } from '../conversation.ts';
import { changeContext } from './context-drafts.ts';
import { agentFileKind } from './file-kind.ts';
import { agentReferenceToWire, conversationIdOf } from './records.ts';
import { mergeConversation } from './refresh.ts';
import { type AgentRuntimeState, activeConversation } from './runtime-state.ts';
import { draw } from './shown-conversations.ts';

const mostSelected = 100;

/** Makes `show` see the new conversation. False when there is none. */
export async function createConversation(
  state: AgentRuntimeState,
  show: (id: string) => void,
  handoff?: CanvasAgentHandoff,
): Promise<boolean> {
  if (!state.isLive()) return false;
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
    if (!state.isLive()) return false;
    mergeConversation(state, record);
    show(conversationIdOf(record));
    state.clearError();
    return true;
  } catch (error) {
    state.fail(error);
    return false;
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
    // Chosen while the conversations are still being read.
    while (state.isLive() && !activeConversation(state)) await state.clock.pause(100);
    const conversation = activeConversation(state);
    if (!conversation) return;
    const [url] = await state.upload(state.apiClient, [file], kind === 'video' ? 'video_reference' : 'product');
    if (!state.isLive()) return;
    if (!url) throw new Refusal('素材上传未完成');
    const reference = agentReferenceToWire({ id: newAgentId(), name: file.name, url, kind, role: 'reference' });
    const record = await changeContext(state, conversation.id, { references: [reference] });
    if (!state.isLive()) return;
    const { id, assets, selectedAssetIds } = mergeConversation(state, record);
    const added = assets.find((asset) => asset.url === url);
    if (!added) return;
    const others = selectedAssetIds.filter((selected) => selected !== added.id);
    select(state, id, [...others, added.id].slice(-mostSelected));
  } catch (error) {
    state.fail(error);
  } finally {
    view.setState({ uploading: false });
  }
}

function select(state: AgentRuntimeState, id: string, selectedAssetIds: readonly string[]): void {
  state.selections.set(id, selectedAssetIds);
  state.conversations = state.conversations.map((known) => (known.id === id ? { ...known, selectedAssetIds } : known));
  draw(state);
}

/** Takes over what the canvas has left. It stays there until a conversation exists for it. */
export async function takeHandoff(state: AgentRuntimeState, show: (id: string) => void): Promise<void> {
  if (!state.isLive() || !state.view.getState().ready || state.isTakingHandoff) return;
  const key = agentHandoffKey(state.account.accountScope);
  const text = state.runStorage.getItem(key);
  if (text === null) return;
  state.isTakingHandoff = true;
  try {
    if (await createConversation(state, show, parseHandoff(text))) state.runStorage.removeItem(key);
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
