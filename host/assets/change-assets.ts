/*
 * Edits, removes and reads single entries of the asset library. All three exported functions do
 * their work inside one `index.change` callback: they look up the entry by its id in the array
 * they are handed, alter that entry or array in place, and then call `save`. A call that finds no
 * entry leaves before `save`. The order of file access and `save` differs: deletion saves before
 * it touches the files, while reading loads the file first.
 */
import { readFile, rm } from 'node:fs/promises';
import path from 'node:path';
import type { StoredLocalAsset } from '../../bridge/assets.ts';
import { fieldsOf, trimmedText } from '../bridge/read-arguments.ts';
import { detectImageExtension } from '../files/media-type.ts';
import { type AssetLibrary, isPathInside } from './asset-library.ts';
import { kindFromAssetType, normalizeLocalAssetType } from './asset-types.ts';

const longestName = 80;
const mostTags = 20;

export function updateLocalAsset({ index }: AssetLibrary, change: unknown): Promise<StoredLocalAsset> {
  const fields = fieldsOf(change);
  return index.change(async (entries, save) => {
    const id = requiredId(fields.id);
    const entry = requiredEntry(entries, id);
    const name = trimmedText(fields.name);
    // A blank name, or one that isn't text, leaves the old name as it is.
    if (name) entry.name = name.slice(0, longestName);
    if (fields.type !== undefined) {
      // The kind follows from the type, so both change together. The file isn't moved: `filePath`
      // keeps pointing to where it was stored.
      entry.type = normalizeLocalAssetType(fields.type, entry.type);
      entry.kind = kindFromAssetType(entry.type);
    }
    // A list replaces all earlier tags, so an empty one clears them. For example, `[' a ', '', 7]`
    // becomes `['a', '7']`.
    if (Array.isArray(fields.tags)) {
      entry.tags = fields.tags
        .map((tag) => String(tag).trim())
        .filter(Boolean)
        .slice(0, mostTags);
    }
    if (typeof fields.favorite === 'boolean') entry.favorite = fields.favorite;
    // Merges one level deep: keys that were sent win, the others stay, and no key can be removed
    // this way.
    entry.metadata = { ...entry.metadata, ...fieldsOf(fields.metadata) };
    entry.updatedAt = new Date().toISOString();
    await save();
    return entry;
  });
}

/** Answers whether there was such an entry. Files outside the library's folder stay. */
export function deleteLocalAsset({ root, index }: AssetLibrary, id: unknown): Promise<boolean> {
  return index.change(async (entries, save) => {
    const wanted = requiredId(id);
    const at = entries.findIndex((entry) => entry.id === wanted);
    // Without the check, an index of -1 would make `splice` cut out the last entry.
    const [entry] = at < 0 ? [] : entries.splice(at, 1);
    if (!entry) return false;
    await save(); // first: a file without an entry does no harm, an entry without a file does
    // An image usually has the same path for file and thumbnail; the set keeps it from being
    // removed twice.
    for (const file of new Set([entry.filePath, entry.thumbnailPath])) {
      const stored = file && path.resolve(file);
      if (stored && isPathInside(root, stored)) await rm(stored, { force: true }).catch(() => {});
    }
    return true;
  });
}

interface AssetFile {
  id: string;
  name: string;
  mimeType: string;
  bytes: Buffer;
}

/** The whole stored file. Reading counts as a use. */
export function readLocalAssetFile({ index }: AssetLibrary, id: unknown): Promise<AssetFile> {
  return index.change(async (entries, save) => {
    const entry = requiredEntry(entries, trimmedText(id));
    // Comes before the counting, so a file that can't be read rejects the call and doesn't count
    // as used.
    const bytes = await readFile(entry.filePath);
    const now = new Date().toISOString();
    Object.assign(entry, { lastUsedAt: now, updatedAt: now, usageCount: (entry.usageCount || 0) + 1 });
    await save();
    return { id: entry.id, name: nameWithExtension(entry, bytes), mimeType: entry.mimeType, bytes };
  });
}

function nameWithExtension({ originalFileName, name, kind }: StoredLocalAsset, bytes: Buffer): string {
  const fileName = originalFileName || name;
  const extension = kind === 'image' && !path.extname(fileName) && detectImageExtension(bytes);
  return extension ? `${fileName}.${extension}` : fileName;
}

function requiredId(id: unknown): string {
  const text = trimmedText(id);
  if (!text) throw new Error('缺少资产 ID');
  return text;
}

function requiredEntry(entries: StoredLocalAsset[], id: string): StoredLocalAsset {
  const entry = entries.find((known) => known.id === id);
  if (!entry) throw new Error('资产不存在');
  return entry;
}
