/*
 * Uploads a batch from the local library again, rebuilding the delivery from its stored records.
 * The batch and its products are read under a session snapshot, sent if there are products, and
 * the outcome is written back to the batch before it is returned. The snapshot is checked after
 * each wait, so a change of account ends the retry with an error.
 */
import { markHotProductBatchCloudSyncResult } from './batch-outcome.ts';
import type { Collector } from './collector.ts';
import { findBatch, type HotProductBatchRecord, type HotProductRecord, productsOf } from './product-store.ts';
import { withBridgeLocalFields } from './session.ts';
import { type CloudSyncResult, noChunks, trySyncHotProductBatchToCloud } from './upload-batch.ts';

const nothingSent = {
  ok: false,
  cloud_sync_status: 'failed',
  cloud_inserted_count: 0,
  cloud_duplicate_count: 0,
  cloud_skipped_count: 0,
  chunks: noChunks,
} as const;

/** Sends a stored batch to the cloud again and notes what became of it. */
export async function retryLocalHotProductCloudSync(collector: Collector, batchId: string): Promise<unknown> {
  const { session, library } = collector;
  // Taken before the store is read, so that a change of session during the read is noticed too.
  const snapshot = session.captureHotCollectorSession();
  const store = await library.readHotProductStore();
  session.assertHotCollectorSessionCurrent(snapshot);
  const batch = findBatch(store, batchId);
  // There is no batch to note an outcome on, so this reply returns without touching the library.
  if (!batch) {
    return withBridgeLocalFields({ ...nothingSent, detail: 'batch_not_found', message: '采集批次不存在' });
  }

  const { batch_id, client_batch_id } = batch;
  const products = productsOf(store, batch);
  // An empty batch never reaches the cloud, but its failure is still noted on the batch below.
  const result: Partial<CloudSyncResult> =
    products.length > 0
      ? await trySyncHotProductBatchToCloud(collector, localHotProductBatchCloudPayload(batch, products), {
          snapshot,
          localBatchId: batch_id,
        })
      : { ...nothingSent, detail: 'no_local_products', message: '该批次没有可同步的商品，本地数据已保留' };
  session.assertHotCollectorSessionCurrent(snapshot);
  // The stored ids come after the result and replace any ids in it, so the caller gets the local
  // batch_id back.
  const reply = withBridgeLocalFields({ ...result, batch_id, client_batch_id });
  await markHotProductBatchCloudSyncResult(collector, { batchId: batch_id, snapshot }, reply);
  session.assertHotCollectorSessionCurrent(snapshot);
  return reply;
}

/** A stored batch in the form in which the extension would deliver it. */
function localHotProductBatchCloudPayload(batch: HotProductBatchRecord, products: readonly HotProductRecord[]) {
  const id = batch.client_batch_id || batch.batch_id;
  // Either category field stands in for the other when one is empty. The first-listing flag uses
  // ?? instead of ||, so a stored false is sent as false and not replaced by first_listed.
  const items = products.map((product) => ({
    image_url: product.image_url,
    rank: product.rank,
    title: product.title,
    product_url: product.product_url,
    shop_name: product.shop_name,
    price_range: product.price_range,
    gmv_range: product.gmv_range,
    sales_range: product.sales_range,
    conversion_rate: product.conversion_rate,
    category: product.category || product.category_path,
    category_path: product.category_path || product.category,
    rank_type: product.rank_type,
    first_on_list: product.first_on_list ?? product.first_listed,
    captured_at: product.captured_at,
    page_url: product.page_url,
    source_page: product.source_page,
    filter_snapshot: product.filter_snapshot,
  }));
  // The same list goes out under two names, `products` and `items`, and product_count is its
  // length.
  return {
    batch_id: id,
    client_batch_id: id,
    batch_time: batch.batch_time || batch.created_at,
    platform: batch.platform,
    rank_type: batch.rank_type,
    category: batch.category,
    product_count: items.length,
    source_page: batch.source_page,
    page_url: batch.page_url,
    products: items,
    items,
  };
}
