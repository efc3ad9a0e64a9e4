import { writeFile } from 'node:fs/promises';
import { availableParallelism } from 'node:os';
import { encodeTile, type TileFormat } from './decode-collage.ts';
import { type SliceJob, writePngSlicesWithWorkers } from './slice-workers.ts';

/** What decides how tiles are written. */
export interface SliceMachine {
  platform: NodeJS.Platform;
  processors: number;
  workerFile: URL | string;
}

/** The worker is built beside the file that holds this module. */
export const thisMachine = (): SliceMachine => ({
  platform: process.platform,
  processors: availableParallelism(),
  workerFile: new URL('./slice-worker.js', import.meta.url),
});

/** Writes every tile to its path, or fails. */
export async function writeSliceJobs(
  bytes: Buffer,
  jobs: SliceJob[],
  format: TileFormat,
  machine: SliceMachine,
): Promise<void> {
  if (format.type === 'png' && machine.platform === 'win32' && jobs.length > 1) {
    try {
      await writePngSlicesWithWorkers(bytes, jobs, machine);
      return;
    } catch {
      // All tiles are written again below.
    }
  }
  await Promise.all(jobs.map(async ({ path, rect }) => writeFile(path, await encodeTile(bytes, rect, format))));
}
