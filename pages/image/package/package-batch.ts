/*
 * Decides from stored records whether the requests of a package may still be sent, and finds those
 * that stayed unsent. Two sources feed the checks: the ledger of unfinished requests and the
 * account's task list, merged by id so that the ledger's record wins. One check holds the quoted
 * requests against both sources. Another turns the records of a pending batch back into products,
 * has its requests built again and compares their texts with the stored ones. Unreadable id lists
 * count as empty, and a batch that fails to rebuild counts as a different package.
 */
import { recordText } from '../../core/base/reply-readers.ts';
import type { StoredGenerationTask } from '../../core/base/stored-generation-task.ts';
import { requestText } from '../../core/tasks/image-requests/check-record.ts';
import { isUnsent, type PendingImageRequest } from '../../core/tasks/image-requests/pending-request.ts';
import { enabledSteps, type PackageOrder, productNameOf } from './package-options.ts';
import type { ReadyProduct } from './package-requests.ts';

/** The ids of all requests of a record's product; none when they can't be read. */
export function packageTaskIds({ details }: Pick<StoredGenerationTask, 'details'>): string[] {
  try {
    const ids: unknown = JSON.parse(details?.packageTaskIds ?? '');
    // A list is taken whole or not at all: one repeated id or one entry that is no string empties
    // it. Absent details become '', which JSON.parse rejects, so they end in the catch.
    const areIds = Array.isArray(ids) && ids.every((id) => typeof id === 'string') && new Set(ids).size === ids.length;
    return areIds ? ids : [];
  } catch {
    return [];
  }
}

/**
 * Whether the quoted requests are all that is left to send of their packages: a package leaves whole or not at all.
 * `ledger` holds the unfinished requests of all steps, `tasks` the account's list.
 */
export function packageBatchIntact(
  quoted: readonly PendingImageRequest[],
  ledger: readonly PendingImageRequest[],
  tasks: readonly StoredGenerationTask[],
): boolean {
  const quotedById = new Map(quoted.map((request) => [request.id, request]));
  const batches = new Set(quoted.map(({ generationBatchId }) => generationBatchId));
  // A listed task without a taskId is no proof that a sibling was accepted, so it is left out
  // here.
  const accepted = tasks.filter(({ taskId }) => taskId);
  const known = new Map([...accepted, ...ledger].map((task) => [task.id, task]));

  // An id passes only if its record has the same batch, folder and id list as the request. With a
  // taskId that is enough. Without one, the record must be among the quoted requests, with an
  // unchanged request and a submission state other than 'unknown'.
  const isSibling = (request: PendingImageRequest, id: string): boolean => {
    const sibling = known.get(id);
    const isOfProduct =
      sibling?.generationBatchId === request.generationBatchId &&
      sibling.details?.packageRootDir === request.details?.packageRootDir &&
      sibling.details?.packageTaskIds === request.details?.packageTaskIds;
    if (!sibling || !isOfProduct || sibling.taskId) return isOfProduct;
    const listed = quotedById.get(id);
    return (
      listed !== undefined &&
      sibling.generationSubmissionState !== 'unknown' &&
      JSON.stringify(sibling.regenerateRequest) === JSON.stringify(listed.regenerateRequest)
    );
  };
  // Take a product with ids a, b and c, where a has a taskId: quoting b and c passes, but quoting
  // b alone fails, because c is still open in the ledger under the same batch. The length check is
  // needed since `every` is true for an empty quote.
  return (
    quoted.length > 0 &&
    ledger.every(
      ({ id, taskId, generationBatchId }) => taskId || !batches.has(generationBatchId) || quotedById.has(id),
    ) &&
    quoted.every((request) => {
      const ids = packageTaskIds(request);
      // The first condition also stops unreadable lists: they arrive as [], for which the `every`
      // after it would be true.
      return ids.includes(request.id) && ids.every((id) => isSibling(request, id));
    })
  );
}

/** As it stands in its ledger from the moment in which its package leaves. The others may be gone from all lists later. */
export const ofLeavingPackage = (request: PendingImageRequest): PendingImageRequest => ({
  ...request,
  details: { ...request.details, packageIsLeaving: 'true' },
});

/** The requests that stayed behind when their package left. */
export const leftBehind = (ledger: readonly PendingImageRequest[]): PendingImageRequest[] =>
  ledger.filter((request) => isUnsent(request) && request.details?.packageIsLeaving === 'true');

