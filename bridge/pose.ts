import { operation } from './operation.ts';

export interface PoseAsset {
  assetId: string;
  kind: 'customer' | 'reference' | 'depth';
  size: number;
  mime: string;
  createdAt: string;
}

export interface PoseAssessment {
  ok: boolean;
  code: string;
  message: string;
  heightRatio: number;
  meanScore: number;
  detectedPeople: number;
}

/** All six need the page's account binding and reject when they fail. */
export const poseOperations = {
  poseUploadAsset: operation<[request: { kind: string; filename: string; mime: string; bytes: Uint8Array }], PoseAsset>(
    'pose-asset-upload',
  ),
  poseDownloadAsset: operation<[request: { assetId: string }], Uint8Array>('pose-asset-download'),
  poseDownloadTemplate: operation<[request: { templateId: string }], Uint8Array>('pose-template-download'),
  poseInspect: operation<
    [image: { bytes: Uint8Array; width: number; height: number }],
    { format: string; sha256: string; warning: string }
  >('pose-inspect'),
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
    { imageSha256: string; modelSha256: string; pngBytes: Uint8Array; width: number; height: number }
  >('pose-prepare-depth'),
};
