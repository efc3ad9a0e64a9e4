/*
 * Carries an order for a package from the press of the button to the confirmed sending of its
 * requests. A press checks the order, then looks in the ledgers of the steps for requests that
 * stayed behind or are still open. Only a new order gets folders, uploads and fresh records. Old
 * and fresh records then take the same way: each step is quoted, and the confirmations are tied
 * together by allOrNone. The ledgers are the shared state and are read afresh for each question,
 * while isPreparing keeps a second press out.
 */
import { messageForSeller } from '../../core/api/error-texts/message-for-seller.ts';
import { Refusal } from '../../core/base/refusal.ts';
import { refuseUnless } from '../../core/contracts/refuse-unless.ts';
import { runWithConcurrency } from '../../core/tasks/concurrency.ts';
import { isUnsent, mayHaveLeft, type PendingImageRequest } from '../../core/tasks/image-requests/pending-request.ts';
import { formChanged, subjectOfFailure } from '../../core/tasks/notice.ts';
import { openOrderText } from '../../core/tasks/repeated-order.ts';
import { roomForTasks } from '../../core/tasks/store/task-records.ts';
import { tierOption } from '../../forms/fields/tier-and-ratio.ts';
import { allOrNone } from './all-or-none.ts';
import { localIsoTime, packageFolderName } from './folder-names.ts';
import { folderReply } from './folder-replies.ts';
import { leftBehind, ofLeavingPackage, packageBatchAlreadyPending, packageBatchIntact } from './package-batch.ts';
import {
  effectiveSkuSizes,
  enabledSteps,
  type PackageOrder,
  type PackageProduct,
  productNameOf,
  requestsPerProduct,
} from './package-options.ts';
import { buildPackageV2Records, type PackageBatch, type ReadyProduct } from './package-requests.ts';
import { packageRequestSignature, requestsOfPackage } from './package-signature.ts';
import { packageStepOrder, packageSteps } from './package-steps.ts';
import { thingsOf } from './package-things.ts';
import type { PackageWorkBase } from './package-work-base.ts';
import type { PackageWorkflows } from './package-workflows.ts';

/**
 * Handed down to the helpers so that they can stop the run after a wait. It throws, so no caller
 * has to look at an answer.
 */
type Checks = { assertCurrent: () => void };

const notAllQuoted = '整包费用核算未全部通过，尚未提交生成';

/**
 * Packages on the newer road. Every request is written down and proven before the first one leaves: a package is sent
 * whole or not at all. From then on the workflows of its steps go on with it. What stays behind all the same, such as
 * for a new price, is sent by the next press.
 */
