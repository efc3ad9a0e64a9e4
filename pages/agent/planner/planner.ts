import { createStore } from 'zustand/vanilla';
import type { ApiClient } from '../../core/api/client/create-client.ts';
import { messageForSeller } from '../../core/api/error-texts/message-for-seller.ts';
import { type AccountScopeSnapshot, isAccountScopeCurrent } from '../../core/base/account-scope.ts';
import { agentConversationStorageKey } from '../../core/base/agent-conversation-key.ts';
import type { BusinessMode } from '../../core/base/business-mode.ts';
import type { LoginSession } from '../../core/base/login-session.ts';
import { isRecord } from '../../core/base/read-first.ts';
import { refuseUnless } from '../../core/contracts/refuse-unless.ts';
import { createRecoveryPollThrottle } from '../../core/tasks/restore/poll-throttle.ts';
import type { uploadFiles } from '../../core/tasks/uploads/upload-files.ts';
import type { CanvasAgentHandoff } from '../../forms/workspace-page.ts';
import {
  type AgentAsset,
  type AgentConversation,
  type AgentImageAction,
  type AgentImageRun,
  type AgentMessage,
  agentImageModelOptions,
  newAgentConversation,
  newAgentId,
  writeAgentStorage,
} from '../conversation.ts';
import { createPromptBox } from '../prompt-box.ts';
import { isFinalTask, recoverAgentImageRun, startAgentImageRun } from './image-run.ts';
import { applyAgentRun } from './merge-run.ts';
import type { AgentRunContext, AgentRunParts } from './run-context.ts';
import { readAgentConversations } from './stored-conversations.ts';
import {
  type AgentPreviewProvider,
  type AgentTurnReply,
  buildAgentTurnRequest,
  mostAssets,
  parseAgentImageAction,
} from './turn-request.ts';

const pictureTypes = ['image/png', 'image/jpeg', 'image/webp'];
const mostPictureBytes = 20 * 1024 * 1024;
const longestTitle = 22;

/** Whoever answers: the service for an account, or a provider for a rehearsal. */
export type PlannerOwner =
  | { preview: AgentPreviewProvider }
  | {
      preview?: undefined;
      apiClient: ApiClient;
      session: LoginSession;
      account: AccountScopeSnapshot;
      businessMode: BusinessMode;
    };

export interface PlannerParts extends AgentRunParts {
  storage: Storage;
  runStorage: Pick<Storage, 'getItem' | 'removeItem'>;
  upload: typeof uploadFiles;
  /** Of the image page. */
  outputDir: () => string;
}

interface PlannerView {
  conversations: readonly AgentConversation[];
  activeId: string;
  error: string;
  capabilityError: string;
  uploading: boolean;
  availableModels: readonly string[];
  /** Conversations that wait for an answer. */
  waiting: readonly string[];
}

export type AgentPlanner = ReturnType<typeof createAgentPlanner>;

