import type { AgentStreamReply } from '../../../bridge/agent.ts';
import type { DesktopBridge } from '../../../bridge/desktop-bridge.ts';
import { race } from '../base/race.ts';
import { ApiRequestError } from '../base/request-errors.ts';
import { notifyQuotaChangedBy } from './transport/quota-event.ts';

const interrupted = '连接暂时中断，正在自动重连';

const textOfStatus: Record<number, string> = {
  401: '登录已过期，请重新登录',
  402: '主账号余额不足，请充值后再试',
  422: '消息或引用素材不可用，请检查后再发送',
  403: '当前账号无权执行此操作',
  404: 'Agent 执行服务尚未连接',
  429: '发送太频繁，请稍后重试',
};

/** The error of a stream that the service or the host refused to start. */
export function streamRefusal(status: number, { error: code, neverLeft }: StreamFailure = {}): ApiRequestError {
  notifyQuotaChangedBy('POST', undefined, status);
  return new ApiRequestError(status, { code }, textOfStatus[status] ?? interrupted, { neverLeft });
}

type StreamFailure = Pick<AgentStreamReply, 'error' | 'neverLeft'>;

export interface AgentStreamOptions {
  /** Present: the message of a POST. Absent: a GET. */
  body?: Record<string, unknown> | undefined;
  signal?: AbortSignal | undefined;
}

export function streamHeaders(accessToken: string, hasBody: boolean): Record<string, string> {
  return {
    Authorization: `Bearer ${accessToken}`,
    Accept: 'text/event-stream',
    ...(hasBody && { 'Content-Type': 'application/json' }),
  };
}

type AgentStreamBridge = Pick<DesktopBridge, 'agentStreamStart' | 'agentStreamCancel' | 'onAgentStream'>;

/** The event stream that the host holds, as an ordinary streaming reply. */
export async function agentStreamViaBridge(
  bridge: AgentStreamBridge,
  url: string,
  accessToken: string,
  { body, signal }: AgentStreamOptions = {},
): Promise<Response> {
  const closed = () => new DOMException('连接已关闭', 'AbortError');
  if (signal?.aborted) throw closed();

  const streamId = crypto.randomUUID();
  let isOpen = true;
  let output: ReadableStreamDefaultController<Uint8Array<ArrayBuffer>> | undefined;

  /** Only the first end counts, and everything that the stream holds is released with it. */
  const end = (finish?: () => void) => {
    if (!isOpen) return false;
    isOpen = false;
    unsubscribe();
    signal?.removeEventListener('abort', abort);
    finish?.();
    return true;
  };
  /** For every end that the host doesn't know of. */
  const endAndCancel = (finish?: () => void) => {
    if (end(finish)) bridge.agentStreamCancel({ streamId }).catch(() => {});
  };
  const abort = () => endAndCancel(() => output?.error(closed()));

  const stream = new ReadableStream<Uint8Array<ArrayBuffer>>({
    start: (controller) => {
      output = controller;
    },
    cancel: () => endAndCancel(),
  });

  // Before the start, so that no event is missed.
  const unsubscribe = bridge.onAgentStream((event) => {
    if (!isOpen || event.streamId !== streamId) return;
    if (event.type === 'chunk') output?.enqueue(Uint8Array.from(event.data ?? []));
    else if (event.type === 'end') end(() => output?.close());
    else end(() => output?.error(new Error(event.error || interrupted)));
  });
  signal?.addEventListener('abort', abort);

  try {
    const headers = streamHeaders(accessToken, body !== undefined);
    const request = { streamId, url, headers, ...(body !== undefined && { body: JSON.stringify(body) }) };
    const reply = await race({ signal, aborted: closed }, () => bridge.agentStreamStart(request));
    if (!reply.ok || !reply.contentType.includes('text/event-stream')) throw streamRefusal(reply.status, reply);
    return new Response(stream, { status: reply.status, headers: { 'Content-Type': reply.contentType } });
  } catch (error) {
    endAndCancel(() => output?.error(error));
    throw error;
  }
}
