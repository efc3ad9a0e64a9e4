import { operation } from './operation.ts';

/** The seller's photo of a model, a picture of a pose, or its depth map. */
export type PoseAssetKind = 'customer' | 'reference' | 'depth';

export interface PoseAssetUploadReceipt {
  assetId: string;
  kind: PoseAssetKind;
  size: number;
  mime: string;
  createdAt: string;
}

export interface PoseInspection {
  format: string;
  sha256: string;
  /** '' when there is nothing to say. */
  warning: string;
}

export interface PoseAssessment {
  ok: boolean;
  code: string;
  message: string;
  heightRatio: number;
  meanScore: number;
  detectedPeople: number;
}

export interface PoseDepthResult {
  imageSha256: string;
  modelSha256: string;
  pngBytes: Uint8Array;
  width: number;
  height: number;
}

/** All six need the page's account binding and reject when they fail. */
export const poseOperations = {
  poseUploadAsset: operation<
    [request: { kind: string; filename: string; mime: string; bytes: Uint8Array }],
    PoseAssetUploadReceipt
  >('pose-asset-upload'),
  poseDownloadAsset: operation<[request: { assetId: string }], Uint8Array>('pose-asset-download'),
  poseDownloadTemplate: operation<[request: { templateId: string }], Uint8Array>('pose-template-download'),
  poseInspect: operation<[image: { bytes: Uint8Array; width: number; height: number }], PoseInspection>('pose-inspect'),
  poseAssess: operation<[request: { poses: unknown[] }], PoseAssessment>('pose-assess'),
  posePrepareDepth: operation<
    [
      image: {
        bytes: Uint8Array;
        width: number;
        height: number;
        rgb: Uint8Array;
        inputWidth: number;
        inputHeight: number;
      },
    ],
    PoseDepthResult
  >('pose-prepare-depth'),
};
