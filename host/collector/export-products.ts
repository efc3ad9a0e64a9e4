/*
 * Saves an export under a path that the seller picks, either from text handed over by the page or
 * from bytes fetched from an address. Both exported functions settle the type and the suggested
 * name first, then pass the content to `saveExport` as a function. That function is called only
 * after the dialog has returned a path, so a cancel costs no download and writes nothing.
 */
import path from 'node:path';
import type { ExportReply } from '../../bridge/collector.ts';
import { fieldsOf } from '../bridge/read-arguments.ts';
import { fetchPublicHttpAsset } from '../download/fetch-public-asset.ts';
import { replaceBytes } from '../files/replace-file.ts';
import { safeFilePart } from '../files/safe-name.ts';
import type { Platform } from '../platform/platform.ts';
import { sellerMessage } from '../text/error-text.ts';

type Desk = Pick<Platform, 'pickSave' | 'folder'>;

const fileTypes = { csv: 'CSV', json: 'JSON', xlsx: 'Excel' };
type FileType = keyof typeof fileTypes;

/** Writes what the page has prepared where the seller wants it. */
export function exportContent(desk: Desk, request: unknown): Promise<ExportReply> {
  const { content, format, fileName } = fieldsOf(request);
  const type = format === 'json' ? 'json' : 'csv';
  const name = safeFilePart(fileName || `hot-products.${type}`);
  // Compared in lower case, or `Hot.CSV` would be offered as `Hot.CSV.csv`.
  const isNamed = name.toLowerCase().endsWith(`.${type}`);
  return saveExport(desk, isNamed ? name : `${name}.${type}`, type, async () => String(content ?? ''));
}

/** Downloads an export that the service has prepared. */
export async function exportDownload(
  desk: Desk,
  request: unknown,
  fetchAsset: typeof fetchPublicHttpAsset = fetchPublicHttpAsset,
): Promise<ExportReply> {
  const { url, headers, fileName } = fieldsOf(request);
  const address = new URL(String(url));
  // `URL` has resolved `.` and `..` segments by now, so the test sees the path that will be
  // requested.
  const isExport = /^\/client\/hot-(?:collector|products)\//.test(address.pathname);
  if (!['http:', 'https:'].includes(address.protocol) || !isExport) throw new Error('invalid hot collector export url');
  // `/client/hot-products/export.xlsx?x=1` gives `xlsx`; a path without an extension gives an
  // empty string and ends up as csv.
  const extension = path.posix.extname(address.pathname).slice(1).toLowerCase();
  const type = extension in fileTypes ? (extension as FileType) : 'csv';
  return saveExport(desk, safeFilePart(fileName || `hot-products.${type}`), type, async () => {
    const sent = fieldsOf(headers) as Record<string, string>;
    try {
      return (await fetchAsset(address.href, { attempts: 1, headers: sent })).bytes;
    } catch (error) {
      // Only an error that carries a status is reworded; one without it, such as a broken
      // connection, is passed on as it came.
      const { status, statusText } = error as { status?: number; statusText?: string };
      throw status ? new Error(statusText || `导出失败 ${status}`) : error;
    }
  });
}

async function saveExport(
  desk: Desk,
  name: string,
  type: FileType,
  content: () => Promise<string | Uint8Array>,
): Promise<ExportReply> {
  const chosen = await desk.pickSave({
    title: '导出爆款数据',
    path: path.join(desk.folder('downloads'), name),
    filters: [{ name: fileTypes[type], extensions: [type] }],
  });
  if (!chosen) return { ok: false, canceled: true, path: '' };
  // Loaded outside the `try`, so a failed download keeps its own message and is not reported as a
  // failed write.
  const data = await content();
  try {
    await replaceBytes(chosen, data);
  } catch (error) {
    throw new Error(sellerMessage(error, '导出失败'), { cause: error });
  }
  return { ok: true, canceled: false, path: chosen };
}
