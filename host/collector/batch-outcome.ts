import { listOf } from '../bridge/read-arguments.ts';
import { cloudResultCount } from './cloud-request.ts';
import type { Collector } from './collector.ts';
import { localString } from './product-fields.ts';
import {
  type CloudSyncStatus,
  findBatch,
  type HotProductBatchRecord,
  type HotProductStore,
  productsOf,
  withBatch,
} from './product-store.ts';
import type { HotCollectorSessionSnapshot } from './session.ts';

const keptForRetry = '本地数据已保留，可手动重试云端同步';

type Outcome = Record<string, unknown>;

/** The counts of the cloud. Older replies call them by shorter names. */
export const cloudCounts = (result: Outcome) => ({
  cloud_inserted_count: cloudResultCount(result, ['cloud_inserted_count', 'inserted_count', 'inserted']),
  cloud_duplicate_count: cloudResultCount(result, ['cloud_duplicate_count', 'duplicate_count', 'duplicates']),
  cloud_skipped_count: cloudResultCount(result, ['cloud_skipped_count', 'skipped_count', 'skipped']),
});

export function cloudStatus({ cloud_sync_status, ok }: Outcome): CloudSyncStatus {
  const status = localString(cloud_sync_status, 30) || (ok === true ? 'success' : 'failed');
  return status === 'success' || status === 'pending' ? status : 'failed';
}

/** The batch after an upload, a retry or a pull. */
export function withCloudResult(batch: HotProductBatchRecord, result: Outcome): HotProductBatchRecord {
  const now = new Date().toISOString();
  const status = cloudStatus(result);
  const isDone = status === 'success';
  return {
    ...batch,
    updated_at: now,
    cloud_sync_status: status,
    cloud_message: localString(result.message, 300) || (isDone ? '云端同步成功' : keptForRetry),
    ...cloudCounts(result),
    cloud_batch_ids: listOf(result.cloud_batch_ids)
      .map((id) => localString(id, 120))
      .filter(Boolean),
    ...(isDone && { cloud_synced_at: now }),
  };
}

/** The batch after a delivery that did not reach the cloud. What is known of earlier uploads stays. */
function withCloudFailure(batch: HotProductBatchRecord, failure: Outcome): HotProductBatchRecord {
  const message = localString(failure.message, 500);
  return {
    ...batch,
    updated_at: new Date().toISOString(),
    cloud_sync_status: failure.cloud_sync_status === 'pending' ? 'pending' : 'failed',
    cloud_message: message.includes('本地数据已保留') ? message : `${message}，${keptForRetry}`,
  };
}

/**
 * Whether the cloud has all of a batch: it had the batch before, and now has these products as well, or these are all.
 * A batch may come in several deliveries, and one that failed must go on showing that it waits.
 */
export function isWholeInCloud(
  store: HotProductStore,
  batch: HotProductBatchRecord,
  earlier: HotProductBatchRecord | undefined,
  inCloud: readonly string[],
): boolean {
  if (earlier?.cloud_sync_status === 'success') return true;
  const links = new Set(inCloud.map((link) => link.toLowerCase()));
  return productsOf(store, batch).every(({ product_url }) => links.has(product_url.toLowerCase()));
}

type Target = { batchId: string; snapshot: HotCollectorSessionSnapshot };

/** `sent` are the links that reached the cloud, `earlier` is the batch as it was before they were stored. */
export const markHotProductBatchCloudSyncResult = (
  { library }: Collector,
  { batchId, snapshot }: Target,
  result: Outcome,
  { sent, earlier }: { sent: readonly string[]; earlier?: HotProductBatchRecord | undefined },
): Promise<void> =>
  library.changeHotProductStore(snapshot, (store) => {
    const batch = findBatch(store, batchId);
    if (!batch) return [store, undefined];
    const isPart = cloudStatus(result) === 'success' && !isWholeInCloud(store, batch, earlier, sent);
    const outcome = isPart ? { ...result, cloud_sync_status: 'pending', message: '' } : result;
    return [withBatch(store, withCloudResult(batch, outcome)), undefined];
  });

export const markHotProductBatchCloudSyncFailed = (
  { library }: Collector,
  { batchId, snapshot }: Target,
  failure: Outcome,
): Promise<void> =>
  library.changeHotProductStore(snapshot, (store) => {
    const batch = findBatch(store, batchId);
    return [batch ? withBatch(store, withCloudFailure(batch, failure)) : store, undefined];
  });
