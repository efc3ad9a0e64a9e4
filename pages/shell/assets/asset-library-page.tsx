/*
 * Lays out the asset library from what one hook returns: the filters and the state line above, and
 * below them the wall of cards, skeletons or an empty notice. Filter changes, refresh, import and
 * removal go back into that same hook, so the page holds no state of its own.
 */
import { FolderOpen, RefreshCw } from 'lucide-react';
import { LongWall } from '../../forms/assets/long-wall.tsx';
import { useAssetLibrary } from '../../forms/assets/use-asset-library.ts';
import { Button, Empty, GalleryPage, Tag } from '../../ui/index.ts';
import { AssetCard, CardsToCome } from './asset-card.tsx';
import { AssetFilters, LibraryState } from './asset-tools.tsx';

export function AssetLibraryPage() {
  const library = useAssetLibrary();
  const { assets, kind, source, query, root, loading, importing } = library;
  // While loading with an empty root, the skeletons show and the refresh button is not busy. While
  // loading with a known root, the button turns busy and the cards already there stay; with no
  // cards, the empty notice stands instead.
  const isFirstLoad = loading && !root;
  return (
    <GalleryPage
      title="资产库"
      note="集中管理本机导入素材、生成结果和任务可见资产。"
      status={<Tag>本地资产库</Tag>}
      actions={
        <>
          <Button icon={RefreshCw} busy={loading && !isFirstLoad && '刷新'} onClick={library.refresh}>
            刷新
          </Button>
          <Button kind="primary" busy={importing && '导入中'} onClick={library.importAssets}>
            导入资产
          </Button>
        </>
      }
      tools={
        <>
          <AssetFilters {...library} />
          <LibraryState error={library.error} root={root} loading={isFirstLoad} />
        </>
      }
    >
      {assets.length > 0 && (
        <LongWall
          items={assets}
          list={`${kind} ${source} ${query}`}
          min={180}
          card={(asset) => <AssetCard key={asset.id} asset={asset} onRemove={library.removeAsset} />}
        />
      )}
      {assets.length === 0 && isFirstLoad && <CardsToCome />}
      {assets.length === 0 && !isFirstLoad && (
        <Empty icon={FolderOpen} title="暂无可展示资产">
          点击“导入资产”添加本地素材；生成任务完成后，可见结果也会显示在这里。
        </Empty>
      )}
    </GalleryPage>
  );
}
