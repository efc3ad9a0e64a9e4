import { fieldsOf, listOf } from '../bridge/read-arguments.ts';

/** Fields that could carry a login or the state of a browser session. They are neither taken in nor stored. */
export const localHotProductSensitiveKeys: ReadonlySet<string> = new Set([
  ...['cookie', 'cookies', 'token', 'access_token', 'authorization', 'auth', 'secret', 'password', 'passwd'],
  ...['localstorage', 'sessionstorage', 'session', 'captcha', 'sms', 'headers', 'request_headers', 'account_id'],
]);

const isSensitive = (key: string) => localHotProductSensitiveKeys.has(key.trim().toLowerCase());

/** The value as one line of text. */
export function localString(value: unknown, maximum: number): string {
  return String(value ?? '')
    .replace(/\s+/g, ' ')
    .trim()
    .slice(0, maximum);
}

/** The first value that is neither absent nor ''. */
export function localValue(record: unknown, keys: readonly string[]): unknown {
  const fields = fieldsOf(record);
  return keys.map((key) => fields[key]).find((value) => (value ?? '') !== '');
}

export const localFieldString = (record: unknown, keys: readonly string[], maximum: number): string =>
  localString(localValue(record, keys), maximum);

/** A whole number from 0. */
export function localNumber(value: unknown, fallback = 0): number {
  const number = Number(value);
  return Number.isFinite(number) && number >= 0 ? Math.floor(number) : fallback;
}

const yes = new Set(['1', 'true', 'yes', 'y', '是', '首次', '首次上榜']);

export const localBool = (value: unknown): boolean =>
  typeof value === 'boolean' ? value : yes.has(String(value).trim().toLowerCase());

/** The address when it is one of the web, else ''. */
export function localSafeUrl(value: unknown, maximum = 1000): string {
  const text = localString(value, maximum);
  if (!URL.canParse(text)) return '';
  const { protocol, hostname } = new URL(text);
  return ['http:', 'https:'].includes(protocol) && hostname ? text : '';
}

/** Settings of the ranking page as they may be stored: short, and without anything of a login. */
export function sanitizeLocalPayload(value: unknown): unknown {
  if (Array.isArray(value)) return value.slice(0, 200).map(sanitizeLocalPayload);
  if (typeof value === 'string') return value.slice(0, 1000);
  if (value === null || typeof value === 'number' || typeof value === 'boolean') return value;
  if (typeof value !== 'object') return String(value).slice(0, 500);
  const kept = Object.entries(value).filter(([key]) => !isSensitive(key));
  return Object.fromEntries(kept.map(([key, field]) => [key.slice(0, 80), sanitizeLocalPayload(field)]));
}

export function hotProductPayloadItems(payload: unknown): unknown[] {
  const { products, items } = fieldsOf(payload);
  return Array.isArray(products) && products.length > 0 ? products : listOf(items);
}

/** The names under which extension and cloud send each field of a product; the first that holds a value counts. */
export const productKeys = {
  link: ['product_url', 'productUrl', 'url', '商品链接', '链接'],
  image: ['image_url', 'imageUrl', 'thumbnail_url', 'thumbnailUrl', 'thumb', 'cover', '缩略图链接', '图片链接'],
  rank: ['rank', 'ranking', '榜单排名', '排名'],
  title: ['title', 'product_title', 'productTitle', '商品标题', '商品名'],
  shop: ['shop_name', 'shopName', 'store_name', 'storeName', '店铺名', '店铺'],
  rankType: ['rank_type', 'rankType', '榜单类型', '榜单'],
  price: ['price_range', 'priceRange', 'price', '价格带', '价格'],
  gmv: ['gmv_range', 'gmvRange', 'gmv', '成交金额区间', '成交金额'],
  sales: ['sales_range', 'salesRange', 'sales', '销量区间', '销量'],
  conversion: ['conversion_rate', 'conversionRate', '转化率'],
  capturedAt: ['captured_at', 'capturedAt', 'created_at', 'createdAt', '采集时间'],
} as const;

export const productLink = (item: unknown): string => localSafeUrl(localValue(item, productKeys.link));
