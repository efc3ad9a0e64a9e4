import type { LocalAssetItem, StoredLocalAsset } from '../../bridge/assets.ts';
import { fieldsOf, listOf, trimmedText } from '../bridge/read-arguments.ts';
import { localPreviewUrl } from '../links/local-preview.ts';
import { normalizeLocalAssetType } from './asset-types.ts';

/** The entries that fit the filter: favourites first, then the newest. */
export function filterLocalAssets(items: StoredLocalAsset[], filter: unknown): StoredLocalAsset[] {
  const { query, types, kind, favoriteOnly, limit } = fieldsOf(filter);
  const wantedText = trimmedText(query).toLowerCase();
  const wantedTypes = Array.isArray(types) ? new Set(types.map((type) => normalizeLocalAssetType(type))) : undefined;
  const wantedKind = kind === 'all' ? '' : kind;
  return items
    .filter(
      (item) =>
        isWhole(item) &&
        (!wantedTypes || wantedTypes.has(item.type)) &&
        (!wantedKind || item.kind === wantedKind) &&
        (!favoriteOnly || item.favorite) &&
        (!wantedText || searchText(item).includes(wantedText)),
    )
    .sort((a, b) => Number(Boolean(b.favorite)) - Number(Boolean(a.favorite)) || compare(changedAt(b), changedAt(a)))
    .slice(0, typeof limit === 'number' ? limit : undefined);
}

const texts = [
  ...(['type', 'kind', 'name', 'originalFileName', 'filePath', 'thumbnailPath', 'mimeType'] as const),
  ...(['hash', 'source', 'createdAt', 'updatedAt', 'lastUsedAt'] as const),
];

/** Other programs may have written to the index. One entry that no page could show must not hide the others. */
const isWhole = (item: StoredLocalAsset) => texts.every((name) => typeof (item[name] ?? '') === 'string');

const changedAt = (item: StoredLocalAsset) => item.updatedAt || item.createdAt || '';
const compare = (a: string, b: string) => (a < b ? -1 : a > b ? 1 : 0);

const searchText = ({ name, originalFileName, type, kind, source, tags }: StoredLocalAsset) =>
  [name, originalFileName, type, kind, source, ...listOf(tags)].join(' ').toLowerCase();

/** The entry as pages receive it. An image is its own thumbnail. */
export function localAssetToRenderer(item: StoredLocalAsset): LocalAssetItem {
  const { filePath, thumbnailPath } = item;
  const previewUrl = filePath ? localPreviewUrl(filePath) : '';
  const hasOwnThumbnail = thumbnailPath && thumbnailPath !== filePath;
  const thumbnailUrl = hasOwnThumbnail ? localPreviewUrl(thumbnailPath) : previewUrl;
  return { previewUrl, thumbnailUrl, ...item }; // with the entry first, a long list takes several times as long
}
