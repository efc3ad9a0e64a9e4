/*
 * Holds the conversations of one owner in a store for the view and mirrors them to storage under a
 * key for that owner. Once load has filled the store, later edits go through change and write:
 * write checks that the owner is current and the records were read, stores them, and only then
 * updates the view. attempt and fail turn errors into text for the seller. The returned object
 * carries the parts along, so the run code builds its context from it.
 */
import { createStore } from 'zustand/vanilla';
import type { ApiClient } from '../../core/api/client/create-client.ts';
import { messageForSeller } from '../../core/api/error-texts/message-for-seller.ts';
import { type AccountScopeSnapshot, isAccountScopeCurrent } from '../../core/base/account-scope.ts';
import { agentConversationStorageKey } from '../../core/base/agent-conversation-key.ts';
import type { BusinessMode } from '../../core/base/business-mode.ts';
import type { LoginSession } from '../../core/base/login-session.ts';
import type { TextStore } from '../../core/base/page-storage.ts';
import { allImageModelOptions } from '../../core/contracts/image-models/catalogue.ts';
import { refuseUnless } from '../../core/contracts/refuse-unless.ts';
import type { uploadFiles } from '../../core/tasks/uploads/upload-files.ts';
import { type AgentConversation, newAgentConversation, writeAgentStorage } from '../conversation.ts';
import { createPromptBox } from '../prompt-box.ts';
import { applyAgentRun } from './merge-run.ts';
import type { AgentRunParts } from './run-context.ts';
import { readAgentConversations } from './stored-conversations.ts';
import type { AgentPreviewProvider } from './turn-request.ts';

/** Whoever answers: the service for an account, or a provider for a rehearsal. */
export type PlannerOwner =
  | { preview: AgentPreviewProvider }
  | {
      /**
       * The undefined preview lets a check of this one field tell the two kinds of owner apart.
       */
      preview?: undefined;
      apiClient: ApiClient;
      session: LoginSession;
      account: AccountScopeSnapshot;
      businessMode: BusinessMode;
    };

export interface PlannerParts extends AgentRunParts {
  storage: TextStore;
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

export const allModels: readonly string[] = allImageModelOptions.map(({ value }) => value);

export type PlannerBase = ReturnType<typeof createPlannerBase>;

/** The conversations on this computer, and the one way to change them. */
export function createPlannerBase(owner: PlannerOwner, parts: PlannerParts) {
  const { storage } = parts;
  const { preview } = owner;
  // Undefined in a rehearsal. Code that needs the service tests this and stops.
  const online = owner.preview ? undefined : owner;
  // The key depends on the account scope and on whether this is a rehearsal, so their records do
  // not share an entry.
  const key = agentConversationStorageKey(online?.account.accountScope ?? 'local-demo', preview !== undefined);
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

  const base = {
    ...parts,
    preview,
    online,
    key,
    view,
    box,
    isMounted: false,
    isLoaded: false,

    // isMounted starts as false, so nothing can be written until it is set. A rehearsal has no
    // account that could change and needs only this flag.
    isCurrent: () => base.isMounted && (!online || isAccountScopeCurrent(online.account)),
    // An error that arrives after the page or account has gone is dropped, so it does not show up
    // in another session.
    fail(error: unknown, fallback: string): void {
      if (base.isCurrent()) view.setState({ error: messageForSeller(error, fallback) });
    },
    conversation: (id: string) => view.getState().conversations.find((one) => one.id === id),

    /** Only what could be stored is shown. */
    write(conversations: readonly AgentConversation[]): void {
      refuseUnless(base.isCurrent(), '登录状态已改变，请重新打开 Agent');
      refuseUnless(base.isLoaded, '本地记录读取失败，为保留原记录，暂时不能写入新对话');
      // Storage comes first: if it throws, the store keeps the old list and the view shows nothing
      // that would be lost at the next start.
      writeAgentStorage(storage, key, conversations);
      view.setState({ conversations });
    },
    change(id: string, changed: (conversation: AgentConversation) => AgentConversation): void {
      const updatedAt = new Date(parts.clock.now()).toISOString();
      // updatedAt is set after the spread, so it wins over whatever the callback returns. An
      // unknown id changes no conversation, though the list is still written.
      base.write(view.getState().conversations.map((one) => (one.id === id ? { ...changed(one), updatedAt } : one)));
    },
    /** False: it failed, and the seller sees why. */
    attempt(work: () => void): boolean {
      try {
        work();
        // Clears an earlier error only once the work has succeeded.
        view.setState({ error: '' });
        return true;
      } catch (error) {
        base.fail(error, '保存失败');
        return false;
      }
    },

    show(activeId: string): void {
      view.setState({ activeId });
      box.open(activeId);
      // After a failed load the conversation can still be shown, but its id is not stored.
      if (!base.isLoaded) return;
      try {
        storage.setItem(`${key}:active`, activeId);
      } catch {
        // The next start then opens another conversation.
      }
    },

    load(): void {
      try {
        // Runs are merged again on reading, so messages and assets match the stored tasks even if
        // they were written before the last change.
        const stored = readAgentConversations(storage, key).map((one) => one.runs.reduce(applyAgentRun, one));
        // A fresh conversation exists only in the store for now; it reaches storage with the first
        // write.
        const conversations = stored.length > 0 ? stored : [newAgentConversation()];
        view.setState({ conversations, error: '' });
        // Set only when reading and merging have succeeded. If either throws, this stays false and
        // write refuses, which keeps the unreadable records. It must come before show, which would
        // otherwise not store the active id.
        base.isLoaded = true;
        // The lookup goes through the store, so the conversations have to be set first. A missing
        // or unknown id falls back to the first conversation.
        const known = base.conversation(storage.getItem(`${key}:active`) ?? '') ?? conversations[0];
        if (known) base.show(known.id);
      } catch (error) {
        base.fail(error, '读取对话失败');
      }
    },
  };
  return base;
}
