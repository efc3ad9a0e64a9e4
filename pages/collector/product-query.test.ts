/*
 * Pins the exact parameters, their order included, that a query and an export address produce.
 */
import { expect, test } from 'vitest';
import { type HotProductQuery, hotProductExportUrl, hotProductQueryParams } from './product-query.ts';

test.each<[HotProductQuery, string]>([
  [{}, 'limit=50&page=1'],
  [{ limit: 500, page: 3 }, 'limit=100&page=3'],
  [
    { categories: [' 女装 ', '童装', ''], category: '鞋' },
    'limit=50&page=1&categories=女装,童装&category=女装&category=童装',
  ],
  [{ categories: ['女装'], keyword: ' 裙 ', shopKeyword: ' ' }, 'limit=50&page=1&category=女装&keyword=裙&q=裙'],
  [
    { category: '鞋', sortBy: 'rank', sortOrder: 'asc' },
    'limit=50&page=1&category=鞋&sort_by=rank&sort=rank&sort_order=asc&order=asc',
  ],
])('%j asks for %s', (query, text) => {
  // Decoding keeps the expected texts readable; it would leave a plus sign for a blank as it is.
  expect(decodeURIComponent(String(hotProductQueryParams(query)))).toBe(text);
});

test('an export covers all pages', () => {
  // The limit must vanish, both end slashes must go, and the blank in the batch id becomes a plus.
  const address = hotProductExportUrl('https://api.example//', { batchId: 'b 1', limit: 5 }, 'csv');
  expect(address).toBe('https://api.example/client/hot-products/export?batch_id=b+1&format=csv');
});
