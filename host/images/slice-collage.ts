/*
 * Fetches one collage, cuts it into tiles in the cache folder and answers with their paths and
 * preview links. `sliceGeneratedImage` reads the request, waits for a turn to fetch and turns
 * whatever `slice` throws into a logged answer. Inside that turn `slice` fetches the bytes, starts
 * the optional copy of the source, reads the size, plans the tiles and waits for a second, scarcer
 * turn to write them. The fetch turn is held until the tiles are written, so at most eight
 * collages are in memory here at once.
 */
import { randomUUID } from 'node:crypto';
import { mkdir, writeFile } from 'node:fs/promises';
import path from 'node:path';
import { type SliceImageResult, sheetLimits } from '../../bridge/images.ts';
import { appendApiDebug } from '../cloud/debug-log.ts';
import { localPreviewUrl } from '../links/local-preview.ts';
import type { Platform } from '../platform/platform.ts';
import { maskedError } from '../text/error-text.ts';
import { maskText } from '../text/mask-text.ts';
import { readImageSize } from './decode-collage.ts';
import { imageExifOrientation } from './exif-orientation.ts';
import { cachedExtension, fetchAssetBuffer } from './result-cache.ts';
import { planTiles, readSliceRequest, type SliceOrder } from './slice-request.ts';
import { createTurns } from './turns.ts';
import { type SliceMachine, thisMachine, writeSliceJobs } from './write-tiles.ts';

interface SliceTools {
  platform: Pick<Platform, 'folder'>;
  cacheRoot: string;
  /**
   * Both optional tools have defaults: `fetchAssetBuffer` for the download, and `thisMachine()`,
   * called only when tiles are about to be written.
   */
  fetchAsset?: typeof fetchAssetBuffer;
  machine?: SliceMachine;
}

/** A batch may bring sixty collages at once. On a slow line none would arrive in time if all came together. */
const fetchInTurn = createTurns(8);
/**
 * The image library works on the threads that also read all files and look up all names, and unpacked a collage takes tens
 * of megabytes.
 */
const cutInTurn = createTurns(2);

const logged = { method: 'LOCAL', path: 'slice-generated-image' };
const since = (start: number) => Math.round(performance.now() - start);

/** Fetches a collage of results and cuts it into tiles. Every failure is an answer: the page then cuts for itself. */
export async function sliceGeneratedImage(request: unknown, tools: SliceTools): Promise<SliceImageResult> {
  // Taken before the wait for a turn, so `duration_ms` in the log includes the queue, while
  // `fetch_ms` starts only when the turn has come.
  const started = performance.now();
  const log = (line: object, response: object) =>
    appendApiDebug(tools.platform, {
      ...logged,
      ...line,
      response: JSON.stringify({ duration_ms: since(started), ...response }),
    });
  try {
    const order = readSliceRequest(request);
    const result = await fetchInTurn(() => slice(order, tools));
    const { paths, timings } = result;
    await log({ ok: true, status: 200, statusText: 'OK' }, { paths: paths.length, timings });
    return { ok: true, ...result };
  } catch (error) {
    await log({ ok: false, status: 0, statusText: 'slice-error' }, { error: maskedError(error, 'slice_error') });
    // A copy of the source may have been written by now, but a failed answer doesn't name it.
    const nothing = { sourcePath: '', sourcePreviewUrl: '', paths: [], previewUrls: [] };
    return { ok: false, ...nothing, error: maskedError(error, 'slice failed') };
  }
}

async function slice(order: SliceOrder, { platform, cacheRoot, fetchAsset = fetchAssetBuffer, machine }: SliceTools) {
  const { url, baseName, cacheSource, format } = order;
  const folders = Promise.all(
    (cacheSource ? ['source', 'preview'] : ['preview']).map((name) =>
      mkdir(path.join(cacheRoot, name), { recursive: true }),
    ),
  );
  folders.catch(() => {}); // awaited below, unless an earlier step fails

  const fetchStart = performance.now();
  const asset = await fetchAsset(url, sheetLimits);
  // Checked before any file is written: an exact cut keeps the stored pixels and would leave a
  // turned photo lying on its side.
  if (order.isBuyerShow && imageExifOrientation(asset.bytes) !== 1) {
    throw new Error('RESULT_IMAGE_REQUIRES_ORIENTATION_NORMALIZATION');
  }
  const fetch_ms = since(fetchStart);

  const stamp = sliceStamp();
  const sourceName = `${baseName}_${stamp}_source.${cachedExtension(url, asset)}`;
  const sourcePath = cacheSource ? path.join(cacheRoot, 'source', sourceName) : '';
  // Starts before the collage is decoded, so the copy survives even if decoding fails. Without
  // `cacheSource` this is an empty string, and awaiting it below does nothing.
  const sourceWritten = sourcePath && folders.then(() => writeFile(sourcePath, asset.bytes));
  // Logs the failure on a side branch and keeps it from going unhandled if an earlier step throws.
  // The promise itself still rejects where it is awaited.
  if (sourceWritten) sourceWritten.catch((error) => logLostSource(platform, sourcePath, error));

  const decodeStart = performance.now();
  const sourceSize = await readImageSize(asset.bytes);
  const decode_ms = since(decodeStart);

  const jobs = planTiles(order, sourceSize).map((rect, index) => {
    const number = String(index + 1).padStart(2, '0');
    const extension = format.type === 'png' ? 'png' : 'jpg';
    return { path: path.join(cacheRoot, 'preview', `${baseName}_${stamp}_${number}.${extension}`), rect };
  });
  // A folder that couldn't be made ends the slice here, before a tile is written.
  await folders;
  const write_ms = await cutInTurn(async () => {
    // Measured inside the turn, so waiting for other collages doesn't count as writing.
    const writeStart = performance.now();
    await writeSliceJobs(asset.bytes, jobs, format, machine ?? thisMachine());
    return since(writeStart);
  });

  // The copy has been running alongside the tiles; this measures only the time still left to wait
  // for it. If it failed, the whole slice fails, though the tiles are already on disk.
  const sourceStart = performance.now();
  await sourceWritten;
  const source_cache_ms = cacheSource ? since(sourceStart) : 0;

  const paths = jobs.map((job) => job.path);
  return {
    sourceSize,
    sourcePath,
    sourcePreviewUrl: sourcePath && localPreviewUrl(sourcePath),
    paths,
    previewUrls: paths.map(localPreviewUrl),
    timings: { fetch_ms, decode_ms, write_ms, source_cache_ms, cache_source: cacheSource },
  };
}

/** Sets the names of one slice apart from all others. */
const sliceStamp = () => `${new Date().toISOString().replace(/\D/g, '').slice(0, 14)}_${randomUUID()}`;

const logLostSource = (platform: Pick<Platform, 'folder'>, sourcePath: string, error: unknown) =>
  appendApiDebug(platform, {
    ...logged,
    ok: false,
    status: 0,
    statusText: 'source-cache-error',
    response: JSON.stringify({ source_path: maskText(sourcePath), error: maskedError(error, 'source_cache_error') }),
  });
