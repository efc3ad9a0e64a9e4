/*
 * Draws one asset of the library as a card, with its picture or icon, its facts and the buttons to
 * open and delete it, and also the skeletons that hold the place of cards during the first load.
 * Opening goes through one closure shared by the button and the picture, while deleting is handed
 * to the owner of the list. The card keeps no state itself; whether its picture failed to load is
 * remembered by the picture component.
 */
import { AudioLines, FileText, Image, type LucideIcon, Package, Video } from 'lucide-react';
import { memo } from 'react';
import { assetKindLabels, assetSourceLabels, assetTimeText } from '../../forms/assets/asset-list.ts';
import type { LibraryAsset } from '../../forms/assets/library-asset.ts';
import { openLibraryAsset } from '../../forms/assets/open-library-asset.ts';
import { WallImage } from '../../forms/assets/wall-image.tsx';
import { Button, Card, CardStage, Path, Picture, Skeleton, useBroken, Wall } from '../../ui/index.ts';
import s from './asset-card.module.css';

/**
 * Kinds without an entry, image among them, get the Image icon through the fallback in
 * AssetPicture.
 */
const kindIcons: Record<string, LucideIcon> = { video: Video, audio: AudioLines, document: FileText, package: Package };

type AssetCardProps = {
  asset: LibraryAsset;
  onRemove: (asset: LibraryAsset) => void;
};

/**
 * memo compares by reference, so a card skips rendering only while both asset and onRemove are the
 * same values as before.
 */
export const AssetCard = memo(function AssetCard({ asset, onRemove }: AssetCardProps) {
  // An empty filePath disables the delete button and changes its hint to say why.
  const { name, kind, source, taskId, createdAt, tags, filePath } = asset;
  const open = () => openLibraryAsset(asset);
  return (
    <Card
      // Importing a file anew brings its picture back, under the same address.
      picture={<AssetPicture key={asset.lastUsedAt} asset={asset} onOpen={open} />}
      title={name}
      actions={
        <>
          <Button kind="quiet" size="xs" onClick={open}>
            打开
          </Button>
          <Button
            kind="quiet"
            size="xs"
            danger
            disabled={!filePath}
            title={filePath ? '删除资产库内副本' : '生成任务快照暂不能在这里删除'}
            onClick={() => onRemove(asset)}
          >
            删除
          </Button>
        </>
      }
    >
      <p>{[assetKindLabels[kind], assetSourceLabels[source]].filter(Boolean).join(' · ')}</p>
      <p className={s.fact}>
        任务：<Path>{taskId || '-'}</Path>
      </p>
      <p className="num">{assetTimeText(createdAt)}</p>
      <Fact text={tags.length > 0 ? `标签：${tags.join('、')}` : ''} />
    </Card>
  );
});

function AssetPicture({ asset: { name, kind, thumbnailUrl }, onOpen }: { asset: LibraryAsset; onOpen: () => void }) {
  // The broken mark belongs to the mounted picture; a changed lastUsedAt remounts it through the
  // key and so gives the same address another try.
  const [isBroken, setBroken] = useBroken();
  // A video with a thumbnail still gets the Video icon, and an image gets the Image icon when it
  // has no address or its load failed.
  if (kind !== 'image' || !thumbnailUrl || isBroken) return <CardStage icon={kindIcons[kind] ?? Image} />;
  return (
    <Picture alt={name} onOpen={onOpen}>
      <WallImage address={thumbnailUrl} onError={setBroken} />
    </Picture>
  );
}

/** One line, also without a text: the rows of the wall are equally high. */
function Fact({ text }: { text: string }) {
  return (
    <p className={s.fact}>
      <span className="cut" title={text}>
        {text}
      </span>
    </p>
  );
}

/** Stand in for the first cards while the library is read. */
export function CardsToCome() {
  return (
    <Wall min={180}>
      {Array.from({ length: 12 }, (_, place) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: they are all the same
        <li key={place}>
          <Skeleton className={s.pictureToCome} />
          <Skeleton className={s.nameToCome} />
          <Skeleton className={s.factsToCome} />
        </li>
      ))}
    </Wall>
  );
}
