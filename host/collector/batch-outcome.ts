/*
 * Turns the reply to a cloud upload, retry or pull into new fields on a stored batch. The reply is
 * first narrowed to one of three states, then a fresh record is built from the old one and that
 * state. The two mark functions do this inside `changeHotProductStore`, finding the batch by id in
 * the store handed to the callback, so they work on the batch as it is then and not on an earlier
 * copy.
 */
import { listOf } from '../bridge/read-arguments.ts';
import { cloudResultCount } from './cloud-request.ts';
import type { Collector } from './collector.ts';
import { localString } from './product-fields.ts';
import { type CloudSyncStatus, findBatch, type HotProductBatchRecord, withBatch } from './product-store.ts';
import { isWholeInCloud } from './products-in-cloud.ts';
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
  // A status text in the reply outweighs `ok`. A reply with `ok: true` and no status gives
  // 'success', while `ok: true` beside an unknown status such as 'partial' ends as 'failed' on the
  // next line.
  const status = localString(cloud_sync_status, 30) || (ok === true ? 'success' : 'failed');
  return status === 'success' || status === 'pending' ? status : 'failed';
}

/** The batch after an upload, a retry or a pull. */
export function withCloudResult(batch: HotProductBatchRecord, result: Outcome): HotProductBatchRecord {
  const now = new Date().toISOString();
  const status = cloudStatus(result);
  // Only a success writes `cloud_synced_at`. Otherwise the spread keeps the older time, which
  // `markHotProductBatchCloudSyncFailed` compares.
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
  // A message that already says the local data is kept stays as it is, so the notice doesn't
  // appear twice.
  const message = localString(failure.message, 500);
  return {
    ...batch,
    updated_at: new Date().toISOString(),
    cloud_sync_status: failure.cloud_sync_status === 'pending' ? 'pending' : 'failed',
    cloud_message: message.includes('本地数据已保留') ? message : `${message}，${keptForRetry}`,
  };
}

type Target = { batchId: string; snapshot: HotCollectorSessionSnapshot };

export const markHotProductBatchCloudSyncResult = (
  { library }: Collector,
  { batchId, snapshot }: Target,
  result: Outcome,
): Promise<void> =>
  library.changeHotProductStore(snapshot, (store) => {
    const batch = findBatch(store, batchId);
    // The batch may have been deleted while the request ran; the store then goes back as it came.
    if (!batch) return [store, undefined];
    // A successful upload may have covered only some of the batch's products. While others aren't
    // in the cloud yet, the batch is 'pending', and the emptied message makes `withCloudResult`
    // fall back to the retry notice instead of the service's words of success.
    const isPart = cloudStatus(result) === 'success' && !isWholeInCloud(store, batch, snapshot);
    const outcome = isPart ? { ...result, cloud_sync_status: 'pending', message: '' } : result;
    return [withBatch(store, withCloudResult(batch, outcome)), undefined];
  });

/** `kept` is the batch as the delivery left it. Others may have brought all of it to the cloud since. */
export const markHotProductBatchCloudSyncFailed = (
  { library }: Collector,
  { batchId, snapshot }: Target,
  failure: Outcome,
  kept: HotProductBatchRecord,
): Promise<void> =>
  library.changeHotProductStore(snapshot, (store) => {
    const batch = findBatch(store, batchId);
    // A success with another `cloud_synced_at` than `kept` has came from a different delivery, so
    // this failure must not overwrite it. With the same time, the success is the old one and the
    // failure is recorded.
    const isWhole = batch?.cloud_sync_status === 'success' && batch.cloud_synced_at !== kept.cloud_synced_at;
    return [batch && !isWhole ? withBatch(store, withCloudFailure(batch, failure)) : store, undefined];
  });
