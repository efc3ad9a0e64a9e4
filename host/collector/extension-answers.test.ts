import { type IncomingHttpHeaders, request } from 'node:http';
import { expect, test, vi } from 'vitest';
import { extension, openDoor, product, products, testCollector } from './collector.fixture.ts';

interface Knock {
  method?: string;
  path?: string;
  headers?: Record<string, string>;
  body?: string | Buffer;
}

function knock(
  port: number,
  { method = 'GET', path = '/hot-collector/bridge/status', headers = { origin: extension }, body = '' }: Knock = {},
): Promise<{ status: number | undefined; headers: IncomingHttpHeaders; reply: Record<string, unknown> }> {
  return new Promise((resolve, reject) => {
    // `agent: false` gives each request a connection of its own, so none is reused from an earlier
    // knock.
    const sent = request({ host: '127.0.0.1', port, method, path, headers, agent: false }, async (response) => {
      const parts: Buffer[] = [];
      for await (const part of response) parts.push(part);
      const text = Buffer.concat(parts).toString();
      // A 204 has no body, and `JSON.parse` would throw on the empty text, so that becomes an
      // empty record.
      resolve({ status: response.statusCode, headers: response.headers, reply: text ? JSON.parse(text) : {} });
    });
    sent.on('error', reject);
    sent.end(body);
  });
}

const batches = '/hot-collector/bridge/batches';
const cloudSync = '/hot-collector/bridge/cloud-sync';
const deliver = (port: number, body: unknown, path = batches) =>
  knock(port, { method: 'POST', path, body: JSON.stringify(body) });

// The origin alone decides here. Cutting a letter off the valid one, adding one, using `q` or
// writing it in capitals each makes it fail. As the refusal comes before the address is parsed,
// even the path `//[` gets 403 and not a server error.
test.each<[string, Knock]>([
  [
    'a page that posts without asking first',
    { method: 'POST', path: batches, headers: { origin: 'https://a.example' }, body: '{}' },
  ],
  ['a sandboxed form', { method: 'POST', path: batches, headers: { origin: 'null' } }],
  ['a picture of an address that cannot be read', { path: '//[', headers: {} }],
  ['a socket', { headers: { origin: 'https://a.example', connection: 'Upgrade', upgrade: 'websocket' } }],
  ['a site whose name leads here', { headers: { host: 'a.example', origin: 'http://a.example' } }],
  ['a greeting without an origin', { path: '/hot-collector/bridge/health', headers: {} }],
  ['31 letters', { headers: { origin: extension.slice(0, -1) } }],
  ['33 letters', { headers: { origin: `${extension}a` } }],
  ['a letter that no extension has', { headers: { origin: `${extension.slice(0, -1)}q` } }],
  ['capital letters', { headers: { origin: extension.toUpperCase() } }],
])('refuses %s, and asks nobody', async (_name, sent) => {
  const collector = testCollector();
  const askSeller = vi.fn(async () => true);
  const port = await openDoor(collector, askSeller);
  const { status, headers, reply } = await knock(port, sent);
  expect([status, reply]).toEqual([403, { detail: 'origin_not_allowed' }]);
  // Without this header the browser keeps the reply from the script of the page.
  expect(headers).not.toHaveProperty('access-control-allow-origin');
  expect(askSeller).not.toHaveBeenCalled();
  expect((await collector.library.readHotProductStore()).batches).toEqual([]);
});

test('an unknown extension is greeted, and its question for the status asks the seller', async () => {
  const collector = testCollector();
  collector.paired.clear();
  // The handler looks into `paired` once the question is answered, so the stub has to add the
  // origin itself.
  const askSeller = vi.fn(async (origin: string) => {
    collector.paired.add(origin);
    return true;
  });
  const port = await openDoor(collector, askSeller);
  const greeting = await knock(port, { path: '/hot-collector/bridge/health' });
  expect(greeting).toMatchObject({ status: 200, headers: { 'access-control-allow-origin': extension } });
  const preflight = await knock(port, { method: 'OPTIONS' });
  expect(preflight).toMatchObject({ status: 204, headers: { 'access-control-allow-methods': 'GET,OPTIONS' } });
  // Neither a delivery nor its preflight opens the question; both are turned away while the origin
  // is unknown.
  expect((await deliver(port, {})).status).toBe(403);
  expect((await knock(port, { method: 'OPTIONS', path: batches })).status).toBe(403);
  expect(askSeller).not.toHaveBeenCalled();

  // The call that raised the question also gets its answer, so the extension need not knock a
  // second time.
  expect(await knock(port)).toMatchObject({
    status: 200,
    reply: { connected: true, logged_in: true, storage_mode: 'local', cloud_chunk_size: 450 },
  });
  expect(askSeller).toHaveBeenCalledOnce();
  const allowed = await knock(port, { method: 'OPTIONS', path: batches });
  expect(allowed).toMatchObject({ status: 204, headers: { 'access-control-max-age': '600' } });
  expect((await knock(port, { path: '/other' })).reply).toEqual({ detail: 'not_found' });
});

