/*
 * Runs the cutting that happens in the page against real pictures, decoded and painted by the
 * browser. A collage of coloured cells is drawn and handed out by a host whose own cutting fails,
 * which pushes slicedImagesFromResult on to its fallback. Each tile that comes back is decoded
 * again and told by its size and the colour of its middle, so a wrong crop and a wrong order both
 * show. The last test covers collages that can't be cut, downloaded or decoded.
 */
import { expect, test } from 'vitest';
import { loadBrowserImage } from '../decode-image.ts';
import { Unfetched } from '../unfetched.ts';
import { slicedImagesFromResult } from './slice-result.ts';
import { legacySliceSpec } from './slice-spec.ts';

/**
 * Six different colours, as many as the largest grid here has cells; a tile's colour gives away
 * the cell it was cut from.
 */
const colours = ['#ff0000', '#00ff00', '#0000ff', '#ffff00', '#ff00ff', '#00ffff'];
const reply = { data: { result_url: 'https://cdn.example/collage' } };

/** A host that can't cut, with a collage of coloured cells. */
async function hostWithCollage(width: number, height: number, rows: number, cols: number) {
  const canvas = new OffscreenCanvas(width, height);
  const context = canvas.getContext('2d') as OffscreenCanvasRenderingContext2D;
  colours.slice(0, rows * cols).forEach((colour, index) => {
    context.fillStyle = colour;
    // Cells are numbered row by row: with three columns, index 4 lies in column 1 of row 1.
    const [col, row] = [index % cols, Math.floor(index / cols)];
    context.fillRect((col * width) / cols, (row * height) / rows, width / cols, height / rows);
  });
  const bytes = new Uint8Array(await (await canvas.convertToBlob()).arrayBuffer());
  return {
    // The rejection is swallowed by slicedByHost, which then answers undefined and leaves the
    // collage to the page.
    sliceGeneratedImage: () => Promise.reject(new Error('slice failed')),
    // An empty contentType makes the download count as image/png, so it passes the check on types.
    downloadBinary: async () => ({ ok: true, status: 200, statusText: '', contentType: '', bytes }),
  };
}

/** Size of a tile and the colour of its middle. */
async function look(tile: string): Promise<string> {
  const image = await loadBrowserImage(tile);
  const { naturalWidth: width, naturalHeight: height } = image;
  const context = new OffscreenCanvas(width, height).getContext('2d');
  context?.drawImage(image, 0, 0);
  // At a width of 151 two columns meet at 75.5, where colours blend. The middle of a tile is far
  // enough from such edges to keep its pure colour.
  const pixel = [...(context?.getImageData(width / 2, height / 2, 1, 1).data ?? [])].slice(0, 3);
  return `${width}x${height} #${pixel.map((part) => part.toString(16).padStart(2, '0')).join('')}`;
}

/**
 * Ordered as two rows of three, but the collages below are painted as three rows of two, so the
 * grid has to be turned to fit the picture.
 */
const detailOfSix = { ...legacySliceSpec('detail', {}), rows: 2, cols: 3, displayOutputCount: 6 };

// The numbers are width, height, rows and columns as painted. At 3:4 a cell 50 wide and about 66
// high allows a scale of 16, hence 48x64. Without a ratio the cells are kept whole and share out
// the odd pixels: 200 over three rows gives 66, 67 and 67.
test.each([
  ['tiles cropped to their ratio', legacySliceSpec('product', {}), [200, 210, 2, 2], Array(4).fill('100x100')],
  [
    'fewer tiles than cells',
    { ...legacySliceSpec('product', {}), displayOutputCount: 3 },
    [200, 200, 2, 2],
    Array(3).fill('100x100'),
  ],
  [
    'whole pixels of an exact ratio',
    legacySliceSpec('product', { 输出比例: '3:4' }),
    [151, 200, 2, 2],
    Array(4).fill('75x100'),
  ],
  [
    'whole cells where nobody knows the ratio',
    { ...legacySliceSpec('product', {}), tileRatio: '' },
    [151, 200, 2, 2],
    ['75x100', '76x100', '75x100', '76x100'],
  ],
  ['a detail collage that came turned', detailOfSix, [100, 200, 3, 2], Array(6).fill('48x64')],
  [
    'one of them whose ratio nobody knows',
    { ...detailOfSix, tileRatio: '' },
    [100, 200, 3, 2],
    ['50x66', '50x66', '50x67', '50x67', '50x67', '50x67'],
  ],
  [
    'buyer shows edge to edge',
    legacySliceSpec('buyer_show', {}),
    [101, 100, 2, 2],
    ['50x50', '51x50', '50x50', '51x50'],
  ],
])('%s', async (_name, spec, [width = 0, height = 0, rows = 0, cols = 0], sizes) => {
  const images = await slicedImagesFromResult(reply, spec, await hostWithCollage(width, height, rows, cols));
  expect(await Promise.all(images.map(look))).toEqual(sizes.map((size, index) => `${size} ${colours[index]}`));
  // Only buyer shows carry a notice: 101 by 100 isn't 1:1. The product collage of 151 by 200 has
  // an odd side, too, but says nothing.
  expect(Boolean(images.processingNotice)).toBe(spec.sourceBaseName === 'buyer_show_source');
});

test('a collage that cannot be cut or read fails with the reason', async () => {
  const buyerShow = legacySliceSpec('buyer_show', {});
  // One pixel of width can't be shared by two columns.
  const host = await hostWithCollage(1, 100, 1, 1);
  await expect(slicedImagesFromResult(reply, buyerShow, host)).rejects.toThrow(
    '母图尺寸不足，无法完整四切，请保留原母图',
  );
  // This host offers no cutting at all, so the page goes straight to the download.
  const refused = { ...(await host.downloadBinary()), ok: false, status: 404 };
  const noDownload = { downloadBinary: async () => refused };
  await expect(slicedImagesFromResult(reply, buyerShow, noDownload)).rejects.toThrow('结果下载失败，请稍后重试');
  // Nine zero bytes pass as image/png by their empty type and fail only when they are decoded.
  const noPicture = { downloadBinary: async () => ({ ...refused, ok: true, bytes: new Uint8Array(9) }) };
  await expect(slicedImagesFromResult(reply, buyerShow, noPicture)).rejects.toThrow('结果图片读取失败，请稍后重试');
  // A drawing that a browser could well decode; it has to be turned away by its type alone, before
  // decoding starts.
  const bytes = new TextEncoder().encode('<svg xmlns="http://www.w3.org/2000/svg" width="40" height="40"/>');
  // The browser takes the last of several types.
  for (const contentType of ['image/svg+xml', 'image/png, image/svg+xml', 'text/html; charset=utf-8']) {
    const other = { downloadBinary: async () => ({ ...refused, ok: true, contentType, bytes }) };
    const cut = slicedImagesFromResult(reply, buyerShow, other);
    await expect(cut).rejects.toThrow('结果图片读取失败，请稍后重试');
    await expect(cut).rejects.toBeInstanceOf(Unfetched);
  }
});
