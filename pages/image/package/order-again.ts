import type { BusinessMode } from '../../core/base/business-mode.ts';
import type { StoredGenerationTask } from '../../core/base/stored-generation-task.ts';
import { fileSignature } from '../../core/tasks/draft-keys.ts';
import { isUnsent, type PendingImageRequest } from '../../core/tasks/image-requests/pending-request.ts';
import { createLastOrders } from '../../core/tasks/last-orders.ts';
import { repeatWarning, someMadeText } from '../../core/tasks/repeated-order.ts';
import { isTaskRunning } from '../../core/tasks/store/task-records.ts';
import type { TaskParts } from '../../core/tasks/task-parts.ts';
import { leftBehind } from './package-batch.ts';
import { effectiveSkuSizes, enabledSteps, type PackageOrder, type PackageProduct } from './package-options.ts';
import { packageRequestSignature } from './package-signature.ts';
import type { PackageStep } from './package-steps.ts';

/** Of the older models: nobody knows any more which photos these are of. */
const leftByEarlierStart = { things: [''], wishes: '' };

/** What was ordered for each product, step by step, and what the next press would make and charge again. */
export function createPackageOrders(tasks: TaskParts['tasks'], businessMode: BusinessMode) {
  const { known, note, standing, isPaidElsewhere, follow } = createLastOrders(tasks);

  return {
    known,

    /** Gets what the list of tasks has of the page. Gives what ends it. */
    start(listed: readonly StoredGenerationTask[]): () => void {
      const left = listed.filter((task) => task.generationRoute !== 'v2' && isTaskRunning(task));
      note(
        left.map(({ id }) => ({ thing: '', id })),
        '',
      );
      return follow();
    },

    /** Requests in the order of their things. What has none by then never gets one. */
    note(order: PackageOrder, things: readonly string[], ids: readonly string[] = []): void {
      note(
        things.map((thing, place) => ({ thing, id: ids[place] })),
        wishesOf(order),
      );
    },

    warningBefore(order: PackageOrder, pending: readonly PendingImageRequest[]): string {
      const isOlder = order.options.model === 'legacy';
      const signature = isOlder ? '' : packageRequestSignature(order, businessMode);
      const ofForm = pending.filter(({ details }) => details?.packageDraftKey === signature);
      const now = standing({ things: thingsOf(order), wishes: wishesOf(order) });
      // The press sends the rest, or waits for the others.
      if (ofForm.some(isUnsent)) return isPaidElsewhere(leftBehind(ofForm)) ? someMadeText : '';
      if (ofForm.length > 0 && now.failed === 0) return '';
      const left = isOlder ? standing(leftByEarlierStart).running : 0;
      return repeatWarning({ ...now, paid: now.paid + left, running: now.running + left });
    },
  };
}

/** What is paid for one by one. */
export const thingsOf = (order: Pick<PackageOrder, 'products' | 'options'>): string[] =>
  order.products.flatMap((product) =>
    enabledSteps(order.options).flatMap((step) => thingsOfStep(product, step, order.options)),
  );

export function thingsOfStep({ file }: PackageProduct, step: PackageStep, options: PackageOrder['options']): string[] {
  const sizes = step === 'sku_images' ? effectiveSkuSizes(options) : [1];
  return sizes.map((size) => JSON.stringify([fileSignature(file), step, size]));
}

function wishesOf({ options, references }: PackageOrder): string {
  const { enabled, skuSizes, hasCustomSkuSize, customSkuSize, ...wishes } = options;
  return JSON.stringify([wishes, references.map(fileSignature)]);
}
