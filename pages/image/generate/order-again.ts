import { fileSignature } from '../../core/tasks/draft-keys.ts';
import { isUnsent, type PendingImageRequest } from '../../core/tasks/image-requests/pending-request.ts';
import type { LastOrders } from '../../core/tasks/last-orders.ts';
import { repeatWarning, someMadeText } from '../../core/tasks/repeated-order.ts';
import type { FormContents } from './task-records.ts';

const someFailed = '再次生成会重做并重新扣点，只补失败的图片请减少张数';

/** All pictures of a form are one thing: with other photos they are others, and without photos with another prompt. */
function orderOf({ form, images }: FormContents) {
  const { prompt, model, ratio, resolution } = form;
  const photos = images.map(({ file }) => fileSignature(file));
  return {
    thing: JSON.stringify(photos.length > 0 ? photos : prompt.trim()),
    wishes: JSON.stringify([prompt.trim(), model, ratio, resolution]),
  };
}

export function noteOrder(lastOrders: LastOrders, contents: FormContents, ids: readonly string[]): void {
  const { thing, wishes } = orderOf(contents);
  lastOrders.note(
    ids.map((id) => ({ thing, id })),
    wishes,
  );
}

/** What the next press would make and charge again. Of what is `left` of the form it sends the unsent alone, if there are any. */
export function warningBefore(
  lastOrders: LastOrders,
  contents: FormContents,
  left: readonly PendingImageRequest[] = [],
): string {
  const unsent = left.filter(isUnsent);
  if (unsent.length > 0) return lastOrders.isPaidElsewhere(unsent) ? someMadeText : '';
  const { thing, wishes } = orderOf(contents);
  const standing = lastOrders.standing({ things: [thing], wishes });
  const isRest = contents.form.count <= standing.failed;
  // Also while the others bar the press: what has failed can be ordered alone.
  const isBarred = left.length > 0 && standing.failed === 0;
  return isRest || isBarred ? '' : repeatWarning(standing, someFailed);
}
