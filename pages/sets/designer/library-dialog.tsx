/*
 * Offers the pictures of the library and of stored results for ticking, and hands the ticked ones
 * to the designer in one go. The assets pass through the search filter to a wall of cards; a click
 * on a card goes through the limit check before it changes the ticks. The button then uploads them
 * through work, whose answer decides whether the dialog closes or shows a problem. The number of
 * materials and the upload state come from the designer's store, while the search text and the
 * error live here.
 */
import { Check } from 'lucide-react';
import { useState } from 'react';
import { assetTimeText, filterAssets } from '../../forms/assets/asset-list.ts';
import { AssetPicture } from '../../forms/assets/asset-picture.tsx';
import type { LibraryAsset } from '../../forms/assets/library-asset.ts';
import { LongWall } from '../../forms/assets/long-wall.tsx';
import { useAssetLibrary } from '../../forms/assets/use-asset-library.ts';
import { useTickedAssets } from '../../forms/assets/use-ticked-assets.ts';
import { Button, classes, Dialog, Icon, Message, SearchField, SeriesName } from '../../ui/index.ts';
import type { DesignerWork } from './designer-work.ts';
import s from './library-dialog.module.css';
import { mostMaterials } from './materials.ts';
import { useDesigner } from './use-designer-work.ts';

/** All pictures that 资产库 shows, also results that are no files of the library. Several at once. */
export function LibraryDialog({ work, onClose }: { work: DesignerWork; onClose: () => void }) {
  const materials = useDesigner(work, (state) => state.materials);
  const isUploading = useDesigner(work, (state) => state.isUploading);
  const { assets, loading, root, error: readFailure } = useAssetLibrary();
  // Gets the whole list and not the filtered one, so pictures that a search hides stay ticked.
  const { ticked, unsaved, toggle } = useTickedAssets(assets, '图片');
  const [query, setQuery] = useState('');
  const [error, setError] = useState('');

  // The limit counts the photos on the page and the ticks together: with 2 materials and 3 ticks,
  // 2 + 3 reaches 5 and a further tick is refused. Unticking skips the check, or a full selection
  // could never be changed. The asset is looked up by identity, so ticked has to hold the same
  // objects as the list.
  function toggleLibrarySelection(asset: LibraryAsset) {
    if (!ticked.includes(asset) && materials.length + ticked.length >= mostMaterials) {
      setError(`最多 ${mostMaterials} 张图片，请先取消一张已选图片或删除当前素材`);
      return;
    }
    // A message about the limit would be out of date after a tick that worked.
    setError('');
    toggle(asset);
  }

  // An empty answer means that all went well. With a problem the dialog stays open, so the seller
  // can change the selection and try again.
  async function add() {
    const problem = await work.addLibraryMaterials(ticked);
    if (problem) setError(problem);
    else onClose();
  }

  // Only a reading without a known root hides the wall. Once there is a root, a later reading
  // leaves the pictures where they are.
  const isReading = loading && !root;
  // The files come before the results: shown earlier, those would move away under the pointer.
  const images = isReading ? [] : filterAssets(assets, { query, kind: 'image', source: 'all' });
  // What the last click or upload ran into comes before a failure to read the library. Either one
  // also suppresses the note that there are no pictures, which would mislead after a failed
  // reading.
  const problem = error || readFailure;
  return (
    <Dialog
      title="从资产库选择图片"
      note="可连续选择多张；已有商品图时，新选图片作为参考图。"
      unsaved={unsaved}
      size="l"
      locked={isUploading}
      onClose={onClose}
      aside={
        <span className="hint">{`已选择 ${ticked.length} 张 · 当前素材 ${materials.length}/${mostMaterials} 张`}</span>
      }
      actions={
        <Button kind="primary" disabled={ticked.length === 0} busy={isUploading && '正在上传'} onClick={add}>
          {`添加所选 ${ticked.length} 张`}
        </Button>
      }
    >
      <SearchField aria-label="搜索资产库图片" placeholder="搜索资产库图片" value={query} onChange={setQuery} />
      {isReading && <Message busy>正在读取资产库</Message>}
      {!isReading && !problem && images.length === 0 && <p className="muted">资产库暂无可选图片</p>}
      {images.length > 0 && (
        <div className={s.wall}>
          <LongWall
            items={images}
            list={query}
            min={112}
            card={(asset) => {
              // A chosen card shows its mark in place of the second line. Cards whose asset is
              // already among the materials are disabled, so no picture is added twice from here.
              const isChosen = ticked.includes(asset);
              return (
                <li key={asset.id}>
                  <button
                    type="button"
                    className={s.asset}
                    aria-pressed={isChosen}
                    disabled={isUploading || materials.some(({ id }) => id === `library-${asset.id}`)}
                    onClick={() => toggleLibrarySelection(asset)}
                  >
                    <AssetPicture asset={asset} selected={isChosen} />
                    <AssetName asset={asset} />
                    {isChosen ? (
                      <small className={classes('hint', s.chosen)}>
                        <Icon of={Check} size={12} />
                        已选中
                      </small>
                    ) : (
                      <small className="hint cut">{secondLine(asset)}</small>
                    )}
                  </button>
                </li>
              );
            }}
          />
        </div>
      )}
      {problem && <Message tone="danger">{problem}</Message>}
    </Dialog>
  );
}

/** Pictures of one set differ at their end alone, such as " · 第 10/12 张-1". Files keep the names that the seller knows. */
function AssetName({ asset: { name, filePath } }: { asset: LibraryAsset }) {
  // Takes the last " · " and what follows, if that is 1 to 14 characters long. For "详情页套图 · 第
  // 10/12 张-1" the ending is " · 第 10/12 张-1", 14 characters with its separator, and SeriesName is
  // told to keep those. The length is counted by code points, as the pattern with its u flag does.
  // Files and names without such an ending get the plain cut name.
  const [, end] = (!filePath && /^.+( · .{1,14})$/u.exec(name)) || [];
  if (end) return <SeriesName ending={[...end].length}>{name}</SeriesName>;
  return (
    <span className="cut" title={name}>
      {name}
    </span>
  );
}

/** Results have no file name of their own, and many have the same title. */
const secondLine = ({ name, originalFileName, createdAt }: LibraryAsset) =>
  originalFileName === name ? assetTimeText(createdAt) : originalFileName;
