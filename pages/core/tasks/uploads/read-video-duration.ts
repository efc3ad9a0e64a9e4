/*
 * Lets a hidden video element load a file's metadata and waits for a usable length, an error or
 * the time limit, whichever comes first.
 */
import { Refusal } from '../../base/refusal.ts';

const longestWaitMs = 12_000;

/** The length of a video file in seconds. Some files tell it only with their first picture. */
export async function readVideoDuration(file: Blob): Promise<number> {
  const video = document.createElement('video');
  const address = URL.createObjectURL(file);
  let timer: ReturnType<typeof setTimeout> | undefined;
  try {
    return await new Promise<number>((resolve, reject) => {
      const end = () => reject(new Refusal('无法读取视频时长'));
      const tell = () => {
        // The length can be NaN or Infinity at first. Such a value is passed over, and a later
        // event gets another chance until the timer ends the wait.
        if (Number.isFinite(video.duration) && video.duration > 0) resolve(video.duration);
      };
      for (const event of ['loadedmetadata', 'durationchange', 'canplay']) video.addEventListener(event, tell);
      video.addEventListener('error', end);
      timer = setTimeout(end, longestWaitMs);
      video.preload = 'metadata';
      video.muted = true;
      video.src = address;
    });
  } finally {
    clearTimeout(timer);
    video.removeAttribute('src');
    URL.revokeObjectURL(address);
  }
}
