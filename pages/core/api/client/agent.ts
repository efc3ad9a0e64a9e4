/*
 * Builds the calls to the agent's part of the service on top of `send`. The two methods that take
 * a path from the caller accept it only under fixed prefixes and without dot segments, before
 * anything is sent. Streams go through the host when there is a bridge and through the page's own
 * fetch otherwise; either way the caller gets a `Response`.
 */
import { Refusal } from '../../base/refusal.ts';
import { type AgentStreamOptions, agentStreamViaBridge, streamHeaders, streamRefusal } from '../agent-stream.ts';
import { type Body, limitedTo, refusable, type Send, whole } from './send.ts';

export const agentMethods = (send: Send) => ({
  getAgentCapabilities: () => send.get('/client/agent/capabilities', { ...whole, ...limitedTo(12) }),

  /** The agent's own small calls, for conversations, turns, runs and skills. */
  agentRuntimeJson: async (path: string, { method = 'GET', body }: { method?: string; body?: Body } = {}) => {
    // The name must end at a slash, a question mark or the end of the path, so
    // `/client/agent/runs?limit=5` passes and `/client/agent/runsheet` doesn't.
    const isAgentPath = /^\/client\/agent\/(?:conversations|turns|runs|skills)(?:[/?]|$)/.test(path);
    if (!isAgentPath || hasDotSegment(path)) throw new Refusal('无效的 Agent 接口');
    return send.request(method, path, body, { ...whole, ...refusable, ...limitedTo(30) });
  },

  agentTurn: (body: Body) => send.post('/client/agent/turn', body, { ...whole, ...limitedTo(120) }),

  /** A streaming reply with the events of a turn, whether they come through the host or not. */
  agentRuntimeStream: async (path: string, options: AgentStreamOptions = {}): Promise<Response> => {
    const isStreamPath = /^\/client\/agent\/(?:conversations|turns)\//.test(path);
    if (!isStreamPath || hasDotSegment(path)) throw new Refusal('无效的 Agent 流地址');
    const { bridge } = send.network();
    if (!bridge) return streamOverPage(send, path, options);
    const { agentStreamStart, agentStreamCancel, onAgentStream } = bridge;
    // A bridge that lacks one of these functions is refused; there is no fallback to the page's
    // fetch.
    if (!agentStreamStart || !agentStreamCancel || !onAgentStream) {
      throw new Refusal('当前客户端尚未加载流式通道，请重启新版开发客户端');
    }
    const streams = { agentStreamStart, agentStreamCancel, onAgentStream };
    return agentStreamViaBridge(streams, send.address(path), send.accessToken, options);
  },
});

/** The address parser would resolve them and leave the agent's part of the service. */
function hasDotSegment(path: string): boolean {
  // Matches `/../`, `/%2E%2e/` and a closing `/.`, but not `/v1.2` or `/...`.
  return /[\\/](?:\.|%2e){1,2}(?:[\\/?#]|$)/i.test(path);
}

async function streamOverPage(send: Send, path: string, { body, signal }: AgentStreamOptions): Promise<Response> {
  const request = {
    method: body ? 'POST' : 'GET',
    headers: streamHeaders(send.accessToken, body !== undefined),
    body: body && JSON.stringify(body),
    signal,
  };
  const response = await send
    .network()
    .fetch(send.address(path), request)
    .catch((error: unknown) => {
      // An abort keeps its own error; a failed connection has no status and becomes a refusal with
      // status 0.
      throw signal?.aborted ? error : streamRefusal(0);
    });
  // Fetch resolves for a 401 or a 500 too.
  if (!response.ok) throw streamRefusal(response.status);
  return response;
}
