/*
 * Runs in a worker thread: takes one message with unpacked tiles, writes each as a PNG file and
 * posts back a single report.
 */
import { writeFileSync } from 'node:fs';
import { parentPort } from 'node:worker_threads';
import { encodeCropPng } from './png-writer.ts';
import type { SliceWorkerReport, UnpackedTile } from './slice-workers.ts';

// Without a further message to wait for, the thread then ends.
parentPort?.once('message', (tiles: UnpackedTile[]) => parentPort?.postMessage(writeTiles(tiles)));

function writeTiles(tiles: UnpackedTile[]): SliceWorkerReport {
  try {
    for (const { path, lines, size } of tiles) writeFileSync(path, encodeCropPng(lines, size));
    return { ok: true };
  } catch (error) {
    // Sent as a report, not thrown. Tiles written before the failure stay on disk.
    return { ok: false, error: error instanceof Error ? error.message : '' };
  }
}
