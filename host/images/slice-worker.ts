import { writeFileSync } from 'node:fs';
import { parentPort, workerData } from 'node:worker_threads';
import { encodeCropPng } from './png-writer.ts';
import type { SliceWorkerData, SliceWorkerReport } from './slice-workers.ts';

const { pixels, pictureWidth, jobs }: SliceWorkerData = workerData;
const report = (outcome: SliceWorkerReport) => parentPort?.postMessage(outcome);

try {
  for (const { path, rect } of jobs) writeFileSync(path, encodeCropPng(pixels, pictureWidth, rect));
  report({ ok: true });
} catch (error) {
  report({ ok: false, error: error instanceof Error ? error.message : '' });
}
