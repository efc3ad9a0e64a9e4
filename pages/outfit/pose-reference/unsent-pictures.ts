import { digest } from '../../core/base/digest.ts';
import { isUnsent } from '../../core/tasks/image-requests/pending-request.ts';
import type { PendingOfBoth } from '../workspace/view-values.ts';
import { poseEntryKey } from './pose-entry.ts';
import type { PoseForm } from './pose-form.ts';

/** All that a press would order, in few characters. What stands around the words is neither seen nor sent. */
export function orderOf(form: PoseForm, words = form.settings.prompt.trim()): string {
  const { model, garments, quantities, pool, settings } = form;
  const things = garments.flatMap(({ id, assetId }) =>
    Array.from({ length: quantities[id] ?? 0 }, (_, place) =>
      JSON.stringify([model?.assetId ?? '', assetId, `${place + 1}`]),
    ),
  );
  const { mode, resolution, ratio } = settings;
  const wishes = digest(JSON.stringify([words, settings.model, resolution, ratio]));
  const poses = pool.map(poseEntryKey);
  return digest(JSON.stringify([things.toSorted(), wishes, mode, mode === 'random' ? poses.toSorted() : poses]));
}

/** What an earlier press of the same form has left: nothing goes on with it before the next one. */
export function unsentOf(form: PoseForm, pending: PendingOfBoth): PendingOfBoth {
  const unsent = pending.filter(isUnsent);
  // Earlier versions kept the words as they were typed.
  const orders = unsent.length > 0 ? [orderOf(form), orderOf(form, form.settings.prompt)] : [];
  return unsent.filter(({ details }) => orders.includes(details?.poseOrder ?? ''));
}