test('a refused extension stays outside', async () => {
  const collector = testCollector();
  collector.paired.clear();
  // No `askSeller` is given here, and the set stays empty, so the status call ends in a refusal.
  expect((await knock(await openDoor(collector))).status).toBe(403);
});

// `Account_ID` and ` Cookie ` show that field names are found at depth, whatever their case and
// the spaces around them. The 5000 nested brackets are well-formed JSON and still have to be
// answered as `invalid_json`. The last body is 52,428,801 bytes, one more than 50 MiB.
test.each<[string, number, string, string | Buffer, Record<string, string>?]>([
  ['an Authorization', 400, 'authorization_not_allowed', '{}', { authorization: 'Bearer x' }],
  ['broken JSON', 400, 'invalid_json', '{"products":['],
  ['brackets without end', 400, 'invalid_json', '['.repeat(5000) + ']'.repeat(5000)],
  ['an account', 400, 'account_id_not_allowed', '{"products":[{"filter_snapshot":{"Account_ID":1}}]}'],
  ['a cookie', 400, 'sensitive_field_not_allowed', '{"items":[{"a":[{" Cookie ":""}]}]}'],
  ['one byte too many', 413, 'request_body_too_large', Buffer.alloc(50 * 1024 * 1024 + 1, ' ')],
])('refuses a delivery with %s and stores nothing', async (_name, status, detail, body, more = {}) => {
  const collector = testCollector();
  const port = await openDoor(collector);
  // The two paths lead to separate receivers, so each has to refuse on its own.
  for (const path of [batches, cloudSync]) {
    const answer = await knock(port, { method: 'POST', path, body, headers: { origin: extension, ...more } });
    expect([answer.status, answer.reply.detail]).toEqual([status, detail]);
    // Beside the fixed `detail` code there must be a message with Chinese text for the seller.
    expect(answer.reply.message).toMatch(/\p{Script=Han}/u);
  }
  expect((await collector.library.readHotProductStore()).batches).toEqual([]);
  expect(collector.asked).toEqual([]);
});

test('a body of exactly 50 MiB is read; an empty one is an empty batch', async () => {
  const collector = testCollector();
  const port = await openDoor(collector);
  // The 52,428,800 spaces are exactly at the limit, and a blank body counts as an empty one. A
  // delivery with nothing to upload still answers 200 with a failed cloud part, while the path for
  // the cloud alone answers 400.
  const answer = await knock(port, { method: 'POST', path: batches, body: Buffer.alloc(50 * 1024 * 1024, ' ') });
  expect(answer).toMatchObject({
    status: 200,
    reply: { cloud_sync_status: 'failed', cloud_message: '没有包含商品链接的数据，不会同步到云端' },
  });
  expect(await deliver(port, {}, cloudSync)).toMatchObject({ status: 400, reply: { detail: 'no_linked_products' } });
});

test('a delivery is stored, sent in parts and answered with all counts', async () => {
  // Each part is confirmed with its own product count, so the total in the reply must be added up
  // from 450 and 1. Both parts name the same cloud batch, and the reply lists it once.
  const collector = testCollector(({ body }) => ({
    payload: { data: { batch_id: 'cloud-1', inserted_count: body.product_count } },
  }));
  const port = await openDoor(collector);
  // The product without a link is skipped on both sides, which leaves 451 to store and to send.
  const { reply } = await deliver(port, { client_batch_id: 'b', products: [...products(451), { title: 'no link' }] });
  // `local_batch` is still `pending` here although the upload succeeded: it shows the batch as it
  // was saved before the upload. The stored batch checked below has the outcome.
  expect(reply).toMatchObject({
    ok: true,
    client_batch_id: 'b',
    local_inserted_count: 451,
    local_skipped_count: 1,
    cloud_inserted_count: 451,
    cloud_skipped_count: 1,
    cloud_sync_status: 'success',
    chunks: { count: 2, size: 450 },
    local_batch: { cloud_sync_status: 'pending' },
    cloud_sync: { cloud_batch_ids: ['cloud-1'] },
  });
  expect(collector.asked.map(({ body }) => [body.chunk_index, body.chunk_count, body.product_count])).toEqual([
    [1, 2, 450],
    [2, 2, 1],
  ]);
  expect((await collector.library.readHotProductStore()).batches[0]).toMatchObject({
    item_count: 451,
    cloud_sync_status: 'success',
    cloud_message: '云端同步成功',
  });
});

