/*
 * Merges a delivery into the local library, either as a new batch or into the one it names.
 * saveLocalHotProductBatch lets the library run addBatch on the current store, and addBatch
 * returns the next store together with a summary for the caller. Items without a usable link are
 * skipped, and links the batch already holds are counted as duplicates. The store passed in is not
 * changed; new lists and records take the place of the old ones.
 */
import { uniqueStamp } from '../text/file-stamp.ts';
import { hotProductPayloadItems, productLink } from './product-fields.ts';
import {
  type HotProductBatchRecord,
  type HotProductRecord,
  type HotProductStore,
  type ProductLibrary,
  productsOf,
  withProducts,
} from './product-store.ts';
import { noteInCloud } from './products-in-cloud.ts';
import { defaultPlatform, readBatch, readProduct, type SentBatch } from './read-delivery.ts';
import type { CollectorSession, HotCollectorSessionSnapshot } from './session.ts';

const keptForCloud = '本地数据已保留，等待同步云端';

/**
 * The counts appear under several names with equal values and concern this delivery only. Totals
 * over all deliveries are in `batch`, and item_count is the number of products the batch now
 * holds.
 */
interface SavedBatch {
  ok: true;
  storage_mode: 'local';
  batch_id: string;
  client_batch_id: string;
  inserted: number;
  duplicates: number;
  skipped: number;
  inserted_count: number;
  duplicate_count: number;
  skipped_count: number;
  local_inserted_count: number;
  local_duplicate_count: number;
  local_skipped_count: number;
  item_count: number;
  batch: HotProductBatchRecord;
  /** The batch was there before. */
  duplicate_batch: boolean;
  /** The batch as it was before. */
  earlier: HotProductBatchRecord | undefined;
}

/** Keeps one delivery on this computer. */
export async function saveLocalHotProductBatch(
  { library, session }: { library: ProductLibrary; session: CollectorSession },
  payload: unknown,
  snapshot: HotCollectorSessionSnapshot = session.captureHotCollectorSession(),
): Promise<SavedBatch> {
  const saved = await library.changeHotProductStore(snapshot, (store) => addBatch(store, payload, snapshot));
  session.assertHotCollectorSessionCurrent(snapshot);
  return saved;
}

