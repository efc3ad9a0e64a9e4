import type { BusinessMode } from '../base/business-mode.ts';
import { readStoredJson } from '../base/page-storage.ts';
import { recordOrEmpty } from '../base/reply-readers.ts';
import { defaultOutputRootChangeEvent, installationKeys } from '../base/storage-keys.ts';
import { pageFacts } from './page-facts.ts';

/** There is no built-in folder: the seller confirms one. */
export const fallbackOutputRoot = '';

/** Joins with backslashes, except below a root that begins with a slash: no Windows path does. */
export function joinWindowsPath(...parts: string[]): string {
  const separator = parts[0]?.startsWith('/') ? '/' : '\\';
  return parts
    .map((part, index) => part.replace(/[\\/]+$/, '').replace(index > 0 ? /^[\\/]+/ : '', ''))
    .filter((part) => part !== '')
    .join(separator);
}

export function rememberedDefaultOutputRoot(): string {
  return localStorage.getItem(installationKeys.defaultOutputRoot)?.trim() ?? '';
}

/** Every page then starts from the folder below the new root, also where another folder was picked before. */
export function rememberDefaultOutputRoot(root: string): void {
  if (!root.trim()) return;
  localStorage.setItem(installationKeys.defaultOutputRoot, root.trim());
  localStorage.removeItem(installationKeys.outputDirs);
  window.dispatchEvent(new Event(defaultOutputRootChangeEvent));
}

export function markDefaultOutputRootPrompted(): void {
  localStorage.setItem(installationKeys.defaultOutputRootPrompted, '1');
}

export function defaultOutputDir(
  page: string,
  businessMode: BusinessMode,
  root = rememberedDefaultOutputRoot() || fallbackOutputRoot,
): string {
  if (!root) return '';
  const market = businessMode === 'crossBorder' ? 'cross_border' : 'domestic';
  return joinWindowsPath(root, market, pageFacts(page).folder ?? 'result');
}

function outputDirKey(page: string, businessMode: BusinessMode): string {
  return `${businessMode}:${page}`;
}

function readRememberedOutputDirs(): Record<string, unknown> {
  return recordOrEmpty(readStoredJson(localStorage, installationKeys.outputDirs));
}

export function rememberedOutputDir(page: string, businessMode: BusinessMode): string {
  const folder = readRememberedOutputDirs()[outputDirKey(page, businessMode)];
  return typeof folder === 'string' ? folder.trim() : '';
}

export function rememberOutputDir(page: string, businessMode: BusinessMode, folder: string): void {
  if (!folder.trim()) return;
  const folders = { ...readRememberedOutputDirs(), [outputDirKey(page, businessMode)]: folder.trim() };
  localStorage.setItem(installationKeys.outputDirs, JSON.stringify(folders));
}

export function initialOutputDir(page: string, businessMode: BusinessMode): string {
  return rememberedOutputDir(page, businessMode) || defaultOutputDir(page, businessMode);
}
