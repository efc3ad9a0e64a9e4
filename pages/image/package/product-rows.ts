import { type PackageOptions, type PackageProduct, productNameOf } from './package-options.ts';
import { byStep } from './package-steps.ts';
import type { PackageRow } from './package-work-base.ts';

/** A product before anything is made of it. */
export function waitingRow(product: PackageProduct, { enabled }: Pick<PackageOptions, 'enabled'>): PackageRow {
  return {
    id: product.id,
    name: productNameOf(product),
    fileName: product.file.name,
    outputDir: '',
    statuses: byStep((step) => (enabled[step] ? '等待中' : '未启用')),
    details: {},
  };
}
