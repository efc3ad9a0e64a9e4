/** One joint, from 0 at the left or upper edge of the photo to 1 at the other. */
export interface Landmark {
  x: number;
  y: number;
  visibility?: number;
}

/** Where the joints of a person stand towards each other, wherever and however large the person is in the photo. */
export type OutfitPoseSignature = Readonly<Record<string, { x: number; y: number }>>;

/** Shoulders, elbows, wrists, hips, knees and ankles, left before right. */
const outfitPoseLandmarks = [11, 12, 13, 14, 15, 16, 23, 24, 25, 26, 27, 28];
const fewestLandmarks = 6;
const leastVisibility = 0.5;
/** Measured by the height of the photo. */
const smallestBody = 0.04;
const largestDistance = 0.18;

/** Null when too little of the person can be seen. */
export function outfitPoseSignature(
  landmarks: readonly Landmark[],
  width: number,
  height: number,
): OutfitPoseSignature | null {
  const aspect = width / height;
  if (!(width > 0 && height > 0 && Number.isFinite(aspect))) return null;
  const points = new Map<number, { x: number; y: number }>();
  for (const index of outfitPoseLandmarks) {
    const { x, y, visibility = 0 } = landmarks[index] ?? { x: Number.NaN, y: Number.NaN };
    if (Number.isFinite(x) && Number.isFinite(y) && visibility >= leastVisibility)
      points.set(index, { x: x * aspect, y });
  }
  const shoulders = middleOf(points.get(11), points.get(12));
  if (!shoulders || points.size < fewestLandmarks) return null;
  const hips = middleOf(points.get(23), points.get(24));
  const torso = hips ? Math.hypot(hips.x - shoulders.x, hips.y - shoulders.y) : 0;
  const scale = Math.max(shoulders.width, torso);
  if (scale < smallestBody) return null;
  return Object.fromEntries(
    [...points].map(([index, { x, y }]) => [index, { x: (x - shoulders.x) / scale, y: (y - shoulders.y) / scale }]),
  );
}

function middleOf(left?: { x: number; y: number }, right?: { x: number; y: number }) {
  if (!left || !right) return undefined;
  const width = Math.hypot(left.x - right.x, left.y - right.y);
  return { x: (left.x + right.x) / 2, y: (left.y + right.y) / 2, width };
}

export function sameOutfitPose(one: OutfitPoseSignature | null, other: OutfitPoseSignature | null): boolean {
  if (!one || !other) return false;
  const distances = Object.entries(one).flatMap(([index, point]) => {
    const match = other[index];
    return match ? [Math.hypot(point.x - match.x, point.y - match.y)] : [];
  });
  const sum = distances.reduce((total, distance) => total + distance, 0);
  return distances.length >= fewestLandmarks && sum / distances.length <= largestDistance;
}
