/*
 * Finds the stored products or batches that a query is about and cuts one page out of them. For
 * products the query is read once into a test, which then runs over the whole store, and the
 * matches are kept for the next pages; batches are filtered anew on each call. Nothing is sorted
 * here, so a list has the order of the store.
 */
import { findBatch, type HotProductBatchRecord, type HotProductRecord, type HotProductStore } from './product-store.ts';

interface TimeWindow {
  start: number;
  end: number;
}

/**
 * A day of 86,400,000 milliseconds less one, so the window stops just before the next midnight.
 */
const longestDay = 86_399_999;

/** The days that a list or a clear is about; the last seven unless it names others. */
function localQueryWindow(query: URLSearchParams): TimeWindow {
  const start = localDateBoundary(first(query, 'start', 'start_date'), '00:00:00');
  const end = localDateBoundary(first(query, 'end', 'end_date'), '23:59:59');
  // One given date is enough to set `time_range` aside, and the missing side stays open:
  // `end_date=2026-03-17` alone reaches back without limit.
  if (start !== undefined || end !== undefined) return { start: start ?? -Infinity, end: end ?? Infinity };
  const [from, to] = namedWindows.get(first(query, 'time_range').toLowerCase()) ?? lastSevenDays;
  return { start: midnight(from), end: midnight(to) + longestDay };
}

/** First and last day, counted from today. */
type Days = readonly [from: number, to: number];
/**
 * Both ends count, so -6 to 0 makes seven days, as -29 to 0 makes thirty.
 */
const lastSevenDays: Days = [-6, 0];
const namedWindows = new Map<string, Days>([
  ...['today', '今日'].map((name) => [name, [0, 0]] as const),
  ...['yesterday', '昨日'].map((name) => [name, [-1, -1]] as const),
  ...['30d', 'last30d', '30days', '近30天'].map((name) => [name, [-29, 0]] as const),
]);

function midnight(day: number): number {
  const now = new Date();
  // `Date` carries a day below 1 into the month before: on 3 March 2026, `day` -6 asks for day -3,
  // which is 25 February.
  return new Date(now.getFullYear(), now.getMonth(), now.getDate() + day).getTime();
}

/** A bare date is a day of this computer's calendar. */
function localDateBoundary(text: string, time: string): number | undefined {
  // JavaScript reads a bare date as midnight in UTC, but a date with a time and no zone as local
  // time. Ten characters are taken for a bare date and get the time added.
  const date = Date.parse(text.length === 10 ? `${text}T${time}` : text);
  return Number.isNaN(date) ? undefined : date;
}

/** The value under the first name that has one. */
function first(query: URLSearchParams, ...names: string[]): string {
  // Blank values are passed over, so `keyword=&q=cup` gives `cup`.
  return names.map((name) => query.get(name)?.trim()).find(Boolean) ?? '';
}

function wantedCategories(query: URLSearchParams): string[] {
  // Only `categories` is split at commas; a repeated `category` is taken whole.
  const listed = query.getAll('categories').flatMap((list) => list.split(','));
  return [...query.getAll('category'), ...listed].map((category) => category.trim()).filter(Boolean);
}

/** A record without a readable time is never left out. */
const isIn = ({ start, end }: TimeWindow, time: string | undefined) => {
  const at = Date.parse(time ?? '');
  return Number.isNaN(at) || (at >= start && at <= end);
};

/**
 * A part of the path is enough: `女鞋` finds `鞋靴/女鞋`. With no wanted category everything passes.
 */
const isOfCategory = (wanted: readonly string[], category = '') =>
  wanted.length === 0 || wanted.some((one) => category.includes(one));

const yes = ['1', 'true', 'yes', '是'];

