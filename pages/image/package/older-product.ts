/*
 * Takes one product of an older-model package through its run: make the folder, upload, send the
 * steps, save, report. The caller runs prepare first and hands the addresses it returns to
 * makeSteps; wait only changes the words of pending steps. Each step builds its requests, sends
 * them together and settles in endStep, which also serves followRecords when stored records change
 * later. Progress holds the state of the steps and the folder, while sent keeps the request ids by
 * which later records find their step. After waits the code asks isWanted, so that a run that was
 * given up changes nothing more.
 */
import { payloadHasResultUrls } from '../../core/base/result-addresses.ts';
import type { StoredGenerationTask } from '../../core/base/stored-generation-task.ts';
import { imageModelDisplayName } from '../../core/contracts/image-models/catalogue.ts';
import { newOlderTask, runOlderTask } from '../../core/tasks/older-requests/older-task.ts';
import type { Changes, TaskStep, TaskWords } from '../../core/tasks/older-requests/older-task-steps.ts';
import { publicGenerationProgressDetail } from '../../core/tasks/progress-texts.ts';
import { makeClientRequestId } from '../../core/tasks/request-ids.ts';
import { skuDefaultResolution } from '../sku/sku-choices.ts';
import type { SkuImageAddresses } from '../sku/sku-request.ts';
import { skuWords } from '../sku/sku-words.ts';
import { folderReply } from './folder-replies.ts';
import { type OlderRequest, olderRequestsOfStep } from './older-requests.ts';
import { effectiveSkuSizes, type PackageOrder } from './package-options.ts';
import {
  type PackageStep,
  type PackageStepRecord,
  packageSteps,
  productFolderOf,
  stepFolder,
} from './package-steps.ts';
import { thingsOfStep } from './package-things.ts';
import { type PackageWorkBase, pageId } from './package-work-base.ts';
import { createProductProgress, type ProductOfRun } from './product-progress.ts';
import { endOfRecord, type RequestEnd, requestEnd, whatCame } from './request-end.ts';

const withoutResults = '服务端未返回图片结果';

/** What the records say. The log says it too. */
const wordsOfStep: Readonly<Record<PackageStep, TaskWords>> = {
  main_images: { sending: { message: '正在提交主图任务' }, withoutResults },
  white_bg: { withoutResults },
  detail_images: { sending: { message: '正在提交详情页任务' }, withoutResults },
  sku_images: skuWords,
};

