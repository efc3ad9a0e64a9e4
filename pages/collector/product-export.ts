/*
 * Turns products into the text of a CSV or JSON export and names the file. Both formats start from
 * hotProductExportRow, so they share field names and the label for firstOnList; the CSV then picks
 * its cells through the column list, while the JSON adds the raw record.
 */
import type { HotProduct } from './collector-records.ts';
import { firstOnListLabel } from './product-texts.ts';

/**
 * A key added only here reaches the JSON but not the CSV, which needs a column entry too.
 */
const hotProductExportRow = (product: HotProduct) => ({
  id: product.id,
  batch_id: product.batchId,
  rank: product.rank,
  title: product.title,
  product_url: product.productUrl,
  image_url: product.imageUrl,
  shop_name: product.shopName,
  price_range: product.priceRange,
  gmv_range: product.gmvRange,
  sales_range: product.salesRange,
  conversion_rate: product.conversionRate,
  category: product.category,
  rank_type: product.rankType,
  first_on_list: firstOnListLabel(product.firstOnList),
  captured_at: product.capturedAt,
});

/** The columns of an export, with their heads. */
const hotProductExportColumns: readonly (readonly [
  field: keyof ReturnType<typeof hotProductExportRow>,
  head: string,
])[] = [
  ['id', 'ID'],
  ['batch_id', '批次ID'],
  ['rank', '排名'],
  ['title', '商品标题'],
  ['product_url', '商品链接'],
  ['image_url', '商品图片'],
  ['shop_name', '店铺名'],
  ['price_range', '价格带'],
  ['gmv_range', '成交金额区间'],
  ['sales_range', '销量区间'],
  ['conversion_rate', '转化率'],
  ['category', '类目'],
  ['rank_type', '榜单类型'],
  ['first_on_list', '是否首次上榜'],
  ['captured_at', '采集时间'],
];

/** A text that begins like a formula gets an apostrophe: a spreadsheet would run it. */
function csvCell(value: unknown): string {
  const line = String(value ?? '').replace(/\r?\n/g, ' ');
  // A negative number is caught as well: -5 becomes '-5.
  const text = /^[=+\-@]/.test(line) ? `'${line}` : line;
  // Quotes inside a quoted cell are doubled, so 5" is written as "5""".
  return `"${text.replaceAll('"', '""')}"`;
}

/** Spreadsheets read the Chinese only after a byte-order mark. */
export function hotProductsCsv(products: readonly HotProduct[]): string {
  const lines = products.map((product) => {
    const row = hotProductExportRow(product);
    // Cells are read in column order, which keeps them under their heads.
    return hotProductExportColumns.map(([field]) => row[field]);
  });
  const heads = hotProductExportColumns.map(([, head]) => head);
  return `\uFEFF${[heads, ...lines].map((cells) => cells.map(csvCell).join(',')).join('\r\n')}`;
}

export function hotProductsJson(products: readonly HotProduct[]): string {
  const rows = products.map((product) => ({ ...hotProductExportRow(product), raw: product.raw }));
  return JSON.stringify(rows, null, 2);
}

export function hotCollectorExportFileName(format: 'csv' | 'json', now = new Date()): string {
  // UTC digits cut to the second: 2026-01-02T03:04:05.678Z gives 20260102030405.
  const stamp = now.toISOString().replace(/\D/g, '').slice(0, 14);
  return `hot-products-${stamp}.${format}`;
}
