/*
 * Feeds loose records to the parsers of the product pages and compares what is read, sorted,
 * exported and shown with exact values. `product` turns a plain object into a parsed record, and
 * the sort and export tests start from it. A changed heading, fallback id or label therefore shows
 * up here.
 */
import { expect, test } from 'vitest';
import { type HotProduct, parseHotProduct, parseHotProductBatch } from './collector-records.ts';
import { hotCollectorExportFileName, hotProductsCsv, hotProductsJson } from './product-export.ts';
import { firstOnListLabel, httpUrlOrEmpty, todayDateText, uniqueTrimmedList } from './product-texts.ts';
import { sortHotProducts } from './sort-products.ts';

/**
 * The position is fixed at 0, so a record without an id becomes `product-1`.
 */
const product = (fields: object) => parseHotProduct(fields, 0);

test('records are read under any of their names', () => {
  expect(parseHotProductBatch({ data: { id: 3, batch_id: 'local', clientBatchId: 'sent' } }, 0)).toMatchObject({
    id: '3',
    clientBatchId: 'sent',
    cloudSyncStatus: 'pending',
  });
  // An empty id counts as absent, and position 1 then gives the second number, `batch-2`.
  expect(parseHotProductBatch({ id: '', batch_id: 'x' }, 1).id).toBe('batch-2');
  expect(product({ 排名: '第3名', 价格: '¥50 至 100元', 'First-Listed': '否' })).toMatchObject({
    id: 'product-1',
    rank: '3',
    priceRange: '50 - 100',
    firstOnList: false,
  });
});

test.each<[string, 'asc' | 'desc', object[], string]>([
  ['rank', 'asc', [{ rank: 10 }, { rank: 9 }, { rank: '' }], ' 9 10'],
  ['rank', 'desc', [{ rank: 1 }, { rank: 2 }], '2 1'],
  ['gmv_range', 'desc', [{ gmv: '9000' }, { gmv: '1万-2万' }], '10000-20000 9000'],
  ['captured_at', 'asc', [{ captured_at: '2026-03-02' }, { captured_at: '2026-03-01T10:00:00Z' }], ''],
  ['title', 'asc', [{ title: '第2024款' }, { title: '第3款' }], ''],
  ['brand_type', 'asc', [{ brand_type: '女装' }, { brand_type: '男装' }], ''],
])('by %s, %s', (key, order, records, expected) => {
  const sorted = sortHotProducts(records.map(product), key, order);
  const fields: Record<string, (one: HotProduct) => string> = {
    rank: (one) => one.rank,
    gmv_range: (one) => one.gmvRange,
  };
  // Keys that `fields` doesn't know leave `expected` unused: there the sorted records must be the
  // given ones in reverse.
  const read = fields[key];
  if (read) expect(sorted.map(read).join(' ')).toBe(expected);
  else expect(sorted.map(({ raw }) => raw)).toEqual(records.toReversed());
});

test('a spreadsheet gets Chinese heads and runs no title', () => {
  const text = hotProductsCsv([product({ id: 7, title: '=1+1\r\n"红"', first: '' })]);
  expect(text).toMatch(/^\uFEFF"ID","批次ID","排名","商品标题",/);
  // A line break left in the title would split the row here and leave something in `more`.
  const [, line, ...more] = text.split('\r\n');
  expect(more).toEqual([]);
  // A leading apostrophe keeps a spreadsheet from running `=1+1`; the lone `-` of an unknown flag
  // gets one too.
  expect(line).toMatch(/^"7","","","'=1\+1 ""红""",.*,"'-",""$/);
});

test('the other export keeps the whole record', () => {
  expect(JSON.parse(hotProductsJson([product({ id: 7, extra_metric: 'x' })]))).toMatchObject([
    { id: '7', first_on_list: '-', raw: { id: 7, extra_metric: 'x' } },
  ]);
  expect(hotCollectorExportFileName('csv', new Date('2026-03-18T14:32:05Z'))).toBe('hot-products-20260318143205.csv');
});

test('texts of the page', () => {
  expect([true, false, null].map(firstOnListLabel)).toEqual(['首次上榜', '非首次', '-']);
  expect(['https://a.example', 'javascript:alert(1)'].map(httpUrlOrEmpty)).toEqual(['https://a.example', '']);
  expect(uniqueTrimmedList([' a', '', 'b', 'a '])).toEqual(['a', 'b']);
  // Shortly after midnight in China it is still yesterday in UTC.
  expect(todayDateText(new Date(2026, 2, 8, 0, 30))).toBe('2026-03-08');
});
