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
import { packageRequestSignature, textSignature } from './package-signature.ts';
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
        order.options.model,
      );
    },

    warningBefore(order: PackageOrder, pending: readonly PendingImageRequest[]): string {
      const isOlder = order.options.model === 'legacy';
      const signature = isOlder ? '' : packageRequestSignature(order, businessMode);
      const ofForm = pending.filter(({ details }) => details?.packageDraftKey === signature);
      const now = standing({ things: thingsOf(order), wishes: order.options.model });
      // The press sends the rest, or waits for the others.
      if (ofForm.some(isUnsent)) return isPaidElsewhere(leftBehind(ofForm)) ? someMadeText : '';
      if (ofForm.length > 0 && now.failed === 0) return '';
      const left = isOlder ? standing(leftByEarlierStart).running : 0;
      return repeatWarning({ ...now, paid: now.paid + left, running: now.running + left });
    },
  };
}

/** What is paid for one by one. */
export function thingsOf(order: PackageOrder): string[] {
  const steps = enabledSteps(order.options).map((step) => thingsOfStep(order, step));
  return order.products.flatMap((product) => steps.flatMap((thingsOfProduct) => thingsOfProduct(product)));
}

/** With other words for one step, the pictures of the others are still the same. */
export function thingsOfStep({ options, references }: PackageOrder, step: PackageStep) {
  const { model, enabled, skuSizes, hasCustomSkuSize, customSkuSize, resolutions, ratios, models, ...words } = options;
  const isSku = step === 'sku_images';
  // They are named after their step.
  const own = Object.entries(words).filter(([name]) => name.startsWith(step.split('_')[0] ?? ''));
  const asked = [resolutions[step], ratios[step], models[step], own, isSku && references.map(fileSignature)];
  const wishes = textSignature(JSON.stringify(asked));
  const sizes = isSku ? effectiveSkuSizes(options) : [1];
  return ({ file }: PackageProduct): string[] =>
    sizes.map((size) => JSON.stringify([fileSignature(file), step, size, wishes]));
}
