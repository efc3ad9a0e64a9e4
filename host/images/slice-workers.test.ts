/*
 * Checks the PNG writer and the worker threads that use it against sharp, with one noisy picture
 * and five overlapping tiles. The worker is bundled once into a temporary folder, and the tests
 * start real threads from that file or from deliberately broken ones. Pixels are compared after
 * decoding, since the files of the two encoders differ. The last test goes through
 * `writeSliceJobs` to cover the fallback as well.
 */
import { mkdtemp, readdir, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { build } from 'rolldown';
import sharp from 'sharp';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { encodeCropPng } from './png-writer.ts';
import { distributeSliceJobs, sliceWorkerCount, writePngSlicesWithWorkers } from './slice-workers.ts';
import { writeSliceJobs } from './write-tiles.ts';

let folder: string;
let workerFile: string;
beforeAll(async () => {
  folder = await mkdtemp(path.join(tmpdir(), 'workers-'));
  workerFile = path.join(folder, 'slice-worker.mjs');
  const input = path.join(import.meta.dirname, 'slice-worker.ts');
  // Bundles the TypeScript worker with its imports into one JavaScript module, which a plain
  // thread can load.
  await build({ input, platform: 'node', logLevel: 'warn', output: { file: workerFile, format: 'esm' } });
});
afterAll(() => rm(folder, { recursive: true }));

/** Every pixel differs from its neighbours, some are half transparent. */
const width = 50;
const height = 30;
/**
 * 7919 leaves 138 when divided by 251, so the bytes run 0, 138, 25 and so on. From one pixel to
 * the next each channel moves by 4 * 138 modulo 251 = 50, so a shift by a single pixel shows.
 */
const data = Buffer.from(Array.from({ length: width * height * 4 }, (_, index) => (index * 7919) % 251));
const collage = await sharp(data, { raw: { width, height, channels: 4 } })
  .png()
  .toBuffer();
const jobs = Array.from({ length: 5 }, (_, index) => ({
  path: '',
  rect: { x: index * 9, y: index, width: 1 + index * 3, height: 20 },
}));
const jobsIn = (name: string) =>
  jobs.map((job, index) => ({ ...job, path: path.join(folder, `${name}-${index}.png`) }));

const pixelsOf = async (file: string) => (await sharp(file).raw().toBuffer()).toString('hex');
/**
 * Cuts from the raw pixels, not from the PNG, so the expected value doesn't depend on decoding the
 * collage.
 */
const cutBySharp = async (index: number) => {
  const { x, y, ...size } = jobs[index]?.rect ?? { x: 0, y: 0, width: 0, height: 0 };
  const tile = sharp(data, { raw: { width, height, channels: 4 } }).extract({ left: x, top: y, ...size });
  return (await tile.raw().toBuffer()).toString('hex');
};

test('workers write the same pixels as the image library', async () => {
  const tiles = jobsIn('tile');
  // Four processors leave three workers for five tiles, so some threads write more than one.
  await writePngSlicesWithWorkers(collage, tiles, { processors: 4, workerFile });
  for (const [index, { path: file }] of tiles.entries()) expect(await pixelsOf(file)).toBe(await cutBySharp(index));
});

test('a tile holds nothing but its header, its pixels and its end', () => {
  // One line of one pixel: the leading 0 is the PNG filter byte for "none", followed by four
  // channel bytes.
  const png = encodeCropPng(Buffer.from([0, 1, 2, 3, 4]), { width: 1, height: 1 });
  const types: string[] = [];
  // Begins after the signature of 8 bytes. A chunk is its data plus 12 bytes for length, type and
  // checksum, so the step lands on the next length.
  for (let at = 8; at < png.length; at += 12 + png.readUInt32BE(at)) types.push(png.toString('latin1', at + 4, at + 8));
  expect(types).toEqual(['IHDR', 'IDAT', 'IEND']);
  expect(png.subarray(-4).toString('hex')).toBe('ae426082');
});

test('tiles are shared out among at most four workers, and one processor is left free', () => {
  // Four tiles on two processors get min(4, 1, 4) = 1 worker. A single processor would leave 0,
  // which is raised to 1.
  expect([sliceWorkerCount(4, 2), sliceWorkerCount(9, 16), sliceWorkerCount(2, 16), sliceWorkerCount(3, 1)]).toEqual([
    1, 4, 2, 1,
  ]);
  const shares = distributeSliceJobs(jobs, 3);
  expect(shares.map((share) => share.map((job) => jobs.indexOf(job)))).toEqual([[0, 3], [1, 4], [2]]);
});

// A thread without a report is named by its exit code, and a report with an empty error gets a
// default text.
test.each([
  ['ends without a word', 'process.exit(0)', 'slice worker exited 0'],
  ['cannot be loaded', 'syntax error', /Unexpected identifier|slice worker/],
  [
    'fails',
    'import { parentPort } from "node:worker_threads"; parentPort.postMessage({ ok: false, error: "" })',
    'slice worker failed',
  ],
])('a worker that %s is a failure', async (_name, code, message) => {
  const broken = path.join(folder, 'broken.mjs');
  await writeFile(broken, code);
  const work = writePngSlicesWithWorkers(collage, jobsIn('lost'), {
    processors: 4,
    workerFile: broken,
  });
  await expect(work).rejects.toThrow(message);
});

test('a collage that breaks off leaves no worker waiting', async () => {
  // Here the main thread fails to decode, so the workers never receive tiles. They have to be
  // terminated, and the promise rejects only after they have exited.
  const work = writePngSlicesWithWorkers(collage.subarray(0, 200), jobsIn('broken'), { processors: 4, workerFile });
  await expect(work).rejects.toThrow('slice worker exited');
});

test('on Windows tiles of PNG come from the workers, or else from the image library', async () => {
  const write = (name: string, worker: string) =>
    writeSliceJobs(collage, jobsIn(name), { type: 'png' }, { platform: 'win32', processors: 4, workerFile: worker });
  await write('windows', workerFile);
  // The missing worker file makes every thread fail, so sharp writes the tiles instead and the
  // call still succeeds.
  await write('fallback', path.join(folder, 'missing.mjs'));
  const files = (await readdir(folder)).filter((name) => /^(?:windows|fallback)-/.test(name));
  expect(files).toHaveLength(10);
  // The fifth character from the end is the digit before `.png`, which is the index of the job.
  for (const file of files) expect(await pixelsOf(path.join(folder, file))).toBe(await cutBySharp(Number(file.at(-5))));
  // The writer's own files are unfiltered; the library's are not the same bytes.
  const [own, library] = await Promise.all(
    ['windows-4.png', 'fallback-4.png'].map((name) => readFile(path.join(folder, name))),
  );
  expect(own?.equals(library ?? Buffer.alloc(0))).toBe(false);
});
