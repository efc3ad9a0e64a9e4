/*
 * Draws real pictures from the sample photos and checks their pixels: that tasks and tiles differ,
 * that the size is as ordered, and that a white ground stays white.
 */
import { createHash } from 'node:crypto';
import path from 'node:path';
import sharp from 'sharp';
import { expect, test } from 'vitest';
import { composePicture } from './compose.ts';

const samples = path.join(import.meta.dirname, '../samples');
const order = { width: 101, height: 64, rows: 2, cols: 3, task: 0, output: 0, photos: [], onWhite: false };

test('a photo gives another picture each time, in the ordered size, and each tile of it differs', async () => {
  const photos = [path.join(samples, 'shoe-white.jpg')];
  const seen = new Set<string>();
  const see = (bytes: Buffer) => seen.add(createHash('sha256').update(bytes).digest('hex'));
  // Only the task number changes, so every difference comes from the seed made of it.
  for (let task = 0; task < 30; task++) {
    see(await composePicture(samples, { ...order, rows: 1, cols: 1, photos, task }));
  }
  expect(seen.size).toBe(30);

  const sheet = sharp(await composePicture(samples, { ...order, photos }));
  expect(await sheet.metadata()).toMatchObject({ width: 101, height: 64 });
  // Three columns in 101 pixels begin at 0, 34 and 67; the narrowest is 33 wide, so each cut stays
  // inside its tile. Six tiles join the 30 pictures: 36.
  for (const [left, top] of [0, 34, 67].flatMap((x) => [0, 32].map((y) => [x, y] as const))) {
    see(await sheet.clone().extract({ left, top, width: 33, height: 32 }).raw().toBuffer());
  }
  expect(seen.size).toBe(36);
});

test('a white background is white around the product', async () => {
  const photos = [path.join(samples, 'bag-white.jpg')];
  const picture = sharp(await composePicture(samples, { ...order, rows: 1, cols: 1, photos, onWhite: true }));
  // The product is at most 61 of 64 pixels high and at least half of the gap lies above it, which
  // leaves these two rows free.
  const { data } = await picture.extract({ left: 0, top: 0, width: 101, height: 2 }).raw().toBuffer({
    resolveWithObject: true,
  });
  expect(Math.min(...data)).toBe(255);
});
