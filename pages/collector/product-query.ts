/**
 * Turns product filters into request parameters and into the address of an export. The export
 * reuses the same parameter builder with paging off, so filters mean the same in both and page and
 * limit stay out of the export.
 */
export const hotProductMaxPageSize = 100;
/** Rows of the table, and the default of a query. */
export const hotProductTablePageSize = 50;
export const hotProductLocalFetchPageSize = 100;
/** The page sorts at most so many products itself. */
export const hotProductLocalSortLimit = 2_000;
export const hotProductExportPageSize = 100;

export interface HotProductQuery {
  timeRange?: 'today' | 'yesterday' | '7d' | '30d' | 'custom';
  /** YYYY-MM-DD, with "custom" only. */
  startDate?: string;
  endDate?: string;
  categories?: readonly string[];
  /** Counts only without `categories`. */
  category?: string;
  rankType?: string;
  /**
   * The text 'false' is not empty, so it is sent as a filter; '' is dropped.
   */
  firstOnList?: '' | 'true' | 'false';
  keyword?: string;
  shopKeyword?: string;
  batchId?: string;
  sortBy?: string;
  sortOrder?: 'asc' | 'desc';
  /** From 1. */
  page?: number;
  limit?: number;
}

/** Some filters go under two names: host and cloud know one each. */
export function hotProductQueryParams(query: HotProductQuery, isPaged = true): URLSearchParams {
  const params = new URLSearchParams();
  // Undefined and blank values add nothing, so callers may pass filters unchecked.
  const add = (value: string | undefined, ...names: string[]) => {
    const text = value?.trim();
    if (text) for (const name of names) params.append(name, text);
  };
  if (isPaged) {
    // A limit of 0 counts as unset and gives 50; then 500 is cut to 100 and -3 raised to 1.
    const limit = query.limit || hotProductTablePageSize;
    add(String(Math.min(hotProductMaxPageSize, Math.max(1, limit))), 'limit');
    add(String(Math.max(1, query.page || 1)), 'page');
  }
  add(query.timeRange, 'time_range');
  // Dates are sent whatever timeRange says; pairing them with "custom" is up to the caller.
  add(query.startDate, 'start_date');
  add(query.endDate, 'end_date');
  // Blanks go before the count below: [' 女装 ', '童装', ''] counts as two, and a list of blanks falls
  // back to `category`.
  const categories = (query.categories ?? []).map((category) => category.trim()).filter(Boolean);
  if (categories.length > 1) add(categories.join(','), 'categories');
  for (const category of categories.length > 0 ? categories : [query.category]) add(category, 'category');
  add(query.rankType, 'rank_type');
  add(query.firstOnList, 'first_on_list');
  add(query.keyword, 'keyword', 'q');
  add(query.shopKeyword, 'shop_keyword');
  add(query.batchId, 'batch_id');
  add(query.sortBy, 'sort_by', 'sort');
  add(query.sortOrder, 'sort_order', 'order');
  return params;
}

export function hotProductExportUrl(base: string, query: HotProductQuery, format: 'csv' | 'json'): string {
  const params = hotProductQueryParams(query, false);
  params.append('format', format);
  // The template turns the parameters into encoded text.
  return `${base.replace(/\/+$/, '')}/client/hot-products/export?${params}`;
}
