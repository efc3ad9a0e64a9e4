/*
 * Turns pictures into string keys, so that what the next press makes can be compared with what the
 * records say was ordered. One side starts from the page's state, or from the unsent jobs of a
 * folder that is frozen; the other starts from the stored requests. Both build their keys in
 * pictureOf, so a change to the parts of a key has to suit both.
 */
import { byThing, type OwnThings } from '../../core/tasks/store/own-things.ts';
import type { PoseFolderBatch, PoseFolderJob } from '../folder/folder-batch.ts';
import { type PosePendingRecord, photoFileOf } from '../requests/pending-records.ts';
import { type PoseSource, selectionKeyOf } from '../requests/pose-sources.ts';
import type { PoseRequestInput } from '../requests/request-body.ts';
import { isFrozen } from './model-choices.ts';
import type { PoseView } from './pose-view.ts';
import { requestInput } from './request-input.ts';

type Wishes = Pick<PoseRequestInput, 'aspectRatio' | 'textPrompt'> & Partial<Pick<PoseRequestInput, 'mode'>>;

/** A photo in one of the chosen poses, or in any. */
function pictureOf(
  photoFile: string,
  { mode = 'image', aspectRatio, textPrompt }: Wishes,
  source?: PoseSource,
): string {
  // Outside image mode the pose stays empty, so a text press for three pictures gives the same key
  // three times.
  const pose = mode === 'image' && source ? selectionKeyOf(source) : '';
  // Model and size aren't part of the key: the same photo and pose in another size counts as the
  // same picture.
  return JSON.stringify([mode, photoFile, pose, textPrompt?.trim(), aspectRatio]);
}

/** What a press sends of a folder that has begun. The others are looked up. */
function unsentPictures(plan: PoseFolderBatch, records: readonly PosePendingRecord[]): string[] {
  const files = new Map(plan.photos.map((photo) => [photo.key, photoFileOf(photo)]));
  // A request whose quote changed doesn't count as sent, so its job can be in the next press
  // again.
  const sent = new Set(records.flatMap(({ status, body }) => (status === 'quote_changed' ? [] : body.clientRequestId)));
  const isUnsent = ({ status, clientRequestId }: PoseFolderJob) =>
    status !== 'accepted' && status !== 'submit_unknown' && !sent.has(clientRequestId);
  return plan.jobs.filter(isUnsent).map(({ photoKey, source }) => pictureOf(files.get(photoKey) ?? '', plan, source));
}

/** All that the next press makes. */
export function orderedPictures(view: PoseView, records: readonly PosePendingRecord[]): string[] {
  const { mode, folderMode, folderPhotos, folderPlan, customerImages } = view;
  if (isFrozen(view) && folderPlan) return unsentPictures(folderPlan, records);
  const input = requestInput(view);
  const files = mode === 'image' && folderMode ? folderPhotos : customerImages.slice(0, 1).map(({ file }) => file);
  // The fill matters: map skips the holes of a bare array, so a count of 2 would give no keys
  // instead of two.
  const poses = input.poseSources ?? Array<undefined>(input.count).fill(undefined);
  return files.flatMap((file) => poses.map((source) => pictureOf(photoFileOf(file), input, source)));
}

/** What was ordered, and hasn't failed. Earlier versions didn't write down of which photo. */
export const ownPictures = (records: readonly PosePendingRecord[]): OwnThings =>
  byThing(
    records
      .filter(({ status, hasEnded, refusal }) => status !== 'quote_changed' && !hasEnded && !refusal)
      .map(({ body, photoFile = '' }) => ({ thing: pictureOf(photoFile, body, body.poseSources?.[0]), pictures: 1 })),
  );
