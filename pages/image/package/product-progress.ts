import { messageForSeller } from '../../core/api/error-texts/message-for-seller.ts';
import { joinWindowsPath } from '../../core/tasks/output-folders.ts';
import { localIsoTime } from './folder-names.ts';
import { folderReply, reportNotSaved } from './folder-replies.ts';
import { enabledSteps, type PackageOrder, type PackageProduct, productNameOf } from './package-options.ts';
import { packageReportFiles } from './package-report.ts';
import { newPackageStep, type PackageStep, type PackageStepRecord, packageSteps } from './package-steps.ts';
import type { PackageWorkBase } from './package-work-base.ts';

export interface ProductOfRun {
  product: PackageProduct;
  /** Its place on the page, from 1. */
  number: number;
  workflowId: string;
  createdAt: string;
  folderName: string;
}

/** What becomes of one product of the older models: its row on the page, and the report in its folder. */
export function createProductProgress(work: PackageWorkBase, order: PackageOrder, own: ProductOfRun) {
  const { product, number, workflowId, createdAt, folderName } = own;
  const productName = productNameOf(product);
  const selectedSteps = enabledSteps(order.options);
  let outputDir = joinWindowsPath(order.outputRoot, folderName);
  /** The steps change it side by side: each its own entry, in the list as it is then. */
  let steps = selectedSteps.map(newPackageStep);
  let hasToldOfReport = false;

  const now = () => localIsoTime(new Date(work.clock.now()));

  function change(type: PackageStep, changes: Partial<PackageStepRecord>): void {
    steps = steps.map((step) => (step.type === type ? { ...step, ...changes } : step));
  }

  /** Without a detail the last one stays. */
  function show(type: PackageStep, status: string, detail?: string): void {
    work.changeRow(product.id, (row) => ({
      ...row,
      statuses: { ...row.statuses, [type]: status },
      details: detail === undefined ? row.details : { ...row.details, [type]: detail },
    }));
  }

  /** The pictures count: a report that can't be written is written with the next change. The log says it once, if at all. */
  async function report(isTold = false): Promise<void> {
    const reported = {
      workflowId,
      productName,
      createdAt,
      outputDir,
      selectedSteps,
      productImages: [product.file.name],
    };
    try {
      await folderReply(work.host.productPackageWriteFiles?.(packageReportFiles(reported, steps)), reportNotSaved);
    } catch (error) {
      if (!isTold || hasToldOfReport || !work.isWanted()) return;
      hasToldOfReport = true;
      work.log(`商品 ${number}：${messageForSeller(error)}`);
    }
  }

  function failStep(type: PackageStep, error: string, kept: Partial<PackageStepRecord> = {}, state = '失败'): void {
    change(type, { ...kept, status: 'failed', finished_at: now(), error });
    show(type, state, error);
  }

  return {
    productName,
    selectedSteps,
    steps: () => steps,
    outputDir: () => outputDir,
    show,
    report,

    takeFolder(folder = outputDir): void {
      outputDir = folder;
      work.changeRow(product.id, (row) => ({ ...row, outputDir }));
    },

    begin(type: PackageStep): void {
      show(type, '生成中', '正在生成');
      change(type, { status: 'running', started_at: now(), error: '' });
    },

    succeed: (type: PackageStep, made: Partial<PackageStepRecord>) =>
      change(type, { status: 'success', finished_at: now(), error: '', ...made }),

    /** The service may still work on these requests of the step. */
    leaveOpen(type: PackageStep, came: Partial<PackageStepRecord>): void {
      change(type, { ...came, status: 'running', error: '' });
      show(type, '生成中', '任务处理中，结果会自动更新');
    },

    /** `isUnsaved`: the pictures of its requests only have to be fetched. The program may do that by itself. */
    fail(
      type: PackageStep,
      cause: unknown,
      kept?: Partial<PackageStepRecord>,
      requests: readonly string[] = [],
      isUnsaved = false,
    ): void {
      const error = messageForSeller(cause);
      const state = isUnsaved ? '保存失败' : '失败';
      failStep(type, error, kept, state);
      const line = `商品 ${number} ${packageSteps[type].label}${state}：${error}`;
      work.appendPackageLog(line, true, { tasks: requests, fields: 'all' });
    },

    /** For what nobody has foreseen. */
    breakOff(cause: unknown): void {
      const error = messageForSeller(cause);
      for (const type of selectedSteps) failStep(type, error);
      work.appendPackageLog(`商品素材包任务异常：${error}`, true);
    },

    failAll(what: string, cause: unknown): void {
      const error = messageForSeller(cause);
      for (const type of selectedSteps) failStep(type, error);
      work.appendPackageLog(`商品 ${number} ${what}失败：${error}`, true);
    },
  };
}
