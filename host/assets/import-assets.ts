/*
 * Brings files into the asset library from local paths, from bytes sent along, and from public
 * media addresses. Each source is first turned into a `Material`, which carries names, size and
 * hash plus a `store` function that writes the content later. `addMaterial` then compares it with
 * the entries by hash and size, and stores it only if the library lacks the entry or its file. The
 * whole import runs inside one `index.change` callback and saves the index once, after the last
 * input.
 */
import { access, mkdir, writeFile } from 'node:fs/promises';
import path from 'node:path';
import type { ImportAssetsReply, StoredLocalAsset } from '../../bridge/assets.ts';
import { bytesOf, fieldsOf, listOf } from '../bridge/read-arguments.ts';
import { hashFile } from '../files/hash-file.ts';
import { extensionFromAsset } from '../files/media-type.ts';
import { safeFilePart } from '../files/safe-name.ts';
import { sellerFiles } from '../files/seller-files.ts';
import type { Platform } from '../platform/platform.ts';
import { sellerMessage } from '../text/error-text.ts';
import { uniqueStamp } from '../text/file-stamp.ts';
import type { AssetLibrary } from './asset-library.ts';
import {
  importableExtensions,
  kindFromAssetType,
  localAssetTypeFolders,
  mimeTypeFromExtension,
  normalizeLocalAssetType,
  typeFromExtension,
} from './asset-types.ts';
import { localAssetToRenderer } from './list-assets.ts';
import { readCanvasPublicMedia } from './read-public-media.ts';

interface ImportTools {
  platform: Pick<Platform, 'pickOpen'>;
  /**
   * Can be replaced by another reader; it is called once for each address in `urls`.
   */
  readMedia?: typeof readCanvasPublicMedia;
}

/** Copies materials into the library. Inputs fail one by one; content that the library holds already gives its entry. */
export function importLocalAssets(
  library: AssetLibrary,
  request: unknown,
  { platform, readMedia = readCanvasPublicMedia }: ImportTools,
): Promise<ImportAssetsReply> {
  const fields = fieldsOf(request);
  const { root } = library;
  return library.index.change(async (entries, save) => {
    // A `urls` value that isn't a list fails the whole request, before a dialog opens or a file is
    // stored.
    if (fields.urls !== undefined && !Array.isArray(fields.urls)) throw new Error('公开媒体列表格式不正确');
    let paths = listOf(fields.paths).filter((file) => typeof file === 'string' && file.trim() !== '') as string[];
    // The dialog opens only when the request names no source. An empty `files` or `urls` list
    // counts as a source, so such a request ends with no items and `canceled: false`.
    if (paths.length === 0 && !Array.isArray(fields.files) && fields.urls === undefined) {
      const filters = [{ name: '素材文件', extensions: importableExtensions }];
      paths = await platform.pickOpen({ title: '导入到资产库', many: true, filters });
      // Leaves without `save`, since nothing has changed.
      if (paths.length === 0) return { ok: false, canceled: true, items: [], errors: [], root };
    }

    const items: StoredLocalAsset[] = [];
    const errors: string[] = [];
    // Takes a function rather than a promise, so that reading and storing both happen inside the
    // `try`. A failure becomes one message in `errors`, and the next input still gets its turn.
    const collect = async (work: () => Promise<StoredLocalAsset>, failure = '导入失败') => {
      try {
        items.push(await work());
      } catch (error) {
        errors.push(sellerMessage(error, failure));
      }
    };
    const add = (material: Material, common = fields) => addMaterial(root, entries, material, common);
    // The inputs run one after another on purpose: `addMaterial` must see the entries that earlier
    // inputs pushed. Run side by side, two copies of the same content could both find no known
    // entry and be added twice.
    for (const file of paths) await collect(async () => add(await materialFromPath(file)));
    for (const file of listOf(fields.files)) await collect(async () => add(await materialFromBytes(fieldsOf(file))));
    for (const address of listOf(fields.urls)) {
      // Whatever isn't marked as a video is filed as an image reference. This type replaces the
      // one in the request, while a `source` in the request is kept.
      const type = fieldsOf(address).kind === 'video' ? 'video_reference' : 'image_reference';
      const common = { ...fields, type, source: fields.source || 'generated' };
      await collect(
        async () => add(await materialFromBytes({ ...(await readMedia(address)) }), common),
        '公开媒体导入失败',
      );
    }
    await save();
    return { ok: items.length > 0, canceled: false, items: items.map(localAssetToRenderer), errors, root };
  });
}

/** Content on its way into the library. */
interface Material {
  baseName: string;
  originalFileName: string;
  extension: string;
  mimeType: string;
  size: number;
  /** SHA-256 as lower-case hexadecimal. */
  hash: string;
  /** Writes it to its place, replacing a file of that name. */
  store(target: string): Promise<void>;
}

