export { sniffPoseImageType } from './assets/cloud-preview.ts';
export {
  downloadFinalPoseSource,
  mostPoseBytes,
  poseImageTypes,
  poseReferenceFileProblem,
  uploadPoseReference,
} from './assets/own-picture.ts';
export {
  type MannequinCondition,
  mannequinCondition,
  type PoseTemplate,
  type ReadyPose,
  readyMannequinAssets,
  readyMannequinTemplates,
  type UploadedReference,
} from './assets/pose-condition.ts';
export {
  type ListReply,
  listMannequinAssets,
  listMannequinTemplates,
  loadReadyPoseAssets,
  loadUploadedReferences,
  mergeListByKey,
  mergeUploadedReferences,
  type OwnPose,
} from './assets/pose-lists.ts';
export { poseFamilyLabels, poseTemplateDisplayName, poseViewFilters } from './assets/pose-names.ts';
export { checkDepthConfirmReceipt } from './own-poses/reference-confirm.ts';
export { PoseCard } from './screen/pose-card.tsx';
