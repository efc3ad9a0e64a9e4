/*
 * Carries the linked products of one batch from this computer to the cloud library. They are
 * stored locally first unless the caller names a stored batch, then cut into parts that are posted
 * one after another with the token of a single session snapshot. After each accepted part its
 * links are noted in the local store before the next part goes out, and the results of the parts
 * are summed at the end. One entry point throws when something fails; the other wraps it and turns
 * the failure into a result with zero counts.
 */
import { fieldsOf } from '../bridge/read-arguments.ts';
import { maskedSellerMessage } from '../text/error-text.ts';
import { maskText } from '../text/mask-text.ts';
import { refusalText } from './cloud-request.ts';
import type { Collector } from './collector.ts';
import { hotProductPayloadItems, localString, productLink } from './product-fields.ts';
import type { CloudSyncStatus } from './product-store.ts';
import { noteLinksInCloud } from './products-in-cloud.ts';
import { senderBatchId } from './read-delivery.ts';
import { saveLocalHotProductBatch } from './save-batch.ts';
import { type HotCollectorSessionSnapshot, hotCollectorCloudChunkSize, withBridgeLocalFields } from './session.ts';
import {
  buildCloudHotProductPayload,
  type ChunkResult,
  chunkHotCollectorItems,
  readChunkResult,
} from './upload-parts.ts';

/** What became of an upload; one that had nothing to send has no status. */
export interface CloudSyncResult {
  ok: boolean;
  cloud_sync_status?: CloudSyncStatus;
  detail?: string;
  message?: string;
  cloud_batch_ids: string[];
  chunks?: { count: number; size: number; results: ChunkResult[] };
  inserted_count: number;
  duplicate_count: number;
  skipped_count: number;
  /**
   * Lets results carry further fields, such as sync_mode or chunk_count, that are not declared
   * above.
   */
  [field: string]: unknown;
}

interface UploadOptions {
  /**
   * Captured at the start of the call if left out; a caller that passes one ties the upload to the
   * session it captured earlier.
   */
  snapshot?: HotCollectorSessionSnapshot;
  /** The stored batch; without one the payload is stored first. */
  localBatchId?: string;
}

/** The service has answered and taken nothing. */
export class CloudRefusal extends Error {
  readonly status: number;
  constructor(status: number, text: string) {
    super(text);
    this.status = status;
  }
}

const notLoggedIn = 'not_logged_in';
/**
 * One shared object for failed results, so its results array must not be changed in place.
 */
export const noChunks = { count: 0, size: hotCollectorCloudChunkSize, results: [] };

/**
 * Sends the products of a batch to the account's library in the cloud, part by part. A refused part ends the upload; the
 * next one sends all parts again, and the service leaves out what it has.
 */
