import { AudioLines, Film, Image, type LucideIcon } from 'lucide-react';
import { Icon, LinkButton, Message, Picture, useBroken } from '../../ui/index.ts';
import type { LibraryAsset } from './library-asset.ts';
import s from './library-choice.module.css';
import { LongWall } from './long-wall.tsx';
import { WallImage } from './wall-image.tsx';

type LibraryChoiceProps = {
  /** What the entries are called: "图片", say. */
  word: string;
  assets: readonly LibraryAsset[];
  loading: boolean;
  /** The one that is being fetched; no other can be chosen meanwhile. */
  readingId: string | undefined;
  chosenIds?: readonly string[];
  onChoose: (asset: LibraryAsset) => void;
  onBack: () => void;
};

/** The entries of the library that fit. */
export function LibraryChoice(props: LibraryChoiceProps) {
  const { word, assets, loading, readingId, chosenIds, onChoose, onBack } = props;
  return (
    <>
      <p className={s.head}>
        <span className="muted num">{`${assets.length} ${word === '图片' ? '张' : '个'}${word}`}</span>
        <LinkButton ref={takeFocus} onClick={onBack}>
          返回来源选择
        </LinkButton>
      </p>
      {loading && <Message busy>正在读取资产库…</Message>}
      {!loading && assets.length === 0 && <p className="muted">{`资产库里还没有${word}`}</p>}
      {!loading && assets.length > 0 && (
        <div className={s.wall}>
          <LongWall
            items={assets}
            list=""
            min={112}
            card={(asset) => (
              <li key={asset.id}>
                <button
                  type="button"
                  className={s.asset}
                  aria-label={`选择 ${asset.name}`}
                  aria-pressed={chosenIds?.includes(asset.id)}
                  disabled={readingId !== undefined}
                  onClick={() => onChoose(asset)}
                >
                  <AssetPicture asset={asset} selected={chosenIds?.includes(asset.id) ?? false} />
                  <span className="cut" title={asset.name}>
                    {asset.id === readingId ? '读取中…' : asset.name}
                  </span>
                </button>
              </li>
            )}
          />
        </div>
      )}
    </>
  );
}

const icons = new Map<string, LucideIcon>([
  ['video', Film],
  ['audio', AudioLines],
]);

function AssetPicture({ asset, selected }: { asset: LibraryAsset; selected: boolean }) {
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

/** The button that opened this view went with the one before. */
const takeFocus = (element: HTMLElement | null) => element?.focus();
