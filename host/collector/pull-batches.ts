/*
 * Brings the account's cloud batches into the local library, one page of batches at a time. For
 * each batch on a page the products are fetched in full, then the whole page is merged in a single
 * change of the store, and its counts join the running list from which the reply is made. One
 * session snapshot, taken at the start, goes along through all requests and writes, so a pull does
 * not carry on under another sign-in. Batches that are still partly missing in the cloud keep
 * their earlier sync state.
 */
import { maskText } from '../text/mask-text.ts';
import { withCloudResult } from './batch-outcome.ts';
import {
  cloudHotProductBatchTime,
  cloudHotProductBatchToLocalPayload,
  cloudHotProductQueryBatchId,
  cloudHotProductStableBatchId,
} from './cloud-batch.ts';
import { cloudHotProductQueryParams, hotCollectorArrayFromPayload, readCloudPages } from './cloud-pages.ts';
import { refusalText } from './cloud-request.ts';
import type { Collector } from './collector.ts';
import { type HotProductStore, withBatch } from './product-store.ts';
import { isWholeInCloud, noteLinksInCloud } from './products-in-cloud.ts';
import { addBatch } from './save-batch.ts';
import { type HotCollectorSessionSnapshot, withBridgeLocalFields } from './session.ts';

const batchPageSize = 100;
const productPageSize = 200;

/**
 * The outcome for one cloud batch. `batch_id` is the library's id when the batch was stored; for
 * an empty one, which is not stored, it is the cloud's id.
 */
interface PulledBatch {
  batch_id: string;
  cloud_batch_id?: string;
  local_inserted_count: number;
  local_duplicate_count: number;
  local_skipped_count: number;
  product_count: number;
  status: 'success' | 'empty';
}

/** The batch list was refused. What was pulled before stays, and the seller learns how much that was. */
class RefusedList extends Error {}

/** Copies the account's batches in the cloud that match the page's filters into the library of this computer. */
export async function syncHotProductsFromCloudToLocal(collector: Collector, request: unknown): Promise<unknown> {
  const { session } = collector;
  const snapshot = session.captureHotCollectorSession();
  const pulled: PulledBatch[] = [];
  // Added up when called, so a reply after a failure counts what had been stored by then.
  const soFar = () => {
    const sum = (key: 'local_inserted_count' | 'local_duplicate_count' | 'local_skipped_count' | 'product_count') =>
      pulled.reduce((total, batch) => total + batch[key], 0);
    return {
      local_inserted_count: sum('local_inserted_count'),
      local_duplicate_count: sum('local_duplicate_count'),
      local_skipped_count: sum('local_skipped_count'),
      batch_count: pulled.length,
      product_count: sum('product_count'),
      batches: pulled,
    };
  };
  if (!snapshot.token) {
    const message = '请先登录Pelorin软件';
    const failure = { ok: false, detail: 'not_logged_in', message, cloud_to_local_sync_status: 'pending' };
    return withBridgeLocalFields({ ...failure, ...soFar() });
  }

  try {
    // A page is stored before the loop asks for the next, so a list refused on page 3 leaves pages
    // 1 and 2 in the library.
    for await (const batches of cloudBatches(collector, request, snapshot)) {
      await pullBatches(collector, request, batches, snapshot, pulled);
    }
  } catch (error) {
    // Other failures, such as a refused product list or a stale session, go on to the caller
    // without the counts.
    if (!(error instanceof RefusedList)) throw error;
    const message = `云端数据同步到本地失败：${maskText(error.message)}`;
    const failure = { ok: false, detail: 'cloud_to_local_sync_failed', message, cloud_to_local_sync_status: 'failed' };
    return withBridgeLocalFields({ ...failure, ...soFar() });
  }

  const counts = soFar();
  // Skipped products don't count here: a pull in which all were skipped reports that there was
  // nothing new, though its batches are listed.
  const hasFound = counts.local_inserted_count + counts.local_duplicate_count > 0;
  return withBridgeLocalFields({
    ok: true,
    sync_mode: 'cloud_to_local',
    cloud_to_local_sync_status: 'success',
    message: hasFound ? `已从云端同步 ${counts.product_count} 条商品到本地` : '云端暂无需要同步到本地的新数据',
    ...counts,
  });
}

const cloudBatches = (collector: Collector, request: unknown, snapshot: HotCollectorSessionSnapshot) =>
  readCloudPages(batchPageSize, async (page) => {
    const params = cloudHotProductQueryParams(request, { page, limit: batchPageSize });
    const reply = await getWhileCurrent(collector, `/client/hot-products/batches?${params}`, snapshot);
    if (!reply.ok) throw new RefusedList(refusalText(reply.payload, `云端批次接口返回 HTTP ${reply.status}`));
    const items = hotCollectorArrayFromPayload(reply.payload, ['batches', 'items', 'results', 'data']);
    return { items, payload: reply.payload };
  });

/** Every product of one batch in the cloud that matches the filters. */
async function fetchCloudHotProductsForBatch(
  collector: Collector,
  request: unknown,
  batchId: string,
  snapshot: HotCollectorSessionSnapshot,
): Promise<unknown[]> {
  const products: unknown[] = [];
  const pages = readCloudPages(productPageSize, async (page) => {
    const params = cloudHotProductQueryParams(request, { page, limit: productPageSize, batchId });
    const reply = await getWhileCurrent(collector, `/client/hot-products?${params}`, snapshot);
    // Not a `RefusedList`, so it ends the pull as an error. The pages already read of this batch
    // are dropped with it, and no half-read batch is stored.
    if (!reply.ok) throw new Error(refusalText(reply.payload, `云端商品接口返回 HTTP ${reply.status}`));
    const items = hotCollectorArrayFromPayload(reply.payload, ['products', 'items', 'results', 'data']);
    return { items, payload: reply.payload };
  });
  for await (const page of pages) products.push(...page);
  return products;
}

