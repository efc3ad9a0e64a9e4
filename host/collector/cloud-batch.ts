/*
 * Translates batches and products of the cloud into the payload an extension delivery would have.
 * The stable id has to be worked out first, because it is the fallback of the query id and is
 * written into the payload. Fields are looked up under lists of alternative spellings, and values
 * that a product lacks are filled from its batch.
 */
import { uniqueStamp } from '../text/file-stamp.ts';
import { bridgeDataObject } from './cloud-request.ts';
import { localBool, localFieldString, localSafeUrl, localValue, productKeys } from './product-fields.ts';
import { defaultPlatform, defaultSourcePage } from './read-delivery.ts';

/**
 * Both lists hold the same five names, and only their order differs. A batch with `id` '7' and
 * `client_batch_id` 'a' is therefore known locally as 'a' but queried as '7'.
 */
const stableIdKeys = ['client_batch_id', 'clientBatchId', 'batch_id', 'batchId', 'id'];
const queryIdKeys = ['id', 'batch_id', 'batchId', 'client_batch_id', 'clientBatchId'];

/** The batch itself may lie in an envelope of its own. */
const idOf = (batch: unknown, keys: readonly string[]) =>
  localFieldString(batch, keys, 120) || localFieldString(bridgeDataObject(batch), keys, 120);

/** The id under which every computer knows the batch. */
export const cloudHotProductStableBatchId = (batch: unknown): string =>
  idOf(batch, stableIdKeys) || `cloud_hpb_${uniqueStamp()}`;

/** The id by which the cloud finds the batch's products. */
export const cloudHotProductQueryBatchId = (batch: unknown, stableId: string): string =>
  idOf(batch, queryIdKeys) || stableId;

const categoryKeys = ['category', 'category_path', 'categoryPath', '品类', '类目'];

/** The first of the fields that holds an address of the web. */
const webAddress = (record: Record<string, unknown>, keys: readonly string[]) =>
  keys.map((key) => localSafeUrl(record[key])).find(Boolean) ?? '';

const timeKeys = ['batch_time', 'batchTime', 'captured_at', 'capturedAt', 'created_at', 'createdAt'];

/** When the cloud got the batch, by which it filters; '' when it doesn't say. */
export function cloudHotProductBatchTime(batch: unknown): string {
  // The creation time goes ahead of `batch_time` here, while the payload uses `timeKeys` alone,
  // where it comes last. Naming it twice does no harm.
  const text = localFieldString(bridgeDataObject(batch), ['created_at', 'createdAt', ...timeKeys], 60);
  const time = new Date(text);
  // `toISOString` throws a RangeError on an invalid date, which is what an empty or unreadable
  // text gives, so the check must come first.
  return Number.isNaN(time.getTime()) ? '' : time.toISOString();
}

/** A batch of the cloud in the form in which the extension would deliver it. */
export function cloudHotProductBatchToLocalPayload(cloudBatch: unknown, stableId: string, cloudProducts: unknown[]) {
  const record = bridgeDataObject(cloudBatch);
  // Both id fields get the stable id, whatever the record itself says, and `product_count` is the
  // number of products passed in, not a count claimed by the cloud.
  const batch = {
    batch_id: stableId,
    client_batch_id: stableId,
    batch_time: localFieldString(record, timeKeys, 60) || new Date().toISOString(),
    platform:
      localFieldString(record, ['platform', 'source_platform', 'sourcePlatform', '平台'], 40) || defaultPlatform,
    rank_type: localFieldString(record, productKeys.rankType, 80),
    category: localFieldString(record, categoryKeys, 300),
    product_count: cloudProducts.length,
    source_page: localFieldString(record, ['source_page', 'sourcePage'], 120) || defaultSourcePage,
    page_url: webAddress(record, ['page_url', 'pageUrl', 'source_url', 'sourceUrl']),
    filter_snapshot: {},
  };
  // The batch must be complete by now, since its category, rank type and time are the fallbacks
  // for each product.
  const products = cloudProducts.map((product) => cloudHotProductItemToLocal(product, batch));
  // `products` and `items` are one and the same array under two names, so a change made through
  // one shows in the other.
  return { ...batch, products, items: products };
}

const firstKeys = [
  ...['first_on_list', 'firstOnList', 'first_listed', 'firstListed', 'is_first', 'isFirst'],
  ...['首次上榜', '是否首次上榜'],
];

function cloudHotProductItemToLocal(
  product: unknown,
  batch: { category: string; rank_type: string; batch_time: string },
) {
  // Like a batch, a product may lie inside a `data` envelope; a filled one is opened, otherwise
  // the fields of the product itself are read.
  const record = bridgeDataObject(product);
  const text = (keys: readonly string[], maximum: number) => localFieldString(record, keys, maximum);
  // The product's own category wins. One without a category in a batch of 'Shoes' gets 'Shoes',
  // both as `category` and as `category_path`.
  const category = text(categoryKeys, 300) || batch.category;
  return {
    image_url: webAddress(record, productKeys.image),
    rank: text(productKeys.rank, 40),
    title: text(productKeys.title, 300),
    product_url: webAddress(record, productKeys.link),
    shop_name: text(productKeys.shop, 200),
    price_range: text(productKeys.price, 120),
    gmv_range: text(productKeys.gmv, 120),
    sales_range: text(productKeys.sales, 120),
    conversion_rate: text(productKeys.conversion, 80),
    category,
    category_path: category,
    rank_type: text(productKeys.rankType, 80) || batch.rank_type,
    first_on_list: localBool(localValue(record, firstKeys)),
    captured_at: text(productKeys.capturedAt, 60) || batch.batch_time,
  };
}
