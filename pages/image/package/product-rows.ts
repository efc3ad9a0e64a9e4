import { isTaskDone, isTaskFailed } from '../../core/base/status-words.ts';
import type { StoredGenerationTask } from '../../core/base/stored-generation-task.ts';
import { type PackageOptions, type PackageProduct, productNameOf } from './package-options.ts';
import { byStep, packageStepOrder } from './package-steps.ts';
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

/** The rows of a run with what has come later: a request whose reply was lost is looked up, and its pictures are saved. */
export function withLateResults(
  rows: readonly PackageRow[],
  tasks: readonly StoredGenerationTask[],
): readonly PackageRow[] {
  if (!rows.some(({ open }) => open)) return rows;
  const known = new Map(tasks.map((task) => [task.id, task]));
  return rows.map((row) => {
    let { statuses, details } = row;
    for (const step of packageStepOrder) {
      const late = (row.open?.[step] ?? []).flatMap((id) => known.get(id) ?? []);
      const failed = late.find(({ status = '' }) => isTaskFailed(status));
      const hasEnded = late.length > 0 && late.every(({ status = '' }) => isTaskDone(status) || isTaskFailed(status));
      if (!hasEnded) continue;
      statuses = { ...statuses, [step]: failed ? '失败' : '已完成' };
      details = { ...details, [step]: (failed ?? late[0])?.message ?? '' };
    }
    return { ...row, statuses, details };
  });
}
