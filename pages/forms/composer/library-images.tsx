/*
 * Shows the images of the asset library as a wall of buttons, with their count and a way back
 * above it. It keeps no list and fetches no file itself: the parent passes both states in, and a
 * click only hands the chosen asset to `onChoose`. Each picture decides for itself whether it can
 * be shown or an icon takes its place.
 */
import { Image } from 'lucide-react';
import { useState } from 'react';
import { Icon, LinkButton, Message, Picture } from '../../ui/index.ts';
import type { LibraryAsset } from '../assets/library-asset.ts';
import { LongWall } from '../assets/long-wall.tsx';
import { WallImage } from '../assets/wall-image.tsx';
import s from './library-images.module.css';

type LibraryImagesProps = {
  images: readonly LibraryAsset[];
  /**
   * Hides the wall and also the note about an empty library, which would be wrong as long as the
   * list is not read.
   */
  loading: boolean;
  /** The one that is being fetched; no other can be chosen meanwhile. */
  readingId: string | undefined;
  onChoose: (image: LibraryAsset) => void;
  onBack: () => void;
};

export function LibraryImages({ images, loading, readingId, onChoose, onBack }: LibraryImagesProps) {
  // `takeFocus` is one function for all renders. React calls a ref function again when it gets a
  // new one, so an inline arrow here would pull the focus back to this button at each render.
  return (
    <>
      <p className={s.head}>
        <span className="muted num">{images.length} 张图片</span>
        <LinkButton ref={takeFocus} onClick={onBack}>
          返回来源选择
        </LinkButton>
      </p>
      {loading && <Message busy>正在读取资产库…</Message>}
      {!loading && images.length === 0 && <p className="muted">资产库里还没有图片</p>}
      {!loading && images.length > 0 && (
        <div className={s.wall}>
          <LongWall
            items={images}
            list=""
            min={112}
            card={(image) => (
              <li key={image.id}>
                <button
                  type="button"
                  className={s.image}
                  aria-label={`选择 ${image.name}`}
                  disabled={readingId !== undefined}
                  onClick={() => onChoose(image)}
                >
                  <LibraryPicture address={image.thumbnailUrl || image.previewUrl} />
                  <span className="cut" title={image.name}>
                    {image.id === readingId ? '读取中…' : image.name}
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

/**
 * The icon stands in when there is no address at all and when loading it has failed.
 */
function LibraryPicture({ address }: { address: string }) {
  const [isBroken, setBroken] = useState(false);
  return (
    <Picture alt="">
      {address && !isBroken ? (
        <WallImage address={address} onError={() => setBroken(true)} />
      ) : (
        <span>
          <Icon of={Image} size={20} />
        </span>
      )}
    </Picture>
  );
}

/** The button that opened this view went with the one before. */
const takeFocus = (element: HTMLElement | null) => element?.focus();
