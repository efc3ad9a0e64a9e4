/*
 * Shows the fitting library entries as a wall of buttons, with their count and a way back above
 * it. It holds no state: the parent supplies the entries and the progress, and hears of a choice
 * through a callback. While one entry is being read all buttons are disabled, and that entry shows
 * a waiting text instead of its name.
 */
import { LinkButton, Message } from '../../ui/index.ts';
import { materialCount } from './accepted-material.ts';
import { AssetPicture } from './asset-picture.tsx';
import type { LibraryAsset } from './library-asset.ts';
import s from './library-choice.module.css';
import { LongWall } from './long-wall.tsx';

type LibraryChoiceProps = {
  /** What the entries are called: "图片", say. */
  word: string;
  assets: readonly LibraryAsset[];
  /**
   * While this is true the wall stays hidden, even if some entries have already come.
   */
  loading: boolean;
  /** The one that is being fetched; no other can be chosen meanwhile. */
  readingId: string | undefined;
  /**
   * Left out, the buttons carry no `aria-pressed` and so aren't announced as toggles.
   */
  chosenIds?: readonly string[];
  onChoose: (asset: LibraryAsset) => void;
  onBack: () => void;
};

/** The entries of the library that fit. */
export function LibraryChoice(props: LibraryChoiceProps) {
  const { word, assets, loading, readingId, chosenIds, onChoose, onBack } = props;
  // `takeFocus` stays outside the component: an inline ref function would run again on each render
  // and pull the focus back.
  return (
    <>
      <p className={s.head}>
        <span className="muted num">{materialCount(assets.length, word)}</span>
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

/** The button that opened this view went with the one before. */
const takeFocus = (element: HTMLElement | null) => element?.focus();
