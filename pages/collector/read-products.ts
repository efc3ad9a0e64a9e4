import type { HotCollectorClient } from './collector-client.ts';
import type { HotProduct, HotProductBatch } from './collector-records.ts';
import {
  type HotProductQuery,
  hotProductExportPageSize,
  hotProductLocalFetchPageSize,
  hotProductLocalSortLimit,
  hotProductMaxPageSize,
  hotProductTablePageSize,
} from './product-query.ts';
import { uniqueTrimmedList } from './product-texts.ts';
import { sortHotProducts } from './sort-products.ts';

interface SortedPage {
  rows: HotProduct[];
  total: number;
  /** There are more products than one table can sort. */
  isCut: boolean;
}

const pagesOf = (total: number, size: number) => Math.max(1, Math.ceil(total / size));

/** A delivery that arrives between two pages moves products on to the next one, where they are read again. */
function sorted(
  products: readonly HotProduct[],
  { sortBy = 'captured_at', sortOrder = 'desc' }: HotProductQuery,
): HotProduct[] {
  const once = new Map(products.map((product) => [product.id, product]));
  return sortHotProducts([...once.values()], sortBy, sortOrder);
}

/** One page of the table. The library doesn't sort, so all products that a table can hold are read for it. */
export async function readSortedPage(
  client: HotCollectorClient,
  query: HotProductQuery,
  page: number,
): Promise<SortedPage> {
  const limit = hotProductLocalFetchPageSize;
  const first = await client.listProducts({ ...query, page: 1, limit });
  const pageCount = Math.min(pagesOf(first.total, limit), hotProductLocalSortLimit / limit);
  const others = Array.from({ length: pageCount - 1 }, (_, index) =>
    client.listProducts({ ...query, page: index + 2, limit }),
  );
  const products = [first, ...(await Promise.all(others))].flatMap(({ items }) => items);
  const start = (page - 1) * hotProductTablePageSize;
  const rows = sorted(products, query).slice(start, start + hotProductTablePageSize);
  return { rows, total: first.total, isCut: first.total > products.length };
}

/** Every product that matches, in the order of the table. */
export async function readAllForExport(client: HotCollectorClient, query: HotProductQuery): Promise<HotProduct[]> {
  const first = await client.listProducts({ ...query, page: 1, limit: hotProductExportPageSize });
  const products = [...first.items];
  for await (const items of laterPages(client, query, first.total, hotProductExportPageSize)) products.push(...items);
  return sorted(products, query);
}

async function* laterPages(client: HotCollectorClient, query: HotProductQuery, total: number, limit: number) {
  for (let page = 2; page <= pagesOf(total, limit); page++) {
    yield (await client.listProducts({ ...query, page, limit })).items;
  }
}

/** All lists of the chosen days. One that arrives meanwhile moves the others on, maybe to a page more. */
export async function readAllBatches(client: HotCollectorClient, query: HotProductQuery): Promise<HotProductBatch[]> {
  const limit = hotProductMaxPageSize;
  const batches = new Map<string, HotProductBatch>();
  for (let page = 1, pageCount = 1; page <= pageCount; page++) {
    const { items, total } = await client.listBatches({ ...query, page, limit });
    for (const batch of items) batches.set(batch.id, batch);
    pageCount = pagesOf(total, limit);
  }
  return [...batches.values()];
}

export interface FilterChoices {
  categories: string[];
  rankTypes: string[];
}

/** Finds what the products can be filtered by. All of them are read for it, so only when something has changed. */
export function filterChoicesReader(client: HotCollectorClient) {
  let known = '';
  let latest = 0;

  /** Undefined: the choices are as they were, or a later reading is under way. */
  return async function refreshFilterOptions(query: HotProductQuery): Promise<FilterChoices | undefined> {
    const turn = ++latest;
    const { timeRange, startDate, endDate, firstOnList, keyword, shopKeyword } = query;
    const wide = { timeRange, startDate, endDate, firstOnList, keyword, shopKeyword } as HotProductQuery;
    const limit = hotProductMaxPageSize;
    const [batches, first] = await Promise.all([
      client.listBatches({ ...wide, page: 1, limit }),
      client.listProducts({ ...wide, page: 1, limit }),
    ]);
    const state = JSON.stringify([wide, batches, first.total, first.items[0]?.id]);
    if (turn !== latest || state === known) return undefined;

    const sources: (HotProduct | HotProductBatch)[] = [...batches.items, ...first.items];
    for await (const items of laterPages(client, wide, first.total, limit)) {
      if (turn !== latest) return undefined;
      sources.push(...items);
    }
    if (turn !== latest) return undefined;
    known = state;
    return {
      categories: uniqueTrimmedList(sources.map(({ category }) => category)),
      rankTypes: uniqueTrimmedList(sources.map(({ rankType }) => rankType)),
    };
  };
}
