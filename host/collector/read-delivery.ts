/*
 * Turns the loosely shaped payload of a delivery into records with fixed fields, accepting English
 * and Chinese spellings for many of them. A caller reads the batch once with readBatch and passes
 * the result as `sent` to readProduct, so that a product lacking certain values takes those of its
 * batch. Nothing is stored here: the product's link, id and time come from the caller.
 */
import { fieldsOf } from '../bridge/read-arguments.ts';
import { uniqueStamp } from '../text/file-stamp.ts';
import {
  localBool,
  localFieldString,
  localSafeUrl,
  localValue,
  productKeys,
  sanitizeLocalPayload,
} from './product-fields.ts';
import type { HotProductBatchRecord, HotProductRecord } from './product-store.ts';

export const defaultPlatform = 'douyin_ecommerce';
export const defaultSourcePage = 'douyin_market_product_rank';

/** What the extension calls the batch; '' when it gives no name. */
export const senderBatchId = (payload: unknown): string =>
  localFieldString(payload, ['client_batch_id'], 120) || localFieldString(payload, ['batch_id'], 120);

/**
 * The time, platform, rank type and category stay empty when the payload lacks them, which lets
 * the caller fall back to what an earlier delivery of the same batch said. A payload without an id
 * gets a newly stamped one, so nameless deliveries are kept as separate batches.
 */
export function readBatch(payload: unknown) {
  const { filter_snapshot } = fieldsOf(payload);
  return {
    client_batch_id: senderBatchId(payload) || `batch_${uniqueStamp()}`,
    batch_time: localFieldString(payload, ['batch_time'], 60),
    platform: localFieldString(payload, ['platform'], 40),
    rank_type: localFieldString(payload, ['rank_type'], 80),
    category: localFieldString(payload, ['category', 'category_path'], 300),
    source_page: localFieldString(payload, ['source_page'], 120) || defaultSourcePage,
    page_url: localSafeUrl(localValue(payload, ['page_url'])),
    filter_snapshot: sanitizeLocalPayload(fieldsOf(filter_snapshot)),
  };
}

export type SentBatch = ReturnType<typeof readBatch>;

const categoryKeys = ['category_path', 'categoryPath', 'category', '品类', '类目'];
const pageKeys = ['page_url', 'pageUrl', 'source_url', 'sourceUrl', '页面链接'];
const firstListedKeys = [
  ...['first_listed', 'firstListed', 'first_on_list', 'firstOnList', 'is_first', 'isFirst'],
  ...['首次上榜', '是否首次上榜'],
];

export function readProduct(
  item: unknown,
  link: string,
  { batch, sent, id, now }: { batch: HotProductBatchRecord; sent: SentBatch; id: string; now: string },
): HotProductRecord {
  const text = (keys: readonly string[], maximum: number) => localFieldString(item, keys, maximum);
  // One value fills both category fields of the record, so they agree even if the item gave only
  // one.
  const category = text(categoryKeys, 300) || sent.category;
  const isFirst = localBool(localValue(item, firstListedKeys));
  // An item's own settings replace those of the batch as a whole; the two are not merged.
  const { filter_snapshot } = fieldsOf(item);
  return {
    id,
    batch_id: batch.batch_id,
    rank: text(productKeys.rank, 40),
    title: text(productKeys.title, 300) || link.slice(0, 300),
    product_url: link,
    rank_type: text(productKeys.rankType, 80) || sent.rank_type,
    category,
    category_path: category,
    brand_type: text(['brand_type', 'brandType', '品牌类型'], 80),
    first_on_list: isFirst,
    first_listed: isFirst,
    image_url: localSafeUrl(localValue(item, productKeys.image)),
    price_range: text(productKeys.price, 120),
    shop_name: text(productKeys.shop, 200),
    gmv_range: text(productKeys.gmv, 120),
    sales_range: text(productKeys.sales, 120),
    conversion_rate: text(productKeys.conversion, 80),
    extra_metric: text(['extra_metric', 'extraMetric', '附加指标'], 200),
    page_url: localSafeUrl(localValue(item, pageKeys)) || sent.page_url,
    source_page: text(['source_page', 'sourcePage', '来源页面'], 120) || sent.source_page,
    captured_at: text(productKeys.capturedAt, 60) || now,
    created_at: now,
    filter_snapshot: filter_snapshot ? sanitizeLocalPayload(fieldsOf(filter_snapshot)) : sent.filter_snapshot,
  };
}