/** The store with the delivery in it. */
export function addBatch(
  store: HotProductStore,
  payload: unknown,
  snapshot: HotCollectorSessionSnapshot,
): readonly [HotProductStore, SavedBatch] {
  const now = new Date().toISOString();
  const sent = readBatch(payload);
  // A delivery may name a batch by its client id or by its local batch_id. Without a name it
  // carries a fresh stamp and so begins a new batch.
  const known = store.batches.find((batch) => [batch.client_batch_id, batch.batch_id].includes(sent.client_batch_id));
  const batch = known ? continued(known, sent, now) : begun(store.nextBatchId, sent, now);

  const stored = known ? productsOf(store, known) : [];
  // With what comes now it may count as waiting, and would no longer tell.
  if (known?.cloud_sync_status === 'success') noteInCloud(stored, snapshot);
  // Only links of this batch are compared, so the same product may be stored again under another
  // batch.
  const links = new Set(stored.map(({ product_url }) => product_url.toLowerCase()));
  const added: HotProductRecord[] = [];
  const counts = { inserted: 0, duplicates: 0, skipped: 0 };
  for (const item of hotProductPayloadItems(payload)) {
    const link = productLink(item);
    if (!link) {
      counts.skipped += 1;
    } else if (links.has(link.toLowerCase())) {
      counts.duplicates += 1;
    } else {
      // Noted at once, so that a repeat within the same delivery counts too: a, A, b gives 2
      // inserted and 1 duplicate.
      links.add(link.toLowerCase());
      // Ids run on from the store's counter: with nextProductId 3, two new products get 3 and 4,
      // and the counter moves to 5 below.
      added.push(readProduct(item, link, { batch, sent, id: String(store.nextProductId + added.length), now }));
    }
  }
  counts.inserted = added.length;

  const { inserted, duplicates, skipped } = counts;
  const hasNew = inserted > 0;
  // Totals grow by this delivery's counts: 2 stored products and 1 new one give item_count 3. A
  // batch stays 'success' only if nothing new came. Otherwise it is 'pending', even after a failed
  // upload and a delivery of duplicates alone, which keeps the earlier message. A missing rank
  // type or category is taken from the first added product.
  const changed: HotProductBatchRecord = {
    ...batch,
    rank_type: batch.rank_type || (added[0]?.rank_type ?? ''),
    category: batch.category || (added[0]?.category_path ?? ''),
    item_count: stored.length + inserted,
    inserted_count: batch.inserted_count + inserted,
    duplicate_count: batch.duplicate_count + duplicates,
    skipped_count: batch.skipped_count + skipped,
    cloud_sync_status: batch.cloud_sync_status === 'success' && !hasNew ? 'success' : 'pending',
    cloud_message: hasNew ? keptForCloud : batch.cloud_message || keptForCloud,
  };
  // A known batch keeps its place in the list, while a new one goes to the front and uses up a
  // batch id. The comparison by identity works because `known` was found in this same list.
  const next: HotProductStore = {
    nextBatchId: store.nextBatchId + (known ? 0 : 1),
    nextProductId: store.nextProductId + inserted,
    batches: known ? store.batches.map((one) => (one === known ? changed : one)) : [changed, ...store.batches],
    products: hasNew ? withProducts(store, changed, added) : store.products,
  };
  const saved: SavedBatch = {
    ok: true,
    storage_mode: 'local',
    batch_id: changed.batch_id,
    client_batch_id: changed.client_batch_id,
    ...counts,
    inserted_count: inserted,
    duplicate_count: duplicates,
    skipped_count: skipped,
    local_inserted_count: inserted,
    local_duplicate_count: duplicates,
    local_skipped_count: skipped,
    item_count: changed.item_count,
    batch: changed,
    duplicate_batch: known !== undefined,
    earlier: known,
  };
  return [next, saved];
}

/**
 * The filter settings are left out of the batch record; products carry them instead. Counts begin
 * at zero because addBatch adds the delivery's numbers afterwards.
 */
function begun(id: number, { filter_snapshot: _, ...sent }: SentBatch, now: string): HotProductBatchRecord {
  return {
    id: String(id),
    batch_id: `local_hpb_${uniqueStamp()}`,
    client_batch_id: sent.client_batch_id,
    batch_time: sent.batch_time || now,
    platform: sent.platform || defaultPlatform,
    rank_type: sent.rank_type,
    category: sent.category,
    source_page: sent.source_page,
    page_url: sent.page_url,
    item_count: 0,
    inserted_count: 0,
    duplicate_count: 0,
    skipped_count: 0,
    created_at: now,
    updated_at: now,
    cloud_sync_status: 'pending',
    cloud_message: keptForCloud,
    cloud_inserted_count: 0,
    cloud_duplicate_count: 0,
    cloud_skipped_count: 0,
    cloud_batch_ids: [],
  };
}

/**
 * Ids, creation time, counts and cloud state stay as they were, even if the delivery used the
 * batch's other name. Newly sent values win over stored ones, and empty ones leave them alone.
 * source_page needs no such fallback, since readBatch fills it with a default.
 */
const continued = (known: HotProductBatchRecord, sent: SentBatch, now: string): HotProductBatchRecord => ({
  ...known,
  batch_time: sent.batch_time || known.batch_time || now,
  platform: sent.platform || known.platform || defaultPlatform,
  rank_type: sent.rank_type || known.rank_type,
  category: sent.category || known.category,
  source_page: sent.source_page,
  page_url: sent.page_url || known.page_url,
  updated_at: now,
});
