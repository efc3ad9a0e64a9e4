/*
 * Puts the requests of the product library behind one client, whether they go to this computer or
 * to the cloud. Each request passes through `send`, which checks the token, picks the channel of
 * the desktop bridge, reads the body and turns failures into errors. The list methods then find
 * the items in the reply and parse them one by one. The export methods send nothing: they give the
 * address and the headers for a download that is made elsewhere.
 */
import { path } from '../core/api/client/path.ts';
import { isRefusal, refusedPart } from '../core/api/transport/reply-envelope.ts';
import { apiBaseUrl } from '../core/base/client-constants.ts';
import { desktopBridge } from '../core/base/desktop.ts';
import { recordOrEmpty } from '../core/base/reply-readers.ts';
import { type HotProduct, type HotProductBatch, parseHotProduct, parseHotProductBatch } from './collector-records.ts';
import { type HotProductQuery, hotProductExportUrl, hotProductQueryParams } from './product-query.ts';
import {
  collectorErrorText,
  listFromReply,
  type PluginTokenRecord,
  parseCreatedPluginToken,
  parsePluginTokenRecord,
  totalFromReply,
} from './replies.ts';

interface List<Item> {
  items: Item[];
  total: number;
}

/** The product library: the one of this computer, or the account's in the cloud. Both answer the same requests. */
export interface HotCollectorClient {
  readonly baseUrl: string;
  listBatches(query: HotProductQuery): Promise<List<HotProductBatch>>;
  listProducts(query: HotProductQuery): Promise<List<HotProduct>>;
  deleteBatch(id: string): Promise<unknown>;
  retryCloudSync(id: string): Promise<unknown>;
  syncFromCloud(query: HotProductQuery): Promise<unknown>;
  deleteProduct(id: string): Promise<unknown>;
  clearProducts(query: HotProductQuery): Promise<unknown>;
  clearAllProducts(): Promise<unknown>;
  listPluginTokens(): Promise<PluginTokenRecord[]>;
  createPluginToken(name: string): Promise<{ token: string; record: PluginTokenRecord }>;
  revokePluginToken(id: string): Promise<unknown>;
  exportUrl(query: HotProductQuery, format: 'csv' | 'json'): string;
  exportHeaders(): Record<string, string>;
}

export const hotCollectorPageApiBaseUrl = apiBaseUrl;

/**
 * In milliseconds, so 12 seconds. Requests to the local library carry no such limit.
 */
const cloudPatience = 12_000;
const products = '/client/hot-products';
const tokens = '/client/hot-collector/plugin-tokens';

/**
 * What both channels give back. The body is still text here; `send` parses it.
 */
interface Reply {
  ok: boolean;
  status: number;
  statusText: string;
  body: string;
}

export function createHotCollectorClient(address: string, accessToken: string, isLocal: boolean): HotCollectorClient {
  // Targets begin with a slash, so those at the end of the address have to go: `host/api//`
  // becomes `host/api`, and a target then follows with a single slash.
  const baseUrl = address.replace(/\/+$/, '');
  const exportHeaders = () => ({ Authorization: `Bearer ${accessToken}` });

  // Sends the bare target without address or token. The bridge is looked up for each request, not
  // once when the client is made.
  async function askLocal(method: string, target: string, body?: object): Promise<Reply> {
    const reply = await desktopBridge()?.hotCollectorLocalRequest?.({ method, path: target, ...(body && { body }) });
    // A missing bridge, a bridge without this method and an answer with a `code` in place of a
    // reply all end in the same message.
    if (!reply || 'code' in reply) throw new Error('本地爆款库通道不可用，请重启软件后重试');
    return reply;
  }

  async function askCloud(method: string, target: string, body?: object): Promise<Reply> {
    // Without a body, neither the content type nor the `body` field is set: spreading undefined
    // adds nothing.
    const reply = await desktopBridge()?.apiRequest?.({
      url: baseUrl + target,
      method,
      headers: { ...exportHeaders(), ...(body && { 'Content-Type': 'application/json' }) },
      ...(body && { body: JSON.stringify(body) }),
      timeoutMs: cloudPatience,
    });
    if (!reply) throw new Error('云端请求通道不可用，请重启软件后重试');
    return reply;
  }

  async function send(method: string, target: string, body?: object): Promise<unknown> {
    // Holds for the local library too, although its requests don't carry the token.
    if (!accessToken) throw new Error('请先登录Pelorin');
    const reply = await (isLocal ? askLocal : askCloud)(method, target, body);
    // Parsed before the status is looked at, because the error text may come from the body. A
    // failed reply whose body isn't JSON therefore ends in `parsedBody`, with its empty message,
    // and not in the status text below.
    const parsed = parsedBody(reply.body);
    if (!reply.ok) throw new Error(collectorErrorText(parsed, reply.statusText || `云端接口返回 ${reply.status}`));
    // A reply can have a good status and still carry a refusal in its body, so `ok` alone doesn't
    // settle it.
    if (isRefusal(parsed)) throw new Error(collectorErrorText(refusedPart(parsed), ''));
    return parsed;
  }

  return {
    baseUrl,
    async listBatches(query) {
      const reply = await send('GET', `${products}/batches?${hotProductQueryParams(query)}`);
      // `map` also hands over the index, which the parser takes as `position` and needs for
      // records without an id.
      const items = listFromReply(reply, ['batches', 'items', 'data', 'results']).map(parseHotProductBatch);
      return { items, total: totalFromReply(reply, items.length) };
    },
    async listProducts(query) {
      const reply = await send('GET', `${products}?${hotProductQueryParams(query)}`);
      const items = listFromReply(reply, ['products', 'items', 'data', 'results']).map(parseHotProduct);
      return { items, total: totalFromReply(reply, items.length) };
    },
    // `async` matters here: if building the address throws, the caller gets a rejected promise
    // like for any other failure, not an exception at the call.
    deleteBatch: async (id) => send('DELETE', path`/client/hot-products/batches/${id}`),
    retryCloudSync: async (id) => send('POST', path`/client/hot-products/batches/${id}/cloud-sync`),
    syncFromCloud: (query) => send('POST', `${products}/cloud-to-local-sync`, { query }),
    deleteProduct: async (id) => send('DELETE', path`/client/hot-products/${id}`),
    async clearProducts(query) {
      const params = String(hotProductQueryParams(query, false));
      // Without a query the same address means the whole library.
      if (!params) throw new Error('请先选择筛选条件');
      return send('DELETE', `${products}?${params}`);
    },
    clearAllProducts: () => send('DELETE', products),
    listPluginTokens: async () =>
      listFromReply(await send('GET', tokens), ['tokens', 'items', 'data', 'results']).map(parsePluginTokenRecord),
    createPluginToken: async (name) => parseCreatedPluginToken(await send('POST', tokens, { name })),
    revokePluginToken: async (id) => send('DELETE', path`/client/hot-collector/plugin-tokens/${id}`),
    exportUrl: (query, format) => hotProductExportUrl(baseUrl, query, format),
    exportHeaders,
  };
}

/** A reply that isn't JSON comes from something between us and the service, and its words help nobody. */
function parsedBody(body: string): unknown {
  try {
    // An empty body counts as an empty record, so a request that is answered without content
    // succeeds.
    return body ? recordOrList(JSON.parse(body)) : {};
  } catch (cause) {
    throw new Error('', { cause });
  }
}

/**
 * A bare array is let through as it is, so whatever reads a parsed reply has to cope with a list
 * as well as with a record.
 */
const recordOrList = (value: unknown) => (Array.isArray(value) ? value : recordOrEmpty(value));