test('signing out during the upload ends the request, and what was stored stays', async () => {
  const collector = testCollector(() => {
    // An empty token signs the seller out while the cloud's answer is still on its way.
    collector.session.handOver('');
    return { payload: {} };
  });
  const port = await openDoor(collector);
  expect(await deliver(port, { products: [product('1')] })).toMatchObject({
    status: 409,
    reply: { detail: 'session_changed' },
  });
  // Saving comes before uploading, so the 409 does not undo it.
  expect((await collector.library.readHotProductStore()).products).toHaveLength(1);
  expect(await deliver(port, {})).toMatchObject({ status: 401, reply: { detail: 'not_logged_in' } });
});

test('an extension whose pairing is revoked during the upload hears no more', async () => {
  const collector = testCollector(() => {
    // The pairing ends while the upload is running: the open request stops with 409, and the next
    // one is treated like that of a stranger.
    collector.paired.clear();
    return { payload: {} };
  });
  const port = await openDoor(collector);
  expect((await deliver(port, { products: [product('1')] })).status).toBe(409);
  expect((await knock(port)).status).toBe(403);
});

// A 403 keeps its status, while a 200 whose payload reports a failure, by `success: false` or by
// `code: 500`, becomes 502. In the first row `message` is a list and not a text, so the reason is
// taken from `detail`.
test.each([
  [403, { message: [{ loc: ['body'] }], detail: '没有权限' }, 403, '没有权限'],
  [200, { success: false, message: '系统繁忙' }, 502, '系统繁忙'],
  [200, { code: 500, message: '系统繁忙', data: null }, 502, '系统繁忙'],
])(
  'the cloud refuses with %i %j: the delivery succeeds and waits, a request for the cloud alone fails',
  async (given, payload, status, reason) => {
    const collector = testCollector(() => ({ status: given, payload }));
    const port = await openDoor(collector);
    const message = `云端同步失败：${reason}`;
    // The products are already stored at this point, so the delivery answers 200 and only reports
    // the cloud's failure in its fields.
    expect(await deliver(port, { client_batch_id: 'b', products: [product('1')] })).toMatchObject({
      status: 200,
      reply: { cloud_sync_status: 'failed', cloud_message: `${message}，本地数据已保留，可手动重试云端同步` },
    });
    expect(await deliver(port, { products: [product('2')] }, cloudSync)).toMatchObject({
      status,
      reply: { detail: 'cloud_sync_failed', message },
    });
  },
);

type Overlapping = [link: string, status: number];

// Each row gives the links delivered beforehand, the two overlapping deliveries with the cloud's
// status for each, and the final state of the batch. It stays `pending` as long as a product has
// not reached the cloud. In the last row the second delivery brings the same link that was refused
// in the first, so nothing is left to send.
test.each<[string, string[], Overlapping, Overlapping, string]>([
  ['each brings a part', [], ['a', 200], ['b', 200], 'success'],
  ['the cloud refuses one', ['old'], ['a', 200], ['b', 500], 'pending'],
  ['the cloud refuses what the other brought', [], ['a', 500], ['a', 200], 'success'],
])('two deliveries of a batch overlap: %s', async (_name, before, first, second, status) => {
  // The uploads that the cloud still holds back, in the order in which they came.
  const answers: (() => void)[] = [];
  const collector = testCollector(({ body }) => {
    // The first product of an upload carries the status that the cloud is to answer with.
    const [item] = body.products as { product_url: string; status?: number }[];
    const answer = { status: item?.status ?? 200, payload: {} };
    // Products without a status are answered at once; otherwise the `await` on the earlier
    // delivery would never end.
    return item?.status ? new Promise((resolve) => answers.push(() => resolve(answer))) : answer;
  });
  const port = await openDoor(collector);
  const bring = (items: object[]) => deliver(port, { client_batch_id: 'b', products: items });
  if (before.length > 0) await bring(before.map((link) => product(link)));

  const replies = [];
  for (const [link, status] of [first, second]) {
    replies.push(bring([product(link, { status })]));
    // Waits until this upload has reached the cloud, so that both are open together and their
    // order is certain.
    await expect.poll(() => answers.length).toBe(replies.length);
  }
  // The first to come is the last to be answered.
  for (const reply of replies.toReversed()) {
    // `pop` takes the newest answer, which fits the reversed replies. Taking the oldest would
    // leave the loop waiting for a reply whose upload is still held back.
    answers.pop()?.();
    await reply;
  }
  // Both deliveries use the name `b`, so exactly one batch may exist, with a state that accounts
  // for both.
  expect((await collector.library.readHotProductStore()).batches).toMatchObject([{ cloud_sync_status: status }]);
});
