/*
 * Downloads an installer for the pages, checks it and reports the result as a reply instead of
 * throwing for the failures it expects. The request is validated before anything touches the disk,
 * then the file goes into a new folder under updates, where its size and digest are compared with
 * the announced ones. Each step yields a partial outcome that is filled up to a full reply at the
 * end. Nothing here runs the installer.
 */
import { mkdir, rm, stat } from 'node:fs/promises';
import path from 'node:path';
import { cloudOperations, type UpdatePackageReply } from '../../bridge/cloud.ts';
import { fieldsOf, trimmedText } from '../bridge/read-arguments.ts';
import { downloadPublicHttpAssetToFile } from '../download/download-to-file.ts';
import { hashFile } from '../files/hash-file.ts';
import { safeFilePart } from '../files/safe-name.ts';
import type { Host } from '../host.ts';
import { maskedSellerMessage } from '../text/error-text.ts';

/**
 * 838,860,800 bytes, with 15 minutes for the download.
 */
const UPDATE_PACKAGE_MAX_BYTES = 800 * 1024 * 1024;
const UPDATE_PACKAGE_TIMEOUT_MS = 900_000;

export function registerUpdate({ platform, serve }: Host): void {
  serve(cloudOperations.downloadUpdatePackage, (_caller, request) =>
    downloadUpdatePackage(request, path.join(platform.folder('userData'), 'updates')),
  );
}

/** Downloads an installer into a folder of its own. Only one that matches the announced digest and size stays. */
export async function downloadUpdatePackage(
  request: unknown,
  updates: string,
  download = downloadPublicHttpAssetToFile,
): Promise<UpdatePackageReply> {
  const fields = fieldsOf(request);
  const expectedSha256 = trimmedText(fields.sha256).toLowerCase();
  const outcome = await downloadAndVerify(fields, expectedSha256, updates, download);
  // The defaults come first, so whatever the outcome sets replaces them. A refusal before the
  // download keeps status 0 and an empty path.
  return { ok: false, status: 0, path: '', expectedSha256, actualSha256: '', size: 0, ...outcome };
}

type Outcome = Pick<UpdatePackageReply, 'message'> & Partial<UpdatePackageReply>;

async function downloadAndVerify(
  fields: Record<string, unknown>,
  expectedSha256: string,
  updates: string,
  download: typeof downloadPublicHttpAssetToFile,
): Promise<Outcome> {
  // Only hex digits get past this point, so the start of the digest can become part of folder and
  // file names.
  if (!/^[0-9a-f]{64}$/.test(expectedSha256)) {
    return { reason: 'invalid-sha256', message: '更新包校验值缺失或不合法，已停止下载。' };
  }
  const url = trimmedText(fields.url);
  if (!URL.canParse(url)) return { reason: 'invalid-url', message: '更新包地址不合法。' };
  if (new URL(url).protocol !== 'https:') return { reason: 'invalid-url', message: '更新包地址必须使用 HTTPS。' };

  const shortDigest = expectedSha256.slice(0, 12);
  const folder = path.join(updates, `${Date.now()}-${shortDigest}`);
  const installer = path.join(folder, installerName(fields.fileName, shortDigest));
  try {
    await mkdir(updates, { recursive: true });
    // Not recursive, so it fails when the folder exists. A second request with the same digest in
    // the same millisecond ends here and leaves the folder of the first alone.
    await mkdir(folder);
  } catch (error) {
    return downloadFailure(error);
  }
  const limits = { maxBytes: UPDATE_PACKAGE_MAX_BYTES, timeoutMs: UPDATE_PACKAGE_TIMEOUT_MS, httpsOnly: true };
  // Both handlers sit in one then: downloadFailure sees only a failed download, and verify turns
  // its own errors into an outcome. So the cleanup below is reached either way.
  const outcome = await download(url, installer, limits).then(
    () => verify(installer, expectedSha256, Number(fields.size)),
    downloadFailure,
  );
  // Removes the whole folder, including a partly written file. A failed removal does not change
  // the reply.
  if (!outcome.ok) await rm(folder, { recursive: true, force: true }).catch(() => {});
  return outcome;
}

const downloadFailure = (error: unknown): Outcome => ({
  reason: 'download-error',
  message: `安装包下载失败：${maskedSellerMessage(error, '未知错误')}`,
});

async function verify(installer: string, expectedSha256: string, announcedSize: number): Promise<Outcome> {
  try {
    const [actualSha256, { size }] = await Promise.all([hashFile(installer), stat(installer)]);
    const found = { status: 200, actualSha256, size };
    // The size is optional: a missing one becomes NaN, and null becomes 0, and both skip this
    // check. The digest is compared regardless.
    if (Number.isFinite(announcedSize) && announcedSize > 0 && announcedSize !== size) {
      const sizes = `应为 ${announcedSize} 字节，实际 ${size} 字节`;
      const message = `安装包大小与下发值不一致（${sizes}），已删除，未执行安装。`;
      return { ...found, reason: 'size-mismatch', message };
    }
    if (actualSha256 !== expectedSha256) {
      const message = '安装包校验失败（SHA-256 与官方下发值不一致），已删除，未执行安装。请重新下载或联系客服。';
      return { ...found, reason: 'sha256-mismatch', message };
    }
    return { ...found, ok: true, path: installer, message: '安装包校验通过。' };
  } catch (error) {
    return { reason: 'download-error', message: `安装包读取失败：${maskedSellerMessage(error, '未知错误')}` };
  }
}

/**
 * Keeps the announced name only if it still ends in .exe after cleaning, in any case: Setup.EXE
 * stays, setup.msi gives way to the name with the digest.
 */
function installerName(fileName: unknown, shortDigest: string): string {
  const name = safeFilePart(trimmedText(fileName));
  return /\.exe$/i.test(name) ? name : `plrn_setup_${shortDigest}.exe`;
}
