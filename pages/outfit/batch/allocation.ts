/*
 * Makes the next outfit form out of the current one for each step of the seller, without changing
 * the form it is given. Either the counts lead, and the pairs are marked dirty until they are
 * allocated anew, or the pairs lead, and the counts are taken from them. recounted and setByHand
 * stand for these two directions, and most steps end in one of them. withPairsAsBefore compares
 * the forms before and after a step and lifts the mark when the basis of the pairs is back.
 */
import { digest } from '../../core/base/digest.ts';
import { refuseUnless } from '../../core/contracts/refuse-unless.ts';
import { isWholeNumber } from '../../core/contracts/whole-number.ts';
import { buildOutfitPairs, mostPairs, type OutfitPair, outfitPair, type PairingMode } from '../pairs.ts';
import type { MaterialKind, OutfitForm, OutfitMaterial } from './outfit-form.ts';

/** What each step of the seller makes of the form. */

/** The pairs have to be found anew from the counts. */
const recounted = (form: OutfitForm, changes: Partial<OutfitForm> = {}): OutfitForm => ({
  ...form,
  ...changes,
  allocationDirty: true,
  allocationMode: 'auto',
  allocationWarnings: [],
});

/** The pairs were set by hand, so the counts follow them. In a new batch none of them is made. */
function setByHand(form: OutfitForm, pairs: readonly OutfitPair[], batchId = form.allocationBatchId): OutfitForm {
  // A piece without pairs gets 0 and not a missing entry, so every piece on the form keeps a
  // count.
  const countOf = (garmentId: string) => pairs.filter((pair) => pair.garmentId === garmentId).length;
  return {
    ...form,
    pairs: batchId === form.allocationBatchId ? pairs : pairs.map(({ runningIds: _, ...pair }) => pair),
    quantities: Object.fromEntries(form.garments.map(({ id }) => [id, countOf(id)])),
    allocationDirty: false,
    allocationMode: 'manual',
    allocationBatchId: batchId,
    allocationWarnings: [],
  };
}

export function withMaterial(form: OutfitForm, kind: MaterialKind, material: OutfitMaterial): OutfitForm {
  // In manual mode a new model merely becomes available for pairing. In auto mode it could change
  // the allocation, so the pairs turn dirty.
  const isManual = form.allocationMode === 'manual';
  if (kind === 'model') {
    const models = [...form.models, material];
    return { ...form, models, allocationDirty: form.allocationDirty || !isManual };
  }
  const garments = [...form.garments, material];
  // Pairs that were set by hand stay as they are: the new piece has none.
  const keepsPairs = isManual && form.pairs.length > 0;
  // A piece starts with one picture unless pairs set by hand exist. Beside counts of 2,2 a third
  // piece thus gives 2,2,0 by hand and 2,2,1 when allocated.
  const quantities = { ...form.quantities, [material.id]: keepsPairs ? 0 : 1 };
  return { ...form, garments, quantities, allocationDirty: form.allocationDirty || !keepsPairs };
}

export function withoutMaterial(form: OutfitForm, id: string): OutfitForm {
  const others = (list: readonly OutfitMaterial[]) => list.filter((material) => material.id !== id);
  // The count and the pose group go with the material; otherwise they would apply again if the
  // same id came back.
  const { [id]: _count, ...quantities } = form.quantities;
  const { [id]: _group, ...poseGroups } = form.poseGroups;
  const pairs = form.pairs.filter(({ garmentId, modelId }) => garmentId !== id && modelId !== id);
  const rest = { ...form, garments: others(form.garments), models: others(form.models), pairs, quantities, poseGroups };
  // By hand, the counts shrink with the lost pairs. In auto mode they stay: without one of two
  // models, counts of 2,2 remain beside two pairs until the next allocation.
  return form.allocationMode === 'manual' ? setByHand(rest, pairs) : recounted(rest);
}

export function withQuantity(form: OutfitForm, garmentId: string, count: number): OutfitForm {
  const isKnown = form.garments.some(({ id }) => id === garmentId);
  refuseUnless(isKnown && isWholeNumber(count, 0, mostPairs), '每个颜色的生成数量须为0–100的整数');
  // The old pairs stay on the form. Raising a piece from 2 to 5 leaves the four pairs of the batch
  // as they were, and only the dirty flag tells that they no longer fit.
  return recounted(form, { quantities: { ...form.quantities, [garmentId]: count } });
}

