import { fieldsOf } from '../bridge/read-arguments.ts';
import type { HttpFetch } from '../cloud/http-client.ts';
import { replyText } from '../cloud/reply-text.ts';
import { localNumber, localValue } from './product-fields.ts';

interface CloudReply {
  ok: boolean;
  status: number;
  payload: unknown;
}

/** Sends one request to the service. Only a reply that never came fails it. */
export type RequestCloudJson = (
  path: string,
  token: string,
  request?: { method: string; body: unknown },
) => Promise<CloudReply>;

const mostPatience = 120_000;

export function cloudRequests(cloudApiBaseUrl: string, httpFetch: HttpFetch): RequestCloudJson {
  return async (path, token, request) => {
    try {
      const response = await httpFetch(cloudApiBaseUrl + path, {
        method: request?.method ?? 'GET',
        headers: { Authorization: `Bearer ${token}`, ...(request && { 'Content-Type': 'application/json' }) },
        body: request ? JSON.stringify(request.body) : null,
        signal: AbortSignal.timeout(mostPatience),
      });
      const payload = parsedReply(await replyText(response));
      if (response.ok && isRefusal(payload)) return { ok: false, status: 502, payload };
      return { ok: response.ok, status: response.status, payload };
    } catch (cause) {
      throw new Error('网络连接失败，请检查网络后重试', { cause });
    }
  };
}

function parsedReply(text: string): unknown {
  if (text === '') return {};
  try {
    return JSON.parse(text);
  } catch {
    return { message: text };
  }
}

/** A busy service may say no with the status of a success. */
function isRefusal(payload: unknown): boolean {
  const { success, code, data } = fieldsOf(payload);
  return success === false || fieldsOf(data).success === false || !/^(?:0|2\d\d)$/.test(String(code || 0));
}

/** The reply's `data` when it holds anything, else the reply. */
export function bridgeDataObject(reply: unknown): Record<string, unknown> {
  const fields = fieldsOf(reply);
  const data = fieldsOf(fields.data);
  return Object.keys(data).length > 0 ? data : fields;
}

/** The first field that is there, as text, even when it is empty. Lists and records aren't meant to be read. */
export function bridgeString(record: unknown, keys: readonly string[]): string {
  const fields = fieldsOf(record);
  const values = keys.map((key) => fields[key]).filter((value) => typeof value !== 'object');
  return String(values.find((value) => value !== undefined) ?? '').trim();
}

export const cloudResultCount = (record: unknown, keys: readonly string[]): number =>
  localNumber(localValue(record, keys));

/** Why the service refused. */
export const refusalText = (payload: unknown, otherwise: string): string =>
  bridgeString(bridgeDataObject(payload), ['message', 'detail', 'reason']) || otherwise;
