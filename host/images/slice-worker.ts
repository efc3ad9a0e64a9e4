import { writeFileSync } from 'node:fs';
import { parentPort, workerData } from 'node:worker_threads';
import { encodeCropPng } from './png-writer.ts';
import type { SliceWorkerReport, UnpackedTile } from './slice-workers.ts';

const tiles: UnpackedTile[] = workerData;
const report = (outcome: SliceWorkerReport) => parentPort?.postMessage(outcome);

try {
  for (const { path, lines, size } of tiles) writeFileSync(path, encodeCropPng(lines, size));
  report({ ok: true });
} catch (error) {
  report({ ok: false, error: error instanceof Error ? error.message : '' });
}