async function materialFromPath(file: string): Promise<Material> {
  const source = path.resolve(file);
  const status = await sellerFiles.stat(source);
  if (!status.isFile()) throw new Error('只能导入文件');
  // `Photo.JPG` gives `jpg`; a name without an extension gives `bin`.
  const extension = path.extname(source).slice(1).toLowerCase() || 'bin';
  return {
    baseName: safeFilePart(path.parse(source).name),
    originalFileName: path.basename(source),
    extension,
    mimeType: mimeTypeFromExtension(extension),
    size: status.size,
    hash: await hashFile(source),
    // Runs only when `addMaterial` needs the content, so a file that the library holds already is
    // hashed but not copied.
    store: (target) => sellerFiles.copyFile(source, target),
  };
}

async function materialFromBytes(record: Record<string, unknown>): Promise<Material> {
  const bytes = bytesFromImportBlob(record.bytes);
  if (bytes.length === 0) throw new Error('素材文件为空');
  // `basename` drops any folders in the name that was sent, and a missing name becomes `asset`.
  const name = path.parse(path.basename(record.name ? String(record.name) : 'asset'));
  // The first text that isn't empty wins: `mimeType`, then `type`.
  const declared = [record.mimeType, record.type].find((type) => typeof type === 'string' && type !== '');
  const declaredType = String(declared ?? '');
  // The length check is there for names such as `photo.`, whose extension is a lone dot. These,
  // like names with no dot, get their extension from the declared type and the bytes.
  const extension =
    name.ext.length > 1
      ? safeFilePart(name.ext.slice(1)).toLowerCase()
      : extensionFromAsset(name.base, declaredType, bytes);
  const baseName = safeFilePart(name.name);
  return {
    baseName,
    originalFileName: `${baseName}.${extension}`,
    extension,
    mimeType: declaredType || mimeTypeFromExtension(extension),
    size: bytes.length,
    hash: Buffer.from(await crypto.subtle.digest('SHA-256', bytes as Uint8Array<ArrayBuffer>)).toString('hex'),
    store: (target) => writeFile(target, bytes),
  };
}

/**
 * Besides buffers and their views, accepts a plain list of numbers or a record with such a list in
 * `data`, which is the shape a Node `Buffer` takes in JSON. Anything else comes out empty, and
 * `materialFromBytes` refuses that.
 */
function bytesFromImportBlob(value: unknown): Uint8Array {
  const bytes = bytesOf(value);
  if (bytes) return bytes;
  return Uint8Array.from(listOf(Array.isArray(value) ? value : fieldsOf(value).data).map(Number));
}

async function addMaterial(
  root: string,
  entries: StoredLocalAsset[],
  material: Material,
  request: Record<string, unknown>,
): Promise<StoredLocalAsset> {
  const { baseName, extension, size, hash } = material;
  const now = new Date().toISOString();
  // Names play no part here: the same content under another name is the same asset.
  const known = entries.find((entry) => entry.hash === hash && entry.size === size);
  // A known entry keeps its type, whatever the request asks for.
  const type = normalizeLocalAssetType(known?.type ?? request.type, typeFromExtension(extension));
  const kind = kindFromAssetType(type);
  const folder = path.join(root, localAssetTypeFolders[type]);
  // Twelve digits of the hash keep files of the same name but different content apart, as in
  // `shoe_` + 12 digits + `.png`.
  const filePath = path.join(folder, `${baseName}_${hash.slice(0, 12)}.${extension}`);
  const place = { filePath, thumbnailPath: kind === 'image' ? filePath : '' };
  // A known entry whose file has gone gets it back. The new file may have another name than the
  // old one, so the entry's paths are set anew.
  if (!known || (await isMissing(known.filePath ?? ''))) {
    await mkdir(folder, { recursive: true });
    await mkdir(path.join(root, '缩略图'), { recursive: true });
    await material.store(filePath);
    if (known) Object.assign(known, place);
  }
  if (known) {
    // Only the usage fields change. Name, tags, source and metadata in the request don't reach an
    // entry that exists already.
    return Object.assign(known, { lastUsedAt: now, updatedAt: now, usageCount: (known.usageCount || 0) + 1 });
  }
  const entry: StoredLocalAsset = {
    id: `asset_${hash.slice(0, 16)}_${uniqueStamp().slice(-6)}`,
    type,
    kind,
    name: baseName,
    originalFileName: material.originalFileName,
    ...place,
    mimeType: material.mimeType,
    size,
    hash,
    tags: listOf(request.tags)
      .map((tag) => String(tag).trim())
      .filter(Boolean),
    source: String(request.source || 'imported'),
    createdAt: now,
    updatedAt: now,
    lastUsedAt: now,
    favorite: false,
    usageCount: 1,
    metadata: fieldsOf(request.metadata),
  };
  entries.push(entry);
  return entry;
}

/**
 * Only `ENOENT` counts as missing. After another error, such as a denied permission, the file is
 * taken to exist and isn't written again.
 */
const isMissing = (file: string): Promise<boolean> =>
  access(file).then(
    () => false,
    (error) => error.code === 'ENOENT',
  );
