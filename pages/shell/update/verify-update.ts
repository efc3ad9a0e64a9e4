/*
 * Turns a version record into a download request for the host, and the host's reply into a result.
 * Missing data is answered with a failure before the host is asked. The installer's path comes
 * back only when the host says ok and names one; a rejected download isn't caught and reaches the
 * caller.
 */
import { desktopBridge } from '../../core/base/desktop.ts';
import { updateSha256 } from '../../core/base/update-digest.ts';
import { type AppVersion, updateDownloadUrl } from './app-version.ts';

type UpdatePackageCheck =
  | { ok: true; path: string; sha256: string; size: number }
  | { ok: false; reason: 'no-hash' | 'no-bridge' | 'verify-failed'; message: string };

/** Lets the host download the installer and check it against the version record. */
export async function verifyUpdatePackage(
  version: AppVersion,
  download = desktopBridge()?.downloadUpdatePackage,
): Promise<UpdatePackageCheck> {
  const sha256 = updateSha256(version);
  const url = updateDownloadUrl(version);
  // '5' becomes 5; a missing size becomes NaN and is left out of the request below, as are 0 and
  // negatives.
  const size = Number(version.size);
  const failure = (reason: 'no-hash' | 'no-bridge' | 'verify-failed', message: string) =>
    ({ ok: false, reason, message }) as const;
  if (!sha256) return failure('no-hash', '服务端未下发安装包校验值，无法验证更新包。');
  if (!download) return failure('no-bridge', '当前客户端不支持安装包校验。');
  if (!url) return failure('verify-failed', '服务端未下发安装包下载地址。');

  const fileName = lastSegment(url);
  const reply = await download({
    url,
    sha256,
    ...(Number.isFinite(size) && size > 0 && { size }),
    ...(fileName && { fileName }),
  });
  if (reply.ok && reply.path) {
    return { ok: true, path: reply.path, sha256: reply.actualSha256 ?? '', size: Number(reply.size) || 0 };
  }
  return failure('verify-failed', reply.message || '安装包校验未通过，已停止安装。');
}

/** The file's name in the address; '' when it can't be read. */
function lastSegment(address: string): string {
  try {
    // '/v2/%E5%AE%89%20a.exe' gives '安 a.exe'; an address with no path after the host has no
    // segment and gives ''.
    return decodeURIComponent(new URL(address).pathname.split('/').filter(Boolean).at(-1) ?? '');
  } catch {
    // A malformed address or a broken escape throws; the request then goes out without a name.
    return '';
  }
}