/** Conversations that lie on this computer, with one whole answer to each message. */
export function createAgentPlanner(owner: PlannerOwner, parts: PlannerParts) {
  const { storage, runStorage } = parts;
  const { preview } = owner;
  const online = owner.preview ? undefined : owner;
  const key = agentConversationStorageKey(online?.account.accountScope ?? 'local-demo', preview !== undefined);
  const allModels = agentImageModelOptions.map(({ value }) => value);
  const view = createStore<PlannerView>(() => ({
    conversations: [],
    activeId: '',
    error: '',
    capabilityError: '',
    uploading: false,
    availableModels: preview ? allModels : [],
    waiting: [],
  }));
  const box = createPromptBox();
  const throttle = createRecoveryPollThrottle(parts.clock.now);
  const busyRuns = new Set<string>();
  let isMounted = false;
  let isLoaded = false;

  const isCurrent = () => isMounted && (!online || isAccountScopeCurrent(online.account));
  const fail = (error: unknown, fallback: string) => {
    if (isCurrent()) view.setState({ error: messageForSeller(error, fallback) });
  };
  const conversationOf = (id: string) => view.getState().conversations.find((conversation) => conversation.id === id);
  const active = () => conversationOf(view.getState().activeId);

  /** Only what could be stored is shown. */
  function write(conversations: readonly AgentConversation[]): void {
    refuseUnless(isCurrent(), '登录状态已改变，请重新打开 Agent');
    refuseUnless(isLoaded, '本地记录读取失败，为保留原记录，暂时不能写入新对话');
    writeAgentStorage(storage, key, conversations);
    view.setState({ conversations });
  }
  function change(id: string, changed: (conversation: AgentConversation) => AgentConversation): void {
    const updatedAt = new Date(parts.clock.now()).toISOString();
    write(view.getState().conversations.map((one) => (one.id === id ? { ...changed(one), updatedAt } : one)));
  }
  /** False: it failed, and the seller sees why. */
  function attempt(work: () => void): boolean {
    try {
      work();
      view.setState({ error: '' });
      return true;
    } catch (error) {
      fail(error, '保存失败');
      return false;
    }
  }

  function show(activeId: string): void {
    view.setState({ activeId });
    box.open(activeId);
    if (!isLoaded) return;
    try {
      storage.setItem(`${key}:active`, activeId);
    } catch {
      // The next start then opens another conversation.
    }
  }

  function load(): void {
    try {
      const stored = readAgentConversations(storage, key).map((one) => one.runs.reduce(applyAgentRun, one));
      const conversations = stored.length > 0 ? stored : [newAgentConversation()];
      view.setState({ conversations, error: '' });
      isLoaded = true;
      const known = conversationOf(storage.getItem(`${key}:active`) ?? '') ?? conversations[0];
      if (known) show(known.id);
    } catch (error) {
      fail(error, '读取对话失败');
    }
  }

  async function loadModels(): Promise<void> {
    if (!online) return;
    const reply = await online.apiClient.getAgentCapabilities().catch(() => undefined);
    if (!isCurrent()) return;
    const models = isRecord(reply) && Array.isArray(reply.models) ? reply.models : [];
    const availableModels = allModels.filter((model) => models.includes(model));
    const notThere = 'Agent 对话服务尚未连接。当前可整理素材和要求，连接后即可继续。';
    view.setState({ availableModels, capabilityError: availableModels.length > 0 ? '' : notThere });
  }

  async function create(handoff?: CanvasAgentHandoff): Promise<boolean> {
    const conversation = newAgentConversation();
    const assets = handoff?.assets.slice(0, mostAssets) ?? [];
    const carried = handoff && {
      title: '来自画布的创作',
      canvasId: handoff.canvasId,
      assets,
      selectedAssetIds: assets.map(({ id }) => id),
      instructions: handoff.instruction ?? '',
    };
    return attempt(() => {
      write([{ ...conversation, ...carried }, ...view.getState().conversations]);
      show(conversation.id);
    });
  }

  function takeHandoff(): void {
    const text = isLoaded && runStorage.getItem(`${key}:handoff`);
    if (!text) return;
    try {
      const handoff: unknown = JSON.parse(text);
      if (!isRecord(handoff) || !Array.isArray(handoff.assets)) throw new Error('no pictures');
      void create(handoff as unknown as CanvasAgentHandoff);
      runStorage.removeItem(`${key}:handoff`);
    } catch {
      view.setState({ error: '画布素材未能传入，请从画布重新打开' });
    }
  }

  async function send(text: string): Promise<boolean> {
    const conversation = active();
    const { waiting, uploading, availableModels } = view.getState();
    if (!text.trim() || uploading || !conversation || waiting.includes(conversation.id)) return false;
    const { id } = conversation;
    view.setState({ waiting: [...waiting, id], error: '' });
    try {
      const isFirst = conversation.messages.length === 0;
      const title = isFirst ? text.trim().slice(0, longestTitle) : conversation.title;
      const asked = { ...conversation, title, messages: [...conversation.messages, userMessage(conversation, text)] };
      const request = { ...buildAgentTurnRequest(asked, newAgentId()), available_models: availableModels };
      const isOpen = availableModels.includes(conversation.settings.model);
      refuseUnless(isOpen, '当前服务暂未开放所选模型，请选择可用的图片模型');
      change(id, (one) => ({ ...one, title, messages: asked.messages }));
      const reply = preview ? await preview.turn(request) : await online?.apiClient.agentTurn(request);
      if (!isCurrent()) return false;
      answer(id, reply as AgentTurnReply);
      return true;
    } catch (error) {
      fail(error, '对话服务暂未连接，请稍后重试');
      return false;
    } finally {
      view.setState({ waiting: view.getState().waiting.filter((waitingId) => waitingId !== id) });
    }
  }

  function answer(id: string, reply: AgentTurnReply): void {
    const text = isRecord(reply) && typeof reply.message === 'string' ? reply.message : '';
    refuseUnless(text.trim() !== '', '未收到有效回复，请稍后重试');
    const conversation = conversationOf(id);
    const action = reply.action && conversation ? parseAgentImageAction(reply.action, conversation) : undefined;
    const isOpen = !action || view.getState().availableModels.includes(action.model);
    refuseUnless(isOpen, '服务返回了尚未开放的模型，请重新说明要求');
    const message = newMessage('assistant', text, []);
    change(id, (one) => ({ ...one, messages: [...one.messages, message] }));
    if (action && online && conversation) void startRun(action, conversation);
  }

  const runContext = (account: NonNullable<typeof online>): AgentRunContext => ({
    ...parts,
    ...account,
    outputDir: parts.outputDir(),
    isCurrent,
    onUpdate: mergeRun,
  });
  const mergeRun = (run: AgentImageRun) => change(run.conversationId, (one) => applyAgentRun(one, run));

  async function startRun(action: AgentImageAction, { id, assets }: AgentConversation): Promise<void> {
    const runId = newAgentId();
    if (!online) return;
    busyRuns.add(runId);
    try {
      mergeRun(await startAgentImageRun(action, assets, runContext(online), runId, id));
    } catch (error) {
      fail(error, '图片任务未能开始，请稍后重试');
    }
    busyRuns.delete(runId);
  }

  async function recover(run?: AgentImageRun): Promise<void> {
    if (!run || !online || busyRuns.has(run.id)) return;
    busyRuns.add(run.id);
    try {
      const recovered = await recoverAgentImageRun(run, runContext(online));
      if (isCurrent()) mergeRun(recovered);
    } catch (error) {
      fail(error, '查询失败');
    }
    busyRuns.delete(run.id);
    throttle.finish(run.id, true);
  }

  async function addFile(file: File): Promise<void> {
    const conversation = active();
    if (!conversation || view.getState().uploading) return;
    try {
      refuseUnless(pictureTypes.includes(file.type), '请选择 JPG、PNG 或 WebP 图片');
      refuseUnless(file.size <= mostPictureBytes, '图片不能超过 20 MB');
      refuseUnless(conversation.assets.length < mostAssets, '本段对话最多保留 32 张素材');
      view.setState({ uploading: true, error: '' });
      const url = preview
        ? await preview.upload(file)
        : online && (await parts.upload(online.apiClient, [file], 'product'))[0];
      refuseUnless(Boolean(url), '图片上传未完成');
      if (!isCurrent()) return;
      const asset: AgentAsset = { id: newAgentId(), name: file.name, url: url ?? '', kind: 'image', role: 'reference' };
      change(conversation.id, (one) => ({
        ...one,
        assets: [...one.assets, asset],
        selectedAssetIds: [...one.selectedAssetIds, asset.id],
      }));
    } catch (error) {
      fail(error, '图片上传失败');
    } finally {
      view.setState({ uploading: false });
    }
  }

  return {
    view,
    box,
    setActiveId: show,
    create: () => create(),
    send,
    addFile,
    recover,
    patch: (changes: Partial<AgentConversation>) =>
      void attempt(() => change(view.getState().activeId, (one) => ({ ...one, ...changes }))),

    enter(): () => void {
      isMounted = true;
      if (!isLoaded) load();
      void loadModels();
      return () => {
        isMounted = false;
      };
    },
    shown: takeHandoff,

    /** Takes up runs that were left, each at its own pace. */
    lookAfter(): void {
      if (!online || !isCurrent()) return;
      for (const run of view.getState().conversations.flatMap(({ runs }) => runs)) {
        const isOpen = run.tasks.some(
          (task) => !isFinalTask(task) && (task.taskId || task.generationSubmissionState === 'unknown'),
        );
        const isFree = run.state !== 'completed' && isOpen && !busyRuns.has(run.id);
        if (isFree && throttle.begin(run.id)) void recover(run);
      }
    },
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
  const names = selected.map(({ id, name }) => `${name}（${id}）`).join('、');
  return newMessage('user', text.trim() + (names && `\n引用素材：${names}`), selectedAssetIds);
}
