export { sniffPoseImageType } from './assets/cloud-preview.ts';
export { downloadFinalPoseSource, mostPoseBytes, poseImageTypes, uploadPoseReference } from './assets/own-picture.ts';
export { mannequinCondition } from './assets/pose-condition.ts';
export { poseFamilyLabels, poseTemplateDisplayName } from './assets/pose-names.ts';
export { PoseCard } from './screen/pose-card.tsx';
