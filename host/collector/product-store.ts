import path from 'node:path';
import { fieldsOf, listOf } from '../bridge/read-arguments.ts';
import { type JsonStore, jsonStore } from '../files/json-store.ts';
import { localNumber } from './product-fields.ts';
import type { CollectorSession, HotCollectorSessionSnapshot } from './session.ts';

export type CloudSyncStatus = 'pending' | 'success' | 'failed';

/** One delivery of the extension, or several under the same id. The names are those of the file. */
export interface HotProductBatchRecord {
  id: string;
  /** Products refer to it. */
  batch_id: string;
  /** The sender's id, which the cloud knows too. */
  client_batch_id: string;
  batch_time: string;
  platform: string;
  rank_type: string;
  category: string;
  source_page: string;
  page_url: string;
  item_count: number;
  inserted_count: number;
  duplicate_count: number;
  skipped_count: number;
  created_at: string;
  updated_at: string;
  cloud_sync_status: CloudSyncStatus;
  cloud_message: string;
  cloud_inserted_count: number;
  cloud_duplicate_count: number;
  cloud_skipped_count: number;
  cloud_batch_ids: string[];
  cloud_synced_at?: string;
}

export interface HotProductRecord {
  id: string;
  batch_id: string;
  rank: string;
  title: string;
  product_url: string;
  rank_type: string;
  category: string;
  category_path: string;
  brand_type: string;
  first_on_list: boolean;
  first_listed: boolean;
  image_url: string;
  price_range: string;
  shop_name: string;
  gmv_range: string;
  sales_range: string;
  conversion_rate: string;
  extra_metric: string;
  page_url: string;
  source_page: string;
  captured_at: string;
  created_at: string;
  filter_snapshot: unknown;
}

/** All that was collected on this computer, for whichever account; the newest comes first. Never changed in place. */
export interface HotProductStore {
  readonly nextBatchId: number;
  readonly nextProductId: number;
  readonly batches: readonly HotProductBatchRecord[];
  readonly products: readonly HotProductRecord[];
}

const emptyHotProductStore = (): HotProductStore => ({ nextBatchId: 1, nextProductId: 1, batches: [], products: [] });

export interface ProductLibrary {
  /** Fails when the file exists but can't be read. */
  readHotProductStore(): Promise<HotProductStore>;
  /**
   * Changes follow one another, so none loses what another did. `work` answers the new store, or the old one when there is
   * nothing to write, and a result. Fails when the session has gone stale; then the file stays as it was.
   */
  changeHotProductStore<Result>(
    snapshot: HotCollectorSessionSnapshot | undefined,
    work: (store: HotProductStore) => readonly [HotProductStore, Result],
  ): Promise<Result>;
}

export function openProductLibrary(userData: string, session: CollectorSession): ProductLibrary {
  const hotProductsLocalStorePath = path.join(userData, 'hot_products_local_v1.json');
  const file: JsonStore<HotProductStore> = jsonStore(hotProductsLocalStorePath, storedProducts, emptyHotProductStore);
  return {
    readHotProductStore: file.read,
    changeHotProductStore: (given, work) =>
      file.replace(async (store, save) => {
        const snapshot = given ?? session.captureHotCollectorSession();
        const check = () => session.assertHotCollectorSessionCurrent(snapshot);
        check();
        const [next, result] = work(store);
        if (next !== store) await save(next, check);
        return result;
      }),
  };
}

/** Undefined for what isn't a record: such a file is kept aside as a damaged one. */
function storedProducts(value: unknown): HotProductStore | undefined {
  if (typeof value !== 'object' || value === null || Array.isArray(value)) return undefined;
  const { nextBatchId, nextProductId, batches, products } = fieldsOf(value);
  return {
    nextBatchId: Math.max(1, localNumber(nextBatchId, 1)),
    nextProductId: Math.max(1, localNumber(nextProductId, 1)),
    batches: listOf(batches).map(fieldsOf) as unknown as HotProductBatchRecord[],
    products: listOf(products).map(fieldsOf) as unknown as HotProductRecord[],
  };
}

/** A batch answers to each of its three ids. The extension may have called its batch by the number of another one. */
export const findBatch = ({ batches }: HotProductStore, id: string): HotProductBatchRecord | undefined =>
  batches.find((batch) => batch.id === id) ??
  batches.find((batch) => batch.batch_id === id) ??
  batches.find((batch) => batch.client_batch_id === id);

type Batch = Pick<HotProductBatchRecord, 'batch_id'>;

/** The products of each batch, by the list that holds them: a pull asks for those of a thousand batches. */
const ofBatches = new WeakMap<HotProductStore['products'], Map<string, HotProductRecord[]>>();

function productsByBatch({ products }: HotProductStore) {
  const known = ofBatches.get(products);
  if (known) return known;
  const batches = new Map<string, HotProductRecord[]>();
  for (const product of products) {
    const others = batches.get(product.batch_id);
    if (others) others.push(product);
    else batches.set(product.batch_id, [product]);
  }
  ofBatches.set(products, batches);
  return batches;
}

export const productsOf = (store: HotProductStore, { batch_id }: Batch): readonly HotProductRecord[] =>
  productsByBatch(store).get(batch_id) ?? [];

/** All products once new ones of a batch have come. */
export function withProducts(
  store: HotProductStore,
  batch: Batch,
  added: readonly HotProductRecord[],
): HotProductStore['products'] {
  const products = [...added, ...store.products];
  const batches = productsByBatch(store);
  batches.set(batch.batch_id, [...added, ...productsOf(store, batch)]);
  // Handed on to the new list: to go through all of it again would take as long as the rest of a pull.
  ofBatches.delete(store.products);
  ofBatches.set(products, batches);
  return products;
}

export function withBatch(store: HotProductStore, changed: HotProductBatchRecord): HotProductStore {
  const batches = store.batches.map((batch) => (batch.batch_id === changed.batch_id ? changed : batch));
  return { ...store, batches };
}
