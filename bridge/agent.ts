import { operation } from './operation.ts';

export interface AgentStreamRequest {
  streamId: string;
  url: string;
  headers: Record<string, string>;
  body?: string;
}

export interface AgentStreamReply {
  ok: boolean;
  status: number;
  contentType: string;
  error?: string;
  /** No connection came about, so the request has started nothing. */
  neverLeft?: true;
}

/** A piece of a running stream: byte values in order, then one end or one error. */
export type AgentStreamEvent =
  | { streamId: string; type: 'chunk'; data: number[] | Uint8Array }
  | { streamId: string; type: 'end' }
  | { streamId: string; type: 'error'; error: string };

const failure = (error: string): AgentStreamReply => ({ ok: false, status: 0, contentType: '', error });

export const agentOperations = {
  agentStreamStart: operation<[request: AgentStreamRequest], AgentStreamReply>('agent-stream-start', {
    refused: failure('untrusted_sender'),
  }),
  agentStreamCancel: operation<[request: { streamId: string }], { ok: boolean }>('agent-stream-cancel', {
    refused: { ok: false },
  }),
};