interface EarlierBatch {
  batchId: string;
  createdAt: string;
  products: ReadyProduct[];
  references: string[];
}

/**
 * Whether the same package is under way since an earlier version of the program, which didn't write down what a package was
 * made of. `build` makes the requests that it would have now.
 */
export function packageBatchAlreadyPending(
  order: PackageOrder,
  ledger: readonly PendingImageRequest[],
  tasks: readonly StoredGenerationTask[],
  build: (batch: EarlierBatch) => readonly PendingImageRequest[],
): boolean {
  const unsigned = ledger.filter(({ details }) => !details?.packageDraftKey);
  return [...new Set(unsigned.map(({ generationBatchId }) => generationBatchId))].some((batchId) => {
    const isOfBatch = (task: StoredGenerationTask) => task.generationBatchId === batchId;
    const records = new Map([...tasks.filter(isOfBatch), ...ledger.filter(isOfBatch)].map((task) => [task.id, task]));
    // An exception rules out this batch alone; `some` then goes on with the next one.
    try {
      return isSamePackage(order, batchId, [...records.values()], build);
    } catch {
      return false;
    }
  });
}

function isSamePackage(
  order: PackageOrder,
  batchId: string,
  records: readonly StoredGenerationTask[],
  build: (batch: EarlierBatch) => readonly PendingImageRequest[],
): boolean {
  // For batch 'b-1' the id 'b-1-12' loses the batch id and one separator, which leaves 12.
  // Compared as numbers, 10 comes after 9, and the products line up with those of the order by
  // index.
  const numberOf = ({ id }: StoredGenerationTask) => Number.parseInt(id.slice(batchId.length + 1), 10);
  const byProduct = new Map(records.map((record) => [record.details?.packageProductId, record]));
  const products = [...byProduct.values()]
    .sort((one, other) => numberOf(one) - numberOf(other))
    .map(({ details }) => {
      const own = records.filter((record) => record.details?.packageProductId === details?.packageProductId);
      return {
        id: details?.packageProductId ?? '',
        name: details?.packageProductName ?? '',
        url: own.map(productAddress).find(Boolean) ?? '',
        outputDir: details?.packageRootDir ?? '',
      };
    });
  // 'D:\素材\' and 'D:/素材' both become 'D:/素材/'. The closing slash keeps a neighbour such as
  // 'D:/素材2' from matching.
  const root = `${order.outputRoot.replaceAll('\\', '/').replace(/\/$/, '')}/`;
  const areSameProducts =
    products.length === order.products.length &&
    order.products.every((product, index) => productNameOf(product) === products[index]?.name) &&
    products.every(({ url, outputDir }) => url !== '' && outputDir.replaceAll('\\', '/').startsWith(root));
  const steps = new Set(records.map(({ details }) => details?.packageStep));
  const enabled = enabledSteps(order.options);
  // Equal size and no enabled step missing make the two sets equal, so one step more or less means
  // another package.
  const areSameSteps = steps.size === enabled.length && enabled.every((step) => steps.has(step));
  const skuRecord = records.find(({ details }) => details?.packageStep === 'sku_images');
  const references = skuRecord ? addressesOf(skuRecord.regenerateRequest?.payload.reference_image_refs) : [];
  // The order holds files and the records hold addresses, so only the number of references can be
  // compared.
  if (!areSameProducts || !areSameSteps || (skuRecord && references.length !== order.references.length)) return false;

  const [first] = records;
  const createdAt = first?.details?.packageCreatedAt ?? first?.createdAt ?? '';
  // The batch id and time come from the records, and `build` must give the same ids again, because
  // the texts are matched by id below.
  const rebuilt = build({ batchId, createdAt, products, references });
  const textOf = (task: StoredGenerationTask | undefined) => requestText(task?.regenerateRequest?.payload ?? {});
  return (
    rebuilt.length === records.length &&
    rebuilt.every((request) => textOf(request) === textOf(records.find(({ id }) => id === request.id)))
  );
}

function productAddress({ regenerateRequest }: StoredGenerationTask): string {
  // The first address in image_refs wins; product_image_ref serves when that list gives none.
  const { image_refs: images, product_image_ref: product } = regenerateRequest?.payload ?? {};
  return [...addressesOf(images), ...addressesOf([product])][0] ?? '';
}

function addressesOf(references: unknown): string[] {
  const addressOf = (reference: unknown) => recordText(reference, ['url']);
  return Array.isArray(references) ? references.map(addressOf).filter(Boolean) : [];
}
