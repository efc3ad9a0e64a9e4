/*
 * Runs pulls from an invented cloud into a test library and looks at the reply, the stored batches
 * and the calls that were sent. Most cases build the cloud with `cloudOf`, save some batches
 * locally first where an overlap matters, call `pull` and then read the library or the page's
 * lists. Between them they cover paging, duplicates, the day a batch stands on, partly uploaded
 * batches, failures on the way and the signed-out state.
 */
import { expect, test, vi } from 'vitest';
import { readCloudPages } from './cloud-pages.ts';
import { product, products, testCollector } from './collector.fixture.ts';
import { saveLocalHotProductBatch } from './save-batch.ts';

type Batch = Record<string, unknown> & { products: object[] };

/** A cloud that holds these batches; `batch_id` of a product list is matched with the batch's `id`. */
function cloudOf(batches: Batch[]) {
  return ({ call }: { call: string }) => {
    const { pathname, searchParams } = new URL(call.slice('GET '.length), 'https://cloud.example');
    const page = Number(searchParams.get('page'));
    const limit = Number(searchParams.get('limit'));
    // The path decides what is listed: batches without their products, or the products of the
    // batch asked for. An unknown id gives an empty list rather than an error.
    const all = pathname.endsWith('/batches')
      ? batches.map(({ products: _, ...batch }) => batch)
      : (batches.find(({ id }) => id === searchParams.get('batch_id'))?.products ?? []);
    // With 201 products and a limit of 200, page 1 gives 200, page 2 gives one and page 3 nothing.
    return { payload: { data: { items: all.slice((page - 1) * limit, page * limit) } } };
  };
}

const pull = ({ page }: ReturnType<typeof testCollector>, query: object = {}) =>
  page('POST', '/client/hot-products/cloud-to-local-sync', { query });

test('a pull copies batches once, page by page', async () => {
  // One product more than a page of 200 holds, so a pull that stopped after the first page would
  // report 200.
  const collector = testCollector(
    cloudOf([
      { id: 'c1', client_batch_id: 'mine', category: '鞋', products: products(201) },
      { id: 'c2', products: [] },
    ]),
  );
  expect(await pull(collector)).toMatchObject({
    ok: true,
    message: '已从云端同步 201 条商品到本地',
    local_inserted_count: 201,
    batch_count: 2,
    batches: [
      { cloud_batch_id: 'mine', status: 'success' },
      { batch_id: 'c2', status: 'empty' },
    ],
  });
  expect(await pull(collector)).toMatchObject({ local_inserted_count: 0, local_duplicate_count: 201 });
  expect((await collector.library.readHotProductStore()).batches).toMatchObject([
    { client_batch_id: 'mine', item_count: 201, cloud_sync_status: 'success', cloud_message: '已从云端同步到本地' },
  ]);
});

test('what a pull brings stands on the day on which the cloud got it, whenever it was saved here', async () => {
  // An ISO time that many days ago; 86,400,000 is a day in milliseconds.
  const day = (from: number) => new Date(Date.now() - from * 86_400_000).toISOString();
  const collector = testCollector(
    cloudOf([
      { id: 'c1', created_at: day(1), products: products(3) },
      { id: 'c2', created_at: day(20), products: products(30) },
      { id: 'own', created_at: day(0), products: products(1) },
    ]),
  );
  // An earlier pull had brought it here.
  await saveLocalHotProductBatch(collector, { batch_id: 'c1', items: products(2) });
  // It was collected here without a connection.
  vi.setSystemTime(Date.now() - 2 * 86_400_000);
  // Saved with the clock two days back, so without the cloud's time this product would count
  // neither for today nor for yesterday.
  await saveLocalHotProductBatch(collector, { batch_id: 'own', items: products(1) });
  // The real clock must be back before the pull. Two days behind, it would take the times of `c1`
  // and `own` as still to come and leave the local ones standing.
  vi.useRealTimers();
  await pull(collector);
  const total = async (range: string, list = '') =>
    (await collector.page('GET', `/client/hot-products${list}?time_range=${range}`)).total;
  // Yesterday has the 3 of `c1`, two of them saved before the pull; today has the 1 of `own`.
  // Seven days hold both, 4 in all, and thirty days add the 30 of `c2`.
  expect([await total('yesterday'), await total('today'), await total('7d'), await total('30d')]).toEqual([
    3, 1, 4, 34,
  ]);
  expect([await total('yesterday', '/batches'), await total('30d', '/batches')]).toEqual([1, 3]);
});

test('a computer whose clock is behind still lists what the cloud got on a day that it hasn’t reached', async () => {
  // A cloud time a day ahead stands for a local clock that is a day behind. The pull leaves the
  // local time in place, so the three products stay within the last seven days.
  const created_at = new Date(Date.now() + 86_400_000).toISOString();
  const collector = testCollector(cloudOf([{ id: 'own', created_at, products: products(3) }]));
  await saveLocalHotProductBatch(collector, { batch_id: 'own', items: products(3) });
  await pull(collector);
  expect(await collector.page('GET', '/client/hot-products?time_range=7d')).toMatchObject({ total: 3 });
});

