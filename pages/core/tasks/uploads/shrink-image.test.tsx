/*
 * Shrinks real pictures in a browser and decodes the results again to check their format, sides
 * and colours. The sources are drawn or put together here, so their sides are known and the
 * expected ones follow from the steps in `shrinkImageForUpload`. The last tests cover files that
 * pass untouched and those that are refused.
 */
import { expect, test } from 'vitest';
import { canvasToImageBlob } from '../canvas-image.ts';
import { withDecodedImage } from '../decode-image.ts';
import { prepareUploadFile, shrinkImageForUpload } from './shrink-image.ts';

/** A cut-out product: noise, which hardly compresses, on a transparent picture. */
async function cutOutProduct(width = 3000, height = 1500): Promise<File> {
  const canvas = new OffscreenCanvas(width, height);
  const noise = new ImageData(600, 600);
  // Every fourth byte is the alpha and stays at 255, so the noise is opaque while the canvas
  // around it remains transparent.
  for (let at = 0; at < noise.data.length; at += 1) noise.data[at] = at % 4 === 3 ? 255 : (at * 7919) % 251;
  canvas.getContext('2d')?.putImageData(noise, (width - 600) / 2, 450);
  return new File([await canvas.convertToBlob()], '风衣.正面.png', { type: 'image/png' });
}

test('a picture above the limit becomes a JPEG that fits, its cut-out product on white', async () => {
  const file = await cutOutProduct();
  const small = await shrinkImageForUpload(file, file.size / 2);
  expect([small.name, small.type]).toEqual(['风衣.正面.jpg', 'image/jpeg']);
  expect(small.size).toBeLessThanOrEqual(file.size / 2);
  const corner = await withDecodedImage(small, (image) => {
    expect(image.naturalWidth).toBe(2 * image.naturalHeight);
    expect(image.naturalWidth).toBeLessThanOrEqual(2400);
    const context = new OffscreenCanvas(1, 1).getContext('2d');
    context?.drawImage(image, 0, 0);
    // The top left pixel lies outside the noise, so it shows what transparency has become: opaque
    // white.
    return [...(context?.getImageData(0, 0, 1, 1).data ?? [])];
  });
  expect(corner).toEqual([255, 255, 255, 255]);
});

test.each([
  [790, 20_000, 0.9],
  [20_000, 790, 0.9],
  [790, 20_000, 0.02],
])('a detail page of %d × %d can still be read at %f of its size', async (width, height, part) => {
  const file = await cutOutProduct(width, height);
  const small = await shrinkImageForUpload(file, file.size * part);
  expect(small.type).toBe('image/jpeg');
  const sides = await withDecodedImage(small, (image) => [image.naturalWidth, image.naturalHeight]);
  // The short side counts three times at most: 3 × 790 = 2370, below the first step's 2400, so at
  // 0.9 nothing is scaled. At 0.02 the steps run down to 1400, and 790 × 1400 / 2370 gives 467.
  expect(Math.min(...sides)).toBe(part === 0.9 ? 790 : 467);
});

test('a photo that the phone was turned for stays upright', async () => {
  const jpeg = await canvasToImageBlob(await withDecodedImage(await cutOutProduct(), drawn), 'image/jpeg', 1);
  // EXIF with nothing but the orientation: the right side is up.
  const turned = [0xff, 0xe1, 0, 34, ...new TextEncoder().encode('Exif\0\0MM'), 0, 42, 0, 0, 0, 8];
  const orientation = [0, 1, 1, 0x12, 0, 3, 0, 0, 0, 1, 0, 6, 0, 0, 0, 0, 0, 0];
  // The EXIF segment has to follow the two bytes that open a JPEG, so the file is split there. Its
  // stated length of 34 counts the two length bytes and all that comes after them.
  const parts = [jpeg.slice(0, 2), new Uint8Array([...turned, ...orientation]), jpeg.slice(2)];
  const file = new File(parts, 'IMG_2031.jfif', { type: 'image/jpeg' });
  const small = await shrinkImageForUpload(file, file.size / 2);
  const sides = await withDecodedImage(small, (image) => [image.naturalWidth, image.naturalHeight]);
  // Orientation 6 makes 3000 × 1500 stand upright as 1500 × 3000. The first step scales by 2400 /
  // 3000, which gives 1200 × 2400.
  expect([small.name, ...sides]).toEqual(['IMG_2031.jpg', 1200, 2400]);
});

function drawn(image: HTMLImageElement): HTMLCanvasElement {
  const canvas = document.createElement('canvas');
  canvas.width = image.naturalWidth;
  canvas.height = image.naturalHeight;
  canvas.getContext('2d')?.drawImage(image, 0, 0);
  return canvas;
}

test('what is longer than any canvas becomes as long as one', async () => {
  // The spaces in the comment only push the file above the limit of 1,000,000 bytes; below it the
  // picture would be returned undecoded.
  const blank = `<svg xmlns="http://www.w3.org/2000/svg" width="700" height="80000"><!--${' '.repeat(2_000_000)}--></svg>`;
  const file = new File([blank], '详情.svg', { type: 'image/svg+xml' });
  const small = await shrinkImageForUpload(file, 1_000_000);
  // Here the longest canvas decides, not the step: 65,500 / 80,000 = 0.81875, and 700 × 0.81875
  // rounds to 573.
  expect(await withDecodedImage(small, (image) => [image.naturalWidth, image.naturalHeight])).toEqual([573, 65_500]);
});

test('what fits stays as it is; what never fits is refused', async () => {
  const file = await cutOutProduct();
  expect(await prepareUploadFile(file, file.size)).toBe(file);
  expect(await prepareUploadFile(file, 0)).toBe(file);
  // The limit of 1000 bytes rounds down to 0 MB, so the message names the least it can, 1MB.
  await expect(prepareUploadFile(file, 1000)).rejects.toThrow('素材文件过大，请压缩到 1MB 以内后重试');
  const damaged = new File(['x'.repeat(9)], 'a.png', { type: 'image/png' });
  await expect(prepareUploadFile(damaged, 5)).rejects.toThrow('结果图片读取失败，请稍后重试');
});

test('a canvas without pixels makes no picture', async () => {
  const canvas = document.createElement('canvas');
  canvas.width = 0;
  await expect(canvasToImageBlob(canvas, 'image/png')).rejects.toThrow('素材处理失败，请稍后重试');
});
