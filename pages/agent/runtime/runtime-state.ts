import { createStore } from 'zustand/vanilla';
import type { ApiClient } from '../../core/api/client/create-client.ts';
import { messageForSeller } from '../../core/api/error-texts/message-for-seller.ts';
import { type AccountScopeSnapshot, accountScopeOf, isAccountScopeCurrent } from '../../core/base/account-scope.ts';
import type { LoginSession } from '../../core/base/login-session.ts';
import type { Clock } from '../../core/tasks/clock.ts';
import type { uploadFiles } from '../../core/tasks/uploads/upload-files.ts';
import type { AgentConversation, AgentImageSettings } from '../conversation.ts';
import type { LocalTool } from '../local/local-tool.ts';
import type { LocalRunContext } from '../local/run-journal.ts';
import { createPromptBox } from '../prompt-box.ts';
import type { AgentEventSequence } from '../stream/event-order.ts';
import type { AgentTurnState } from '../stream/turn.ts';
import type { AgentWorkspaceState } from '../workspace-state.ts';
import { agentRuntimeApi } from './agent-api.ts';
import type { AgentTurnRecord } from './records.ts';

/** What the runtime stands on. Tests hand in their own. */
export interface AgentRuntimeParts {
  /** Survives a restart. */
  storage: LocalRunContext['storage'];
  /** Gone with the program; the canvas leaves its material there. */
  runStorage: Pick<Storage, 'getItem' | 'removeItem'>;
  clock: Clock;
  upload: typeof uploadFiles;
  /** Calls back with the next frame. */
  onFrame: (draw: () => void) => void;
  /** Balances are read again. */
  announceQuotaChange: () => void;
  /** The steps that this computer can do, by name. */
  localTools: Readonly<Record<string, LocalTool>>;
  /** In place of the page's own locks, which tests don't have. */
  exclusive?: LocalRunContext['exclusive'];
}

/** Changes of a conversation that the service doesn't have yet. */
export interface AgentContextDraft {
  settings?: AgentImageSettings;
  instructions?: string;
  selected_asset_ids?: readonly string[];
}

/** A message on its way, until the record of its conversation shows it. */
interface SendingMessage {
  conversationId: string;
  requestId: string;
  text: string;
}

interface AgentRuntimeView {
  conversations: readonly AgentConversation[];
  older: AgentWorkspaceState['older'];
  /** '' until the first is there, and while a new one is being made. */
  activeId: string;
  creating: boolean;
  error: string;
  uploading: boolean;
  /** A message is being sent. */
  planning: boolean;
  sending: SendingMessage | undefined;
  availableModels: readonly string[];
  ready: boolean;
  /** Of the active conversation. */
  turns: readonly AgentTurnState[];
}

export interface OpenStream {
  abort: AbortController;
  /** '' until the first event of a sent message names it. */
  turnId: string;
}

interface Refresh {
  resume: boolean;
  done: Promise<boolean>;
  /** The one after it, when somebody has asked meanwhile. */
  next: Promise<boolean> | undefined;
}

/** Who showed the error. Whoever did takes it away once it no longer holds. */
type ErrorSource = 'loading' | 'refresh' | 'message' | 'local' | 'other';

interface RuntimeOwner {
  apiClient: ApiClient;
  session: LoginSession;
  account: AccountScopeSnapshot;
}

export type AgentRuntimeState = ReturnType<typeof createRuntimeState>;

