import { localTimeText } from '../../core/base/local-time.ts';
import type { LibraryAsset } from './library-asset.ts';

/** Both in the order in which a filter offers them. */
export const assetKindLabels: Readonly<Record<string, string>> = {
  all: '全部类型',
  image: '图片',
  video: '视频',
  audio: '音频',
  document: '文档',
  package: '素材包',
};

export const assetSourceLabels: Readonly<Record<string, string>> = {
  all: '全部来源',
  generated: 'AI 生成资产',
  imported: '用户导入资产',
  package: '商品素材包',
  script: '脚本资产',
  style: '我的风格库',
};

/** The first of those with the same content stays. */
export function dedupeAssets(first: readonly LibraryAsset[], second: readonly LibraryAsset[]): LibraryAsset[] {
  const kept = new Map<string, LibraryAsset>();
  for (const asset of [...first, ...second]) {
    const key = asset.hash || asset.url || asset.id;
    if (!kept.has(key)) kept.set(key, asset);
  }
  return [...kept.values()];
}

interface AssetFilter {
  query: string;
  /** A key of `assetKindLabels`, "all" for any; so is the source. */
  kind: string;
  source: string;
}

export function filterAssets(assets: readonly LibraryAsset[], { query, kind, source }: AssetFilter): LibraryAsset[] {
  const words = query.trim().toLowerCase();
  return assets.filter(
    (asset) =>
      (kind === 'all' || asset.kind === kind) &&
      (source === 'all' || asset.source === source) &&
      (!words || searchText(asset).includes(words)),
  );
}

const searchText = ({ name, originalFileName, taskId, kind, source, tags }: LibraryAsset) =>
  [name, originalFileName, taskId, kind, source, ...tags].join(' ').toLowerCase();

export const assetTimeText = localTimeText;
