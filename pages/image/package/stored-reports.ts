/*
 * Rebuilds the report files of each product's package from the stored requests and writes them
 * through the host. Requests are gathered with the dropped ones, narrowed to this market and
 * grouped by product folder. Each group must be whole and settled before `reportOf` and `stepOf`
 * turn it into a report. A product that fails a check adds its reason and the loop goes on, so one
 * bad package does not hold up the others. A single message at the end sums up what was written
 * and why others were passed over.
 */
import { messageForSeller } from '../../core/api/error-texts/message-for-seller.ts';
import type { StoredGenerationTask } from '../../core/base/stored-generation-task.ts';
import { isAt } from '../../core/base/task-states.ts';
import { refuseUnless } from '../../core/contracts/refuse-unless.ts';
import { sumDecimalPoints } from '../../core/tasks/image-requests/request-points.ts';
import { folderReply, reportNotSaved } from './folder-replies.ts';
import { packageTaskIds } from './package-batch.ts';
import type { PackageProduct } from './package-options.ts';
import { packageReportFiles } from './package-report.ts';
import { newPackageStep, type PackageStep, type PackageStepRecord, packageStepOrder } from './package-steps.ts';
import type { PackageWorkBase } from './package-work-base.ts';
import {
  byProductFolder,
  folderOfProduct,
  isCancelledUnsent,
  isSettled,
  savedPaths,
  storedPackageTasks,
  withDropped,
} from './stored-package.ts';

/**
 * Writes the reports of all packages on the newer road by what has become of their requests. `products`: those on the
 * page, whose requests the list may have dropped.
 */
export async function writePackageReportsFromResults(
  work: PackageWorkBase,
  isAlive: () => boolean,
  products: readonly Pick<PackageProduct, 'id'>[] = [],
): Promise<void> {
  const isWanted = () => isAlive() && work.isWanted();
  // Dropped requests must be added before grouping, or a product with some of them missing would
  // fail `areWhole`.
  const tasks = withDropped(work.tasks.loadGenerationTasks(), work.tasks.droppedGenerationTasks(), products);
  const folders = byProductFolder(storedPackageTasks(tasks, work.businessMode));
  const write = work.host.productPackageWriteFiles;
  let written = 0;
  /** Why products were passed over. */
  const reasons = new Set<string>();
  // A refusal out here ends the whole run, while one in the inner `try` passes over a single
  // product. Both end up in `reasons`.
  try {
    refuseUnless(folders.size > 0, '暂无可保存报告的原任务');
    refuseUnless(write !== undefined, '当前环境无法写入本地报告');
    for (const [firstFolder, records] of folders) {
      try {
        refuseUnless(areWhole(records), '原商品子任务记录不完整，不能覆盖已有报告；生成结果未删除');
        // This has to come before the check for settled requests, because a request cancelled
        // unsent counts as settled and would otherwise get a report.
        if (records.every(isCancelledUnsent)) continue;
        refuseUnless(records.every(isSettled), '部分子任务仍在处理中，报告稍后更新');
        const reply = await folderReply(
          write(reportOf(folderOfProduct(firstFolder, records), records)),
          reportNotSaved,
        );
        // An `ok` alone is not enough: both report files must be named as written.
        const isDone = reply?.ok === true && reply.written.length === 2;
        refuseUnless(isDone, reportNotSaved);
        written += 1;
      } catch (error) {
        // The set merges equal texts, so three products still in progress give one line.
        reasons.add(messageForSeller(error));
      }
      // Writing takes time, and the page may be gone by now; then the run stops without showing a
      // message.
      if (!isWanted()) return;
    }
  } catch (error) {
    reasons.add(messageForSeller(error));
  }
  const done = written > 0 ? [`已按 ${written} 个商品的实际任务和保存结果更新报告`] : [];
  const lines = [...done, ...reasons];
  // With nothing written and no reason, every product was cancelled before sending, which the
  // fallback text says. Any reason marks the message as an error, even when other reports were
  // written.
  work.show(lines.join('；') || '已取消的请求未提交生成，无需写入素材包报告', reasons.size > 0);
}

/** Whether the list still holds every request of the product. */
function areWhole(records: readonly StoredGenerationTask[]): boolean {
  const [first] = records;
  // The first record names all ids of its package. An empty group gives no ids and is not whole;
  // three ids with two records fail as well, so a partial list cannot overwrite a fuller report.
  const ids = first ? packageTaskIds(first) : [];
  return (
    ids.length > 0 &&
    ids.length === records.length &&
    ids.every((id) => records.some((record) => record.id === id)) &&
    records.every(({ details }) => details?.packageTaskIds === first?.details?.packageTaskIds)
  );
}

function reportOf(outputDir: string, records: readonly StoredGenerationTask[]) {
  const recordsOf = (step: PackageStep) => records.filter(({ details }) => details?.packageStep === step);
  // The steps are taken from the requests themselves, in the fixed step order, not from what the
  // form has enabled now.
  const selectedSteps = packageStepOrder.filter((step) => recordsOf(step).length > 0);
  const [first] = records;
  return packageReportFiles(
    {
      workflowId: first?.generationBatchId ?? '',
      productName: first?.details?.packageProductName ?? '',
      createdAt: first?.details?.packageCreatedAt ?? '',
      outputDir,
      selectedSteps,
    },
    selectedSteps.map((step) => stepOf(step, recordsOf(step))),
  );
}

function stepOf(type: PackageStep, records: readonly StoredGenerationTask[]): PackageStepRecord {
  // A saved state must be backed by its paths: four ordered pictures with three saved paths make
  // the step failed.
  const isSaved = (record: StoredGenerationTask) =>
    isAt(record, 'saved') && savedPaths(record).length === Number(record.outputCount);
  const isSuccess = records.every(isSaved);
  // A failed step still lists its task ids, files and points, so what did arrive stays in the
  // report.
  return {
    ...newPackageStep(type),
    status: isSuccess ? 'success' : 'failed',
    task_ids: records.flatMap(({ taskId }) => taskId || []),
    files: [...new Set(records.flatMap(savedPaths))],
    points_actual: pointsOf(records.map(({ chargedPoints }) => chargedPoints)),
    points_estimated: pointsOf(records.map(({ estimatedPoints }) => estimatedPoints)),
    error: isSuccess ? '' : records.map(({ message, status }) => message || status).join('；'),
  };
}

function pointsOf(values: readonly unknown[]): number | null {
  const sum = sumDecimalPoints(values);
  // `null` is kept apart because `Number(null)` is 0, which would report an unknown sum as free.
  return sum === null ? null : Number(sum);
}
