/** What other features may use of outfit batches: their rules, and the poses of models. */
export { allocateOutfitPairs } from './allocate-pairs.ts';
export { isOutfitModel } from './outfit-models.ts';
export { buildOutfitTaskRecord } from './outfit-task.ts';
export { groupOutfitPoses } from './poses/pose-groups.ts';
export type { OutfitPoseSignature } from './poses/pose-signature.ts';

/** Loads the detector with the first photo. */
export const loadPoseDetection = async () => (await import('./poses/detect-pose.ts')).detectOutfitPoseSignature;
