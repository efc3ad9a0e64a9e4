/*
 * Finds the joints of the people in a picture, away from the page's thread. Each valid message
 * opens a detector, runs it on the bitmap and gets one reply with the same `requestId`: the poses,
 * or a code for the stage that failed.
 */
import { PoseLandmarker } from '@mediapipe/tasks-vision';
import type { Landmark } from './pose-signature.ts';

export interface PoseRequest {
  requestId: string;
  bitmap: ImageBitmap;
}

export type PoseReply =
  | { requestId: string; ok: true; poses: Landmark[][] }
  | { requestId: string; ok: false; code: 'POSE_MODEL_UNAVAILABLE' | 'POSE_DETECTION_FAILED' };

const runtime = 'plrn-pose://runtime';

/** The host serves the detector, so no photo and no question leaves the computer. */
function openDetector(): Promise<PoseLandmarker> {
  const files = {
    wasmLoaderPath: `${runtime}/vision_wasm_internal.js`,
    wasmBinaryPath: `${runtime}/vision_wasm_internal.wasm`,
  };
  return PoseLandmarker.createFromOptions(files, {
    baseOptions: { modelAssetPath: `${runtime}/pose_landmarker_full.task`, delegate: 'CPU' },
    runningMode: 'IMAGE',
    // With one, two people would count as one.
    numPoses: 2,
  });
}

/**
 * Failures become replies instead of exceptions, so the sender needn't wait for its time limit.
 * Opening and detecting are caught apart to give each its own code.
 */
async function detect({ requestId, bitmap }: PoseRequest): Promise<PoseReply> {
  let detector: PoseLandmarker;
  try {
    detector = await openDetector();
  } catch (error) {
    console.error('[pose-quality] model unavailable', error);
    return { requestId, ok: false, code: 'POSE_MODEL_UNAVAILABLE' };
  }
  try {
    const { landmarks } = detector.detect(bitmap);
    // Only the fields of `Landmark` are sent back. Nobody in the picture is still a success, with
    // an empty list.
    const poses = landmarks.map((person) => person.map(({ x, y, visibility }) => ({ x, y, visibility })));
    return { requestId, ok: true, poses };
  } catch (error) {
    console.error('[pose-quality] detect failed', error);
    return { requestId, ok: false, code: 'POSE_DETECTION_FAILED' };
  }
}

addEventListener('message', async ({ data }: MessageEvent<Partial<PoseRequest>>) => {
  const { requestId, bitmap } = data;
  if (typeof requestId !== 'string' || !(bitmap instanceof ImageBitmap)) return;
  postMessage(await detect({ requestId, bitmap }));
  // The bitmap was transferred to this worker, so it is released here, and only after detection,
  // since a closed bitmap has no pixels.
  bitmap.close();
});
