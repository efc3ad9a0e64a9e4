import { expect, test } from 'vitest';
import { canvasToImageBlob } from '../canvas-image.ts';
import { withDecodedImage } from '../decode-image.ts';
import { prepareUploadFile, shrinkImageForUpload } from './shrink-image.ts';

/** A cut-out product: noise, which hardly compresses, in the middle of a transparent picture. */
async function cutOutProduct(): Promise<File> {
  const canvas = new OffscreenCanvas(3000, 1500);
  const noise = new ImageData(600, 600);
  for (let at = 0; at < noise.data.length; at += 1) noise.data[at] = at % 4 === 3 ? 255 : (at * 7919) % 251;
  canvas.getContext('2d')?.putImageData(noise, 1200, 450);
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
    return [...(context?.getImageData(0, 0, 1, 1).data ?? [])];
  });
  expect(corner).toEqual([255, 255, 255, 255]);
});

test('what fits stays as it is; what never fits is refused', async () => {
  const file = await cutOutProduct();
  expect(await prepareUploadFile(file, file.size)).toBe(file);
  expect(await prepareUploadFile(file, 0)).toBe(file);
  await expect(prepareUploadFile(file, 1000)).rejects.toThrow('素材文件过大，请压缩到 1MB 以内后重试');
  const damaged = new File(['x'.repeat(9)], 'a.png', { type: 'image/png' });
  await expect(prepareUploadFile(damaged, 5)).rejects.toThrow('结果图片读取失败，请稍后重试');
});

test('a canvas without pixels makes no picture', async () => {
  const canvas = document.createElement('canvas');
  canvas.width = 0;
  await expect(canvasToImageBlob(canvas, 'image/png')).rejects.toThrow('素材处理失败，请稍后重试');
});
