/*
 * Sorts parsed products by a chosen key and leaves the given array as it was. Each product is
 * first turned into a text, a time and a number, so that these aren't worked out again at each
 * comparison. The first of time, number and text that gives a difference decides, and products
 * equal in all three keep their order.
 */
import type { HotProduct } from './collector-records.ts';
import { metricFirstNumber } from './metric-text.ts';

const flagText = (flag: boolean | null) => (flag === null ? '' : flag ? '1' : '0');

const sortedFields: Record<string, (product: HotProduct) => string> = {
  rank: ({ rank }) => rank,
  title: ({ title }) => title,
  shop_name: ({ shopName }) => shopName,
  price_range: ({ priceRange }) => priceRange,
  gmv_range: ({ gmvRange }) => gmvRange,
  sales_range: ({ salesRange }) => salesRange,
  conversion_rate: ({ conversionRate }) => conversionRate,
  category: ({ category }) => category,
  rank_type: ({ rankType }) => rankType,
  first_on_list: ({ firstOnList }) => flagText(firstOnList),
  captured_at: ({ capturedAt }) => capturedAt,
};

function hotProductSortValue(product: HotProduct, key: string): string {
  // Own keys only: a key such as `constructor` would otherwise find an inherited function.
  // Unlisted keys, such as `brand_type`, are read from the raw record.
  const read = Object.hasOwn(sortedFields, key) ? sortedFields[key] : undefined;
  return read ? read(product) : String(product.raw[key] ?? '');
}

const chinese = new Intl.Collator('zh-Hans-CN', { numeric: true, sensitivity: 'base' });

/** The one order of products, in the table and in exports: by time, by the first number, by text. */
export function sortHotProducts(
  products: readonly HotProduct[],
  sortBy: string,
  sortOrder: 'asc' | 'desc',
): HotProduct[] {
  const direction = sortOrder === 'asc' ? 1 : -1;
  return products
    .map((product) => {
      const text = hotProductSortValue(product, sortBy);
      // For other keys NaN makes the time difference falsy, so the number decides next.
      const time = sortBy === 'captured_at' ? Date.parse(text) : Number.NaN;
      return { product, text, time, number: metricFirstNumber(text) };
    })
    .sort((a, b) => {
      // What is no number compares as equal here.
      const difference = a.time - b.time || a.number - b.number || chinese.compare(a.text, b.text);
      // For 9000 against 10000 the difference is -1000; `desc` turns it into 1000, which puts
      // 10000 first.
      return direction * difference;
    })
    .map(({ product }) => product);
}