async function getWhileCurrent(
  { session, requestCloudJson }: Collector,
  path: string,
  snapshot: HotCollectorSessionSnapshot,
) {
  // Checked before, so that the token of an ended session isn't sent, and again after the reply,
  // because the account may have changed while it was under way.
  session.assertHotCollectorSessionCurrent(snapshot);
  const reply = await requestCloudJson(path, snapshot.token);
  session.assertHotCollectorSessionCurrent(snapshot);
  return reply;
}

/**
 * A batch that has been read in full and waits to be stored with the others of its page.
 */
interface CloudBatch {
  stableId: string;
  createdAt: string;
  payload: ReturnType<typeof cloudHotProductBatchToLocalPayload>;
}

/** A large library takes a second to write, so the batches of one page are stored together. */
async function pullBatches(
  collector: Collector,
  request: unknown,
  cloudBatches: readonly unknown[],
  snapshot: HotCollectorSessionSnapshot,
  pulled: PulledBatch[],
): Promise<void> {
  // A batch enters the list once all its products are there. If the third of three fails, the
  // first two are still stored below, and the error then goes on to the caller.
  const read: CloudBatch[] = [];
  try {
    for (const cloudBatch of cloudBatches) {
      const stableId = cloudHotProductStableBatchId(cloudBatch);
      const queryId = cloudHotProductQueryBatchId(cloudBatch, stableId);
      const products = await fetchCloudHotProductsForBatch(collector, request, queryId, snapshot);
      const payload = cloudHotProductBatchToLocalPayload(cloudBatch, stableId, products);
      read.push({ stableId, createdAt: cloudHotProductBatchTime(cloudBatch), payload });
    }
  } finally {
    // Also when a later one could not be read.
    const stored = await collector.library.changeHotProductStore(snapshot, (store) =>
      addCloudBatches(store, read, snapshot),
    );
    // Reached when the change has succeeded, so the reply doesn't count batches whose write
    // failed.
    pulled.push(...stored);
  }
  collector.session.assertHotCollectorSessionCurrent(snapshot);
}

function addCloudBatches(
  store: HotProductStore,
  cloudBatches: readonly CloudBatch[],
  snapshot: HotCollectorSessionSnapshot,
) {
  // Each batch is merged into the result of the one before. When all are empty, the same store
  // object comes back, which tells the library that there is nothing to write.
  let next = store;
  const now = new Date().toISOString();
  const times = new Map<string, string>();
  const pulled = cloudBatches.map((cloudBatch): PulledBatch => {
    const { stableId, createdAt, payload } = cloudBatch;
    const counts = { local_inserted_count: 0, local_duplicate_count: 0, local_skipped_count: 0, product_count: 0 };
    if (payload.product_count === 0) return { batch_id: stableId, ...counts, status: 'empty' };
    const [changed, saved] = addCloudBatch(next, cloudBatch, snapshot);
    next = changed;
    // Where this computer's clock is behind, that day is still to come, and no list would show them.
    if (createdAt <= now) times.set(saved.batch_id, createdAt);
    return {
      batch_id: saved.batch_id,
      cloud_batch_id: stableId,
      local_inserted_count: saved.inserted,
      local_duplicate_count: saved.duplicates,
      local_skipped_count: saved.skipped,
      product_count: payload.product_count,
      status: 'success',
    };
  });
  return [withCloudTimes(next, times), pulled] as const;
}

/**
 * Lists and clears go by the day, here as in the cloud. What both have stands on the cloud's day, also when it was uploaded
 * days after it was collected: a clear would take products there that no list has shown here.
 */
function withCloudTimes(store: HotProductStore, times: ReadonlyMap<string, string>): HotProductStore {
  const timed = <Row extends { batch_id: string; created_at: string }>(rows: readonly Row[]): readonly Row[] => {
    // An empty cloud time counts as none, and the row keeps its own.
    const timeOf = ({ batch_id, created_at }: Row) => times.get(batch_id) || created_at;
    const isOther = (row: Row) => row.created_at !== timeOf(row);
    // Without a difference the same array goes back, so the index that `productsOf` keeps for that
    // list still serves. Changed rows are copies, since the stored ones must not be altered.
    return rows.some(isOther) ? rows.map((row) => (isOther(row) ? { ...row, created_at: timeOf(row) } : row)) : rows;
  };
  return times.size > 0 ? { ...store, batches: timed(store.batches), products: timed(store.products) } : store;
}

/** A batch whose upload was cut off is only partly in the cloud: it goes on waiting, as before the pull. */
function addCloudBatch(
  store: HotProductStore,
  { stableId, payload }: CloudBatch,
  snapshot: HotCollectorSessionSnapshot,
) {
  const [next, saved] = addBatch(store, payload, snapshot);
  const { batch, earlier } = saved;
  const links = payload.products.map(({ product_url }) => product_url);
  // Noted on the merged store, so that products added just now are found by their links too. It
  // must come before `isWholeInCloud`, which reads these notes.
  noteLinksInCloud(next, batch, links, snapshot);
  // With `a` and `b` stored and `a` alone in the cloud, the batch isn't whole and gets back its
  // earlier status and message. A batch that is new here has no earlier state and counts as
  // synced.
  const marked =
    earlier && !isWholeInCloud(next, batch, snapshot)
      ? { ...batch, cloud_sync_status: earlier.cloud_sync_status, cloud_message: earlier.cloud_message }
      : withCloudResult(batch, {
          cloud_sync_status: 'success',
          message: '已从云端同步到本地',
          cloud_batch_ids: [stableId],
        });
  return [withBatch(next, marked), saved] as const;
}
