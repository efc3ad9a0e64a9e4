/*
 * Builds a computer on which the agent can be started, killed and started again within one test.
 * Storage, handoffs, clock offset and noted balances belong to the computer and survive, while
 * each start makes a new relay, bridge, login and runtime. Requests run from the runtime through
 * the bridge to the service, and stream events come back through emit to the listeners. A new
 * start ends the program before it, and end stops the last one.
 */
import { setTimeout as pause } from 'node:timers/promises';
import type { AgentStreamEvent } from '../../bridge/agent.ts';
import { createAgentStreamBridge } from '../../host/agent/stream-bridge.ts';
import type { HttpFetch } from '../../host/cloud/http-client.ts';
import { performApiRequest } from '../../host/cloud/request-proxy.ts';
import type { LocalTool } from '../../pages/agent/local/local-tool.ts';
import { createAgentRuntime } from '../../pages/agent/runtime/runtime.ts';
import { createApiClient } from '../../pages/core/api/client/create-client.ts';
import { beginAccountScope } from '../../pages/core/base/account-scope.ts';
import { apiBaseUrl } from '../../pages/core/base/client-constants.ts';
import type { LoginSession } from '../../pages/core/base/login-session.ts';
import { memoryStorage } from '../../pages/core/tasks/store/memory-storage.fixture.ts';
import type { Service } from '../../service/service.ts';
import { serviceFetch } from '../service-client/service-fetch.ts';

/** A computer whose page store outlives the program: agent, host relay and service are the real ones. */
export function agentComputer(service: Service) {
  const storage = memoryStorage();
  /** What the canvas leaves for the agent. */
  const handoffs = new Map<string, string>();
  // Milliseconds added to the real time. The clock below reads it at each call, so a test can let
  // time pass for a program that is already running.
  const clock = { passed: 0 };
  /** What the top bar has read, each time that it was told to. */
  const balances: number[] = [];
  const fetch = serviceFetch(service);
  const hostFetch = fetch as unknown as HttpFetch;
  const platform = { folder: () => service.state.folder, flushPageStorage: async () => {} };
  // Does nothing before the first start, so both start and end can call it without asking whether
  // a program runs.
  let leave = () => {};

  /** Starts the program; one that still runs ends without a chance to save anything. */
  async function start({ localTools = {} }: { localTools?: Record<string, LocalTool> } = {}) {
    leave();
    // Made anew for each program: late events of an earlier relay can't reach the listeners of the
    // next one.
    const listeners = new Set<(event: AgentStreamEvent) => void>();
    const relay = createAgentStreamBridge({
      baseUrl: apiBaseUrl,
      recordsKept: platform.flushPageStorage,
      fetch: hostFetch,
      emit: (_page, event) => {
        for (const listener of listeners) listener(event);
      },
    });
    const bridge = {
      apiRequest: (request: object) => performApiRequest({ ...request }, platform, hostFetch),
      agentStreamStart: (request: object) => relay.start(1, request),
      agentStreamCancel: async ({ streamId }: { streamId: string }) => relay.cancel(1, streamId),
      onAgentStream: (listener: (event: AgentStreamEvent) => void) => {
        listeners.add(listener);
        return () => void listeners.delete(listener);
      },
    };
    const network = { fetch, bridge };
    const account = { username: 'demo', password: 'pelorin', device_id: 'd1' };
    // The first client has no token and serves for the login alone; the runtime gets a second one
    // that carries the token.
    const session = (await createApiClient({ network }).login(account)) as LoginSession;
    beginAccountScope(session);
    const apiClient = createApiClient({ accessToken: session.access_token, network });
    const agent = createAgentRuntime(
      { apiClient, session },
      {
        storage,
        runStorage: { getItem: (key) => handoffs.get(key) ?? null, removeItem: (key) => void handoffs.delete(key) },
        clock: { now: () => Date.now() + clock.passed, pause: () => pause(20) },
        upload: (async () => ['https://media.example/a.png']) as never,
        // Node has no animation frames, so drawing is put off to the next turn of the event loop
        // instead.
        onFrame: (draw) => void setImmediate(draw),
        // Notes the balance at the moment of the call, which is what a top bar reading it then
        // would show.
        announceQuotaChange: () => void balances.push(service.state.account(1001).image),
        localTools,
        // Runs the task without any lock, which is enough here because start ends the old program
        // before it makes the new one.
        exclusive: (_name, task) => task(),
      },
    );
    leave = agent.enter();
    return agent;
  }

  // end looks leave up when it is called. Handing out leave itself would fix it to the empty
  // function from before the first start.
  return { storage, handoffs, clock, balances, start, end: () => leave() };
}
