/*
 * Sends requests to the page's routes through the fixture's `page` and compares the answers with
 * the stored library. `filledLibrary` moves the clock along while it saves and leaves it at noon
 * on 18 March 2026, which is then `today` for the queries. The order of its saves also fixes the
 * numbers that the tests use: the batches become 1 to 3, and the products of the last batch are 3
 * and 4.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { product, products, testCollector } from './collector.fixture.ts';
import { saveLocalHotProductBatch } from './save-batch.ts';

// Otherwise the clock set by one test would still stand in the next.
afterEach(() => vi.useRealTimers());

const list = '/client/hot-products';

/** Three batches: one of today, one of yesterday, one of ten days ago. */
async function filledLibrary() {
  // Only `Date` is replaced; timers stay real, so work that waits for one still finishes.
  vi.useFakeTimers({ toFake: ['Date'] });
  const collector = testCollector();
  const save = (day: number, client_batch_id: string, items: object[]) => {
    // Months count from 0, so 2 is March.
    vi.setSystemTime(new Date(2026, 2, day, 12));
    return saveLocalHotProductBatch(collector, { client_batch_id, items });
  };
  await save(8, 'old', [product('old', { title: '旧款' })]);
  // Its name `1` is also the number of the batch saved before it. The query `batch_id=1` has to
  // find the number, which is why it lists `旧款`.
  await save(17, '1', [product('shoe', { title: '帆布鞋', category: '鞋靴/女鞋', shop: '晴川', rank_type: '商品榜' })]);
  await save(18, 'new', [
    product('cup', { title: '保温杯', category: '家居', shop_name: '晴川旗舰店', first_on_list: true }),
    product('lamp', { title: 'Lamp', category: '家居', rank_type: '商品榜' }),
  ]);
  return collector;
}

// Newest products come first. Without dates the window is 12 to 18 March, which leaves out `旧款` of
// the 8th. A start date outweighs `time_range`. Case counts in a keyword: `lamp` is found in the
// product's link and not in the title `Lamp`, while `LAMP` is in neither.
test.each([
  ['', '保温杯 Lamp 帆布鞋'],
  ['time_range=today', '保温杯 Lamp'],
  ['time_range=昨日', '帆布鞋'],
  ['time_range=30d', '保温杯 Lamp 帆布鞋 旧款'],
  ['end_date=2026-03-17', '帆布鞋 旧款'],
  ['start_date=2026-03-18&time_range=yesterday', '保温杯 Lamp'],
  ['category=女鞋&category=家居', '保温杯 Lamp 帆布鞋'],
  ['categories=鞋靴,首饰', '帆布鞋'],
  ['rank_type=商品榜&first_on_list=false', 'Lamp 帆布鞋'],
  ['first_listed=是', '保温杯'],
  ['keyword=lamp', 'Lamp'],
  ['q=LAMP', ''],
  ['shop_keyword=旗舰', '保温杯'],
  ['limit=1&page=2', 'Lamp'],
  ['limit=0&page=0', '保温杯'],
  // The number of one batch, and the name that the extension gave another.
  ['batch_id=1&time_range=30d', '旧款'],
  ['batch_id=2', '帆布鞋'],
  ['batch_id=none', ''],
])('"%s" lists %s', async (query, titles) => {
  const { items } = await (await filledLibrary()).page('GET', `${list}?${query}`);
  expect(items.map(({ title }: { title: string }) => title).join(' ')).toBe(titles);
});

test('a clear takes what its query is about, and the batches that it empties', async () => {
  const { page, library } = await filledLibrary();
  // An unknown batch must clear nothing, not everything.
  expect(await page('DELETE', `${list}?batch_id=none`)).toMatchObject({ deleted: 0 });
  expect(await page('DELETE', `${list}?time_range=today&keyword=Lamp`)).toMatchObject({ deleted: 1, ok: true });
  // The newest batch had two products and keeps one, so it stays with a lowered count.
  expect((await library.readHotProductStore()).batches).toMatchObject([{ item_count: 1 }, {}, {}]);
  expect(await page('DELETE', `${list}?time_range=today`)).toMatchObject({ deleted: 1 });
  expect((await page('GET', `${list}/batches?time_range=30d`)).total).toBe(2);
  // The count of 2 includes the product of ten days ago, so a clear without a query is not held to
  // the seven days that a list shows.
  expect(await page('DELETE', list)).toMatchObject({ deleted: 2 });
  // The counters keep their values in an empty library, so no number is given out twice.
  expect(await library.readHotProductStore()).toEqual({ nextBatchId: 4, nextProductId: 5, batches: [], products: [] });
});

