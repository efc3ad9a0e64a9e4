import { fileSignature } from '../../core/tasks/draft-keys.ts';
import type { LastOrders } from '../../core/tasks/last-orders.ts';
import { repeatWarning } from '../../core/tasks/repeated-order.ts';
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

/** What the next press would make and charge again. */
export function warningBefore(lastOrders: LastOrders, contents: FormContents): string {
  const { thing, wishes } = orderOf(contents);
  const standing = lastOrders.standing({ things: [thing], wishes });
  const isRest = contents.form.count <= standing.failed;
  return isRest ? '' : repeatWarning(standing, someFailed);
}
