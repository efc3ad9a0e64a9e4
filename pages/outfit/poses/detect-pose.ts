import { Refusal } from '../../core/base/refusal.ts';
import { reducedPicture } from '../../forms/images/reduced-picture.ts';
import type { PoseReply, PoseRequest } from './pose-quality.worker.ts';
// A classic worker: the runtime of the detector is loaded by a call that module workers don't have.
import workerAddress from './pose-quality.worker.ts?worker&url';
import { type Landmark, type OutfitPoseSignature, outfitPoseSignature } from './pose-signature.ts';

const timeLimitMs = 30_000;
/** Large photos take several times as long, and their joints lie at the same places. */
const longestSide = 1024;

/** The pose of the one person in a photo; null when there is none, or more than one. Nothing leaves the computer. */
export async function detectOutfitPoseSignature(
  photo: File,
  signal?: AbortSignal,
  address = workerAddress,
): Promise<OutfitPoseSignature | null> {
  signal?.throwIfAborted();
  const bitmap = await createImageBitmap(await reducedPicture(photo, longestSide));
  const { width, height } = bitmap;
  try {
    const poses = await runPoseQualityWorker(bitmap, address, signal);
    signal?.throwIfAborted();
    const [person] = poses;
    return person && poses.length === 1 ? outfitPoseSignature(person, width, height) : null;
  } finally {
    bitmap.close();
  }
}

/** Each photo has a worker of its own, which ends with it: a detector that hangs holds up nothing else. */
function runPoseQualityWorker(
  bitmap: ImageBitmap,
  address: string,
  signal?: AbortSignal,
): Promise<readonly Landmark[][]> {
  if (signal?.aborted) return Promise.reject(new Refusal('人体检测已取消'));
  const worker = new Worker(address);
  const end = new AbortController();
  const answer = new Promise<readonly Landmark[][]>((resolve, reject) => {
    const failWith = (reason: string) => () => reject(new Refusal(reason));
    const timer = setTimeout(failWith('人体检测超时'), timeLimitMs);
    end.signal.addEventListener('abort', () => clearTimeout(timer));
    signal?.addEventListener('abort', failWith('人体检测已取消'), { signal: end.signal });
    worker.onerror = failWith('本地人体模型不可用');
    worker.onmessage = ({ data }: MessageEvent<PoseReply>) => {
      if (data.ok) resolve(data.poses);
      else reject(new Refusal('本地人体模型不可用'));
    };
    const request: PoseRequest = { requestId: 'pose-reference', bitmap };
    worker.postMessage(request, [bitmap]);
  });
  return answer.finally(() => {
    end.abort();
    worker.terminate();
  });
}