/** What all parts of the runtime share. They are plain functions on it. */
export function createRuntimeState({ apiClient, session, account }: RuntimeOwner, parts: AgentRuntimeParts) {
  const view = createStore<AgentRuntimeView>(() => ({
    conversations: [],
    older: undefined,
    activeId: '',
    creating: false,
    error: '',
    uploading: false,
    planning: false,
    sending: undefined,
    availableModels: [],
    ready: false,
    turns: [],
  }));
  /** What is said of messages lies under their conversation, what concerns all under ''. */
  const errors = new Map<string, { text: string; source: ErrorSource }>();
  const showError = () => view.setState(({ activeId }) => ({ error: state.errorIn(activeId) }));

  const state = {
    exclusive: undefined as LocalRunContext['exclusive'],
    ...parts,
    apiClient,
    session,
    account,
    api: agentRuntimeApi(apiClient),
    view,
    box: createPromptBox(),
    /** Pages that show it. Without one nothing goes on. */
    pages: 0,
    loads: 0,
    isTakingHandoff: false,
    /** The conversation that is being made; gives its id, or '' when the service didn't make it. */
    creation: undefined as Promise<string> | undefined,

    /** As the service told them, with the drafts laid over. */
    conversations: [] as readonly AgentConversation[],
    /** So many of the newest were asked for. */
    listed: 0,
    /** Chosen materials of each conversation. */
    selections: new Map<string, readonly string[]>(),
    refreshes: new Map<string, Refresh>(),
    drafts: {} as Record<string, AgentContextDraft>,
    /** How often each conversation's draft was changed, and the conversation at the service. */
    draftRevisions: new Map<string, number>(),
    changesTaken: new Map<string, number>(),
    /** Drafts on their way to the service. */
    flushes: new Map<string, Promise<void>>(),

    turns: new Map<string, AgentTurnState>(),
    applied: new Map() as AgentEventSequence,
    /** The turns as the last records of their conversations have them. */
    turnRecords: new Map<string, AgentTurnRecord>(),
    /** They were over before this program heard of them: the balance knows of them. */
    pastTurns: new Set<string>(),
    streams: new Map<string, OpenStream>(),
    ledgerVersion: 0,

    localRuns: new Set<string>(),
    /** The service may list them for a while after it was told how they ended. */
    finishedRuns: new Set<string>(),
    /** Running local tools by run, with the turn that they belong to. */
    runningTools: new Map<string, { abort: AbortController; turnId: string }>(),

    /** Account data; the key ends with whose it is. */
    key: (name: string) => `${name}:${account.accountScope}`,
    isLive: () => state.pages > 0 && isAccountScopeCurrent(account) && accountScopeOf(session) === account.accountScope,

    /** What concerns all comes first: it goes by itself or with the next press, and then the rest shows. */
    errorIn: (id: string): string => (errors.get('') ?? errors.get(id))?.text ?? '',
    fail(error: unknown, source: ErrorSource = 'other', conversationId = ''): void {
      if (!state.isLive()) return;
      errors.set(conversationId, { text: errorText(error), source });
      showError();
    },
    /** Without a source all but what keeps the agent from starting: that lasts until it has started. */
    clearError(source?: ErrorSource, conversationId = ''): void {
      const shown = errors.get(conversationId)?.source;
      if (source ? source === shown : shown !== 'loading') errors.delete(conversationId);
      showError();
    },

    /** Reads a conversation again; false when that failed. The parts name each other through it. */
    refresh: (_conversationId: string, _resume?: boolean): Promise<boolean> => Promise.resolve(false),
    /** Does a step of a turn on this computer. */
    runLocally: (_conversationId: string, _runId: string): void => {},
  };
  return state;
}

const reconnecting = '连接暂时中断，正在自动重连';

const codeTexts = new Map([
  ['stream_interrupted', reconnecting],
  ['stream_too_large', '回复内容过大，正在恢复完整记录'],
]);

function errorText(error: unknown): string {
  const known = error instanceof Error ? codeTexts.get(error.message) : undefined;
  return known ?? messageForSeller(error, '连接中断，系统会继续查询原对话');
}

/** Whether the seller reads of it that the program connects again by itself. */
export const saysReconnecting = (error: unknown): boolean => errorText(error) === reconnecting;

export const conversationOf = ({ conversations }: AgentRuntimeState, id: string): AgentConversation | undefined =>
  conversations.find((conversation) => conversation.id === id);

export const activeConversation = (state: AgentRuntimeState): AgentConversation | undefined =>
  conversationOf(state, state.view.getState().activeId);
