import { constants } from 'node:fs';
import { type default as fs, open } from 'node:fs/promises';
import type { SaveItemResult, SaveStage } from '../../bridge/images.ts';
import { remainingDeadlineMs } from '../download/deadline.ts';
import { downloadPublicHttpAssetToFile } from '../download/download-to-file.ts';
import { type Download, unlessStalled } from '../download/unless-stalled.ts';
import { inDriveTurn } from '../files/drive-turns.ts';
import { isWebSource, localPathOf, readDataUrl } from '../files/image-source.ts';
import {
  bareContentType,
  detectImageExtension,
  extensionFromAsset,
  hasSupportedVideoSignature,
} from '../files/media-type.ts';
import { publishTemporary } from '../files/publish-file.ts';
import { sellerFiles } from '../files/seller-files.ts';
import { makeWorkFile, removeWorkFile } from '../files/work-file.ts';
import { saveFailure } from './save-failure.ts';

/** What saving asks of the disk and the network; tests hand in a full disk or a stick without hard links. */
export interface SaveTools {
  files: Pick<typeof fs, 'mkdir' | 'mkdtemp' | 'writeFile' | 'copyFile' | 'link' | 'unlink' | 'rmdir'>;
  download: Download;
}

export const saveTools: SaveTools = { files: sellerFiles, download: downloadPublicHttpAssetToFile };

export interface SaveTarget {
  folder: string;
  /** File name without extension. */
  name: string;
  /** Covers every download of the request. */
  deadline: number;
  /** See `SaveImagesRequest`. */
  onlyOnce?: boolean;
  /** Takes the removal of the temporary folder, which need not hold up the next result. */
  cleanUps: Promise<void>[];
}

const maxBytes = 512 * 1024 * 1024;
/** On a slow line a film takes long. One of which nothing comes any more is given up. */
const downloadStallMs = 180_000;

/** Saves one result under the first free name. Every failure is an answer. */
export async function saveOneResult(
  asset: unknown,
  index: number,
  { folder, name, deadline, onlyOnce, cleanUps }: SaveTarget,
  { files, download }: SaveTools,
): Promise<SaveItemResult> {
  let stage: SaveStage = 'read';
  let temporary = '';
  const makeTemporary = async () => {
    stage = 'write';
    temporary = await makeWorkFile(folder, name, files);
  };

  try {
    let extension: string;
    if (typeof asset === 'string' && isWebSource(asset)) {
      stage = 'download';
      const timeoutMs = remainingDeadlineMs(deadline);
      if (timeoutMs === 0) throw failure('下载超时', 'download_timeout');
      await makeTemporary();
      stage = 'download';
      const fetched = await unlessStalled(download, downloadStallMs)(asset, temporary, { maxBytes, timeoutMs });
      const { contentType, bytes } = fetched;
      if (!isResult(contentType, bytes)) throw new Error('没有图片或视频内容');
      extension = extensionFromAsset(asset, contentType, bytes);
      stage = 'write';
    } else {
      const source = await readSource(asset);
      extension = source.extension;
      await makeTemporary();
      if (source.bytes) await files.writeFile(temporary, source.bytes, { flag: 'wx' });
      else await files.copyFile(source.path, temporary, constants.COPYFILE_EXCL);
    }
    const saved = await publishTemporary(temporary, { folder, name, extension, onlyOnce }, files);
    return { index, ok: true, path: saved, error: '' };
  } catch (error) {
    // A drive that goes meanwhile may look like a broken connection.
    return files.mkdir(folder, { recursive: true }).then(
      () => saveFailure(index, stage, error),
      (lost) => saveFailure(index, 'directory', lost),
    );
  } finally {
    if (temporary) cleanUps.push(removeWorkFile(temporary, files));
  }
}

/** Media hosts answer with a page or a message in place of a file that they can't give, and call that a success. */
function isResult(contentType: string, bytes: Buffer): boolean {
  const isMessage = /^text\/|^application\/(?:[^/]+\+)?(?:json|xml)$/.test(bareContentType(contentType));
  const isMedia = detectImageExtension(bytes) !== '' || hasSupportedVideoSignature(bytes);
  return bytes.length > 0 && (isMedia || !isMessage);
}

type Source = { extension: string } & ({ bytes: Buffer } | { bytes?: undefined; path: string });

async function readSource(asset: unknown): Promise<Source> {
  if (typeof asset !== 'string') throw unsupported();
  const data = readDataUrl(asset);
  if (data) {
    const bytes = decodePayload(asset, data.payloadStart);
    return { bytes, extension: extensionFromAsset(asset, data.mediaType, bytes) };
  }
  const file = localPathOf(asset);
  if (file === undefined) throw unsupported();
  const named = extensionFromAsset(file);
  return { path: file, extension: named === 'bin' ? extensionFromAsset(file, '', await firstBytes(file)) : named };
}

/** Whether a base64 text of this length holds more than may be saved. */
export const isPayloadTooLong = (length: number): boolean => length > Math.ceil(maxBytes / 3) * 4;

function decodePayload(dataUrl: string, start: number): Buffer {
  const tooLarge = failure('资源超过保存上限', 'asset_too_large');
  if (isPayloadTooLong(dataUrl.length - start)) throw tooLarge;
  const bytes = Buffer.from(dataUrl.slice(start), 'base64');
  if (bytes.length > maxBytes) throw tooLarge;
  return bytes;
}

const firstBytes = (file: string): Promise<Buffer> =>
  inDriveTurn('look', file, async () => {
    const handle = await open(file);
    try {
      const { buffer, bytesRead } = await handle.read(Buffer.alloc(512), 0, 512, 0);
      return buffer.subarray(0, bytesRead);
    } finally {
      await handle.close();
    }
  });

const failure = (message: string, code: string) => Object.assign(new Error(message), { code });
const unsupported = () => failure('格式不支持', 'unsupported_asset');
