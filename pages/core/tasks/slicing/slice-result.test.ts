/*
 * Checks what slicedImagesFromResult does when the page needn't cut anything: single results are
 * passed on, and collages go to a host that answers with ready tiles. The host is a spy, so the
 * exact request can be compared for product and buyer-show collages. The wording of the buyer-show
 * notice is then checked by itself, from sizes alone.
 */
import { expect, test, vi } from 'vitest';
import type { SliceImageRequest } from '../../../../bridge/images.ts';
import { buyerShowSliceNotice } from './slice-notice.ts';
import { slicedImagesFromResult } from './slice-result.ts';
import { legacySliceSpec } from './slice-spec.ts';

const reply = { data: { result_urls: ['https://cdn.example/1', 'https://cdn.example/2', 'https://cdn.example/3'] } };
const tiles = ['plrn-local://preview/1', 'plrn-local://preview/2'];

/**
 * The list of tiles is copied for each call because the notice is attached to the very list that
 * the host returns; a shared one would carry it into later comparisons.
 */
const hostThatCuts = (width: number, height: number) => ({
  sliceGeneratedImage: vi.fn(async (_request: SliceImageRequest) => ({
    ok: true,
    sourceSize: { width, height },
    sourcePath: '',
    sourcePreviewUrl: '',
    paths: [],
    previewUrls: [...tiles],
  })),
});

test('single results are used as they come', async () => {
  const spec = legacySliceSpec('poster', {});
  const counted = async (displayOutputCount: number) =>
    (await slicedImagesFromResult(reply, { ...spec, displayOutputCount }, {})).length;
  // A count of 0 means no limit, and one beyond the three results changes nothing.
  expect([await counted(2), await counted(0), await counted(9)]).toEqual([2, 3, 3]);
  expect(await slicedImagesFromResult({ data: {} }, legacySliceSpec('product', {}), {})).toEqual([]);
});

test('the host cuts the first result', async () => {
  // Not square on purpose: the product collage stays silent about it, the buyer show below
  // doesn't.
  const host = hostThatCuts(2000, 2100);
  const images = await slicedImagesFromResult(reply, legacySliceSpec('product', {}), host);
  expect([images, images.processingNotice]).toEqual([tiles, undefined]);
  const grid = { rows: 2, cols: 2, displayOutputCount: 4, tileRatio: '1:1' };
  const url = 'https://cdn.example/1';
  expect(host.sliceGeneratedImage).toHaveBeenLastCalledWith({
    url,
    ...grid,
    baseName: 'product_source',
    outputFormat: 'png',
  });

  const shows = await slicedImagesFromResult(reply, legacySliceSpec('buyer_show', {}), host);
  // Spreading leaves the notice behind, so the addresses are compared alone.
  expect([...shows]).toEqual(tiles);
  expect(shows.processingNotice).toBe('母图实际 2000×2100，与所选 1:1 不同；已完整四切，未裁边或缩放');
  expect(host.sliceGeneratedImage).toHaveBeenLastCalledWith({
    url,
    ...grid,
    baseName: 'buyer_show_source',
    outputFormat: 'jpeg',
    jpegQuality: 92,
    cacheSource: false,
  });
});

// 1500 × 4 equals 2000 × 3, and both sides are even, so nothing is said. At 1001 by 1000 the
// differing ratio is reported rather than the odd side.
test.each([
  [1500, 2000, '3:4', ''],
  [1001, 1000, '1:1', '母图实际 1001×1000，与所选 1:1 不同；已完整四切，未裁边或缩放'],
  [1001, 1001, '1:1', '母图实际 1001×1001，已完整四切，部分边长相差 1 像素'],
])('a buyer show of %d by %d at %s: "%s"', (width, height, ratio, notice) => {
  expect(buyerShowSliceNotice({ width, height }, ratio)).toBe(notice);
});
