/*
 * Draws one asset of the history as a list item: its picture or video, and with it either a tick
 * box or buttons. It keeps only whether the preview failed to load. Selection, lock and running
 * work come from the batch that the caller passes, and every press goes back to that batch, so
 * cards that share a batch lock together while one run is under way.
 */
import type { LibraryAsset } from '../../forms/assets/library-asset.ts';
import { WallImage } from '../../forms/assets/wall-image.tsx';
import { Button, Check, Picture, useBroken } from '../../ui/index.ts';
import s from './canvas-history-panel.module.css';
import type { HistoryBatch } from './use-history-batch.ts';

/** An earlier result. While several are chosen a press on it chooses it, otherwise it offers what can be done with it. */
export function HistoryCard({ asset, batch }: { asset: LibraryAsset; batch: HistoryBatch }) {
  const { name } = asset;
  // `||` and not `??`, so that an empty address falls through to the next one, too.
  const address = asset.thumbnailUrl || asset.previewUrl || asset.url;
  const [isBroken, setBroken] = useBroken();
  // Falsy for an asset without an address and for one whose address failed to load; both get the
  // hint in place of a picture.
  const isShown = address && !isBroken;
  const isSelected = batch.selectedIds.has(asset.id);
  const isOff = batch.running !== null || batch.isOutdated;
  const toggle = () => batch.toggle([asset]);
  const verb = isSelected ? '取消选择' : '选择';
  return (
    <li className={s.card} title={name}>
      <Picture alt={`${verb} ${name}`} selected={isSelected} onOpen={batch.isSelecting && !isOff ? toggle : undefined}>
        {!isShown && <span className="hint">无预览</span>}
        {isShown && asset.kind === 'video' && (
          <video src={address} muted playsInline preload="metadata" onError={setBroken} />
        )}
        {isShown && asset.kind !== 'video' && <WallImage address={address} onError={setBroken} />}
      </Picture>
      {batch.isSelecting ? (
        <Check
          className={s.tick}
          aria-label={`${verb} ${name}`}
          checked={isSelected}
          disabled={isOff}
          onChange={toggle}
        />
      ) : (
        <div className={s.actions}>
          {address && (
            <Button size="xs" disabled={isOff} onClick={() => batch.run('use', [asset])}>
              查看
            </Button>
          )}
          <Button size="xs" disabled={isOff} onClick={() => batch.run('use', [asset])}>
            使用
          </Button>
          <Button size="xs" disabled={isOff} onClick={() => batch.run('download', [asset])}>
            下载
          </Button>
        </div>
      )}
    </li>
  );
}
