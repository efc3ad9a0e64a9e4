/*
 * Takes a form with two pieces and two models through the seller's steps, and compares the mode,
 * the dirty flag, the counts and the number of pairs after each. The cases share three starting
 * forms: one only filled with materials, one paired by hand and one that passes for allocated.
 * Each step returns a new form, so no case disturbs the next.
 */
import { expect, test } from 'vitest';
import { assetOf } from '../outfit-page.fixture.ts';
import {
  withAllQuantities,
  withBuiltPairs,
  withMaterial,
  withoutMaterial,
  withPoseGroup,
  withQuantity,
  withToggledPair,
} from './allocation.ts';
import { firstOutfitForm, type MaterialKind, type OutfitForm } from './outfit-form.ts';

const material = (kind: MaterialKind, name: string) => {
  const asset = assetOf(name);
  return { id: `${kind}:${name}`, assetId: name, name, asset };
};

const arranged = (['A', 'B'] as const).reduce(
  (form, name) =>
    withMaterial(withMaterial(form, 'garment', material('garment', name)), 'model', material('model', name)),
  firstOutfitForm,
);
/**
 * 'all' pairs each of the two pieces with each of the two models: four pairs, hence the counts
 * 2,2.
 */
const byHand = withBuiltPairs(arranged, 'all', 'batch');
/**
 * The same pairs and counts under the other mode, so a differing result comes from the mode alone.
 */
const allocated: OutfitForm = { ...byHand, allocationMode: 'auto', allocationDirty: false };

/**
 * The counts are joined in the order in which the pieces were added: 1,2 means one for A and two
 * for B.
 */
const stateOf = ({ allocationMode, allocationDirty, quantities, pairs }: OutfitForm) => [
  allocationMode,
  allocationDirty ? 'dirty' : 'clean',
  Object.values(quantities).join(),
  pairs.length,
];

test.each<[what: string, next: OutfitForm, state: unknown[]]>([
  ['new materials ask for an allocation', arranged, ['auto', 'dirty', '1,1', 0]],
  ['pairs that are set by hand set the counts', byHand, ['manual', 'clean', '2,2', 4]],
  ['a pair taken away', withToggledPair(byHand, 'garment:A', 'model:B', 'n'), ['manual', 'clean', '1,2', 3]],
  [
    'a piece beside pairs set by hand gets none',
    withMaterial(byHand, 'garment', material('garment', 'C')),
    ['manual', 'clean', '2,2,0', 4],
  ],
  [
    'a piece beside allocated pairs',
    withMaterial(allocated, 'garment', material('garment', 'C')),
    ['auto', 'dirty', '2,2,1', 4],
  ],
  ['a piece less, by hand', withoutMaterial(byHand, 'garment:A'), ['manual', 'clean', '2', 2]],
  ['a model less, allocated', withoutMaterial(allocated, 'model:A'), ['auto', 'dirty', '2,2', 2]],
  ['another count', withQuantity(byHand, 'garment:A', 5), ['auto', 'dirty', '5,2', 4]],
  ['one count for all', withAllQuantities(byHand, 0), ['auto', 'dirty', '0,0', 4]],
  ['a pose group, while poses don’t matter', withPoseGroup(byHand, 'model:A', '站'), ['manual', 'clean', '2,2', 4]],
])('%s', (_what, next, state) => {
  expect(stateOf(next)).toEqual(state);
});

test('a group is stored without the blanks around it, and an empty one is recognised anew', () => {
  const { poseGroups } = withPoseGroup(withPoseGroup(arranged, 'model:A', ' 姿势 1 '), 'model:B', ' ');
  expect(poseGroups).toEqual({
    'model:A': { group: '姿势 1', status: 'manual' },
    'model:B': { group: '', status: 'unrecognized' },
  });
  // Eighty characters and a blank make 81. The length is checked before trimming, so this is
  // refused.
  expect(() => withPoseGroup(arranged, 'model:A', `${'站'.repeat(80)} `)).toThrow('姿势组名称最多80字');
});
