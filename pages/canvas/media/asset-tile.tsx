/*
 * Draws one asset as a button inside a list item: a picture, the duration if there is one, a check
 * when selected, and the name above a line of facts. The tile keeps no selection of its own:
 * presses go out through the callbacks, and the parent answers with `isSelected`. The picture part
 * also works alone, and falls back to a text label when there is no address or loading fails.
 */
import { Check } from 'lucide-react';
import { assetKindLabels } from '../../forms/assets/asset-list.ts';
import type { LibraryAsset } from '../../forms/assets/library-asset.ts';
import { WallImage } from '../../forms/assets/wall-image.tsx';
import { Icon, Picture, useBroken } from '../../ui/index.ts';
import { durationText } from '../cards/duration-text.ts';
import s from './canvas-asset-picker.module.css';
import { assetFactsText } from './pick-filter.ts';

interface AssetTileProps {
  asset: LibraryAsset;
  isSelected: boolean;
  onSelect: () => void;
  onPick: () => void;
}

/** A double press takes it at once. */
export function AssetTile({ asset, isSelected, onSelect, onPick }: AssetTileProps) {
  // `||` rather than `??`, so an empty name gives way to the file name, too.
  const name = asset.name || asset.originalFileName;
  const duration = durationText(asset.durationSeconds);
  return (
    <li>
      <button
        type="button"
        className={s.tile}
        title={name}
        aria-pressed={isSelected}
        onClick={onSelect}
        onDoubleClick={onPick}
      >
        <Picture alt="" selected={isSelected}>
          <AssetPicture asset={asset} />
        </Picture>
        {duration && <span className={s.duration}>{duration}</span>}
        {isSelected && (
          <span className={s.chosen}>
            <Icon of={Check} size={14} />
          </span>
        )}
        <b className="cut">{name}</b>
        <small className="hint num">{assetFactsText(asset) || ' '}</small>
      </button>
    </li>
  );
}

/** What a `Picture` shows of it: of a film its first frame. */
export function AssetPicture({ asset }: { asset: LibraryAsset }) {
  const [isBroken, setBroken] = useBroken();
  const address = asset.thumbnailUrl || asset.previewUrl || asset.url;
  if (address && !isBroken && asset.kind === 'image') {
    return <WallImage address={address} onError={setBroken} />;
  }
  if (address && !isBroken && asset.kind === 'video') {
    return <video src={address} muted preload="metadata" onError={setBroken} />;
  }
  // Reached by audio, by an asset without an address and after a load error.
  return <span>{assetKindLabels[asset.kind] ?? '素材'}</span>;
}
