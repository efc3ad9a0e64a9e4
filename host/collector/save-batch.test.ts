/*
 * Exercises saving against a collector from the fixture, looking at the returned batch, the
 * library and the files in its folder. The cases cover reading loose fields, merging repeated
 * deliveries, saves that overlap, a session that changes midway and a library file that cannot be
 * read or parsed. The last ones check the cleaning helpers for settings, addresses and flags
 * directly.
 */
import { mkdir, readdir, readFile, rm, writeFile } from 'node:fs/promises';
import path from 'node:path';
import { expect, test } from 'vitest';
import { product, testCollector } from './collector.fixture.ts';
import { localBool, localSafeUrl, sanitizeLocalPayload } from './product-fields.ts';
import { saveLocalHotProductBatch } from './save-batch.ts';

// Only the first item is kept. The second is skipped for its ftp link although its `url` would do,
// and the third is no record, hence item_count 1 and skipped_count 2. The batch names no rank
// type, so it takes 商品榜 from the first item.
test('a delivery is read from fields of many names', async () => {
  const collector = testCollector();
  const { batch } = await saveLocalHotProductBatch(collector, {
    batch_id: '  my   batch ',
    category_path: '鞋',
    page_url: 'javascript:alert(1)',
    filter_snapshot: { range: '7d', ' Cookie ': 'x' },
    products: [],
    items: [
      { 商品链接: 'https://shop.example/1', 榜单: '商品榜', 是否首次上榜: '首次上榜', 价格: ' 50 \n 元 ', rank: 0 },
      { product_url: 'ftp://shop.example/2', url: 'https://shop.example/2' },
      'no record',
    ],
  });
  expect(batch).toMatchObject({
    id: '1',
    client_batch_id: 'my batch',
    platform: 'douyin_ecommerce',
    rank_type: '商品榜',
    category: '鞋',
    page_url: '',
    item_count: 1,
    skipped_count: 2,
    cloud_message: '本地数据已保留，等待同步云端',
  });
  // The item has no title, category or settings of its own: the title becomes its link, the rest
  // comes from the batch, without the cookie. Rank 0 must survive as '0' and not count as absent.
  const { products } = await collector.library.readHotProductStore();
  expect(products).toMatchObject([
    {
      id: '1',
      batch_id: batch.batch_id,
      title: 'https://shop.example/1',
      rank: '0',
      price_range: '50 元',
      category_path: '鞋',
      first_on_list: true,
      filter_snapshot: { range: '7d' },
    },
  ]);
});

test('a second delivery under the same id adds what is new', async () => {
  const collector = testCollector();
  const deliver = (...links: string[]) =>
    saveLocalHotProductBatch(collector, { client_batch_id: 'b', items: links.map((link) => product(link)) });
  await deliver('a', 'A', 'b');
  // Links are compared without regard to case, so the first delivery inserts 2 and finds 1
  // duplicate. The second adds one of each, which makes 3 and 2 in the batch, while the outer
  // counts cover the second delivery alone.
  expect(await deliver('b', 'c')).toMatchObject({
    inserted: 1,
    duplicates: 1,
    item_count: 3,
    duplicate_batch: true,
    batch: { id: '1', inserted_count: 3, duplicate_count: 2 },
  });
  const { products } = await collector.library.readHotProductStore();
  // The newly added product stands before the older ones of its batch.
  expect(products.map(({ id }) => id)).toEqual(['3', '1', '2']);
});

test('deliveries at the same time lose nothing, and the file is laid out for people', async () => {
  const collector = testCollector();
  const links = Array.from({ length: 8 }, (_, index) => String(index));
  // None of the saves names a batch, so each makes its own. Ids begin at 1, so eight batches with
  // one product each must leave both counters at 9; a lost update would leave them lower.
  await Promise.all(links.map((link) => saveLocalHotProductBatch(collector, { items: [product(link)] })));
  const text = await readFile(path.join(collector.folder, 'hot_products_local_v1.json'), 'utf8');
  const stored = JSON.parse(text);
  expect(text).toBe(JSON.stringify(stored, null, 2));
  expect(stored).toMatchObject({ nextBatchId: 9, nextProductId: 9 });
  expect(new Set(stored.products.map((one: { product_url: string }) => one.product_url)).size).toBe(8);
});

test('a session that goes stale while the file is written leaves the old one', async () => {
  const collector = testCollector();
  await saveLocalHotProductBatch(collector, { items: [product('1')] });
  const saving = saveLocalHotProductBatch(collector, { items: [product('2')] });
  // Lets the save get under way before the token changes. Its snapshot was captured at the call,
  // so the handover makes it stale.
  await new Promise((resolve) => setImmediate(resolve));
  collector.session.handOver('token');
  await expect(saving).rejects.toThrow('采集账号或扩展配对已变更');
  expect((await collector.library.readHotProductStore()).products).toHaveLength(1);
  // The exact listing also proves that no temporary file stays behind.
  expect(await readdir(collector.folder)).toEqual(['hot_products_local_v1.json']);
});

test('a library that cannot be read is never replaced, a damaged one is kept aside', async () => {
  const collector = testCollector();
  const file = path.join(collector.folder, 'hot_products_local_v1.json');
  const save = () => saveLocalHotProductBatch(collector, { items: [product('1')] });
  // A folder in the file's place makes reading fail without the content being damaged, so the save
  // must fail too.
  await mkdir(file);
  await expect(save()).rejects.toThrow('EISDIR');
  await rm(file, { recursive: true });
  // Cut-off JSON can be read but not parsed. The save then begins an empty library, hence id 1,
  // and the old file stays under another name.
  await writeFile(file, '{"products":[');
  expect((await save()).batch.id).toBe('1');
  expect(await readdir(collector.folder)).toEqual([
    'hot_products_local_v1.json',
    expect.stringContaining('hot_products_local_v1.json.damaged-'),
  ]);
});

test('settings are stored short and without secrets', () => {
  // JSON.parse makes `__proto__` an ordinary own key, whereas an object literal would set the
  // prototype. The key must come through as plain data, and `Token` must go despite its capital
  // letter.
  const proto = JSON.parse('{"__proto__":{"isAdmin":true},"Token":1}');
  expect(Object.keys(sanitizeLocalPayload(proto) as object)).toEqual(['__proto__']);
  expect(sanitizeLocalPayload({ ['k'.repeat(100)]: [Array(300).fill(1)] })).toEqual({
    ['k'.repeat(80)]: [Array(200).fill(1)],
  });
});

test.each([
  ['https://a.example/x', 'https://a.example/x'],
  ['//a.example/x', ''],
  ['file:///etc/hosts', ''],
  [undefined, ''],
])('%s as a web address is "%s"', (value, address) => {
  expect(localSafeUrl(value)).toBe(address);
});

// 非首次 contains 首次, so looking for that word alone would wrongly give true.
test.each([
  [1, true],
  ['是', true],
  [0, false],
  ['非首次', false],
])('%s as a flag is %s', (value, flag) => {
  expect(localBool(value)).toBe(flag);
});
