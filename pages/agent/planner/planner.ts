/*
 * Keeps conversations with an agent in a view state and turns the user's actions into changes of
 * them. A message becomes a turn request for the preview provider or the API client; the answer is
 * checked, added to its conversation, and an image action in it starts a run through the runs
 * object. Edits go through the shared base, which also tells whether the page is still current
 * after a wait. A handoff from the canvas is read only once base.isLoaded holds, so enter has to
 * come before shown.
 */
import { isRecord } from '../../core/base/read-first.ts';
import { refuseUnless } from '../../core/contracts/refuse-unless.ts';
import type { CanvasAgentHandoff } from '../../forms/workspace-page.ts';
import {
  type AgentAsset,
  type AgentConversation,
  type AgentMessage,
  newAgentConversation,
  newAgentId,
} from '../conversation.ts';
import { allModels, createPlannerBase, type PlannerOwner, type PlannerParts } from './planner-base.ts';
import { createPlannerRuns } from './planner-runs.ts';
import { buildAgentTurnRequest, mostAssets, parseAgentImageAction } from './turn-request.ts';

const pictureTypes = ['image/png', 'image/jpeg', 'image/webp'];
/**
 * This is 20,971,520 bytes, and a file of exactly that size still passes.
 */
const mostPictureBytes = 20 * 1024 * 1024;
const longestTitle = 22;

