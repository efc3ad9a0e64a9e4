import type { OutfitPoseGroup, OutfitPoseGroups } from '../allocate-pairs.ts';
import type { OutfitItem } from '../pairs.ts';
import { type OutfitPoseSignature, sameOutfitPose } from './pose-signature.ts';

/**
 * Puts models that stand alike into one group. A model is compared with the first of each group only, so that a group
 * doesn't grow from pose to pose. What was set by hand stays, and so do the names that groups had before.
 */
export function groupOutfitPoses(
  models: readonly OutfitItem[],
  signatures: Readonly<Record<string, OutfitPoseSignature | null>>,
  previous: OutfitPoseGroups,
): OutfitPoseGroups {
  const groups: Record<string, OutfitPoseGroup> = { ...previous };
  const byHand = models.flatMap(({ id }) => {
    const entry = previous[id];
    return entry?.status === 'manual' ? [{ id, name: entry.group }] : [];
  });
  const taken = new Set(byHand.map(({ name }) => name));
  const representatives = byHand.flatMap(({ id, name }) => {
    const signature = signatures[id];
    return signature ? [{ name, signature }] : [];
  });

  for (const { id } of models) {
    const before = previous[id];
    if (before?.status === 'manual') continue;
    const signature = signatures[id];
    if (!signature) {
      groups[id] = { group: '', status: 'unrecognized', message: '姿势未可靠识别，可手动分组' };
      continue;
    }
    let name = representatives.find((one) => sameOutfitPose(one.signature, signature))?.name;
    if (name === undefined) {
      const isFree = before?.status === 'detected' && before.group !== '' && !taken.has(before.group);
      name = isFree ? before.group : firstFreeName(taken);
      taken.add(name);
      representatives.push({ name, signature });
    }
    groups[id] = { group: name, status: 'detected' };
  }
  return groups;
}

function firstFreeName(taken: ReadonlySet<string>): string {
  let number = 1;
  while (taken.has(`姿势 ${number}`)) number += 1;
  return `姿势 ${number}`;
}