test('products and batches are deleted by their ids', async () => {
  const { page, library } = await filledLibrary();
  expect(await page('DELETE', `${list}/3`)).toMatchObject({ deleted: true, product_id: '3' });
  // Deleting a product again is still a 200 with `deleted` false, whereas a missing batch further
  // down is a 404.
  expect(await page('DELETE', `${list}/3`)).toMatchObject({ status: 200, deleted: false });
  // Without a name behind it, `batches` is read as the id of a product, and none has it.
  expect(await page('DELETE', `${list}/batches`)).toMatchObject({ deleted: false, product_id: 'batches' });
  expect((await library.readHotProductStore()).batches[0]).toMatchObject({ inserted_count: 1, item_count: 1 });
  expect(await page('DELETE', `${list}/batches/new`)).toMatchObject({ deleted: true });
  expect(await page('DELETE', `${list}/batches/new`)).toMatchObject({ status: 404, detail: '采集批次不存在。' });
  expect((await library.readHotProductStore()).products).toHaveLength(2);
});

// A lone `%` cannot be decoded, which ends in the 500. The token list exists for GET only.
test.each([
  ['PUT', list, 404],
  ['POST', '/client/hot-collector/plugin-tokens', 404],
  ['GET', '/client/hot-collector/plugin-tokens', 200],
  ['DELETE', `${list}/batches/%`, 500],
])('%s %s answers %i', async (method, path, status) => {
  expect((await testCollector().page(method, path)).status).toBe(status);
});

test('a retry sends the stored batch and notes what became of it', async () => {
  // Switches the cloud from refusing to accepting between two retries.
  let isOpen = false;
  const collector = testCollector(() => (isOpen ? { payload: { inserted: 2 } } : { status: 500, payload: {} }));
  const { library, page, session } = collector;
  await saveLocalHotProductBatch(collector, { client_batch_id: 'a/b', items: products(2) });
  // The slash in the name has to travel as `%2F`, or the path would have one part too many and the
  // wrong name would be read.
  const retry = () => page('POST', `${list}/batches/${encodeURIComponent('a/b')}/cloud-sync`);
  const stored = async () => (await library.readHotProductStore()).batches[0];

  // The request itself succeeds with 200; that the upload failed is told by `ok` in the body.
  expect(await retry()).toMatchObject({ status: 200, ok: false, cloud_sync_status: 'failed', client_batch_id: 'a/b' });
  expect(await stored()).toMatchObject({ cloud_message: expect.stringContaining('云端接口返回 HTTP 500') });
  isOpen = true;
  expect(await retry()).toMatchObject({ ok: true, cloud_sync_status: 'success', cloud_inserted_count: 2 });
  expect(await stored()).toMatchObject({ cloud_sync_status: 'success', cloud_synced_at: expect.any(String) });
  // The refused attempt was upload 0, so the accepted one is upload 1.
  expect(collector.asked[1]?.body).toMatchObject({ client_batch_id: 'a/b', product_count: 2, chunk_count: 1 });

  // Signed out, the retry leaves the batch `pending` and not `failed`, even though it had been
  // uploaded before.
  session.handOver('');
  await retry();
  expect(await stored()).toMatchObject({
    cloud_sync_status: 'pending',
    cloud_message: '请先登录Pelorin软件，本地数据已保留，登录后可手动重试云端同步',
  });
  expect(await page('POST', `${list}/batches/none/cloud-sync`)).toMatchObject({ detail: 'batch_not_found' });
});
