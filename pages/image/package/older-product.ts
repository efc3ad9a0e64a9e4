import { messageForSeller } from '../../core/api/error-texts/message-for-seller.ts';
import { Refusal } from '../../core/base/refusal.ts';
import { pointFromResponse } from '../../core/base/reply-readers.ts';
import { imageModelDisplayName } from '../../core/contracts/image-models/catalogue.ts';
import { newOlderTask, type OlderTaskOutcome, runOlderTask } from '../../core/tasks/older-task.ts';
import { joinWindowsPath } from '../../core/tasks/output-folders.ts';
import { publicGenerationProgressDetail } from '../../core/tasks/progress-texts.ts';
import { makeClientRequestId } from '../../core/tasks/request-ids.ts';
import { skuDefaultResolution } from '../sku/sku-choices.ts';
import type { SkuImageAddresses } from '../sku/sku-request.ts';
import { localIsoTime } from './folder-names.ts';
import { type OlderRequest, olderRequestsOfStep } from './older-requests.ts';
import {
  effectiveSkuSizes,
  enabledSteps,
  type PackageOrder,
  type PackageProduct,
  productNameOf,
} from './package-options.ts';
import { packageReportFiles } from './package-report.ts';
import { newPackageStep, type PackageStep, type PackageStepRecord, packageSteps, stepFolder } from './package-steps.ts';
import { type PackageWorkBase, pageId } from './package-work-base.ts';

interface ProductOfRun {
  product: PackageProduct;
  /** Its place on the page, from 1. */
  number: number;
  workflowId: string;
  createdAt: string;
  folderName: string;
}

