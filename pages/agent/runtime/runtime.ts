/*
 * Builds the agent of one sign-in around a single shared state object and hands the pages its
 * view, its prompt box and the actions on them. The first page to enter starts a loading loop,
 * which reads stored drafts, then models and the conversation list, opens a conversation and
 * finally takes over a canvas handoff; the last page to leave aborts streams and local tools.
 * Actions change the state through helpers, and draw() or a direct setState brings the result into
 * the view. Since pages can leave or the account can change during a wait, state.isLive() is asked
 * again after many of them.
 */
import { currentAccountScope } from '../../core/base/account-scope.ts';
import { Refusal } from '../../core/base/refusal.ts';
import { allImageModelOptions } from '../../core/contracts/image-models/catalogue.ts';
import type { CanvasAgentHandoff } from '../../forms/workspace-page.ts';
import { executeLocalRun } from '../local/execute-local-run.ts';
import { isTurnOver } from '../stream/turn.ts';
import { type ConversationChanges, flushAllDrafts, patchConversation, readContextDrafts } from './context-drafts.ts';
import { addFile, createConversation, takeHandoff } from './materials.ts';
import { pendingMessages } from './pending-messages.ts';
import { conversationFromServer, recordsOf } from './records.ts';
import { refreshConversation, withDraft } from './refresh.ts';
import { type AgentRuntimeParts, type AgentRuntimeState, conversationOf, createRuntimeState } from './runtime-state.ts';
import { sendMessage } from './send-message.ts';
import { draw } from './shown-conversations.ts';
import { stopTurn } from './turn-streams.ts';

const retryPauseMs = 8000;
const conversationsAtOnce = 50;
const activeKey = 'plrn-agent-active-v1';

export type AgentRuntime = ReturnType<typeof createAgentRuntime>;

/** The agent of one sign-in: its conversations, their turns and what the seller sends. */
export function createAgentRuntime(
  owner: Omit<Parameters<typeof createRuntimeState>[0], 'account'>,
  parts: AgentRuntimeParts,
) {
  // The account is fixed here. Once another one is current, state.isLive() stays false for this
  // runtime and its actions stop early.
  const state = createRuntimeState({ ...owner, account: currentAccountScope() }, parts);
  // Replaces the placeholder, which does nothing and answers false, so this has to happen before
  // anything can ask for a refresh.
  state.refresh = (id, resume) => refreshConversation(state, id, resume);
  state.runLocally = (conversationId, runId) => void executeLocalRun(state, conversationId, runId);

  function show(id: string): void {
    if (!state.isLive() || !id || id === state.view.getState().activeId) return;
    // Comes before clearError() and draw(), which both read activeId from the view to pick the
    // error and the turns to show.
    state.view.setState({ activeId: id });
    state.box.open(id);
    // He has deleted what had come back.
    if (!state.box.store.getState().text) state.clearError('message', id);
    draw(state);
    try {
      state.storage.setItem(state.key(activeKey), id);
    } catch {
      // The next start then opens another conversation.
    }
    void state.refresh(id);
  }
  const create = (handoff?: CanvasAgentHandoff) => createConversation(state, show, handoff);

  async function recover(): Promise<void> {
    if (!state.isLive()) return;
    state.clearError();
    try {
      // One after the other, each conversation once. A refresh that answers false doesn't keep the
      // next from running.
      for (const id of new Set([state.view.getState().activeId, ...idsOfPending(state)]))
        if (id) await state.refresh(id);
    } catch (error) {
      state.fail(error);
    }
  }

  return {
    view: state.view,
    box: state.box,
    setActiveId(id: string): void {
      // Runs even when the id is active already, where show() returns at once.
      state.clearError();
      show(id);
    },
    async loadOlder(): Promise<void> {
      state.view.setState({ older: { loading: true } });
      try {
        // Asks for the whole longer list, not for a next page: 50 listed become a request for 100,
        // and readList() adds what memory lacks. After a failure the count is unchanged, so the
        // next try asks for 100 again.
        await readList(state, state.listed + conversationsAtOnce);
      } catch {
        state.view.setState({ older: { loading: false, hasFailed: true } });
      }
    },
    create: () => create(),
    send: (text: string) => sendMessage(state, text),
    addFile: (file: File) => addFile(state, file),
    patch: (changes: ConversationChanges) => patchConversation(state, changes),
    recover,
    stop: (turnId: string) => stopTurn(state, turnId),

    /** A page shows it from now on, until the function that comes back is called. */
    enter(): () => void {
      state.pages += 1;
      if (state.pages === 1) void load(state, show, create);
      return () => {
        // Counted down before endAll(), so state.isLive() is false already and the aborted
        // requests can't show an error. Call it once per enter(), or another page's count is lost.
        state.pages -= 1;
        if (state.pages === 0) endAll(state);
      };
    },

    /** A page with it has come to the front. */
    shown: () => takeHandoff(state, show),

    /** Now and then, while a page with it is visible. */
    async lookAfter(): Promise<void> {
      if (!state.isLive()) return;
      await flushAllDrafts(state);
      if (!state.isLive()) return;
      try {
        const unfinished = [...state.turns.values()].filter(({ status }) => !isTurnOver(status));
        const ids = [state.view.getState().activeId, ...idsOfPending(state)];
        for (const id of new Set([...ids, ...unfinished.map((turn) => turn.conversationId)])) {
          if (id) void state.refresh(id);
        }
      } catch (error) {
        state.fail(error);
      }
    },
  };
}

