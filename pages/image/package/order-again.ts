import type { BusinessMode } from '../../core/base/business-mode.ts';
import type { StoredGenerationTask } from '../../core/base/stored-generation-task.ts';
import { fileSignature } from '../../core/tasks/draft-keys.ts';
import { isUnsent, type PendingImageRequest } from '../../core/tasks/image-requests/pending-request.ts';
import { createLastingOrders } from '../../core/tasks/lasting-orders.ts';
import { repeatWarning, someMadeText } from '../../core/tasks/repeated-order.ts';
import { isTaskRunning } from '../../core/tasks/store/task-records.ts';
import type { TaskParts } from '../../core/tasks/task-parts.ts';
import { leftBehind } from './package-batch.ts';
import {
  effectiveSkuSizes,
  enabledSteps,
  type PackageOrder,
  type PackageProduct,
  productNameOf,
} from './package-options.ts';
import { promptOfStep } from './package-prompts.ts';
import { requestsOfPackage, textSignature } from './package-signature.ts';
import type { PackageStep } from './package-steps.ts';

/** Of the older models: nobody knows any more which photos these are of. */
const leftByEarlierStart = { things: [''], wishes: '' };

/** What was ordered for each product, step by step, and what the next press would make and charge again. */
export function createPackageOrders(tasks: TaskParts['tasks'], businessMode: BusinessMode) {
  const { known, note, standing, isPaidElsewhere, follow } = createLastingOrders(
    `product_package:${businessMode}`,
    tasks,
  );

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
      const ofForm = isOlder ? [] : requestsOfPackage(order, businessMode, pending);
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

/** With other words for one step or product, the pictures of the others are still the same. */
export function thingsOfStep({ options, references }: PackageOrder, step: PackageStep) {
  const isSku = step === 'sku_images';
  const { model, skuStyle, skuReferenceMode } = options;
  const look = [options.ratios[step], (model === 'legacy' ? options.models : options.resolutions)[step]];
  const style = [skuStyle, references.length > 0 && skuReferenceMode, references.map(fileSignature)];
  const sizes = isSku ? effectiveSkuSizes(options) : [1];
  return (product: PackageProduct): string[] => {
    // Each market has a page of its own.
    const words = isSku ? style : promptOfStep[step](options, productNameOf(product), 'domestic');
    const asked = textSignature(JSON.stringify([look, words]));
    return sizes.map((size) => JSON.stringify([fileSignature(product.file), step, size, asked]));
  };
}
