/*
 * Narrows assets by source, kind and search text, and words an asset's day and size, leaving out
 * whatever is unknown.
 */
import type { LibraryAsset } from '../../forms/assets/library-asset.ts';

export interface PickFilter {
  /** "all" for any; so is the kind. */
  source: string;
  kind: string;
  query: string;
}

export function filterPickerAssets(
  assets: readonly LibraryAsset[],
  { source, kind, query }: PickFilter,
): LibraryAsset[] {
  // Trimmed first, so a query of blanks filters nothing; otherwise it is matched as one phrase.
  const words = query.trim().toLowerCase();
  return assets.filter(
    (asset) =>
      (source === 'all' || asset.source === source) &&
      (kind === 'all' || asset.kind === kind) &&
      (!words || [asset.name, asset.originalFileName, ...asset.tags].join(' ').toLowerCase().includes(words)),
  );
}

/** Day and size, as far as they are known. */
export function assetFactsText({ createdAt, size }: Pick<LibraryAsset, 'createdAt' | 'size'>): string {
  // An unreadable date doesn't throw here; its time is NaN, which the next step tests.
  const day = new Date(createdAt);
  const dayText = Number.isNaN(day.getTime()) ? '' : `${day.getMonth() + 1}/${day.getDate()}`;
  return [dayText, sizeText(size)].filter(Boolean).join(' · ');
}

function sizeText(bytes: number): string {
  // Written as a negation so that NaN is caught along with zero.
  if (!(bytes > 0)) return '';
  if (bytes < 1024) return `${bytes}B`;
  return bytes < 1024 ** 2 ? `${Math.round(bytes / 1024)}KB` : `${(bytes / 1024 ** 2).toFixed(1)}MB`;
}
