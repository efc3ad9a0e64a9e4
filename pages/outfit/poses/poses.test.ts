/*
 * Checks how joints become a signature and how signatures form groups. The tests of signatures
 * start from `person`, one body whose joints can be changed singly; the test of groups makes its
 * signatures directly, to set the distances between them exactly.
 */
import { expect, test } from 'vitest';
import { groupOutfitPoses } from './pose-groups.ts';
import { type Landmark, outfitPoseSignature, sameOutfitPose } from './pose-signature.ts';

/**
 * Six joints are just as many as a signature needs, so hiding one is enough to get null.
 */
const body: Record<number, [x: number, y: number]> = {
  11: [0.4, 0.3],
  12: [0.6, 0.3],
  13: [0.35, 0.45],
  14: [0.65, 0.45],
  23: [0.42, 0.6],
  24: [0.58, 0.6],
};

function person(changes: Record<number, Partial<Landmark>> = {}): Landmark[] {
  // Filled by joint number, so the places between stay empty, as for joints that weren't found.
  const landmarks: Landmark[] = [];
  for (const [index, [x, y]] of Object.entries(body)) {
    landmarks[Number(index)] = { x, y, visibility: 1, ...changes[Number(index)] };
  }
  return landmarks;
}

test('a pose doesn’t depend on where the person stands or how large the photo is', () => {
  const signature = outfitPoseSignature(person(), 1000, 500);
  // The photo is twice as wide as high, so the shoulders lie at 0.8 and 1.2, with their middle at
  // 1 and a scale of 0.4: (0.8 - 1) / 0.4 = -0.5.
  expect(signature?.[11]?.x).toBeCloseTo(-0.5);
  expect(signature?.[23]).toEqual({ x: expect.closeTo(-0.4), y: expect.closeTo(0.75) });
  const smaller = person().map(({ x, y, ...rest }) => ({ x: x / 2 + 0.1, y: y / 2 + 0.3, ...rest }));
  expect(sameOutfitPose(signature, outfitPoseSignature(smaller, 2000, 1000))).toBe(true);
});

// Each case fails one condition: visibility 0.49 is under 0.5, and the tiny body's scale is 0.4 /
// 20 = 0.02, under 0.04.
test.each<[what: string, landmarks: Landmark[], width: number]>([
  ['a hidden shoulder', person({ 11: { visibility: 0.49 } }), 1000],
  ['five joints', person({ 24: { visibility: 0 } }), 1000],
  ['a tiny person', person().map((joint) => ({ ...joint, x: joint.x / 20, y: joint.y / 20 })), 1000],
  ['no photo', person(), 0],
])('%s tells no pose', (_what, landmarks, width) => {
  expect(outfitPoseSignature(landmarks, width, 500)).toBeNull();
});

test('groups follow their first member, keep their names, and leave alone what was set by hand', () => {
  // All joints move by the same shift, so the mean distance is the difference of shifts: 0.17 is
  // within the limit of 0.18, 0.34 is not.
  const points = (shift: number) =>
    Object.fromEntries([11, 12, 13, 14, 15, 16].map((index) => [index, { x: index + shift, y: 0 }]));
  const models = ['a', 'b', 'c', 'd', 'e'].map((id) => ({ id, name: id }));
  // Each stands like its neighbour, and c no longer like a.
  const signatures = { a: points(0), b: points(0.17), c: points(0.34), d: null, e: points(9) };
  const previous = {
    c: { group: '姿势 7', status: 'detected' },
    e: { group: '姿势 1', status: 'manual' },
  } as const;
  // The name set by hand for e is taken from the start, so a gets 姿势 2, while c may keep 姿势 7.
  const groups = groupOutfitPoses(models, signatures, previous);
  expect(models.map(({ id }) => groups[id]?.group)).toEqual(['姿势 2', '姿势 2', '姿势 7', '', '姿势 1']);
  expect(groups.d).toMatchObject({ status: 'unrecognized' });
});
