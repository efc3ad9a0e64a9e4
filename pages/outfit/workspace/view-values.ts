/*
 * Folds the newer and older road into one pending list, newer requests first, and two flags that
 * tell sending from merely locked.
 */
import type { PendingImageRequest } from '../../core/tasks/image-requests/pending-request.ts';
import type { OutfitLegacyPendingRequest } from '../older-road/pending-outfit.ts';
import type { TwoRoadView } from './two-road-view.ts';

export type PendingOfBoth = readonly (PendingImageRequest | OutfitLegacyPendingRequest)[];

/** What both pages show of their work. */
export function sharedValues({ activity, newer, older }: TwoRoadView<unknown>) {
  const pending: PendingOfBoth = [...newer.pending, ...older.pending];
  // With both roads idle, 'batch' sets both flags; another defined activity sets only `isLocked`.
  const isSending = activity === 'batch' || newer.busy || older.busy;
  return {
    pending,
    isSending,
    /** Nothing can be changed now. */
    isLocked: isSending || activity !== undefined,
  };
}