/** One product of a package of the older models, from its photo to its pictures. */
export function createOlderProduct(work: PackageWorkBase, order: PackageOrder, own: ProductOfRun) {
  const { apiClient, businessMode, host } = work;
  const { options } = order;
  const { product, number, folderName } = own;
  const progress = createProductProgress(work, order, own);
  const { productName, selectedSteps, report } = progress;
  /** The requests of each step that were written down. */
  const sent = new Map<PackageStep, readonly string[]>();

  /** Makes the folder and uploads the pictures. Nothing comes back when the product ends here. */
  async function prepare(
    upload: () => Promise<string>,
    uploadReferences: () => Promise<string[]>,
  ): Promise<SkuImageAddresses | undefined> {
    // Asked again after the folder is made, because the run may have been given up during the
    // wait.
    if (!work.isWanted()) return undefined;
    try {
      const request = { parentDir: order.outputRoot, folderName };
      const made = host.productPackagePrepareDirectory?.(request);
      const reply = await folderReply(made, '无法创建商品文件夹，请重新选择输出目录');
      if (!work.isWanted()) return undefined;
      // An empty path is taken as no path.
      progress.takeFolder(reply?.outputDir || undefined);
    } catch (error) {
      progress.takeFolder();
      progress.failAll('准备输出目录', error);
      return undefined;
    }

    work.appendPackageLog(`商品 ${number}/${order.products.length}：${productName} 正在上传商品图`);
    for (const type of selectedSteps) progress.show(type, '上传中', '正在上传商品图');
    try {
      const productImageUrl = await upload();
      // Takes care of its own failure, so the catch below ends the product only when its own photo
      // can not be uploaded.
      const referenceImageUrls = await referencesOf(uploadReferences);
      // Not awaited: the sending need not wait for the report to be written.
      void report();
      return { productImageUrl, referenceImageUrls };
    } catch (error) {
      if (!work.isWanted()) return undefined;
      progress.failAll('上传商品图', error);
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
      // makeSteps takes up pending steps only, so packs that failed here are not sent, while the
      // other steps go on.
      if (work.isWanted()) progress.fail('sku_images', error);
      return [];
    }
  }

  // Steps that have failed or ended keep their words; only pending ones are told that they wait.
  function wait(): void {
    for (const { type, status } of progress.steps()) {
      if (status === 'pending') progress.show(type, '等待中', '等待其他任务完成');
    }
  }

  /** Sends all steps at once, before it first waits. */
  async function makeSteps(addresses: SkuImageAddresses): Promise<void> {
    const waiting = progress.steps().filter(({ status }) => status === 'pending');
    // makeStep turns an error into a failed step, so one failure does not cut off the steps beside
    // it.
    await Promise.all(waiting.map(({ type }) => makeStep(type, addresses)));
    if (work.isWanted()) await report();
  }

  // Everything up to the wait for the ends runs in one go, so all requests of a step are under way
  // before the first answer is looked at. An error in building them fails this step only.
  async function makeStep(type: PackageStep, addresses: SkuImageAddresses): Promise<void> {
    work.appendPackageLog(`商品 ${number}：正在执行${packageSteps[type].label}`);
    progress.begin(type);
    try {
      const newId = (name: string) => makeClientRequestId(`${businessMode}-package-${name}`, work.session());
      const requests = olderRequestsOfStep(type, { options, businessMode, productName, addresses, newId });
      const ids = requests.map(({ id }) => id);
      // Matched to the requests by place, so both lists must have the same order, which matters
      // for packs with several sizes.
      const things = thingsOfStep(order, businessMode, type)(product);
      const ends = Promise.all(requests.map((request, place) => send(type, request, things[place])));
      // Set before the wait, because followRecords finds the records of a step by these ids and
      // passes over a step that has none.
      sent.set(type, ids);
      void report();
      await endStep(type, await ends);
    } catch (error) {
      await failStep(type, error);
    }
  }

  // A run that is no longer wanted must not turn its row to failed or write a report.
  async function failStep(type: PackageStep, error: unknown): Promise<void> {
    if (!work.isWanted()) return;
    progress.fail(type, error);
    await report();
  }

  // Writes the task down, runs it and brings whatever comes of it into the form that endStep can
  // weigh. The folder is the one known at this moment; a later change does not reach the task
  // through here.
  async function send(type: PackageStep, request: OlderRequest, orderedThing = ''): Promise<RequestEnd> {
    const { id, model, saveAs, submit, body } = request;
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
      outputDir: stepFolder(progress.outputDir(), type),
      saveAs,
      selectedClientModel: model,
      details: { 模型: imageModelDisplayName(model), 比例: options.ratios[type], orderedThing },
    });
    const tellProgress = (reply: unknown, attempt: number) => {
      // Result addresses in a reply mean that the service is done and only local work is left.
      const isMade = payloadHasResultUrls(reply);
      // Of several packs others may still be made.
      if (isMade && type !== 'sku_images') progress.show(type, '保存中', '');
      const detail = isMade
        ? '服务端已返回结果，正在本地处理'
        : publicGenerationProgressDetail(reply, attempt, 'image');
      work.logProgress(`商品 ${number} ${label}：${detail}`);
      return {};
    };
    const words = { ...wordsOfStep[type], progress: tellProgress };
    // Logs just the steps for which there are words. The white step has no words for sending, so
    // its submission adds no line here.
    const onStep = (step: TaskStep, { message }: Changes) => {
      if (step in words) work.appendPackageLog(`商品 ${number} ${label}：${message}`);
    };
    return requestEnd(
      id,
      await runOlderTask(apiClient, { task, body, submit: apiClient[submit], words, onStep }, work),
    );
  }

  /** After the run: what has come late or was saved again changes row and report, too. */
  function followRecords(records: ReadonlyMap<string, StoredGenerationTask>): void {
    for (const { type, status, files } of progress.steps()) {
      // A step that sent nothing has no ids and is passed over below.
      const ids = sent.get(type) ?? [];
      const ends = ids.flatMap((id) => records.get(id) ?? []).map(endOfRecord);
      // Success is final, and a step is weighed only when all its records are there. With packs of
      // two sizes and one record the step waits, or half of it would pass for the whole.
      if (status === 'success' || ends.length === 0 || ends.length < ids.length) continue;
      // Goes on only when the state or the number of files differs, for example a failed step with
      // one file that now has two. Otherwise each change of the records would write the report
      // again.
      const isNew = stateOf(ends) !== status || whatCame(ends).files.length !== files.length;
      if (isNew) void endStep(type, ends).catch((error) => failStep(type, error));
    }
  }

  // Settles a step from the ends of its requests, both right after the run and again for late
  // changes, so it must bear being called more than once.
  async function endStep(type: PackageStep, ends: readonly RequestEnd[]): Promise<void> {
    if (!work.isWanted()) return;
    const came = whatCame(ends);
    const { task_ids: taskIds, files } = came;
    // Where its first folder was gone, the pictures lie in another one, and the report beside them.
    const record = work.records().find(({ id }) => id === ends[0]?.id);
    const folder = productFolderOf(type, record?.outputDir);
    progress.takeFolder(folder || undefined);
    const failures = ends.filter(({ error }) => error !== undefined);
    // First what has to be ordered anew.
    const failed = failures.find(({ isUnsaved }) => !isUnsaved) ?? failures[0];
    if (stateOf(ends) !== 'success') {
      const requests = ends.map(({ id }) => id);
      // No failure and still no success means that some request is open, so the step is left open
      // and not failed.
      if (failed) progress.fail(type, failed.error, came, requests, failed.isUnsaved);
      else progress.leaveOpen(type, came);
      await report();
      return;
    }
    progress.show(type, '保存中', taskIds.length > 0 ? `任务 ID ${taskIds.join(', ')}` : '正在保存本地文件');
    // Only packs add their own facts to the record; for the other steps the spread adds nothing.
    progress.succeed(type, { ...came, ...(type === 'sku_images' && packs) });
    // What the seller has saved elsewhere lies beside no report.
    await report(folder !== '');
    // Shown last, so that the row says done only once the report has been written.
    progress.show(type, '已完成', files.length > 0 ? `已保存 ${files.length} 个文件` : '已完成');
  }

  // Worked out once from the order. It stands below its use, which works because endStep runs only
  // after this function has returned.
  const packs: Partial<PackageStepRecord> = {
    sku_quantities: effectiveSkuSizes(options),
    template_id: options.skuStyle,
    reference_mode: options.skuReferenceMode,
    reference_image_count: order.references.length,
    aspect_ratio: options.ratios.sku_images,
    size_tier: skuDefaultResolution,
  };

  return {
    file: product.file,
    steps: progress.steps,
    // An empty list for a step that has not sent anything.
    requestsOf: (type: PackageStep) => sent.get(type) ?? [],
    prepare,
    wait,
    makeSteps,
    followRecords,
    breakOff: progress.breakOff,
  };
}

/**
 * One failure outweighs open requests, and one open request outweighs finished ones: done, open
 * and failed give failed. No ends at all count as success, so followRecords sorts those out
 * beforehand.
 */
const stateOf = (ends: readonly RequestEnd[]): PackageStepRecord['status'] => {
  if (ends.some(({ error }) => error !== undefined)) return 'failed';
  return ends.some(({ isOpen }) => isOpen) ? 'running' : 'success';
};

export type OlderProduct = ReturnType<typeof createOlderProduct>;