test('a service that answers every page alike is read once', async () => {
  // Exactly a full page, so its length doesn't show that the list has ended. The same holds for
  // the 200 products of batch 7.
  const batches = Array.from({ length: 100 }, (_, id) => ({ id }));
  const collector = testCollector(({ call }) => {
    if (call.includes('/batches?')) return { payload: batches };
    // Matched at the end of the call, so that batches 70 to 79 are not taken for batch 7.
    return { payload: call.endsWith('batch_id=7') ? products(200) : [] };
  });
  expect(await pull(collector)).toMatchObject({ batch_count: 100, product_count: 200 });
});

test('a list without end is left after a thousand pages', async () => {
  const asked: number[] = [];
  // With a page size of 1 each page is full and differs from the one before, so neither a short
  // page nor a repeated one can end the reading.
  const pages = readCloudPages(1, async (page) => {
    // `push` answers the new length, so a request for page 1,001 would throw.
    if (asked.push(page) > 1_000) throw new Error('asked for ever');
    return { items: [page], payload: {} };
  });
  for await (const _page of pages);
  expect(asked).toHaveLength(1_000);
});

// The local batch holds `a` and `b`. With `a` alone in the cloud, `b` still waits and the earlier
// failure stays. With `b` and `A` both are there, since links are compared without regard to case.
test.each([
  ['success', '', ['a', 'b'], 'success'],
  ['failed', '云端拒绝', ['a'], 'failed'],
  ['failed', '云端拒绝', ['b', 'A'], 'success'],
])('a batch that was "%s" (%s) and has %j in the cloud is "%s"', async (before, message, inCloud, after) => {
  const collector = testCollector(cloudOf([{ id: 'b', products: inCloud.map((link) => product(link)) }]));
  await saveLocalHotProductBatch(collector, { batch_id: 'b', items: [product('a'), product('b')] });
  // Puts the batch into the state that an earlier upload would have left, before the pull meets
  // it.
  await collector.library.changeHotProductStore(undefined, (store) => {
    const batches = store.batches.map((batch) => ({
      ...batch,
      cloud_sync_status: before as 'success',
      cloud_message: message,
    }));
    return [{ ...store, batches }, undefined];
  });
  await pull(collector);
  const [batch] = (await collector.library.readHotProductStore()).batches;
  expect(batch?.cloud_sync_status).toBe(after);
  if (after === 'failed') expect(batch?.cloud_message).toBe(message);
});

test('what was read before a failure stays', async () => {
  const whole = cloudOf([
    { id: 'c1', products: products(1) },
    { id: 'c2', products: products(1) },
  ]);
  // The first batch is read in full before the products of the second are refused, so there is
  // something to keep when the error ends the pull.
  const collector = testCollector((request) =>
    request.call.includes('batch_id=c2') ? { status: 502, payload: {} } : whole(request),
  );
  expect(await pull(collector)).toMatchObject({ status: 500, detail: '云端商品接口返回 HTTP 502' });
  expect((await collector.library.readHotProductStore()).batches).toMatchObject([{ client_batch_id: 'c1' }]);
});

test('the filters of the page reach the cloud under its names', async () => {
  const collector = testCollector(() => ({ payload: [] }));
  await pull(collector, { timeRange: '7d', categories: ['a', 'b'], keyword: ' k ', sortBy: 'rank', page: 3, limit: 5 });
  await pull(collector, { categories: ['a'], category: '' });
  // Page 3 and limit 5 of the request give way to the pull's own paging, since a pull must begin
  // at the first page. The keyword goes out trimmed and under two names, and an empty category
  // does not displace the list.
  expect(collector.asked.map(({ call }) => decodeURIComponent(call))).toEqual([
    'GET /client/hot-products/batches?page=1&limit=100&time_range=7d&categories=a,b&category=a&category=b&keyword=k&q=k&sort_by=rank&sort=rank',
    'GET /client/hot-products/batches?page=1&limit=100&category=a',
  ]);
});

test('nobody is asked while signed out, and a refused list says why', async () => {
  const collector = testCollector(() => ({ status: 403, payload: { message: '没有权限' } }));
  expect(await pull(collector)).toMatchObject({ ok: false, message: '云端数据同步到本地失败：没有权限', batches: [] });
  collector.session.handOver('');
  expect(await pull(collector)).toMatchObject({ detail: 'not_logged_in', cloud_to_local_sync_status: 'pending' });
  // The one call belongs to the first pull; the signed-out one ended before any request.
  expect(collector.asked).toHaveLength(1);
});
