/*
 * Shapes what goes to the cloud and what comes back for one part of a batch. Items are cut in
 * order into slices, each slice is wrapped in a body that repeats the fields of the whole batch
 * and adds its place among the parts, and the reply is read into a result whose counts can be
 * summed. Sending and storing are left to the caller.
 */
import { fieldsOf } from '../bridge/read-arguments.ts';
import { uniqueStamp } from '../text/file-stamp.ts';
import { bridgeDataObject, bridgeString, cloudResultCount } from './cloud-request.ts';
import { localFieldString, localNumber, localSafeUrl, sanitizeLocalPayload } from './product-fields.ts';
import { defaultPlatform, defaultSourcePage, senderBatchId } from './read-delivery.ts';
import { hotCollectorCloudChunkSize } from './session.ts';

/** What the service did with one part of a batch. */
export interface ChunkResult {
  index: number;
  item_count: number;
  status: 'success';
  cloud_batch_id: string;
  inserted_count: number;
  duplicate_count: number;
  skipped_count: number;
}

/** The service takes so many products at once. */
export function chunkHotCollectorItems<Item>(items: readonly Item[]): Item[][] {
  // With a size of 100, 250 items would give 3 parts of 100, 100 and 50, as slice stops at the end
  // of the list. An empty list gives no parts.
  const count = Math.ceil(items.length / hotCollectorCloudChunkSize);
  return Array.from({ length: count }, (_, index) =>
    items.slice(index * hotCollectorCloudChunkSize, (index + 1) * hotCollectorCloudChunkSize),
  );
}

/** One part in the form of a whole delivery. */
export function buildCloudHotProductPayload(
  source: Record<string, unknown>,
  products: unknown[],
  chunk: { index: number; count: number },
) {
  // The sender's id wins, which keeps parts built from the same source together; a made-up id is
  // new on each call.
  const id = senderBatchId(source) || `batch_${uniqueStamp()}`;
  const text = (keys: string[], maximum: number) => localFieldString(source, keys, maximum);
  // product_count is the size of this part, whereas the inserted, duplicate and skipped counts are
  // copied from the source and so repeat in each part.
  return {
    batch_id: id,
    client_batch_id: id,
    batch_time: text(['batch_time'], 60) || new Date().toISOString(),
    platform: text(['platform'], 40) || defaultPlatform,
    rank_type: text(['rank_type'], 80),
    category: text(['category', 'category_path'], 300),
    product_count: products.length,
    chunk_index: chunk.index,
    chunk_count: chunk.count,
    inserted_count: localNumber(source.inserted_count),
    duplicate_count: localNumber(source.duplicate_count),
    skipped_count: localNumber(source.skipped_count),
    source_page: text(['source_page'], 120) || defaultSourcePage,
    page_url: localSafeUrl(source.page_url),
    filter_snapshot: sanitizeLocalPayload(fieldsOf(source.filter_snapshot)),
    products,
    items: products,
  };
}

export function readChunkResult(payload: unknown, index: number, itemCount: number): ChunkResult {
  // Each value is looked up under several field names. The index and item count come from the
  // caller, not from the reply, and the status is fixed because the caller throws on a refused
  // part before it gets here.
  const data = bridgeDataObject(payload);
  return {
    index,
    item_count: itemCount,
    status: 'success',
    cloud_batch_id: bridgeString(data, ['batch_id', 'id', 'client_batch_id']),
    inserted_count: cloudResultCount(data, ['inserted_count', 'inserted', 'created_count', 'cloud_inserted_count']),
    duplicate_count: cloudResultCount(data, ['duplicate_count', 'duplicates', 'cloud_duplicate_count']),
    skipped_count: cloudResultCount(data, ['skipped_count', 'skipped', 'cloud_skipped_count']),
  };
}