export function withAllQuantities(form: OutfitForm, count: number): OutfitForm {
  // Checks the count of one piece, not the total. 60 each for two pieces passes here, and
  // allocateOutfitPairs refuses the 120.
  refuseUnless(isWholeNumber(count, 0, mostPairs), '每件衣服的生成数量须为0–100的整数');
  return recounted(form, { quantities: Object.fromEntries(form.garments.map(({ id }) => [id, count])) });
}

/** The pairs with what they follow from. Only whoever wants no pose twice asks for the groups. */
function basisOf(form: OutfitForm): string {
  // The order of pieces, models and pairs counts too. While poses don't matter each group enters
  // as false, so editing groups leaves the digest unchanged.
  const { garments, models, pairs, quantities, allocationBatchId, avoidDuplicatePoses, poseGroups } = form;
  return digest(
    JSON.stringify([
      allocationBatchId,
      pairs.map(({ id }) => id),
      garments.map(({ id }) => [id, quantities[id]]),
      models.map(({ id }) => [id, avoidDuplicatePoses && (poseGroups[id]?.group ?? '')]),
    ]),
  );
}

/** What was changed and changed back is again that for which the pairs were found. */
export function withPairsAsBefore(before: OutfitForm, form: OutfitForm): OutfitForm {
  if (!form.allocationDirty) return form;
  const { allocationMode, allocationWarnings } = before;
  // The first change away from clean pairs records their basis, and later dirty forms hand that
  // record on. When a count goes from 2 to 5 and back to 2, the second step finds the record of
  // the first, and mode and warnings return.
  const allocated = before.allocationDirty
    ? before.allocated
    : { basis: basisOf(before), allocationMode, allocationWarnings };
  // Also taken when there is no record yet, as undefined never equals a digest.
  if (allocated?.basis !== basisOf(form)) return { ...form, allocated };
  const { basis: _, ...found } = allocated;
  return { ...form, ...found, allocationDirty: false };
}

export const withPoseAvoidance = (form: OutfitForm, avoidDuplicatePoses: boolean): OutfitForm =>
  recounted(form, { avoidDuplicatePoses });

export function withPoseGroup(form: OutfitForm, modelId: string, text: string): OutfitForm {
  const isKnown = form.models.some(({ id }) => id === modelId);
  // Measured with the blanks around it, before the trim.
  refuseUnless(isKnown && typeof text === 'string' && text.length <= 80, '姿势组名称最多80字');
  const group = text.trim();
  const poseGroups = { ...form.poseGroups, [modelId]: { group, status: group ? 'manual' : 'unrecognized' } as const };
  const next = { ...form, poseGroups };
  // Groups influence the pairs only while repeated poses are avoided. Then even pairs set by hand
  // give way to an allocation.
  return form.avoidDuplicatePoses ? { ...next, allocationDirty: true, allocationMode: 'auto' } : next;
}

export function withToggledPair(form: OutfitForm, garmentId: string, modelId: string, batchId: string): OutfitForm {
  const areKnown = form.garments.some(({ id }) => id === garmentId) && form.models.some(({ id }) => id === modelId);
  refuseUnless(areKnown, '配对素材已变化，请重新选择');
  const others = form.pairs.filter((pair) => pair.garmentId !== garmentId || pair.modelId !== modelId);
  // Fewer pairs left means that this one existed, so the press removes it. The limit below applies
  // only to adding, and a full batch can still be reduced.
  if (others.length < form.pairs.length) return setByHand(form, others, batchId);
  refuseUnless(form.pairs.length < mostPairs, '单批最多支持 100 个配对');
  return setByHand(form, [...form.pairs, outfitPair(garmentId, modelId)], batchId);
}

export const withBuiltPairs = (form: OutfitForm, mode: PairingMode, batchId: string): OutfitForm =>
  setByHand(form, buildOutfitPairs(form.garments, form.models, mode), batchId);

/**
 * An unknown id removes nothing, yet the form still becomes one set by hand.
 */
export function withoutPair(form: OutfitForm, pairId: string, batchId: string): OutfitForm {
  return setByHand(
    form,
    form.pairs.filter(({ id }) => id !== pairId),
    batchId,
  );
}
