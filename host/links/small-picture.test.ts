import { readFileSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import sharp from 'sharp';
import { expect, it, vi } from 'vitest';
import { imageOperations } from '../../bridge/images.ts';
import { smallPreviewAddress } from '../../bridge/small-previews.ts';
import { TestDesktop } from '../desktop.fixture.ts';
import { startHost } from '../main.ts';

vi.mock('../files/file-pieces.ts', async (importOriginal) => {
  const { openPieces, ...others } = await importOriginal<typeof import('../files/file-pieces.ts')>();
  const openUnlessSlow: typeof openPieces = async (file, ...range) =>
    file.endsWith('slow.jpg') ? new ReadableStream() : openPieces(file, ...range);
  return { ...others, openPieces: openUnlessSlow };
});

const desktop = new TestDesktop();
await startHost(desktop);

async function showSmall(file: string, longestSide?: number): Promise<Buffer> {
  const answer = desktop.schemes.get('plrn-local');
  if (!answer) throw new Error('no previews are served');
  const [address = ''] = (await desktop.call(imageOperations.fileUrls, [[file]])) as string[];
  const reply = await answer(new Request(smallPreviewAddress(address, longestSide)));
  return Buffer.from(await reply.arrayBuffer());
}

async function takePhoto(name: string): Promise<string> {
  const photo = path.join(desktop.root, name);
  const noise = { type: 'gaussian', mean: 128, sigma: 40 } as const;
  const image = sharp({ create: { width: 1200, height: 900, channels: 3, noise, background: '#fff' } });
  await image.withMetadata({ orientation: 6 }).jpeg({ quality: 100 }).toFile(photo);
  return photo;
}

it('shows a large photo upright and small, and every other file as it is', async () => {
  const photo = await takePhoto('照片.jpg');
  expect(await sharp(await showSmall(photo)).metadata()).toMatchObject({ width: 360, height: 480 });
  expect(await sharp(await showSmall(photo, 800)).metadata()).toMatchObject({ width: 600, height: 800 });

  for (const size of [100, 500_000]) {
    const other = path.join(desktop.root, `${size}.mp4`);
    writeFileSync(other, Buffer.alloc(size, 'x'));
    expect((await showSmall(other)).equals(readFileSync(other))).toBe(true);
  }
});

/** Some hundred bytes that unpack to 30 million pixels, and fill up to the length of a photo. */
async function packedPicture(): Promise<Buffer> {
  const image = sharp({ create: { width: 6000, height: 5001, channels: 3, background: '#fff' } });
  const filling = Buffer.alloc(200_000);
  filling.writeUInt32BE(filling.length);
  filling.write('free', 4);
  return Buffer.concat([await image.avif({ effort: 0, quality: 1 }).toBuffer(), filling]);
}

it('does not unpack an AVIF that would fill the memory, under whatever brand', async () => {
  const packed = await packedPicture();
  for (const brand of ['avif', 'mif1']) {
    packed.write(brand, 8);
    const file = path.join(desktop.root, `${brand}.avif`);
    writeFileSync(file, packed);
    expect((await showSmall(file)).equals(packed)).toBe(true);
  }
});

it('shows other photos while one is still being fetched to its drive', async () => {
  void showSmall(await takePhoto('slow.jpg'));
  const photo = await takePhoto('照片.jpg');
  for (let turn = 0; turn < 3; turn++) expect(await showSmall(photo)).not.toHaveLength(0);
});

it('leaves addresses of the web alone', () => {
  expect(smallPreviewAddress('https://a/b.png')).toBe('https://a/b.png');
});
