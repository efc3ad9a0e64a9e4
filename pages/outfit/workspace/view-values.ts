import { isUnsent, type PendingImageRequest } from '../../core/tasks/image-requests/pending-request.ts';
import type { OutfitLegacyPendingRequest } from '../older-road/pending-outfit.ts';
import { newerModel, type OutfitParameters } from '../outfit-models.ts';
import type { TwoRoadView } from './two-road-view.ts';

export type PendingOfBoth = readonly (PendingImageRequest | OutfitLegacyPendingRequest)[];

/** Nothing goes on with these before the next press. */
export const unsentOfBatch = (pending: PendingOfBoth, batchId: string) =>
  pending.filter((request) => request.generationBatchId === batchId && isUnsent(request));

/** What both pages show of their work. `underWay` says how many requests are. */
export function sharedValues<Form extends { settings: OutfitParameters }>(
  view: TwoRoadView<Form>,
  underWay: (count: number) => string,
) {
  const { form, activity, newer, older, message, hasFailed } = view;
  const road = form.settings.model === newerModel ? newer : older;
  const pending: PendingOfBoth = [...newer.pending, ...older.pending];
  const isSending = activity === 'batch' || newer.busy || older.busy;
  // Left by a batch that was cut off: nothing goes on with them, though their cards wait.
  const unsent = isSending ? 0 : pending.filter(isUnsent).length;
  const unsentText = unsent > 0 ? `${unsent} 个任务未提交、未扣点` : '';
  const areAllUnsent = unsent === pending.length;
  return {
    pending,
    pendingText: areAllUnsent ? unsentText : underWay(pending.length - unsent),
    unsentNote: areAllUnsent ? '' : unsentText,
    /** Nothing can be changed now. */
    isLocked: isSending || activity !== undefined,
    message: message || road.message,
    hasFailed: message ? hasFailed : road.hasFailed,
  };
}
