import type { ReduceRequest } from './reduce-picture.worker.ts';
import ReduceWorker from './reduce-picture.worker.ts?worker&inline';

/** The longest side of a picture among settings and in cards, sharp on dense screens too. */
const thumbnailSide = 480;

/** So many pictures at once: a large photo takes 150 MB while it is open. */
const mostWorkers = 3;

const workers: Worker[] = [];
let lastWorker = 0;
const known = new WeakMap<File, Map<number, Promise<Blob>>>();

/**
 * A smaller copy of a picked picture, made beside the page: one photo of 20 MB, shown as it is, stops the page for a
 * second. A file that can't be read comes back as it is.
 */
export function reducedPicture(file: File, longestSide = thumbnailSide): Promise<Blob> {
  const copies = known.get(file) ?? new Map<number, Promise<Blob>>();
  known.set(file, copies);
  const copy = copies.get(longestSide) ?? reduce(file, longestSide);
  copies.set(longestSide, copy);
  return copy;
}

function reduce(file: File, longestSide: number): Promise<Blob> {
  lastWorker = (lastWorker + 1) % mostWorkers;
  workers[lastWorker] ??= new ReduceWorker();
  const { port1: answer, port2: reply } = new MessageChannel();
  const request: ReduceRequest = { picture: file, longestSide, reply };
  workers[lastWorker]?.postMessage(request, [reply]);
  return new Promise((resolve) => {
    answer.onmessage = ({ data }: MessageEvent<Blob | undefined>) => {
      answer.close();
      resolve(data ?? file);
    };
  });
}