/** One product of a package of the older models: its folder, its steps and its report. */
export function createOlderProduct(work: PackageWorkBase, order: PackageOrder, own: ProductOfRun) {
  const { apiClient, businessMode, clock, host } = work;
  const { options } = order;
  const { product, number, workflowId, createdAt, folderName } = own;
  const productName = productNameOf(product);
  const selectedSteps = enabledSteps(options);
  let outputDir = joinWindowsPath(order.outputRoot, folderName);
  /** The steps change it side by side: each its own entry, in the list as it is then. */
  let steps = selectedSteps.map(newPackageStep);

  const now = () => localIsoTime(new Date(clock.now()));

  function change(type: PackageStep, changes: Partial<PackageStepRecord>): void {
    steps = steps.map((step) => (step.type === type ? { ...step, ...changes } : step));
  }

  /** Without a detail the last one stays. */
  function showStep(type: PackageStep, status: string, detail?: string): void {
    work.changeRow(product.id, (row) => ({
      ...row,
      statuses: { ...row.statuses, [type]: status },
      details: detail === undefined ? row.details : { ...row.details, [type]: detail },
    }));
  }

  async function writeReport(): Promise<void> {
    const reported = {
      workflowId,
      productName,
      createdAt,
      outputDir,
      selectedSteps,
      productImages: [product.file.name],
    };
    await host.productPackageWriteFiles?.(packageReportFiles(reported, steps));
  }

  /** The pictures count: a report that can't be written is written with the next change. */
  const report = () => writeReport().catch(() => undefined);

  function failStep(type: PackageStep, error: string, kept: Partial<PackageStepRecord> = {}): void {
    change(type, { ...kept, status: 'failed', finished_at: now(), error });
    showStep(type, '失败', error);
  }

  function failAll(what: string, cause: unknown): void {
    const error = messageForSeller(cause);
    for (const type of selectedSteps) failStep(type, error);
    work.log(`商品 ${number} ${what}失败：${error}`, true);
  }

  /** Makes the folder and uploads the pictures. Nothing comes back when the product ends here. */
  async function prepare(
    upload: () => Promise<string>,
    uploadReferences: () => Promise<string[]>,
  ): Promise<SkuImageAddresses | undefined> {
    if (!work.isWanted()) return undefined;
    const showFolder = () => work.changeRow(product.id, (row) => ({ ...row, outputDir }));
    try {
      const request = { parentDir: order.outputRoot, folderName };
      outputDir = (await host.productPackagePrepareDirectory?.(request))?.outputDir || outputDir;
      if (!work.isWanted()) return undefined;
      showFolder();
    } catch (error) {
      showFolder();
      failAll('准备输出目录', error);
      return undefined;
    }

    work.log(`商品 ${number}/${order.products.length}：${productName} 正在上传商品图`);
    for (const type of selectedSteps) showStep(type, '上传中', '正在上传商品图');
    try {
      const productImageUrl = await upload();
      return { productImageUrl, referenceImageUrls: await referencesOf(uploadReferences) };
    } catch (error) {
      if (!work.isWanted()) return undefined;
      failAll('上传商品图', error);
      await report();
      return undefined;
    }
  }

  /** Only the packs need them, so only those fail without them. */
  async function referencesOf(upload: () => Promise<string[]>): Promise<string[]> {
    if (!selectedSteps.includes('sku_images')) return [];
    try {
      return await upload();
    } catch (error) {
      if (work.isWanted()) endWithError('sku_images', error);
      return [];
    }
  }

  function endWithError(type: PackageStep, cause: unknown, kept?: Partial<PackageStepRecord>): void {
    const error = messageForSeller(cause);
    failStep(type, error, kept);
    work.log(`商品 ${number} ${packageSteps[type].label}失败：${error}`, true);
  }

  /** Sends all steps at once, before it first waits. */
  async function makeSteps(addresses: SkuImageAddresses): Promise<void> {
    const waiting = steps.filter(({ status }) => status === 'pending');
    await Promise.all(waiting.map(({ type }) => makeStep(type, addresses)));
    if (work.isWanted()) await report();
  }

  async function makeStep(type: PackageStep, addresses: SkuImageAddresses): Promise<void> {
    work.log(`商品 ${number}：正在执行${packageSteps[type].label}`);
    showStep(type, '生成中', '正在生成');
    change(type, { status: 'running', started_at: now(), error: '' });
    try {
      const newId = (name: string) => makeClientRequestId(`${businessMode}-package-${name}`, work.session());
      const requests = olderRequestsOfStep(type, { options, businessMode, productName, addresses, newId });
      const ends = Promise.all(requests.map((request) => send(type, request)));
      await report();
      const outcomes = await ends;
      if (work.isWanted()) await endStep(type, outcomes.map(endOf), addresses);
    } catch (error) {
      endWithError(type, error);
      await report();
    }
  }

  function send(type: PackageStep, { id, model, saveAs, submit, body }: OlderRequest): Promise<OlderTaskOutcome> {
    const { label } = packageSteps[type];
    const task = newOlderTask({
      id,
      businessMode,
      page: pageId,
      workspace: '商品素材包',
      title: `${productName} · ${label}`,
      outputCount: String(saveAs.slice?.displayOutputCount ?? 1),
      status: '提交任务',
      progress: 40,
      operator: work.session()?.actor_user_name ?? '',
      outputDir: stepFolder(outputDir, type),
      saveAs,
      selectedClientModel: model,
      details: { 模型: imageModelDisplayName(model), 比例: options.ratios[type] },
    });
    const progress = (reply: unknown, attempt: number) => {
      work.logProgress(`商品 ${number} ${label}：${publicGenerationProgressDetail(reply, attempt, 'image')}`);
      return {};
    };
    return runOlderTask(apiClient, { task, body, submit: apiClient[submit], words: { progress } }, work);
  }

  async function endStep(type: PackageStep, ends: readonly RequestEnd[], addresses: SkuImageAddresses): Promise<void> {
    const taskIds = ends.flatMap(({ taskId }) => taskId || []);
    const files = ends.flatMap((end) => end.files);
    const points = ends.reduce((sum, end) => sum + end.points, 0);
    const came = { task_ids: taskIds, files, points_actual: points > 0 ? points : null };

    const failed = ends.find(({ error }) => error !== undefined);
    if (failed) {
      endWithError(type, failed.error, came);
      await report();
      return;
    }
    if (ends.some(({ isOpen }) => isOpen)) {
      change(type, came);
      showStep(type, '生成中', '任务处理中，结果会自动更新');
      await report();
      return;
    }
    showStep(type, '保存中', taskIds.length > 0 ? `任务 ID ${taskIds.join(', ')}` : '正在保存本地文件');
    const packs = type === 'sku_images' && packsOf(addresses);
    change(type, { status: 'success', finished_at: now(), ...came, ...packs });
    try {
      await writeReport();
      showStep(type, '已完成', files.length > 0 ? `已保存 ${files.length} 个文件` : '已完成');
    } catch (error) {
      endWithError(type, error);
      await report();
    }
  }

  const packsOf = ({ referenceImageUrls }: SkuImageAddresses): Partial<PackageStepRecord> => ({
    sku_quantities: effectiveSkuSizes(options),
    template_id: options.skuStyle,
    reference_mode: options.skuReferenceMode,
    reference_image_count: referenceImageUrls.length,
    aspect_ratio: options.ratios.sku_images,
    size_tier: skuDefaultResolution,
  });

  return { file: product.file, steps: () => steps, prepare, makeSteps };
}

export type OlderProduct = ReturnType<typeof createOlderProduct>;

interface RequestEnd {
  taskId: string;
  files: readonly string[];
  points: number;
  /** The service may still work on it. It is looked up, and saved when it comes. */
  isOpen?: boolean;
  /** Why there are no pictures, or not all of them in the folder. */
  error?: unknown;
}

function endOf(outcome: OlderTaskOutcome): RequestEnd {
  if (outcome.state === 'failed') return { taskId: '', files: [], points: 0, error: outcome.error };
  const { reply, saved } = outcome;
  const taskId = outcome.state === 'abandoned' ? '' : (outcome.submitted?.taskId ?? '');
  const came = { taskId, files: (saved?.savedPaths ?? []).filter(Boolean), points: chargedPointsOf(reply) };
  if (!saved) return { ...came, isOpen: true };
  return saved.complete ? came : { ...came, error: new Refusal(saved.failureMessage || '本地保存失败') };
}

/** 0 when the reply names no charge. */
function chargedPointsOf(reply: unknown): number {
  const names = ['charged_points', 'chargedPoints', 'actual_points', 'actualPoints'];
  return Number(pointFromResponse(reply, names)) || 0;
}
