/*
 * Maps the agent's operations to methods and addresses under `/client/agent`. Plain calls run
 * through `send`, which passes the reply through `recordOrEmpty`; starting a turn and following
 * its events go to `agentRuntimeStream` instead, with a signal from the caller.
 */
import type { ApiClient } from '../../core/api/client/create-client.ts';
import { path } from '../../core/api/client/path.ts';
import type { Fields } from '../../core/base/read-first.ts';
import { recordOrEmpty } from '../../core/base/reply-readers.ts';

/** The agent's calls. Conversations and runs lie with the service. */
export function agentRuntimeApi({
  agentRuntimeJson,
  agentRuntimeStream,
}: Pick<ApiClient, 'agentRuntimeJson' | 'agentRuntimeStream'>) {
  // Without a `body` the key is left out altogether. An empty object is truthy, so `stop` does
  // pass one.
  const send = async (method: string, address: string, body?: Fields) =>
    recordOrEmpty(await agentRuntimeJson(address, { method, ...(body && { body }) }));
  return {
    skills: () => send('GET', '/client/agent/skills'),
    list: (limit: number) => send('GET', `/client/agent/conversations?limit=${limit}`),
    create: (context: Fields, title: string) => send('POST', '/client/agent/conversations', { context, title }),
    detail: (id: string) => send('GET', path`/client/agent/conversations/${id}`),
    // Call it through `changeContext`, which counts the change: `readConversation` compares that
    // count before and after its reading, and reads again rather than merge a record that may be
    // older.
    patch: (id: string, context: Fields) => send('PATCH', path`/client/agent/conversations/${id}`, { context }),
    stop: (turnId: string) => send('POST', path`/client/agent/turns/${turnId}/stop`, {}),
    claim: (runId: string, deviceId: string) =>
      send('POST', path`/client/agent/runs/${runId}/claim`, { device_id: deviceId }),
    complete: (runId: string, body: Fields) => send('POST', path`/client/agent/runs/${runId}/complete`, body),

    /** Starts a turn, which is paid for: never sent twice. */
    send: (id: string, body: Fields, signal: AbortSignal) =>
      agentRuntimeStream(path`/client/agent/conversations/${id}/messages`, { body, signal }),
    events: (turnId: string, afterSeq: number, signal: AbortSignal) =>
      agentRuntimeStream(`${path`/client/agent/turns/${turnId}/events`}?after_seq=${afterSeq}`, { signal }),
  };
}
