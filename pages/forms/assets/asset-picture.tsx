import { AudioLines, Film, Image, type LucideIcon } from 'lucide-react';
import { Icon, Picture, useBroken } from '../../ui/index.ts';
import type { LibraryAsset } from './library-asset.ts';
import { WallImage } from './wall-image.tsx';

const icons = new Map<string, LucideIcon>([
  ['video', Film],
  ['audio', AudioLines],
]);

/** An entry on a wall to choose from, with the sign of its kind where there is nothing to see. */
export function AssetPicture({ asset, selected }: { asset: LibraryAsset; selected: boolean }) {
  const [isBroken, setBroken] = useBroken();
  const { kind, previewUrl, thumbnailUrl } = asset;
  // The preview of anything but an image is the file itself.
  const address = kind === 'image' || thumbnailUrl !== previewUrl ? thumbnailUrl || previewUrl : '';
  return (
    <Picture alt="" selected={selected}>
      {address && !isBroken ? (
        <WallImage address={address} onError={setBroken} />
      ) : (
        <span>
          <Icon of={icons.get(kind) ?? Image} size={20} />
        </span>
      )}
    </Picture>
  );
}
