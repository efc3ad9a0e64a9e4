import { fieldsOf, listOf } from '../bridge/read-arguments.ts';
import { bridgeDataObject } from './cloud-request.ts';
import { localFieldString, localNumber, localValue } from './product-fields.ts';

interface CloudPage {
  items: unknown[];
  payload: unknown;
}

/** A service that goes on for ever would fill the memory. */
const mostPages = 1_000;

/**
 * Reads a list of the cloud page by page, until one isn't full or the announced total is reached. A service that answers
 * each page with the same entries is read once.
 */
export async function* readCloudPages(
  limit: number,
  readPage: (page: number) => Promise<CloudPage>,
): AsyncGenerator<unknown[]> {
  const seen = new Set<string>();
  let count = 0;
  for (let page = 1; page <= mostPages; page++) {
    const { items, payload } = await readPage(page);
    const texts = items.map((item) => JSON.stringify(item));
    const fresh = items.filter((_item, index) => !seen.has(texts[index] ?? ''));
    for (const text of texts) seen.add(text);
    if (fresh.length > 0) yield fresh;
    count += fresh.length;
    if (fresh.length === 0 || items.length < limit || count >= hotCollectorTotalFromPayload(payload, count)) return;
  }
}

const totalKeys = ['total', 'count', 'total_count', 'totalCount'];

/** The total that the reply announces; endless without one. A total of 0 beside a filled list counts as what was read. */
function hotCollectorTotalFromPayload(payload: unknown, collected: number): number {
  const total = localValue(bridgeDataObject(payload), totalKeys);
  return total === undefined ? Number.POSITIVE_INFINITY : localNumber(total) || collected;
}

/** The list in a reply: itself, or under one of the keys, there or inside `data`. */
export function hotCollectorArrayFromPayload(payload: unknown, keys: readonly string[]): unknown[] {
  const fields = fieldsOf(payload);
  const data = fieldsOf(fields.data);
  const places = [payload, ...keys.map((key) => fields[key]), fields.data, ...keys.map((key) => data[key])];
  return places.find(Array.isArray) ?? [];
}

/** The page sends its filters in its own spelling. */
function cloudHotProductQueryRecord(request: unknown): Record<string, unknown> {
  const query = fieldsOf(fieldsOf(request).query);
  return Object.keys(query).length > 0 ? query : fieldsOf(request);
}

/** The filters as the service reads them; some go under two names. */
export function cloudHotProductQueryParams(
  request: unknown,
  { page, limit, batchId = '' }: { page: number; limit: number; batchId?: string },
): URLSearchParams {
  const query = cloudHotProductQueryRecord(request);
  const params = new URLSearchParams({ page: String(page), limit: String(limit) });
  const add = (value: string, ...names: string[]) => {
    if (value) for (const name of names) params.append(name, value);
  };
  const cloudHotProductQueryText = (maximum: number, ...keys: string[]) => localFieldString(query, keys, maximum);

  add(cloudHotProductQueryText(40, 'time_range', 'timeRange'), 'time_range');
  add(cloudHotProductQueryText(40, 'start_date', 'startDate'), 'start_date');
  add(cloudHotProductQueryText(40, 'end_date', 'endDate'), 'end_date');
  const categories = [...listOf(query.categories), query.category]
    .map((category) => localFieldString({ category }, ['category'], 120))
    .filter(Boolean);
  if (categories.length > 1) add(categories.join(','), 'categories');
  for (const category of categories) add(category, 'category');
  add(cloudHotProductQueryText(80, 'rank_type', 'rankType'), 'rank_type');
  add(cloudHotProductQueryText(20, 'first_on_list', 'firstOnList'), 'first_on_list');
  add(cloudHotProductQueryText(120, 'keyword', 'q'), 'keyword', 'q');
  add(cloudHotProductQueryText(120, 'shop_keyword', 'shopKeyword'), 'shop_keyword');
  add(batchId, 'batch_id');
  add(cloudHotProductQueryText(80, 'sort_by', 'sortBy', 'sort'), 'sort_by', 'sort');
  add(cloudHotProductQueryText(20, 'sort_order', 'sortOrder', 'order'), 'sort_order', 'order');
  return params;
}
