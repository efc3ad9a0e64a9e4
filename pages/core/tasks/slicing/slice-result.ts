/*
 * Turns the reply of a finished task into the images to save and show. Single outputs are handed
 * on as addresses; otherwise the first address is taken as a collage and cut, by the host if it
 * can and else in the page. The page downloads the collage, decodes it, fits the grid to its real
 * size and paints each tile into a data URL. Both ways attach a notice to buyer shows whose size
 * isn't as ordered. Failed downloads and unsuitable types end as Unfetched, a collage too small
 * for its grid as a Refusal.
 */
import { adjustedSliceGrid, cropRectToRatio, exactGridCells, gridCells } from '../../../../bridge/collage-geometry.ts';
import type { DesktopBridge } from '../../../../bridge/desktop-bridge.ts';
import { sheetLimits } from '../../../../bridge/images.ts';
import { desktopBridge } from '../../base/desktop.ts';
import { Refusal } from '../../base/refusal.ts';
import { resultUrlsFromResponse } from '../../base/result-addresses.ts';
import type { SliceSpec } from '../../base/stored-generation-task.ts';
import { withDecodedImage } from '../decode-image.ts';
import { Unfetched } from '../unfetched.ts';
import { canvasDataUrlFromRect, canvasDataUrlWithTrimmedBorder } from './paint-tiles.ts';
import type { ResultImages } from './result-images.ts';
import { withSliceNotice } from './slice-notice.ts';

/**
 * Both abilities are optional: without the first the page cuts, without the second it fetches the
 * collage itself.
 */
type SliceBridge = Partial<Pick<DesktopBridge, 'sliceGeneratedImage' | 'downloadBinary'>>;

/** Buyer shows are cut edge to edge: nothing of them is cropped or scaled. */
const isBuyerShow = (spec: SliceSpec) => spec.sourceBaseName === 'buyer_show_source';

/** The images of a finished task: its results as they come, or the tiles of the mother image. */
export async function slicedImagesFromResult(
  reply: unknown,
  spec: SliceSpec,
  bridge: SliceBridge | undefined = desktopBridge(),
): Promise<ResultImages> {
  const addresses = resultUrlsFromResponse(reply);
  const [collage] = addresses;
  if (!collage) return [];
  // A count of 0 becomes undefined, which makes slice keep all addresses.
  if (spec.singleOutput) return addresses.slice(0, spec.displayOutputCount || undefined);
  // The await is needed before ??: a promise is never undefined, so without it the page would
  // never get its turn.
  return (await slicedByHost(collage, spec, bridge)) ?? slicedInPage(collage, spec, bridge);
}

/** Undefined when the host can't cut this one; the page then tries. */
async function slicedByHost(
  collage: string,
  spec: SliceSpec,
  bridge: SliceBridge | undefined,
): Promise<ResultImages | undefined> {
  const { rows, cols, displayOutputCount, tileRatio, sourceBaseName } = spec;
  // With no bridge or no such method the whole chain, catch included, yields undefined. A rejected
  // call ends the same way, so no failed cut by the host reaches the caller.
  const reply = await bridge
    ?.sliceGeneratedImage?.({
      url: collage,
      baseName: sourceBaseName || 'source_result',
      rows,
      cols,
      displayOutputCount,
      tileRatio,
      ...(isBuyerShow(spec) ? { outputFormat: 'jpeg', jpegQuality: 92, cacheSource: false } : { outputFormat: 'png' }),
    })
    .catch(() => undefined);
  // An answer without tiles counts as a failure, even when it says ok.
  if (!reply?.ok || reply.previewUrls.length === 0) return undefined;
  const { previewUrls, sourceSize } = reply;
  // The notice compares real sides with the ratio, so it is left out when the host doesn't tell
  // the size.
  return isBuyerShow(spec) && sourceSize ? withSliceNotice(previewUrls, sourceSize, tileRatio) : previewUrls;
}

async function slicedInPage(collage: string, spec: SliceSpec, bridge: SliceBridge | undefined): Promise<ResultImages> {
  const picture = await downloadResultImage(collage, bridge);
  // Media hosts may send a page in place of a picture that they can't give. A short drawing can keep the window busy for ever.
  if (/^text\/|json|xml/.test(picture.type)) throw new Unfetched('结果图片读取失败，请稍后重试');
  return withDecodedImage(picture, (image) => {
    const { tileRatio, displayOutputCount } = spec;
    const size = { width: image.naturalWidth, height: image.naturalHeight };
    if (!size.width || !size.height) throw new Refusal('结果图片读取失败，请稍后重试');
    // The collage may come turned: one ordered as 2 rows of 3 but sent as 100 by 200 is cut as 3
    // rows of 2. From here on the grid counts, not the rows and columns of the spec.
    const grid = adjustedSliceGrid(spec.sourceBaseName, spec, tileRatio, size);
    // Without a known ratio there is nothing to crop to, so such a collage is cut into whole cells
    // like a buyer show. With 3:4, a picture of 151 by 200 gives four tiles of 75 by 100.
    if (!isBuyerShow(spec) && tileRatio) {
      return gridCells(grid, size)
        .slice(0, displayOutputCount)
        .map((cell) => canvasDataUrlWithTrimmedBorder(image, cropRectToRatio(cell, tileRatio), tileRatio));
    }
    // Each column and row needs at least one pixel, or some cells would be empty.
    if (size.width < grid.cols || size.height < grid.rows) {
      throw new Refusal('母图尺寸不足，无法完整四切，请保留原母图');
    }
    const tiles = exactGridCells(grid, size)
      .slice(0, displayOutputCount)
      .map((cell) => canvasDataUrlFromRect(image, cell));
    return isBuyerShow(spec) ? withSliceNotice(tiles, size, tileRatio) : tiles;
  });
}

/**
 * Whatever goes wrong in here, a bad status included, leaves as one Unfetched with the first error
 * as its cause.
 */
async function downloadResultImage(address: string, bridge: SliceBridge | undefined): Promise<Blob> {
  try {
    if (!bridge?.downloadBinary) {
      const reply = await fetch(address);
      if (!reply.ok) throw new Error(`HTTP ${reply.status}`);
      // Awaited inside the try, so that a body that breaks off is caught as well.
      return await reply.blob();
    }
    const { ok, status, bytes, contentType } = await bridge.downloadBinary({ url: address, ...sheetLimits });
    if (!ok) throw new Error(`HTTP ${status}`);
    // A missing type counts as PNG, which leaves it to the decoder to find out whether the bytes
    // are a picture.
    return new Blob([new Uint8Array(bytes)], { type: contentType || 'image/png' });
  } catch (cause) {
    throw new Unfetched('结果下载失败，请稍后重试', { cause });
  }
}
