/*
 * Shows the asset library in a dialog and hands one chosen asset to the caller. Assets come from
 * `usePickerLibrary` and pass through the filter of source, kind and search text; what is left is
 * drawn as tiles on a long wall. A press selects a tile or clears the selection, and the primary
 * button or a double press gives the asset to `onPick`. Nothing here closes the dialog after that:
 * the parent does so by no longer rendering it.
 */
import { FolderOpen, Upload } from 'lucide-react';
import { useState } from 'react';
import type { LibraryAsset } from '../../forms/assets/library-asset.ts';
import { LongWall } from '../../forms/assets/long-wall.tsx';
import { Button, Dialog, Empty, Message, SearchField, Segmented } from '../../ui/index.ts';
import { AssetTile } from './asset-tile.tsx';
import s from './canvas-asset-picker.module.css';
import { filterPickerAssets } from './pick-filter.ts';
import { replaceMediaHint, replaceMediaTitle } from './replace-media-texts.ts';
import { usePickerLibrary } from './use-picker-library.ts';

const sources = [
  { value: 'all', label: '全部资产' },
  { value: 'imported', label: '我上传的' },
  { value: 'generated', label: 'AI生成的' },
];

/**
 * "video" and "audio" must stay spelled like the values of the `kind` prop, as the first filter
 * takes them over unchanged.
 */
const kinds = [
  { value: 'all', label: '全部' },
  { value: 'image', label: '图片' },
  { value: 'video', label: '视频' },
  { value: 'audio', label: '音频' },
];

/**
 * Only for a library without a single asset. If the filter alone leaves nothing, the dialog says
 * so in other words.
 */
const emptyLibrary = '资产库还是空的 —— 点右上角「上传文件」加几个进来';

interface CanvasAssetPickerProps {
  /** "image", "video" or "audio"; anything else stands for any media. */
  kind: string;
  onPick: (asset: LibraryAsset) => void;
  /**
   * Not the same as the button among the filters, which imports into the library through
   * `importFiles`.
   */
  onUploadLocal: () => void;
  onClose: () => void;
}

/** One file of the local asset library for a card. Render it to open it. */
export function CanvasAssetPicker({ kind, onPick, onUploadLocal, onClose }: CanvasAssetPickerProps) {
  const { assets, isLoading, isImporting, error, importFiles } = usePickerLibrary();
  // A video or audio card opens the picker on its own kind, while "image" and anything else begin
  // at "all". The prop counts at the first render only: a later change of it alters the title and
  // the hint, but not the filter.
  const [filter, setFilter] = useState({
    source: 'all',
    kind: ['video', 'audio'].includes(kind) ? kind : 'all',
    query: '',
  });
  // The id and not the asset, so the selection follows the current list after an import. '' means
  // none.
  const [selectedId, setSelectedId] = useState('');
  const listed = filterPickerAssets(assets, filter);
  // Looked up among the listed assets, not all of them: once a filter hides the selected one, this
  // is undefined and the primary button is disabled, so nothing unseen can be picked. The id is
  // kept, and the selection is back when the filter shows the tile again.
  const selected = listed.find(({ id }) => id === selectedId);
  return (
    <Dialog
      title={replaceMediaTitle(kind)}
      note={replaceMediaHint(kind)}
      unsaved={false} // one choice
      size="full"
      light
      onClose={onClose}
      aside={!isLoading && <span className="muted num">共 {listed.length} 个素材</span>}
      actions={
        <>
          <Button onClick={onUploadLocal}>从本机直接添加</Button>
          <Button kind="primary" disabled={!selected} onClick={() => selected && onPick(selected)}>
            使用这个素材
          </Button>
        </>
      }
    >
      <div className={s.tools}>
        <Segmented
          aria-label="来源"
          value={filter.source}
          options={sources}
          onChange={(source) => setFilter({ ...filter, source })}
        />
        <Segmented
          aria-label="类型"
          value={filter.kind}
          options={kinds}
          onChange={(chosen) => setFilter({ ...filter, kind: chosen })}
        />
        <SearchField
          placeholder="搜索素材"
          value={filter.query}
          onChange={(query) => setFilter({ ...filter, query })}
        />
        <Button icon={Upload} busy={isImporting && '导入中'} onClick={() => void importFiles()}>
          上传文件
        </Button>
      </div>
      {error && <Message tone="danger">{error}</Message>}
      {isLoading && <Message busy>正在读取本地资产库…</Message>}
      {!isLoading && !error && listed.length === 0 && (
        <Empty icon={FolderOpen} title={assets.length > 0 ? '没有符合当前筛选的素材' : emptyLibrary} />
      )}
      {!isLoading && listed.length > 0 && (
        <div className={s.wall}>
          <LongWall
            items={listed}
            list={`${filter.source} ${filter.kind} ${filter.query}`}
            min={150}
            card={(asset) => (
              <AssetTile
                key={asset.id}
                asset={asset}
                isSelected={asset.id === selectedId}
                onSelect={() => setSelectedId(asset.id === selectedId ? '' : asset.id)}
                onPick={() => onPick(asset)}
              />
            )}
          />
        </div>
      )}
    </Dialog>
  );
}
