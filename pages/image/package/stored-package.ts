import type { BusinessMode } from '../../core/base/business-mode.ts';
import type { StoredGenerationTask } from '../../core/base/stored-generation-task.ts';
import { hasEnded, isAt } from '../../core/base/task-states.ts';
import { isUnsent } from '../../core/tasks/image-requests/pending-request.ts';
import { publicQuoteStatus } from '../../core/tasks/public-texts.ts';
import { isMadeGood } from '../../core/tasks/store/made-good.ts';
import type { PackageProduct } from './package-options.ts';
import { byStep, type PackageStep, packageStepOrder, productFolderOf } from './package-steps.ts';
import type { PackageRow } from './package-work-base.ts';
import { pageId } from './package-work-base.ts';

/** The requests on the newer road that belong to packages of this market. */
export function storedPackageTasks(tasks: readonly StoredGenerationTask[], businessMode: BusinessMode) {
  return tasks.filter(
    (task) => task.page === pageId && task.businessMode === businessMode && task.generationRoute === 'v2',
  );
}

/** After a few days the list of tasks has forgotten what was never sent. It still waits for the seller. */
export function withUnlisted(
  listed: readonly StoredGenerationTask[],
  pending: readonly StoredGenerationTask[],
): StoredGenerationTask[] {
  const ids = new Set(listed.map(({ id }) => id));
  return [...listed, ...pending.filter(({ id }) => !ids.has(id))];
}

/**
 * The list drops what has ended, each request for itself. It still counts for a product of which the list has others, and as
 * long as the product's photo is on the page.
 */
export function withDropped(
  listed: readonly StoredGenerationTask[],
  dropped: readonly StoredGenerationTask[],
  products: readonly Pick<PackageProduct, 'id'>[],
): StoredGenerationTask[] {
  const folders = new Set(listed.flatMap(({ details }) => details?.packageRootDir || []));
  const photos = new Set(products.map(({ id }) => id));
  const isShown = ({ details }: StoredGenerationTask) =>
    folders.has(details?.packageRootDir ?? '') || photos.has(details?.packageProductId ?? '');
  return withUnlisted(listed, dropped.filter(isShown));
}

/** The requests of each product, by its folder. */
export function byProductFolder(tasks: readonly StoredGenerationTask[]): Map<string, StoredGenerationTask[]> {
  const folders = new Map<string, StoredGenerationTask[]>();
  for (const task of tasks) {
    const folder = task.details?.packageRootDir;
    if (folder) folders.set(folder, [...(folders.get(folder) ?? []), task]);
  }
  return folders;
}

/** Where its first folder was gone, its pictures lie in another one. */
export function folderOfProduct(firstFolder: string, tasks: readonly StoredGenerationTask[]): string {
  const folders = packageStepOrder.flatMap((step) =>
    tasks.filter(({ details }) => details?.packageStep === step).map((task) => productFolderOf(step, task.outputDir)),
  );
  return folders.find((folder) => folder !== '' && folder !== firstFolder) ?? firstFolder;
}

const isCancelled = (task: StoredGenerationTask) => isAt(task, 'cancelled');

/** Given up before it left. */
export const isCancelledUnsent = (task: StoredGenerationTask): boolean =>
  isCancelled(task) && !task.generationTerminalReceipt && isUnsent(task);

/** The service has finished it and its pictures were saved, as far as they could be; or the service never took it. */
export function isSettled(task: StoredGenerationTask): boolean {
  const isFinished = hasEnded(task) && task.generationTerminalReceipt;
  const isRefused = isAt(task, 'failed') && !task.taskId && task.generationSubmissionState === 'rejected';
  return Boolean(isFinished) || isRefused || isCancelledUnsent(task);
}

export const savedPaths = ({ details }: StoredGenerationTask): string[] =>
  details?.已保存路径?.split('\n').filter(Boolean) ?? [];

/** The first that holds. */
const states: readonly (readonly [state: string, holds: (tasks: readonly StoredGenerationTask[]) => boolean])[] = [
  ['已取消生成', (tasks) => tasks.every((task) => isCancelled(task) && !task.taskId)],
  ['已完成', (tasks) => tasks.every((task) => isAt(task, 'saved'))],
  ['保存失败', (tasks) => tasks.some((task) => isAt(task, 'unsaved'))],
  ['失败', (tasks) => tasks.some((task) => isAt(task, 'failed') || isCancelled(task))],
  ['待恢复', (tasks) => tasks.some((task) => !task.taskId && task.generationSubmissionState === 'unknown')],
  ['准备生成', (tasks) => tasks.some((task) => !task.taskId)],
  ['失败', (tasks) => tasks.every((task) => isAt(task, 'saved', 'partly'))],
];

/**
 * The table of progress as the list of tasks knows it, also after a restart. A failure that was made good shows how the request
 * stands that was ordered since; where that holds for all of a product, the later row speaks for it.
 */
export function restoredPackageRows(tasks: readonly StoredGenerationTask[]): PackageRow[] {
  const byId = new Map(tasks.map((task) => [task.id, task]));
  const asOrderedLast = (task: StoredGenerationTask | undefined): StoredGenerationTask[] =>
    task && isMadeGood(task) ? asOrderedLast(byId.get(task.madeGoodBy ?? '')) : [task ?? []].flat();
  const products = [...byProductFolder(tasks)].filter(([, ofProduct]) => !ofProduct.every(isMadeGood));
  return products.map(([firstFolder, ofProduct]) => {
    const orderedFirst = (step: PackageStep) => ofProduct.filter(({ details }) => details?.packageStep === step);
    const tasksOf = (step: PackageStep) => orderedFirst(step).flatMap(asOrderedLast);
    const made = packageStepOrder.filter((step) => tasksOf(step).length > 0);
    const stateOf = (step: PackageStep) => {
      if (made.includes(step)) return states.find(([, holds]) => holds(tasksOf(step)))?.[0] ?? '生成中';
      // Nobody knows how it has ended: the seller has closed its card.
      return orderedFirst(step).length > 0 ? '已重新提交' : '未启用';
    };
    return {
      id: firstFolder,
      name: ofProduct[0]?.details?.packageProductName || '商品',
      fileName: '原任务记录',
      outputDir: folderOfProduct(firstFolder, ofProduct),
      statuses: byStep(stateOf),
      details: Object.fromEntries(made.map((step) => [step, detailOfStep(tasksOf(step))])),
    };
  });
}

/** Of several pack sizes, too, in the words of a package of the older models. */
function detailOfStep(tasks: readonly StoredGenerationTask[]): string {
  const files = tasks.flatMap(savedPaths);
  const isSaved = files.length > 0 && tasks.every((task) => isAt(task, 'saved'));
  return isSaved ? `已保存 ${files.length} 个文件` : [...new Set(tasks.map(detailOf))].join('；');
}

function detailOf(task: StoredGenerationTask): string {
  if (isCancelled(task) && !task.taskId) return '已取消未提交的请求';
  return publicQuoteStatus(task.message || task.status || '');
}
