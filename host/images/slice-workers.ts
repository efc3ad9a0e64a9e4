import { setImmediate as nextTurn } from 'node:timers/promises';
import { Worker } from 'node:worker_threads';
import type { Rect } from '../../bridge/collage-geometry.ts';
import type { Pixels } from './decode-collage.ts';

export interface SliceJob {
  path: string;
  rect: Rect;
}

export interface SliceWorkerData {
  /** Shared by all workers, which only read it. */
  pixels: Uint8Array<SharedArrayBuffer>;
  pictureWidth: number;
  jobs: SliceJob[];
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
  { data, width, height }: Pixels,
  jobs: SliceJob[],
  { processors, workerFile }: { processors: number; workerFile: URL | string },
): Promise<void> {
  if (data.length !== width * height * 4) throw new Error('unexpected bitmap size');
  const pixels = await shareMemory(data);
  const work = distributeSliceJobs(jobs, sliceWorkerCount(jobs.length, processors));
  const outcomes = await Promise.allSettled(
    work.map((own) => runPngSliceWorker(workerFile, { pixels, pictureWidth: width, jobs: own })),
  );
  for (const outcome of outcomes) if (outcome.status === 'rejected') throw outcome.reason;
}

const copiedAtOnce = 1024 * 1024;

/** Copies piece by piece: other bridge calls are answered in between. */
async function shareMemory(data: Uint8Array): Promise<Uint8Array<SharedArrayBuffer>> {
  const shared = new Uint8Array(new SharedArrayBuffer(data.length));
  for (let start = 0; start < data.length; start += copiedAtOnce) {
    shared.set(data.subarray(start, start + copiedAtOnce), start);
    await nextTurn();
  }
  return shared;
}

/** The first thing that a worker tells decides; an end without a word is a failure. */
function runPngSliceWorker(workerFile: URL | string, workerData: SliceWorkerData): Promise<void> {
  return new Promise((resolve, reject) => {
    const worker = new Worker(workerFile, { workerData });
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