export function createPackageSubmission(work: PackageWorkBase, workflows: PackageWorkflows) {
  const { account, apiClient, businessMode, host, ledger, tasks, view } = work;
  const { draftRevisionRef, byStep, pairOf } = workflows;
  // A function, so that busy and capability are read at the moment of use and not once at
  // creation.
  const viewOf = (step: keyof typeof byStep) => byStep[step].view();

  async function startPackageV2Run(order: PackageOrder): Promise<void> {
    // A press while something is being prepared or a step is busy is dropped without a message.
    // Nothing is awaited between this test and setting isPreparing, so no other press can run in
    // between.
    if (view.getState().isPreparing || packageStepOrder.some((step) => viewOf(step).busy)) return;
    const revision = draftRevisionRef.current;
    // Weaker than assertCurrent, because it ignores changes to the draft. That way the refusal for
    // a changed form can still be shown, while a page that is gone gets no message.
    const isWanted = () => workflows.isAlive() && work.isWanted();
    const assertCurrent = () => {
      const isUnchanged = isWanted() && draftRevisionRef.current === revision;
      refuseUnless(isUnchanged, '账号、页面或参数已变化，尚未提交生成', formChanged);
    };
    view.setState({ isPreparing: true });
    try {
      assertCurrent();
      check(order);
      const rest = restOf(order);
      // With a rest to send, underWay is not asked and prepare is not called, so its folders and
      // pictures are not made a second time.
      const open = rest.length > 0 ? [] : underWay(order);
      if (open.length > 0) {
        // The text is made only from requests that may have left, but the notice points to all
        // open ones.
        const text = openOrderText('这批商品正在处理，结果会自动更新', open.filter(mayHaveLeft), work.clock.now());
        work.show(text, true, { tasks: open.map(({ id }) => id), fields: 'all' });
        return;
      }
      const records = rest.length > 0 ? rest : await prepare(order, { assertCurrent });
      await quoteAndConfirmPackage(records, { assertCurrent });
      // Reached only after the confirmations have gone through. An early return or a refusal
      // leaves the earlier lastRoot.
      if (isWanted()) view.setState({ lastRoot: order.outputRoot });
    } catch (error) {
      if (isWanted()) work.show(messageForSeller(error), true, subjectOfFailure(error));
    } finally {
      view.setState({ isPreparing: false });
    }
  }

  /** All that can be refused before anything is made or uploaded. */
  function check({ options, products, outputRoot }: PackageOrder): void {
    const steps = enabledSteps(options);
    // This is true for an empty list too, so an order without steps gets past here and is refused
    // by the next check but one.
    const isOpen = steps.every((step) => viewOf(step).capability.available);
    refuseUnless(work.session() !== null && isOpen, '所选素材的服务端能力尚未开放');
    refuseUnless(products.length > 0 && steps.length > 0, '请先选择商品和生成内容');
    for (const step of steps) {
      const { label } = packageSteps[step];
      const tier = tierOption(viewOf(step).capability, options.resolutions[step]);
      // A tier that isn't found fails like a disabled one. An empty disabledReason also gives way
      // to the general text. After this line tier is known to exist, which the ratio check needs.
      refuseUnless(tier?.disabled === false, `${label}：${tier?.disabledReason || '所选分辨率尚未开放'}`);
      const ratio = options.ratios[step];
      refuseUnless(ratio in tier.aspectRatioSizes, `${label}：当前档位不支持 ${ratio}，请重新选择比例`);
    }
    const canSave = outputRoot !== '' && work.canSave() && host.productPackagePrepareDirectory !== undefined;
    refuseUnless(canSave, '请先在客户端选择可用保存目录');

    const { hasCustomSkuSize, customSkuSize } = options;
    // The own number counts only while it is switched on. Then 12 passes, but 13, 0 and 2.5 don't.
    const isCustomSize =
      !hasCustomSkuSize || (Number.isInteger(customSkuSize) && customSkuSize >= 1 && customSkuSize <= 12);
    const haveSizes = !steps.includes('sku_images') || (effectiveSkuSizes(options).length > 0 && isCustomSize);
    refuseUnless(haveSizes, 'SKU 数量必须为 1–12 的整数');
  }

  const readLedgers = () =>
    packageStepOrder.flatMap((step) => ledger.readImageRecoveryLedger(businessMode, account, pairOf(step)));

  // Keeps the given objects, not the stored ones, and drops those whose id has left the ledgers.
  // Without this, writing them down again would bring back requests that were given up.
  function inLedgers(requests: readonly PendingImageRequest[]): PendingImageRequest[] {
    const ids = new Set(readLedgers().map(({ id }) => id));
    return requests.filter(({ id }) => ids.has(id));
  }

  /** What stayed behind when the rest of this package left; nothing for a new one. */
  const restOf = (order: PackageOrder): PendingImageRequest[] =>
    leftBehind(requestsOfPackage(order, businessMode, readLedgers()));

  /** Whether the next press sends that, and nothing else. */
  function sendsRest(order: PackageOrder): boolean {
    try {
      // The model is tested first, so no ledger is read for a legacy order.
      return order.options.model !== 'legacy' && restOf(order).length > 0;
    } catch {
      return false; // a ledger can't be read
    }
  }

  /** The open requests of this very package. Those of earlier versions can't be told from others. */
  function underWay(order: PackageOrder): PendingImageRequest[] {
    const pending = readLedgers();
    const same = requestsOfPackage(order, businessMode, pending);
    if (same.length > 0) {
      // Only a group in which nothing was sent is refused. If one of six has left, all six are
      // returned as open.
      refuseUnless(!same.every(isUnsent), '部分任务尚未提交；可取消未提交的请求。');
      return same;
    }
    // No request was found for this order directly, so batches are compared. The callback builds
    // the records this order would give for a batch. On a match the answer is all pending
    // requests.
    const isPending = packageBatchAlreadyPending(order, pending, tasks.loadGenerationTasks(), (batch) =>
      packageRecordsForBatch(order, batch),
    );
    return isPending ? pending : [];
  }

  // Products and references come from the batch, and only the options come from the order. prepare
  // and the comparison in underWay both build here, so a change affects new records and the
  // recognition of pending ones alike.
  function packageRecordsForBatch(
    { options }: PackageOrder,
    batch: Pick<PackageBatch, 'batchId' | 'createdAt' | 'products' | 'references'>,
  ): PendingImageRequest[] {
    return buildPackageV2Records({
      ...batch,
      accountScope: account.accountScope,
      businessMode,
      operator: work.session()?.actor_user_name ?? '',
      steps: enabledSteps(options),
      options,
      skuSizes: effectiveSkuSizes(options),
    });
  }

  /** Makes the folders, uploads the pictures and writes all requests down. */
  async function prepare(order: PackageOrder, { assertCurrent }: Checks): Promise<PendingImageRequest[]> {
    // The table of progress and the reports are made from the list of tasks.
    const count = order.products.length * requestsPerProduct(order.options);
    // Counted before any folder or upload: 3 products with 4 requests each need room for 12 tasks.
    const hasRoom = count <= roomForTasks(tasks.loadGenerationTasks(), work.clock.now());
    refuseUnless(hasRoom, '一次提交的任务过多，请减少商品或步骤');
    const batchId = crypto.randomUUID();
    // One id and one start time serve the whole package, in its folder names as well as its
    // records.
    const startedAt = new Date(work.clock.now());
    // Sends one file and demands exactly one address back. The form may have changed during the
    // wait, so that is checked before the address is used.
    const upload = async (file: File, refusal: string): Promise<string> => {
      const addresses = await work.upload(apiClient, [file], 'product');
      assertCurrent();
      const [address] = addresses;
      refuseUnless(address !== undefined && addresses.length === 1, refusal);
      return address;
    };
    const prepareProduct = async (product: PackageProduct, index: number): Promise<ReadyProduct> => {
      const name = productNameOf(product);
      // The ending keeps products of the same name apart: a batch id beginning with 1a2b3c4d gives
      // _1a2b3c4d_1 for the first and _1a2b3c4d_2 for the second.
      const folderName = packageFolderName(name, startedAt, `_${batchId.slice(0, 8)}_${index + 1}`);
      const request = { parentDir: order.outputRoot, folderName };
      const refusal = '商品保存目录准备失败，尚未提交生成';
      const reply = await folderReply(host.productPackagePrepareDirectory?.(request), refusal);
      assertCurrent();
      // A reply counts only if it is ok and names a folder. The picture is uploaded after that, so
      // a refused folder costs no upload.
      refuseUnless(Boolean(reply?.ok && reply.outputDir), refusal);
      return {
        id: product.id,
        name,
        url: await upload(product.file, '商品图上传未完成'),
        outputDir: reply?.outputDir ?? '',
      };
    };

    const products = await runWithConcurrency(order.products, prepareProduct, { assertCurrent });
    // Style pictures matter to the SKU step alone. When it is off, none are uploaded, even if the
    // order holds some.
    const styles = order.options.enabled.sku_images ? order.references : [];
    const uploadStyle = (file: File) => upload(file, 'SKU 参考图上传未完成');
    const references = await runWithConcurrency(styles, uploadStyle, { assertCurrent });

    const packageDraftKey = packageRequestSignature(order, businessMode);
    const things = thingsOf(order, businessMode);
    const records = packageRecordsForBatch(order, {
      batchId,
      createdAt: localIsoTime(startedAt),
      products,
      references,
    }).map((record, place) => {
      // Matched by position, so thingsOf has to list its things in the order in which the records
      // are built. A place without a thing gets an empty text.
      const orderedThing = things[place] ?? '';
      return { ...record, details: { ...record.details, packageDraftKey, orderedThing } };
    });
    // The last look before the records exist. Nothing is awaited between it and the writing.
    assertCurrent();
    writeDown(records);
    return records;
  }

  // Writes the records of each step to its own ledger, reads that ledger back and demands to find
  // every record again. Other records in the ledger don't matter.
  function writeDown(records: readonly PendingImageRequest[]): void {
    for (const step of packageStepOrder) {
      const ofStep = records.filter(({ details }) => details?.packageStep === step);
      if (ofStep.length === 0) continue;
      ledger.mergeImageRecoveryRecords(businessMode, ofStep, account, pairOf(step));
      const stored = ledger.readImageRecoveryLedger(businessMode, account, pairOf(step));
      // Whole records are compared as text, so one that came back with a changed or missing field
      // counts as not stored.
      const texts = new Set(stored.map((record) => JSON.stringify(record)));
      const isWhole = ofStep.every((record) => texts.has(JSON.stringify(record)));
      refuseUnless(isWhole, '整包原请求未完整保存，尚未提交生成');
    }
  }

  async function quoteAndConfirmPackage(
    records: readonly PendingImageRequest[],
    { assertCurrent }: Checks,
  ): Promise<void> {
    const steps = packageStepOrder.filter((step) => records.some(({ details }) => details?.packageStep === step));
    const quote = async (step: keyof typeof byStep): Promise<PendingImageRequest[]> => {
      const ids = records.filter(({ details }) => details?.packageStep === step).map(({ id }) => id);
      // Asks for the price without sending. One step without an answer refuses the whole package,
      // before any step is confirmed.
      const review = await byStep[step].operations.recoverPending(ids, { quoteOnly: true });
      assertCurrent();
      refuseUnless(review !== null, notAllQuoted);
      return review.tasks;
    };
    const quoted = (await runWithConcurrency(steps, quote, { assertCurrent })).flat();
    // What is gone from its ledger by now was given up with its card. The others don't wait for it.
    const known = [...quoted, ...readLedgers()];
    // Two cases pass: the quoted requests include some that stayed behind, or the batch proves
    // intact when held against the quoted requests, the ledgers and the task list.
    const isWhole = leftBehind(quoted).length > 0 || packageBatchIntact(quoted, known, tasks.loadGenerationTasks());
    refuseUnless(isWhole, '原商品子任务或费用记录不完整，尚未提交生成');

    assertCurrent();
    const takeBack = work.show('整包请求已准备好，正在提交生成');
    // From here on the form is locked until the last request has left.
    const { come, giveUp } = allOrNone(steps.length, {
      begin: () => writeDown(inLedgers(quoted).map(ofLeavingPackage)),
      reason: () => new Refusal(notAllQuoted),
    });
    // giveUp runs after success as well as failure, so allOrNone also hears of a step that ended
    // without having come.
    await Promise.all(steps.map((step) => byStep[step].operations.confirmQuote(come).finally(giveUp)));
    // The steps tell the rest themselves.
    takeBack();
  }

  return { startPackageV2Run, readLedgers, sendsRest };
}
