/*
 * Answers a delivery from the extension in one of two ways. receiveBatch stores the body, uploads
 * it under a settled id, notes the outcome on the stored batch and replies 200 even if the upload
 * failed. receiveForCloud hands the body straight to the cloud sync and derives the reply's status
 * from the outcome. Both work for the session snapshot they were given and check it again after
 * their waits, before going on or replying.
 */
import type { IncomingMessage } from 'node:http';
import { fieldsOf } from '../bridge/read-arguments.ts';
import { maskedSellerMessage } from '../text/error-text.ts';
import {
  cloudCounts,
  cloudStatus,
  markHotProductBatchCloudSyncFailed,
  markHotProductBatchCloudSyncResult,
} from './batch-outcome.ts';
import { BridgeRefusal, type BridgeReply, readDelivery, rejectIfStale } from './bridge-checks.ts';
import type { Collector } from './collector.ts';
import { localNumber, localString } from './product-fields.ts';
import type { HotProductBatchRecord } from './product-store.ts';
import { senderBatchId } from './read-delivery.ts';
import { saveLocalHotProductBatch } from './save-batch.ts';
import { type HotCollectorSessionSnapshot, withBridgeLocalFields } from './session.ts';
import {
  CloudRefusal,
  type CloudSyncResult,
  cloudSyncFailureMessage,
  noChunks,
  syncHotProductBatchToCloud,
  trySyncHotProductBatchToCloud,
} from './upload-batch.ts';

/** Keeps a delivery on this computer and sends it to the cloud. It succeeds once it is kept, whatever the cloud does. */
export async function receiveBatch(
  collector: Collector,
  request: IncomingMessage,
  snapshot: HotCollectorSessionSnapshot,
): Promise<BridgeReply> {
  const body = await readDelivery(collector, request, snapshot, {
    tooLarge: '本地爆款库单次同步内容过大，请减少本次同步数据后重试',
    invalid: '爆款采集同步数据格式错误，请更新插件后重试',
  });
  const saved = await saveLocalHotProductBatch(collector, body, snapshot).catch((error) => {
    // Saving also throws when the session changed meanwhile. Checking for that first keeps a
    // change of account from being reported as a failed write with status 500.
    rejectIfStale(collector, snapshot);
    console.error('[hot-collector-bridge] the batch could not be stored', error);
    const message = `本地爆款库写入失败：${maskedSellerMessage(error, '未知错误')}`;
    throw new BridgeRefusal(500, withBridgeLocalFields({ detail: 'local_hot_product_write_failed', message }));
  });
  rejectIfStale(collector, snapshot);

  // Both id fields are overwritten with one id, since a nameless delivery got its name only while
  // it was saved. A later retry prefers the stored client_batch_id too, so the cloud sees the same
  // batch under the same name.
  const id = saved.client_batch_id || senderBatchId(body) || saved.batch_id;
  const source = { ...fieldsOf(body), client_batch_id: id, batch_id: id };
  const result = await trySyncHotProductBatchToCloud(collector, source, { snapshot, localBatchId: saved.batch_id });
  // This comes before the outcome is noted, so an upload that ended under another session writes
  // nothing to the batch here.
  rejectIfStale(collector, snapshot);

  const target = { batchId: saved.batch_id, snapshot };
  if (result.ok) {
    await markHotProductBatchCloudSyncResult(collector, target, result);
  } else {
    await markHotProductBatchCloudSyncFailed(collector, target, result, saved.batch);
  }
  rejectIfStale(collector, snapshot);
  return { status: 200, record: buildHotCollectorBridgeBatchResponse(saved, result) };
}

interface SavedCounts {
  batch: HotProductBatchRecord;
  local_inserted_count: number;
  local_duplicate_count: number;
  local_skipped_count: number;
}

/**
 * The counts are those of this delivery alone, while local_batch carries the totals of the batch.
 * If the result has no chunk details, an empty set is sent with only its count filled from
 * chunk_count.
 */
function buildHotCollectorBridgeBatchResponse(saved: SavedCounts, result: CloudSyncResult) {
  const { batch, local_inserted_count, local_duplicate_count, local_skipped_count } = saved;
  return withBridgeLocalFields({
    ok: true,
    batch_id: localString(batch.batch_id, 120),
    client_batch_id: localString(batch.client_batch_id, 120),
    local_inserted_count,
    local_duplicate_count,
    local_skipped_count,
    ...cloudCounts(result),
    cloud_sync_status: cloudStatus(result),
    cloud_message: localString(result.message, 300),
    chunks: result.chunks ?? { ...noChunks, count: localNumber(result.chunk_count) },
    local_batch: batch,
    cloud_sync: result,
  });
}

/** Keeps a delivery and sends it to the cloud; here the cloud's answer decides. */
export async function receiveForCloud(
  collector: Collector,
  request: IncomingMessage,
  snapshot: HotCollectorSessionSnapshot,
): Promise<BridgeReply> {
  const body = await readDelivery(collector, request, snapshot, {
    tooLarge: '云端同步内容过大，请减少本次同步数据后重试',
    invalid: '云端同步数据格式错误，请更新插件后重试',
  });
  try {
    const result = await syncHotProductBatchToCloud(collector, body, { snapshot });
    rejectIfStale(collector, snapshot);
    return { status: result.ok ? 200 : 400, record: result };
  } catch (error) {
    rejectIfStale(collector, snapshot);
    // A refusal passes on the cloud's own status, so 401 stays 401; one with status 0 becomes 502.
    // Other errors give 500.
    const status = error instanceof CloudRefusal ? error.status || 502 : 500;
    const record = withBridgeLocalFields({ detail: 'cloud_sync_failed', message: cloudSyncFailureMessage(error) });
    return { status, record };
  }
}