const idsOfPending = (state: AgentRuntimeState) => pendingMessages(state).map(({ conversationId }) => conversationId);

function endAll({ streams, runningTools }: AgentRuntimeState): void {
  for (const { abort } of [...streams.values(), ...runningTools.values()]) abort.abort();
}

/** Repeats until the agent is ready and its conversations are there. What is in memory stays. */
async function load(
  state: AgentRuntimeState,
  show: (id: string) => void,
  create: () => Promise<boolean>,
): Promise<void> {
  // Numbers the loads. When the last page leaves and one enters again during the pause of load 1,
  // load 2 starts, and load 1 ends at its next check.
  state.loads += 1;
  const thisLoad = state.loads;
  const isWanted = () => thisLoad === state.loads && state.isLive();
  if (!isWanted()) return;
  try {
    // Before the list, because readList() lays these drafts over what the service tells. A failure
    // here ends the load without another round.
    readContextDrafts(state);
  } catch (error) {
    state.fail(error);
    return;
  }
  while (isWanted()) {
    try {
      const [skills] = await Promise.all([state.api.skills(), readList(state, state.listed || conversationsAtOnce)]);
      if (!isWanted()) return;
      const models = Array.isArray(skills.models) ? skills.models : [];
      const availableModels = allImageModelOptions.map(({ value }) => value).filter((value) => models.includes(value));
      // Only an explicit false counts as not ready. Conversations open even then, but the loop
      // goes on.
      const ready = skills.ready !== false;
      state.view.setState({ availableModels, ready });
      if (ready) state.clearError('loading');
      else state.fail(new Refusal('Agent 对话服务尚未配置完成，当前可以整理素材和要求。'), 'loading');
      const hasConversation = await openFirst(state, show, create);
      if (ready && hasConversation) {
        await takeHandoff(state, show);
        return;
      }
    } catch (error) {
      if (isWanted()) state.fail(error, 'loading');
    }
    await state.clock.pause(retryPauseMs);
  }
}

/** One that is in memory already, made or read before the list came, stays as it is. */
async function readList(state: AgentRuntimeState, limit: number): Promise<void> {
  const { items } = await state.api.list(limit);
  if (!state.isLive()) return;
  const listed = recordsOf(items).map((item) => withDraft(state, conversationFromServer(item)));
  const others = listed.filter(({ id }) => !conversationOf(state, id));
  state.conversations = [...state.conversations, ...others];
  // A shorter list that comes late knows less.
  if (limit >= state.listed) {
    state.listed = limit;
    // With 50 asked for and 37 there, nothing older is offered. With exactly 50 it is, and a
    // further request finds out.
    state.view.setState({ older: listed.length < limit ? undefined : { loading: false } });
  }
  draw(state);
}

async function openFirst(
  state: AgentRuntimeState,
  show: (id: string) => void,
  create: () => Promise<boolean>,
): Promise<boolean> {
  // A conversation still being made isn't in the list yet; without this wait an empty list would
  // lead to a second one.
  await state.creation;
  const [first] = state.conversations;
  if (!first) return create();
  if (state.view.getState().activeId) return true;
  const stored = state.storage.getItem(state.key(activeKey)) ?? '';
  show((conversationOf(state, stored) ?? first).id);
  return true;
}