/** Conversations that lie on this computer, with one whole answer to each message. */
export function createAgentPlanner(owner: PlannerOwner, parts: PlannerParts) {
  const base = createPlannerBase(owner, parts);
  const runs = createPlannerRuns(base);
  const { view, box, preview, online, key } = base;
  const active = () => base.conversation(view.getState().activeId);

  async function loadModels(): Promise<void> {
    if (!online) return;
    // A failed request becomes undefined and then counts as an empty model list, so the user sees
    // the notice and no rejection escapes.
    const reply = await online.apiClient.getAgentCapabilities().catch(() => undefined);
    if (!base.isCurrent()) return;
    const models = isRecord(reply) && Array.isArray(reply.models) ? reply.models : [];
    // Filtering allModels instead of the reply keeps the local order and drops unknown names: with
    // a, b known and x, b, a in the reply, the result is a, b.
    const availableModels = allModels.filter((model) => models.includes(model));
    const notThere = 'Agent 对话服务尚未连接。当前可整理素材和要求，连接后即可继续。';
    view.setState({ availableModels, capabilityError: availableModels.length > 0 ? '' : notThere });
  }

  async function create(handoff?: CanvasAgentHandoff): Promise<boolean> {
    const conversation = newAgentConversation();
    // Of 40 assets handed over, the first 32 are kept. The selection below is built from this
    // shortened list, so no selected id lacks its asset.
    const assets = handoff?.assets.slice(0, mostAssets) ?? [];
    // Without a handoff this is undefined, and spreading it leaves the new conversation as it was
    // made.
    const carried = handoff && {
      title: '来自画布的创作',
      canvasId: handoff.canvasId,
      assets,
      selectedAssetIds: assets.map(({ id }) => id),
      instructions: handoff.instruction ?? '',
    };
    return base.attempt(() => {
      // Written before it is shown, so that the new id can already be found in the list when it
      // becomes the active one.
      base.write([{ ...conversation, ...carried }, ...view.getState().conversations]);
      base.show(conversation.id);
    });
  }

  /** Takes over what the canvas has left. */
  function takeHandoff(): void {
    // Before loading, the handoff stays in storage for a later call, because create builds on the
    // list of conversations in the view.
    const text = base.isLoaded && parts.runStorage.getItem(`${key}:handoff`);
    if (!text) return;
    try {
      const handoff: unknown = JSON.parse(text);
      refuseUnless(isRecord(handoff) && Array.isArray(handoff.assets), '画布素材未能传入，请从画布重新打开');
      void create(handoff as unknown as CanvasAgentHandoff);
      parts.runStorage.removeItem(`${key}:handoff`);
    } catch {
      view.setState({ error: '画布素材未能传入，请从画布重新打开' });
    }
  }

  async function send(text: string): Promise<boolean> {
    const conversation = active();
    const { waiting, uploading, availableModels } = view.getState();
    // Waiting is kept by conversation id: a second message to the same conversation is turned
    // away, while another conversation may still send.
    if (!text.trim() || uploading || !conversation || waiting.includes(conversation.id)) return false;
    const { id } = conversation;
    view.setState({ waiting: [...waiting, id], error: '' });
    try {
      const title = conversation.messages.length === 0 ? text.trim().slice(0, longestTitle) : conversation.title;
      const messages = [...conversation.messages, userMessage(conversation, text)];
      // Built before the message is stored, so a refusal for length or for too many assets leaves
      // the conversation unchanged. Once base.change has run, the user's message stays even if the
      // service fails.
      const request = buildAgentTurnRequest({ ...conversation, messages }, newAgentId());
      const isOpen = availableModels.includes(conversation.settings.model);
      refuseUnless(isOpen, '当前服务暂未开放所选模型，请选择可用的图片模型');
      base.change(id, (one) => ({ ...one, title, messages }));
      // The builder fills in the whole catalogue; here it is replaced by the models that are open
      // now.
      const asked = { ...request, available_models: availableModels };
      const reply = preview ? await preview.turn(asked) : await online?.apiClient.agentTurn(asked);
      if (!base.isCurrent()) return false;
      takeAnswer(id, reply);
      return true;
    } catch (error) {
      base.fail(error, '对话服务暂未连接，请稍后重试');
      return false;
    } finally {
      // The list is read anew, since other conversations may have begun or ended their wait
      // meanwhile; filtering the earlier copy would undo that.
      view.setState({ waiting: view.getState().waiting.filter((waitingId) => waitingId !== id) });
    }
  }

  function takeAnswer(id: string, reply: unknown): void {
    const { message, action: wanted } = isRecord(reply) ? reply : {};
    const text = typeof message === 'string' ? message : '';
    refuseUnless(text.trim() !== '', '未收到有效回复，请稍后重试');
    // Read again after the wait, so material uploaded in the meantime can be named by the action.
    const conversation = base.conversation(id);
    // Parsed before the answer is added: a faulty action refuses the whole answer, its text
    // included, and the refusal reaches the catch in send.
    const action = wanted && conversation ? parseAgentImageAction(wanted, conversation) : undefined;
    const isOpen = !action || view.getState().availableModels.includes(action.model);
    refuseUnless(isOpen, '服务返回了尚未开放的模型，请重新说明要求');
    base.change(id, (one) => ({ ...one, messages: [...one.messages, newMessage('assistant', text, [])] }));
    // Not awaited, so the conversation stops waiting while its images are still being made.
    if (action && conversation) void runs.start(action, conversation);
  }

  async function addFile(file: File): Promise<void> {
    const conversation = active();
    if (!conversation || view.getState().uploading) return;
    try {
      refuseUnless(pictureTypes.includes(file.type), '请选择 JPG、PNG 或 WebP 图片');
      refuseUnless(file.size <= mostPictureBytes, '图片不能超过 20 MB');
      refuseUnless(conversation.assets.length < mostAssets, '本段对话最多保留 32 张素材');
      view.setState({ uploading: true, error: '' });
      // Both ways end in one address. The online upload takes a list and gives a list, of which
      // the first entry counts; a missing one is refused below.
      const url = preview
        ? await preview.upload(file)
        : online && (await parts.upload(online.apiClient, [file], 'product'))[0];
      refuseUnless(Boolean(url), '图片上传未完成');
      if (!base.isCurrent()) return;
      const asset: AgentAsset = { id: newAgentId(), name: file.name, url: url ?? '', kind: 'image', role: 'reference' };
      // Works on the conversation as it stands now, not on the copy from before the upload, so an
      // answer that came in meanwhile is kept.
      base.change(conversation.id, (one) => ({
        ...one,
        assets: [...one.assets, asset],
        selectedAssetIds: [...one.selectedAssetIds, asset.id],
      }));
    } catch (error) {
      base.fail(error, '图片上传失败');
    } finally {
      view.setState({ uploading: false });
    }
  }

  return {
    view,
    box,
    setActiveId: base.show,
    // The wrapper takes no argument, so a click event passed by a button can't be mistaken for a
    // handoff.
    create: () => create(),
    send,
    addFile,
    recover: runs.recover,
    // A shallow merge: a list or settings object in the changes replaces the old one whole.
    patch: (changes: Partial<AgentConversation>) =>
      void base.attempt(() => base.change(view.getState().activeId, (one) => ({ ...one, ...changes }))),

    // Gives back the function that undoes the mounting. Entering again skips the load when the
    // conversations are already there.
    enter(): () => void {
      base.isMounted = true;
      if (!base.isLoaded) base.load();
      void loadModels();
      return () => {
        base.isMounted = false;
      };
    },
    shown: takeHandoff,
    lookAfter: runs.lookAfter,
  };
}

const newMessage = (role: AgentMessage['role'], content: string, assetIds: readonly string[]): AgentMessage => ({
  id: newAgentId(),
  role,
  content,
  assetIds,
  createdAt: new Date().toISOString(),
});

/** The names of the chosen material stand in the text: whoever answers reads nothing else. */
function userMessage({ assets, selectedAssetIds }: AgentConversation, text: string): AgentMessage {
  const selected = assets.filter(({ id }) => selectedAssetIds.includes(id));
  // With logo.png (id a1) selected, the text "Make it red" gets a second line "引用素材：logo.png（a1）".
  // With nothing selected, no line is added.
  const names = selected.map(({ id, name }) => `${name}（${id}）`).join('、');
  return newMessage('user', text.trim() + (names && `\n引用素材：${names}`), selectedAssetIds);
}
