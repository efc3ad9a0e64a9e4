import path from 'node:path';
import type { StoredLocalAsset } from '../../bridge/assets.ts';
import { fieldsOf } from '../bridge/read-arguments.ts';
import { type JsonStore, jsonStore } from '../files/json-store.ts';
import type { Platform } from '../platform/platform.ts';

/** The seller's own materials: copies in a folder for each type, and one index of them. */
export interface AssetLibrary {
  readonly root: string;
  readonly index: JsonStore<StoredLocalAsset[]>;
}

export const localAssetRoot = (platform: Pick<Platform, 'folder'>): string =>
  path.join(platform.folder('userData'), 'pelorin', 'assets');

export const openAssetLibrary = (root: string): AssetLibrary => ({
  root,
  index: jsonStore(path.join(root, 'asset-index.json'), readEntries, () => []),
});

/** Entries keep all their fields, but one without an id could never be named. */
const readEntries = (value: unknown): StoredLocalAsset[] | undefined =>
  Array.isArray(value) ? value.filter((entry) => typeof fieldsOf(entry).id === 'string') : undefined;

export function isPathInside(parent: string, child: string): boolean {
  const way = path.relative(parent, child);
  return way !== '' && !way.startsWith('..') && !path.isAbsolute(way);
}
