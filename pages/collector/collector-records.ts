/*
 * Turns the records of the library, whose fields go by several English and Chinese names, into
 * batches and products of a fixed shape. Each parser makes a lookup over one record and asks it
 * for each field with a list of possible names. Almost everything stays text, and a few fields get
 * a fallback when the record lacks them. Both parsers take the position in the list as well, which
 * gives an id to a record that has none.
 */
import { looseFlag } from '../core/base/flags.ts';
import { looseFields } from '../core/base/loose-fields.ts';
import type { Fields } from '../core/base/read-first.ts';
import { collectorReplyData } from '../core/base/reply-readers.ts';
import { metricFirstNumberText, normalizeMetricText } from './metric-text.ts';

/** One delivery of the browser extension. */
export interface HotProductBatch {
  /** Its number on this computer. */
  id: string;
  /** Its name for the host, which no other batch has. */
  batchId: string;
  /** Its name in the cloud. */
  clientBatchId: string;
  /**
   * Text as the record has it; nothing here turns it into a date.
   */
  capturedAt: string;
  platform: string;
  rankType: string;
  category: string;
  /**
   * The counts are text, so one that the record lacks isn't mistaken for a reported 0.
   */
  productCount: string;
  insertedCount: string;
  duplicateCount: string;
  skippedCount: string;
  /** "success", "failed" or "pending"; anything else counts as not synchronised. */
  cloudSyncStatus: string;
  cloudMessage: string;
  /**
   * What the cloud counted. These don't fall back on the counts above.
   */
  cloudInsertedCount: string;
  cloudDuplicateCount: string;
  cloudSkippedCount: string;
}

export interface HotProduct {
  id: string;
  batchId: string;
  imageUrl: string;
  /**
   * Reduced to the first number in the text, unlike the ranges below, which are normalised as a
   * whole.
   */
  rank: string;
  title: string;
  productUrl: string;
  shopName: string;
  priceRange: string;
  gmvRange: string;
  salesRange: string;
  /**
   * Taken over as it stands, without the normalising that price, turnover and sales go through.
   */
  conversionRate: string;
  category: string;
  rankType: string;
  /** Null: not known. */
  firstOnList: boolean | null;
  capturedAt: string;
  /** The record as the library returned it. */
  raw: Fields;
}

// Names that differ only in case, blanks, "_" and "-" are one name.
const names = {
  capturedAt: ['captured_at', 'created_at'],
  category: ['category', 'category_path', '品类', '类目'],
  rankType: ['rank_type', '榜单类型', '榜单'],
};

/** `position` counts from 0. */
export function parseHotProductBatch(record: unknown, position: number): HotProductBatch {
  const text = looseFields(collectorReplyData(record));
  // The first record without an id becomes `batch-1`. Such an id tells of the place in this reply
  // alone, so the same record may get another one next time. The other two names fall back on it:
  // a record with just the id 7 has 7 in all three.
  const id = text(['id', 'batch_id']) || `batch-${position + 1}`;
  return {
    id,
    batchId: text(['batch_id']) || id,
    clientBatchId: text(['client_batch_id', 'batch_id', 'id']) || id,
    capturedAt: text([...names.capturedAt, 'batch_time']),
    platform: text(['platform', 'source_platform', '平台']) || '抖店',
    rankType: text(names.rankType),
    category: text(names.category),
    productCount: text(['product_count', 'total', 'count', '商品数量']),
    insertedCount: text(['inserted_count', 'created_count', '入库数量']),
    duplicateCount: text(['duplicate_count', '重复数量']),
    skippedCount: text(['skipped_count', '跳过数量']),
    cloudSyncStatus: text(['cloud_sync_status', 'sync_status']) || 'pending',
    cloudMessage: text(['cloud_message', 'sync_message']),
    cloudInsertedCount: text(['cloud_inserted_count']),
    cloudDuplicateCount: text(['cloud_duplicate_count']),
    cloudSkippedCount: text(['cloud_skipped_count']),
  };
}

/** `position` counts from 0. */
export function parseHotProduct(record: unknown, position: number): HotProduct {
  const raw = collectorReplyData(record);
  // Reads the same `raw` that the product keeps, so a field that none of the names below match can
  // still be found there.
  const text = looseFields(raw);
  // For fields that hold amounts or ranges: looks the text up under the given names, then
  // normalises it.
  const metric = (...keys: string[]) => normalizeMetricText(text(keys));
  return {
    id: text(['id', 'product_id']) || `product-${position + 1}`,
    batchId: text(['batch_id', '批次']),
    imageUrl: text(['image_url', 'thumbnail_url', 'thumb', 'cover', '缩略图链接', '图片链接']),
    rank: metricFirstNumberText(text(['rank', 'ranking', '榜单排名', '排名'])),
    title: text(['title', 'product_title', '商品标题', '商品名']),
    productUrl: text(['product_url', 'url', '商品链接', '链接']),
    shopName: text(['shop_name', 'store_name', '店铺名', '店铺']),
    priceRange: metric('price_range', 'price', '价格带', '价格'),
    gmvRange: metric('gmv_range', 'gmv', '成交金额区间', '成交金额'),
    salesRange: metric('sales_range', 'sales', '销量区间', '销量'),
    conversionRate: text(['conversion_rate', '转化率']),
    category: text(names.category),
    rankType: text(names.rankType),
    firstOnList: looseFlag(text(['first_on_list', 'first_listed', 'is_first', '首次上榜', '是否首次上榜'])),
    capturedAt: text([...names.capturedAt, '采集时间']),
    raw,
  };
}
