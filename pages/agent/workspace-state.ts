import type { PointAmount } from '../core/base/login-session.ts';
import type { AgentConversation, AgentImageRun } from './conversation.ts';
import type { PromptBox } from './prompt-box.ts';
import type { ConversationChanges } from './runtime/context-drafts.ts';
import type { AgentTurnState } from './stream/turn.ts';

/** What the workspace shows and can do, whoever answers: the agent or its preview. */
export interface AgentWorkspaceState {
  conversations: readonly AgentConversation[];
  /** Only where the service has more of them. */
  older?: { loading: boolean; hasFailed?: boolean } | undefined;
  loadOlder?: () => Promise<void>;
  current: AgentConversation | undefined;
  activeId: string;
  setActiveId: (id: string) => void;
  error: string;
  /** A new conversation is being made; until it is there, none is active. */
  creating?: boolean;
  uploading: boolean;
  availableModels: readonly string[];
  /** A message is on its way. */
  planning: boolean;
  /** That message, as long as the conversation doesn't show it. */
  sending?: { text: string } | undefined;
  box: PromptBox;
  create: () => Promise<boolean>;
  /** False: the text goes back into the box. */
  send: (text: string) => Promise<boolean>;
  addFile: (file: File) => Promise<void>;
  patch: (changes: ConversationChanges) => void;
  recover: (run?: AgentImageRun) => Promise<void>;
  /** Only the agent itself has turns. */
  runtime?: {
    turns: readonly AgentTurnState[];
    ready: boolean;
    /** As the top bar has it. */
    balance: PointAmount | undefined;
    resume: () => Promise<void>;
    stop: (turnId: string) => Promise<void>;
  };
}