export async function syncHotProductBatchToCloud(
  collector: Collector,
  payload: unknown,
  { snapshot = collector.session.captureHotCollectorSession(), localBatchId }: UploadOptions = {},
): Promise<CloudSyncResult> {
  // Run again before and after each request, because the session can change during an await while
  // the token and the notes still come from this snapshot.
  const check = () => collector.session.assertHotCollectorSessionCurrent(snapshot);
  check();
  // The message doubles as a signal: the wrapper below compares it with the same constant to
  // report 'pending' instead of 'failed'.
  if (!snapshot.token) throw new Error(notLoggedIn);
  const items = hotProductPayloadItems(payload);
  // Products without a link are neither stored nor sent here; they only raise the skipped count.
  // Of 5 items with 2 lacking a link, 3 go on and item_count is 3.
  const linked = items.filter(productLink);
  const withoutLink = items.length - linked.length;
  if (linked.length === 0) return noLinkedProducts(withoutLink);

  let source = fieldsOf(payload);
  let storedId = localBatchId ?? '';
  // Storing comes before the first request, so a failed upload leaves the products here for a
  // retry.
  if (localBatchId === undefined) {
    const saved = await saveLocalHotProductBatch(collector, { ...source, products: linked, items: linked }, snapshot);
    storedId = saved.batch_id;
    // Without an id in the source, the payload builder would make up a new one for each part.
    // Taking over the id from the local save keeps all parts under one batch.
    if (!senderBatchId(source)) {
      source = { ...source, client_batch_id: saved.client_batch_id, batch_id: saved.client_batch_id };
    }
  }

  const parts = chunkHotCollectorItems(linked);
  const results: ChunkResult[] = [];
  for (const [position, products] of parts.entries()) {
    check();
    const body = buildCloudHotProductPayload(source, products, { index: position + 1, count: parts.length });
    const reply = await collector.requestCloudJson('/client/hot-products/batches', snapshot.token, {
      method: 'POST',
      body,
    });
    check();
    // The throw leaves the loop: later parts are not sent, while the links of earlier parts have
    // already been noted.
    if (!reply.ok) {
      throw new CloudRefusal(reply.status, refusalText(reply.payload, `云端接口返回 HTTP ${reply.status}`));
    }
    results.push(readChunkResult(reply.payload, position + 1, products.length));
    // The store is read after each reply instead of being held across requests, and only the links
    // of the part just accepted are passed on.
    const store = await collector.library.readHotProductStore();
    noteLinksInCloud(store, { batch_id: storedId }, products.map(productLink), snapshot);
  }

  const sum = (key: 'inserted_count' | 'duplicate_count' | 'skipped_count') =>
    results.reduce((total, result) => total + result[key], 0);
  const inserted = sum('inserted_count');
  const duplicates = sum('duplicate_count');
  // If the service skipped 1 product in the first part and none in the second, and 2 had no link,
  // the total is 3.
  const skipped = sum('skipped_count') + withoutLink;
  // Parts that report the same id count once and empty ids drop out: 'b7', 'b7' and '' give just
  // 'b7'. The first id left becomes batch_id below; if there is none, the local id takes its
  // place.
  const cloudBatchIds = [...new Set(results.map((result) => result.cloud_batch_id).filter(Boolean))];
  return withBridgeLocalFields({
    ok: true,
    sync_mode: 'cloud',
    cloud_sync_status: 'success' as const,
    local_batch_id: localString(storedId, 120),
    batch_id: cloudBatchIds[0] ?? localString(storedId, 120),
    cloud_batch_ids: cloudBatchIds,
    chunks: { count: parts.length, size: hotCollectorCloudChunkSize, results },
    chunk_count: parts.length,
    cloud_inserted_count: inserted,
    cloud_duplicate_count: duplicates,
    cloud_skipped_count: skipped,
    inserted_count: inserted,
    duplicate_count: duplicates,
    skipped_count: skipped,
    item_count: linked.length,
  });
}

/** The same, but a failure comes back as a result: the products lie on this computer and can be sent later. */
export async function trySyncHotProductBatchToCloud(
  collector: Collector,
  payload: unknown,
  options: UploadOptions,
): Promise<CloudSyncResult> {
  try {
    return await syncHotProductBatchToCloud(collector, payload, options);
  } catch (error) {
    const isSignedOut = (error as Error).message === notLoggedIn;
    // The zero counts also apply when some parts were accepted before the failure; item_count
    // still covers all linked products of the payload.
    return withBridgeLocalFields({
      ok: false,
      sync_mode: 'cloud',
      detail: 'cloud_sync_failed',
      cloud_sync_status: isSignedOut ? ('pending' as const) : ('failed' as const),
      message: isSignedOut
        ? '请先登录Pelorin软件，本地数据已保留，登录后可手动重试云端同步'
        : `${cloudSyncFailureMessage(error)}，本地数据已保留，可手动重试云端同步`,
      chunks: noChunks,
      chunk_count: 0,
      cloud_inserted_count: 0,
      cloud_duplicate_count: 0,
      cloud_skipped_count: 0,
      inserted_count: 0,
      duplicate_count: 0,
      skipped_count: 0,
      item_count: hotProductPayloadItems(payload).filter(productLink).length,
      cloud_batch_ids: [],
    });
  }
}

export function cloudSyncFailureMessage(error: unknown): string {
  // A refusal carries the service's own text, which is masked and replaced by a general phrase if
  // nothing remains. Other errors take a separate path with its own fallback.
  const text =
    error instanceof CloudRefusal
      ? maskText(error.message) || '服务器接口异常'
      : maskedSellerMessage(error, '未知错误');
  return `云端同步失败：${text}`;
}

/**
 * Sets no cloud_sync_status, since no upload was tried. It can stand below its caller because it
 * is only called after the module has loaded.
 */
const noLinkedProducts = (skipped: number): CloudSyncResult =>
  withBridgeLocalFields({
    ok: false,
    detail: 'no_linked_products',
    message: '没有包含商品链接的数据，不会同步到云端',
    inserted_count: 0,
    duplicate_count: 0,
    skipped_count: skipped,
    item_count: 0,
    cloud_batch_ids: [],
  });