/** Tells the products that a query is about. All its conditions count together. */
export function productMatchesLocalQuery(
  store: HotProductStore,
  query: URLSearchParams,
): (product: HotProductRecord) => boolean {
  const window = localQueryWindow(query);
  const categories = wantedCategories(query);
  const rankType = first(query, 'rank_type');
  const firstOnList = first(query, 'first_on_list', 'first_listed').toLowerCase();
  const keyword = first(query, 'keyword', 'q');
  const shopKeyword = first(query, 'shop_keyword', 'shop_name');
  const batchId = first(query, 'batch_id');
  // An id that finds no batch must match no product; leaving the condition out would turn it into
  // a query for everything.
  const batch = findBatch(store, batchId);
  return (product) =>
    isIn(window, product.created_at || product.captured_at) &&
    (!batchId || (batch !== undefined && product.batch_id === batch.batch_id)) &&
    isOfCategory(categories, product.category_path || product.category) &&
    (!rankType || product.rank_type === rankType) &&
    (!firstOnList || (product.first_on_list ?? product.first_listed) === yes.includes(firstOnList)) &&
    (!keyword || `${product.title} ${product.product_url}`.includes(keyword)) &&
    (!shopKeyword || (product.shop_name ?? '').includes(shopKeyword));
}

function matchingBatches({ batches }: HotProductStore, query: URLSearchParams): HotProductBatchRecord[] {
  const window = localQueryWindow(query);
  const categories = wantedCategories(query);
  const rankType = first(query, 'rank_type');
  return batches.filter(
    (batch) =>
      isIn(window, batch.created_at) &&
      (!rankType || batch.rank_type === rankType) &&
      isOfCategory(categories, batch.category),
  );
}

interface LocalList<Item> {
  total: number;
  items: Item[];
  page: number;
  limit: number;
  filters: Record<string, never>;
}

function localPagination<Item>(matches: readonly Item[], query: URLSearchParams): LocalList<Item> {
  // A missing limit becomes 50, 0 becomes 1 and 500 becomes 200.
  const limit = Math.min(200, Math.max(1, wholeNumber(query.get('limit'), 50)));
  const page = Math.max(1, wholeNumber(query.get('page'), 1));
  // Page 2 with a limit of 50 takes positions 50 to 99. A page past the end is empty, while
  // `total` still counts all matches.
  const items = matches.slice((page - 1) * limit, page * limit);
  return { total: matches.length, items, page, limit, filters: {} };
}

function wholeNumber(text: string | null, otherwise: number): number {
  // `Number(null)` would be 0, so a missing parameter is turned into NaN to reach the default.
  const number = Number(text ?? Number.NaN);
  return Number.isFinite(number) ? Math.trunc(number) : otherwise;
}

export const listLocalHotProductBatches = (store: HotProductStore, query: URLSearchParams) =>
  localPagination(matchingBatches(store, query), query);

const mostKeptQueries = 4;

/** The page asks for many pages of a few queries at the same time, so the latest matches are kept. */
export function productLists(): (store: HotProductStore, query: URLSearchParams) => LocalList<HotProductRecord> {
  let filtered: HotProductStore | undefined;
  const kept = new Map<string, HotProductRecord[]>();
  return (store, query) => {
    // A copy, as the caller's query still needs its page and limit. Without these two, all pages
    // of a query share one key.
    const filters = new URLSearchParams(query);
    filters.delete('page');
    filters.delete('limit');
    // The days of a named window move on at midnight.
    const asked = `${midnight(0)} ${filters}`;
    // Stores are compared by identity, so kept matches are right only as long as each change
    // arrives as a new store object.
    if (filtered !== store) kept.clear();
    filtered = store;
    const matches = kept.get(asked) ?? store.products.filter(productMatchesLocalQuery(store, query));
    kept.set(asked, matches);
    // A `Map` keeps the order of first insertion, and setting a known key again does not move it.
    // A fifth query therefore pushes out the one that was asked first, even if it was used a
    // moment ago.
    const [oldest = ''] = kept.keys();
    if (kept.size > mostKeptQueries) kept.delete(oldest);
    return localPagination(matches, query);
  };
}
