import type { CollectorBridgeState } from '../../bridge/collector.ts';
import type { HotProduct, HotProductBatch } from './collector-records.ts';
import { type HotProductQuery, hotProductLocalSortLimit, hotProductTablePageSize } from './product-query.ts';
import { todayDateText } from './product-texts.ts';
import type { FilterChoices } from './read-products.ts';

/** What the seller has set above the table. */
export interface LibraryFilters {
  timeRange: NonNullable<HotProductQuery['timeRange']>;
  /** Both count with "custom" only. */
  startDate: string;
  endDate: string;
  categories: string[];
  rankType: string;
  firstOnList: '' | 'true' | 'false';
  keyword: string;
  shopKeyword: string;
  /** Kept whole: with other days the chosen one drops out of the list. */
  batch: HotProductBatch | undefined;
}

export interface LibraryView {
  /** The server for the browser extension; undefined while its state isn't known. */
  bridge: CollectorBridgeState | undefined;
  batches: HotProductBatch[];
  rows: HotProduct[];
  openProduct: HotProduct | undefined;
  filters: LibraryFilters;
  choices: FilterChoices;
  page: number;
  total: number;
  sortBy: string;
  sortOrder: 'asc' | 'desc';
  status: string;
  hasFailed: boolean;
  /** Loads and actions under way. */
  running: number;
  readFailed: boolean;
  /** The first load doesn't try once more what has failed. */
  pull: 'waiting' | 'running' | 'done' | 'failed';
}

export const firstView = (): LibraryView => ({
  bridge: undefined,
  batches: [],
  rows: [],
  openProduct: undefined,
  filters: {
    timeRange: '7d',
    startDate: todayDateText(),
    endDate: todayDateText(),
    categories: [],
    rankType: '',
    firstOnList: '',
    keyword: '',
    shopKeyword: '',
    batch: undefined,
  },
  choices: { categories: [], rankTypes: [] },
  page: 1,
  total: 0,
  sortBy: 'captured_at',
  sortOrder: 'desc',
  status: '',
  hasFailed: false,
  running: 0,
  readFailed: false,
  pull: 'waiting',
});

/** First and last day of each named range, counted from today. */
const namedDays = { today: [0, 0], yesterday: [-1, -1], '7d': [-6, 0], '30d': [-29, 0] } as const;

/** The same filters by their dates: named days move on at midnight. */
export function withDates(filters: LibraryFilters): LibraryFilters {
  if (filters.timeRange === 'custom') return filters;
  const now = new Date();
  const [startDate, endDate] = namedDays[filters.timeRange].map((day) =>
    todayDateText(new Date(now.getFullYear(), now.getMonth(), now.getDate() + day)),
  ) as [string, string];
  return { ...filters, timeRange: 'custom', startDate, endDate };
}

/** The query for this computer's library. */
export function localQuery({ filters, sortBy, sortOrder }: LibraryView, page: number): HotProductQuery {
  const { batch, startDate, endDate, ...rest } = filters;
  return {
    ...rest,
    ...(rest.timeRange === 'custom' && { startDate, endDate }),
    batchId: batch?.batchId ?? '',
    sortBy,
    sortOrder,
    page,
    limit: hotProductTablePageSize,
  };
}

/** The same for the cloud, which knows the chosen batch by another name. */
export const cloudQuery = (view: LibraryView, page: number): HotProductQuery => ({
  ...localQuery(view, page),
  batchId: view.filters.batch?.clientBatchId ?? '',
});

export const pendingCount = (batches: readonly HotProductBatch[]): number =>
  batches.filter(({ cloudSyncStatus }) => ['pending', 'failed'].includes(cloudSyncStatus)).length;

/** Pages of the table; it ends where the sorted products end. */
export const pageCount = (total: number): number =>
  Math.max(1, Math.ceil(Math.min(total, hotProductLocalSortLimit) / hotProductTablePageSize));
