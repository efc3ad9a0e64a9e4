/*
 * Reads the version record of the service, decides whether it is newer than this client and
 * whether to show it, and words its size and notes. Fields may come in camel or snake case and
 * with any type, so the readers try both spellings. A skipped version is remembered in
 * `localStorage` by its text, which the decision to show compares with the announced one.
 */
import { clientVersion } from '../../core/base/client-constants.ts';
import { installationKeys } from '../../core/base/storage-keys.ts';

/** The newest version, as the service announces it. */
export interface AppVersion {
  latestVersion?: unknown;
  latest_version?: unknown;
  forceUpdate?: unknown;
  force_update?: unknown;
  downloadUrl?: unknown;
  download_url?: unknown;
  sha256?: unknown;
  size?: unknown;
  title?: unknown;
  changelog?: unknown;
}

/**
 * Null and undefined become '', which lets the readers below fall through to the other spelling.
 */
const textOf = (value: unknown) => String(value ?? '').trim();

export function updateLatestVersion(version: AppVersion): string {
  return textOf(version.latestVersion) || textOf(version.latest_version);
}

export function updateDownloadUrl(version: AppVersion): string {
  return textOf(version.downloadUrl) || textOf(version.download_url);
}

/**
 * Either spelling is enough, and any truthy value counts, such as 1.
 */
export function updateForceFlag(version: AppVersion): boolean {
  return Boolean(version.forceUpdate) || Boolean(version.force_update);
}

/** "v2.3.0-beta" gives 2, 3, 0. */
export function versionParts(text: string): number[] {
  // Each part is cut at its first character that isn't a digit, and an empty rest becomes 0. So
  // "015" gives 15 and an empty text gives a single 0.
  return text
    .replace(/^v/i, '')
    .split('.')
    .map((part) => Number(part.replace(/\D.*/s, '')));
}

export function isNewerVersion(version: string, than: string): boolean {
  const parts = versionParts(version);
  const others = versionParts(than);
  const length = Math.max(parts.length, others.length);
  for (let place = 0; place < length; place++) {
    const difference = (parts[place] ?? 0) - (others[place] ?? 0);
    if (difference !== 0) return difference > 0;
  }
  return false;
}

/**
 * A record without a version reads as 0 and can't be newer than the client, so it is no update.
 */
export function hasAppUpdate(version: AppVersion | null): version is AppVersion {
  return version !== null && isNewerVersion(updateLatestVersion(version), clientVersion);
}

/** A skipped version stays hidden unless it is forced. */
export function shouldShowAppUpdate(version: AppVersion | null): boolean {
  if (!hasAppUpdate(version)) return false;
  return (
    updateForceFlag(version) ||
    localStorage.getItem(installationKeys.skippedUpdateVersion) !== updateLatestVersion(version)
  );
}

export function skipAppUpdate(version: AppVersion): void {
  const latest = updateLatestVersion(version);
  // The exact text is stored, so a later version differs from it and shows again. Without a
  // version nothing is stored.
  if (latest) localStorage.setItem(installationKeys.skippedUpdateVersion, latest);
}

export function changeNotes(version: AppVersion): string[] {
  // A record without notes gets one default sentence. Empty lines are dropped below.
  const notes = version.changelog ? String(version.changelog) : '建议更新到最新版本后继续使用。';
  return notes.split(/\r?\n/).filter(Boolean);
}

/** '' when the service names no size. */
export function updateSizeText({ size }: AppVersion): string {
  // A positive number is taken as bytes: 52,428,800 / 1,048,576 gives 50.0 MB. A text such as "180
  // MB" is shown as it came, and 0 gives ''.
  if (typeof size === 'number' && size > 0) return `安装包约 ${(size / 1_048_576).toFixed(1)} MB`;
  return size ? `安装包大小：${size}` : '';
}
