import { setImmediate as nextTurn } from 'node:timers/promises';
import { Worker } from 'node:worker_threads';
import type { Rect, Size } from '../../bridge/collage-geometry.ts';
import { decodeTile } from './decode-collage.ts';

export interface SliceJob {
  path: string;
  rect: Rect;
}

/** A tile on its way to the worker that makes its file. */
export interface UnpackedTile {
  path: string;
  size: Size;
  /** As `encodeCropPng` takes them. */
  lines: Uint8Array<ArrayBuffer>;
}

export type SliceWorkerReport = { ok: true } | { ok: false; error: string };

const mostWorkers = 4;

/** Leaves one processor to the rest of the program. */
export const sliceWorkerCount = (tiles: number, processors: number): number =>
  Math.max(1, Math.min(tiles, processors - 1, mostWorkers));

export const distributeSliceJobs = (jobs: SliceJob[], workers: number): SliceJob[][] =>
  Array.from({ length: workers }, (_, worker) => jobs.filter((_job, index) => index % workers === worker));

/** Encodes and writes the tiles on threads of their own. Settles only after every thread has ended. */
export async function writePngSlicesWithWorkers(
  collage: Buffer,
  jobs: SliceJob[],
  { processors, workerFile }: { processors: number; workerFile: URL | string },
): Promise<void> {
  const work = distributeSliceJobs(jobs, sliceWorkerCount(jobs.length, processors));
  const unpack = async ({ path, rect }: SliceJob) => ({ path, size: rect, lines: await readLines(collage, rect) });
  const outcomes = await Promise.allSettled(
    work.map((own) => runPngSliceWorker(workerFile, Promise.all(own.map(unpack)))),
  );
  for (const outcome of outcomes) if (outcome.status === 'rejected') throw outcome.reason;
}

const bytesPerPixel = 4;
const copiedAtOnce = 256 * 1024;

/** Copies the pixels piece by piece: other bridge calls are answered in between. */
async function readLines(collage: Buffer, tile: Rect): Promise<Uint8Array<ArrayBuffer>> {
  const pixels = await decodeTile(collage, tile);
  const length = tile.width * bytesPerPixel;
  if (pixels.length !== length * tile.height) throw new Error('unexpected bitmap size');
  const lines = new Uint8Array((length + 1) * tile.height);
  const linesAtOnce = Math.ceil(copiedAtOnce / length);
  for (let line = 0; line < tile.height; line++) {
    lines.set(pixels.subarray(line * length, (line + 1) * length), line * (length + 1) + 1);
    if (line % linesAtOnce === 0) await nextTurn();
  }
  return lines;
}

/**
 * The thread starts while its tiles are still being read. The first thing that it tells decides; an end without a word is
 * a failure.
 */
function runPngSliceWorker(workerFile: URL | string, tiles: Promise<UnpackedTile[]>): Promise<void> {
  return new Promise((resolve, reject) => {
    const worker = new Worker(workerFile);
    const memoryOf = ({ lines }: UnpackedTile) => lines.buffer;
    tiles.then((read) => worker.postMessage(read, read.map(memoryOf))).catch(() => worker.terminate());
    let report: SliceWorkerReport | undefined;
    worker.on('message', (message: SliceWorkerReport) => {
      report ??= message;
    });
    worker.on('error', ({ message }) => {
      report ??= { ok: false, error: message };
    });
    worker.on('exit', (code) => {
      if (report?.ok) resolve();
      else reject(new Error(report ? report.error || 'slice worker failed' : `slice worker exited ${code}`));
    });
  });
}
