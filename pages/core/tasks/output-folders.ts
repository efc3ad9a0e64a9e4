import type { BusinessMode } from '../base/business-mode.ts';
import { readStoredJson, type TextStore } from '../base/page-storage.ts';
import { recordOrEmpty } from '../base/reply-readers.ts';
import { defaultOutputRootChangeEvent, installationKeys } from '../base/storage-keys.ts';
import type { StoredGenerationTask } from '../base/stored-generation-task.ts';
import { pageFacts } from './page-facts.ts';

const unwritten = new Map<string, string>();

/** What the page's store has no room for counts until the program ends. */
const folderStore: TextStore = {
  getItem: (key) => unwritten.get(key) ?? localStorage.getItem(key),
  setItem(key, text) {
    unwritten.delete(key);
    try {
      localStorage.setItem(key, text);
    } catch {
      unwritten.set(key, text);
    }
  },
};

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
  return folderStore.getItem(installationKeys.defaultOutputRoot)?.trim() ?? '';
}

/** Every page then starts from the folder below the new root, also where another folder was picked before. */
export function rememberDefaultOutputRoot(root: string): void {
  if (!root.trim()) return;
  folderStore.setItem(installationKeys.outputDirs, '{}');
  folderStore.setItem(installationKeys.defaultOutputRoot, root.trim());
  window.dispatchEvent(new Event(defaultOutputRootChangeEvent));
}

export function markDefaultOutputRootPrompted(): void {
  folderStore.setItem(installationKeys.defaultOutputRootPrompted, '1');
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
  return recordOrEmpty(readStoredJson(folderStore, installationKeys.outputDirs));
}

export function rememberedOutputDir(page: string, businessMode: BusinessMode): string {
  const folder = readRememberedOutputDirs()[outputDirKey(page, businessMode)];
  return typeof folder === 'string' ? folder.trim() : '';
}

/** At a press. Where the seller chooses a folder, `chooseOutputDir` also brings what waits for it. */
export function rememberOutputDir(page: string, businessMode: BusinessMode, folder: string): void {
  if (!folder.trim()) return;
  const folders = { ...readRememberedOutputDirs(), [outputDirKey(page, businessMode)]: folder.trim() };
  folderStore.setItem(installationKeys.outputDirs, JSON.stringify(folders));
}

export function initialOutputDir(page: string, businessMode: BusinessMode): string {
  return rememberedOutputDir(page, businessMode) || defaultOutputDir(page, businessMode);
}

type FolderOfRecord = Pick<StoredGenerationTask, 'page' | 'businessMode' | 'outputDir'>;

/** A record's folder: the one that its page showed, and what the page has made for the record below it. */
function partsOfFolder({ page, outputDir = '' }: FolderOfRecord): [ofPage: string, own: string] {
  const { ownFolders = 0 } = pageFacts(page);
  const end = outputDir.search(new RegExp(`(?:(?:[\\\\/]+[^\\\\/]+){${ownFolders}})?$`));
  return [outputDir.slice(0, end), outputDir.slice(end)];
}

export const pageFolderOf = (record: FolderOfRecord): string => partsOfFolder(record)[0];

/** Where the record would lie below the folder that its page shows now; '' while that shows none. */
export function shownFolderOf(record: FolderOfRecord): string {
  const shown = initialOutputDir(record.page ?? '', record.businessMode);
  return shown && joinWindowsPath(shown, partsOfFolder(record)[1]);
}
