import type { PendingImageRequest } from '../../core/tasks/image-requests/pending-request.ts';
import type { OutfitLegacyPendingRequest } from '../older-road/pending-outfit.ts';
import { newerModel, type OutfitParameters } from '../outfit-models.ts';
import type { TwoRoadView } from './two-road-view.ts';

export type PendingOfBoth = readonly (PendingImageRequest | OutfitLegacyPendingRequest)[];

/** What both pages show of their work. */
export function sharedValues<Form extends { settings: OutfitParameters }>(view: TwoRoadView<Form>) {
  const { form, activity, newer, older, message, hasFailed } = view;
  const road = form.settings.model === newerModel ? newer : older;
  const pending: PendingOfBoth = [...newer.pending, ...older.pending];
  const isSending = activity === 'batch' || newer.busy || older.busy;
  return {
    pending,
    isSending,
    /** Nothing can be changed now. */
    isLocked: isSending || activity !== undefined,
    message: message || road.message,
    hasFailed: message ? hasFailed : road.hasFailed,
  };
}
