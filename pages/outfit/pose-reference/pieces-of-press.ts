import type { BusinessMode } from '../../core/base/business-mode.ts';
import type { OwnThing, OwnThings } from '../../core/tasks/store/own-things.ts';
import type { PendingOfBoth } from '../workspace/view-values.ts';
import { poseEntryKey } from './pose-entry.ts';
import { orderedPicture, type PoseForm } from './pose-form.ts';

const countPictures = (requests: readonly OwnThing[]) => requests.reduce((sum, { pictures }) => sum + pictures, 0);

/**
 * What a press makes of each piece. Whoever orders no more of it than has failed gets poses that he hasn't got: with others he
 * would pay for what he has. Drawn, it is any of these, since the service may refuse the same one each time. Where they are too
 * few, or poses are taken in turn, it is exactly those that failed, as long as they are bound.
 */
export function piecesOfPress(form: PoseForm, market: BusinessMode, own: OwnThings) {
  const { model, garments, quantities, pool, settings } = form;
  // There may be thousands, and this is asked with every letter.
  const bound = new Map(pool.map((pose) => [poseEntryKey(pose), pose]));
  return garments.flatMap((garment) => {
    const count = quantities[garment.id] ?? 0;
    if (count === 0) return [];
    const requests = own.get(orderedPicture(market, settings, model?.assetId, garment.assetId)) ?? [];
    const failed = requests.flatMap(({ pictures, pose = '' }) => (pictures === 0 && bound.get(pose)) || []);
    const owned = new Set(requests.flatMap(({ pictures, pose = '' }) => (pictures > 0 && bound.has(pose) ? pose : [])));
    const isAnew = count <= failed.length;
    const isFree = isAnew && settings.mode === 'random' && count <= bound.size - owned.size;
    /** Poses that aren't drawn. */
    const leftOut = new Set(isFree ? owned : []);
    const failedPoses = isAnew && !isFree ? failed.slice(0, count) : undefined;
    const poses = failedPoses ?? (settings.mode === 'sequence' ? pool.slice(0, count) : undefined);
    const keys = poses ? new Set(poses.map(poseEntryKey)) : bound;
    /** How many pictures the seller has of it in the poses that the press may take. */
    const ownCount = countPictures(requests.filter(({ pose = '' }) => keys.has(pose) && !leftOut.has(pose)));
    return { garment, count, failedPoses, leftOut, ownCount };
  });
}

/** How many pictures the seller has of those that were left unsent. */
export function countOwnOfRest(left: PendingOfBoth, own: OwnThings): number {
  const isOfRest = ({ thing, pose }: OwnThing) =>
    left.some(({ details }) => details?.orderedThing === thing && details.poseGenerationPoseKey === pose);
  const things = new Set(left.map(({ details }) => details?.orderedThing ?? ''));
  return countPictures([...things].flatMap((thing) => own.get(thing) ?? []).filter(isOfRest));
}
