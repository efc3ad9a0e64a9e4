/*
 * Connects a page to the agent runtime that belongs to its API client. While rendering, the hook
 * finds or makes that runtime in a module-wide map, subscribes to its view store and shapes both
 * into the state that the workspace draws. Its effects tell the runtime that a page has entered
 * and, while the page is the visible one, that it is shown.
 */
import { useEffect } from 'react';
import { useStore } from 'zustand';
import type { ApiClient } from '../../core/api/client/create-client.ts';
import { notifyQuotaChanged } from '../../core/api/transport/quota-event.ts';
import { imageRemainingBalance, type LoginSession } from '../../core/base/login-session.ts';
import { pageClock } from '../../core/tasks/clock.ts';
import { uploadFiles } from '../../core/tasks/uploads/upload-files.ts';
import { pageTools } from '../local/page-tools.ts';
import type { AgentWorkspaceState } from '../workspace-state.ts';
import { type AgentRuntime, createAgentRuntime } from './runtime.ts';
import type { AgentRuntimeParts } from './runtime-state.ts';

const lookAfterPauseMs = 8000;

/**
 * Called only when a runtime has to be made, so importing this module alone reads neither storage.
 */
const pageParts = (): AgentRuntimeParts => ({
  storage: localStorage,
  runStorage: sessionStorage,
  clock: pageClock,
  upload: uploadFiles,
  onFrame: (draw) => void requestAnimationFrame(draw),
  announceQuotaChange: notifyQuotaChanged,
  localTools: pageTools,
});

/** Both markets have a page of the agent, and both stay mounted: they share one, or every stream would be held twice. */
const runtimes = new WeakMap<ApiClient, AgentRuntime>();

function runtimeOf(apiClient: ApiClient, session: LoginSession): AgentRuntime {
  // The session is used only on creation: later calls with the same client get the runtime made
  // with the first session.
  const runtime = runtimes.get(apiClient) ?? createAgentRuntime({ apiClient, session }, pageParts());
  runtimes.set(apiClient, runtime);
  return runtime;
}

interface AgentRuntimeOptions {
  apiClient: ApiClient;
  session: LoginSession;
  /** Whether the page is the visible one. */
  active?: boolean;
}

export function useAgentRuntime({ apiClient, session, active = true }: AgentRuntimeOptions): AgentWorkspaceState {
  const agent = runtimeOf(apiClient, session);
  const { turns, ready, ...view } = useStore(agent.view);

  // Whatever enter returns is React's cleanup for this page.
  useEffect(() => agent.enter(), [agent]);
  useEffect(() => {
    // A hidden page starts no timer, and one that becomes hidden has its timer cleared by the
    // cleanup.
    if (!active) return;
    void agent.shown();
    const timer = setInterval(agent.lookAfter, lookAfterPauseMs);
    return () => clearInterval(timer);
  }, [agent, active]);

  // The order of the spreads matters: view fields replace the agent's, and sending is narrowed
  // last, so a message on its way in one conversation doesn't show in another. Methods are passed
  // on unbound and must not need their object as this.
  return {
    ...agent,
    ...view,
    current: view.conversations.find(({ id }) => id === view.activeId),
    sending: view.sending?.conversationId === view.activeId ? view.sending : undefined,
    runtime: { turns, ready, balance: imageRemainingBalance(session), resume: agent.recover, stop: agent.stop },
  };
}
