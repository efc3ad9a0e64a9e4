import { type PackageOptions, type PackageProduct, productNameOf } from './package-options.ts';
import { byStep } from './package-steps.ts';
import type { PackageRow } from './package-work-base.ts';

type Enabled = PackageOptions['enabled'];

/** A row stays the same for as long as its product does: while a name is typed, a hundred others aren't drawn anew. */
const waitingRows = new WeakMap<PackageProduct, { enabled: Enabled; row: PackageRow }>();

/** A product before anything is made of it. */
export function waitingRow(product: PackageProduct, enabled: Enabled): PackageRow {
  const known = waitingRows.get(product);
  if (known?.enabled === enabled) return known.row;
  const row = {
    id: product.id,
    name: productNameOf(product),
    fileName: product.file.name,
    outputDir: '',
    statuses: byStep((step) => (enabled[step] ? '等待中' : '未启用')),
    details: {},
  };
  waitingRows.set(product, { enabled, row });
  return row;
}
