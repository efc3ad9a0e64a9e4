import { Picture } from '../../ui/index.ts';
import type { CanvasNode } from '../document/canvas-records.ts';
import { AssetPicture } from './asset-tile.tsx';
import { canvasNodeAsset } from './node-asset.ts';

/** The first frame of a card's film: many films have the same title. */
export function FilmFrame({ node }: { node: CanvasNode | undefined }) {
  const asset = node && canvasNodeAsset(node);
  return (
    <Picture alt="" fill>
      {asset && <AssetPicture key={asset.url} asset={asset} />}
    </Picture>
  );
}
