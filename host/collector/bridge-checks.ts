import type { IncomingMessage } from 'node:http';
import type { Collector } from './collector.ts';
import { localHotProductSensitiveKeys } from './product-fields.ts';
import { type HotCollectorSessionSnapshot, sessionChanged, withBridgeLocalFields } from './session.ts';

export interface BridgeReply {
  status: number;
  /** Absent: a reply without a body. */
  record?: object;
}

/** Ends a request with this reply. */
export class BridgeRefusal extends Error implements BridgeReply {
  readonly status: number;
  readonly record: object;
  constructor(status: number, record: object) {
    super('refused');
    this.status = status;
    this.record = record;
  }
}

const refusal = (status: number, detail: string, message: string) =>
  new BridgeRefusal(status, withBridgeLocalFields({ detail, message }));

/** The account or the extension's pairing may have changed during a wait. */
export function rejectIfStale({ session }: Collector, snapshot: HotCollectorSessionSnapshot): void {
  if (session.isHotCollectorSessionCurrent(snapshot)) return;
  throw new BridgeRefusal(409, { detail: 'session_changed', message: sessionChanged });
}

export const signInFirst = '请先登录Pelorin软件';

/** The body of a delivery that may be stored and uploaded; everything else is refused before anything is done with it. */
export async function readDelivery(
  collector: Collector,
  request: IncomingMessage,
  snapshot: HotCollectorSessionSnapshot,
  texts: { tooLarge: string; invalid: string },
): Promise<unknown> {
  if (request.headers.authorization !== undefined || request.headers['proxy-authorization'] !== undefined) {
    throw refusal(400, 'authorization_not_allowed', '插件不允许提交 Authorization');
  }
  if (!snapshot.token) throw refusal(401, 'not_logged_in', signInFirst);
  const bytes = await readBody(request);
  if (!bytes) throw refusal(413, 'request_body_too_large', texts.tooLarge);
  const body = parsedBody(bytes);
  const names = fieldNames(body);
  if (!names) throw refusal(400, 'invalid_json', texts.invalid);
  rejectIfStale(collector, snapshot);
  if (names.has('account_id')) throw refusal(400, 'account_id_not_allowed', '客户端不允许提交 account_id');
  if ([...names].some((name) => localHotProductSensitiveKeys.has(name.trim()))) {
    throw refusal(400, 'sensitive_field_not_allowed', '插件同步数据不能包含 token、Cookie 或浏览器会话字段');
  }
  return body;
}

const hotCollectorMaxBridgeBodyBytes = 50 * 1024 * 1024;

/** Undefined when it is too large; the rest is then thrown away as it comes. */
function readBody(request: IncomingMessage): Promise<Buffer | undefined> {
  return new Promise((resolve, reject) => {
    let parts: Buffer[] = [];
    let size = 0;
    request.on('data', (part: Buffer) => {
      size += part.length;
      if (size <= hotCollectorMaxBridgeBodyBytes) {
        parts.push(part);
      } else {
        parts = [];
        resolve(undefined);
      }
    });
    request.on('end', () => resolve(Buffer.concat(parts)));
    request.on('error', reject);
  });
}

/** Undefined for what isn't JSON. */
function parsedBody(bytes: Buffer): unknown {
  const text = bytes.toString('utf8').trim();
  if (text === '') return {};
  try {
    return JSON.parse(text);
  } catch {
    return undefined;
  }
}

/** No ranking page has settings as deep as this. What is stored is walked and written by functions that call themselves. */
const deepest = 100;

/** The names of all fields at any depth, in lower case. Undefined without a value, or when it is too deep to be sure. */
function fieldNames(body: unknown): Set<string> | undefined {
  if (body === undefined) return undefined;
  const names = new Set<string>();
  let level: unknown[] = [body];
  for (let depth = 0; level.length > 0; depth++) {
    if (depth > deepest) return undefined;
    const below: unknown[] = [];
    for (const value of level) {
      if (typeof value !== 'object' || value === null) continue;
      if (!Array.isArray(value)) for (const name of Object.keys(value)) names.add(name.toLowerCase());
      for (const inner of Object.values(value)) if (typeof inner === 'object' && inner !== null) below.push(inner);
    }
    level = below;
  }
  return names;
}
