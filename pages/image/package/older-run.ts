import { refuseUnless } from '../../core/contracts/refuse-unless.ts';
import { settleWithConcurrency } from '../../core/tasks/concurrency.ts';
import { roomForTasks } from '../../core/tasks/store/task-records.ts';
import { localIsoTime, packageFolderName } from './folder-names.ts';
import { createOlderProduct, type OlderProduct } from './older-product.ts';
import {
  effectiveSkuSizes,
  enabledSteps,
  type PackageOrder,
  productNameOf,
  requestsPerProduct,
} from './package-options.ts';
import type { PackageStepRecord } from './package-steps.ts';
import { type PackageWorkBase, pageId } from './package-work-base.ts';
import { waitingRow } from './product-rows.ts';

/** So many photos are uploaded at once: fifty of them would fill the memory. */
const uploadsAtOnce = 4;
const roomPauseMs = 1_000;

/** Packages of the older models: all products and steps at once, each with requests of its own. */
export function createOlderRun(work: PackageWorkBase) {
  const { apiClient, businessMode, clock, tasks, view } = work;
  let stopFollowing = () => {};

  function refusalOf({ options, products }: PackageOrder): string {
    const steps = enabledSteps(options);
    if (!work.session()) return '请先登录Pelorin';
    if (products.length === 0) return '请至少上传一张商品图';
    if (steps.length === 0) return '请至少勾选一个生成内容';
    const lacksSize = steps.includes('sku_images') && effectiveSkuSizes(options).length === 0;
    return lacksSize ? '请至少选择一个 SKU 数量' : '';
  }

  async function runPackageOlderRoute(order: PackageOrder): Promise<void> {
    const refusal = refusalOf(order);
    if (refusal) return void work.show(refusal, true);
    const { options, products, outputRoot } = order;
    const rows = products.map((product) => waitingRow(product, options.enabled));
    stopFollowing();
    view.setState({ isRunning: true, log: [], lastRoot: outputRoot, rows });
    work.rememberFolder(pageId, businessMode, outputRoot);
    try {
      await run(order);
    } finally {
      view.setState({ isRunning: false });
    }
  }

  async function run(order: PackageOrder): Promise<void> {
    const startedAt = clock.now();
    const ends: Promise<void>[] = [];
    const made = order.products.map((product, index) =>
      createOlderProduct(work, order, {
        product,
        number: index + 1,
        workflowId: crypto.randomUUID(),
        createdAt: localIsoTime(new Date(startedAt)),
        folderName: packageFolderName(productNameOf(product), new Date(startedAt + index * 1_000)),
      }),
    );
    const references = sharedReferences(order);
    const breakOff = (product: OlderProduct) => (cause: unknown) => {
      if (work.isWanted()) product.breakOff(cause);
    };
    const begin = async (product: OlderProduct) => {
      const addresses = await product.prepare(() => uploadSingleProductImage(product.file), references);
      if (!addresses) return;
      await untilThereIsRoom(requestsPerProduct(order.options), product.wait);
      // Each request has its record once this returns, so the next product finds the room that is left.
      if (work.isWanted()) ends.push(product.makeSteps(addresses).catch(breakOff(product)));
    };
    await settleWithConcurrency(made, uploadsAtOnce, (product) => begin(product).catch(breakOff(product)));
    await Promise.all(ends);
    if (!work.isWanted()) return;
    // What was saved from its card meanwhile hasn't failed.
    follow(made);
    tellEnd(made);
  }

  /** Pictures may come late, or be saved again, for as long as the table of the run stands. */
  function follow(made: readonly OlderProduct[]): void {
    const read = () => {
      if (!work.isWanted() || view.getState().rows.length === 0) return stopFollowing();
      const records = new Map(work.records().map((task) => [task.id, task]));
      for (const product of made) product.followRecords(records);
    };
    stopFollowing = tasks.watchGenerationTasks(() => {
      const { log } = view.getState();
      read();
      // What was said of one product ends with its pictures, and others may have failed for good.
      if (view.getState().log !== log) tellEnd(made);
    });
    read();
  }

  async function uploadSingleProductImage(file: File): Promise<string> {
    const [address] = await work.upload(apiClient, [file], 'product');
    refuseUnless(address !== undefined, '商品图上传失败，请稍后重试');
    return address;
  }

  /** All products follow the same pictures. What could not be uploaded is tried again for the next one. */
  function sharedReferences({ references }: PackageOrder): () => Promise<string[]> {
    let uploaded: Promise<string[]> | undefined;
    return () => {
      uploaded ??= work.upload(apiClient, references, 'reference').catch((error: unknown) => {
        uploaded = undefined;
        throw error;
      });
      return uploaded;
    };
  }

  /** A task that the list has no place for would be lost with the program. */
  async function untilThereIsRoom(count: number, onWait: () => void): Promise<void> {
    const hasRoom = () => roomForTasks(tasks.loadGenerationTasks(), clock.now()) >= count;
    if (!hasRoom()) onWait();
    while (work.isWanted() && !hasRoom()) await clock.pause(roomPauseMs);
  }

  function tellEnd(made: readonly OlderProduct[]): void {
    const requestsAt = (state: PackageStepRecord['status']) =>
      made.flatMap(({ steps, requestsOf }) =>
        steps().flatMap(({ type, status }) => (status === state ? [requestsOf(type)] : [])),
      );
    const failed = requestsAt('failed');
    const running = requestsAt('running');
    if (failed.length > 0) {
      // What could not be saved may still come; what was never sent can't.
      const tasks = failed.every((requests) => requests.length > 0) ? failed.flat() : [];
      const message = `素材包有 ${failed.length} 个任务失败，其余任务已继续执行`;
      work.appendPackageLog(message, true, { tasks, fields: 'all' });
    } else if (running.length > 0)
      work.appendPackageLog('任务处理中，结果会自动更新', false, { tasks: running.flat() });
    else work.appendPackageLog('一键商品素材包已完成');
  }

  return runPackageOlderRoute;
}
