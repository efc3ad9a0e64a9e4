import { type LucideIcon, X } from 'lucide-react';
import type { CSSProperties, ReactNode } from 'react';
import { SeriesName } from './badge.tsx';
import { Icon } from './icon.tsx';
import { Spinner } from './spinner.tsx';
import s from './wall.module.css';

/** Cards of equal width, as many side by side as fit. `min` is their least width in pixels; else it follows the wall's. */
export function Wall({ min, children }: { min?: number; children: ReactNode }) {
  return (
    <ul className={s.wall} style={min ? ({ '--min': `${min}px` } as CSSProperties) : undefined}>
      {children}
    </ul>
  );
}

type CardProps = {
  /** A `Picture`, several in a `PictureGrid`, or a `CardStage` while there is none. */
  picture: ReactNode;
  /** A `Progress` on the lower edge of the picture. */
  progress?: ReactNode;
  title: string;
  /** A card that moves under the resting hand takes its press only if this is the same: what is ordered once more, say. */
  thing?: string | undefined;
  /** The title begins with what tells the card from others, so its end may go. */
  cutEnd?: boolean;
  /** The title is made of names of files. Each has a line, or too little of them would be left. */
  namesFiles?: boolean;
  badge?: ReactNode;
  /** Lines of facts, each in a `<p>`. */
  children?: ReactNode;
  /** Why it failed. */
  error?: string | undefined;
  /** What became of the last action on it. */
  outcome?: string | undefined;
  /** Small quiet buttons that appear with pointer and keyboard. */
  actions?: ReactNode;
  /** Shows the actions always, under the text: the card needs the user. */
  waiting?: boolean;
  onClose?: (() => void) | undefined;
  closeLabel?: string;
};

/** A result on the wall. The picture speaks; the words under it are small and in a fixed order. */
export function Card(props: CardProps) {
  const { picture, progress, title, cutEnd, namesFiles, badge, children, error, outcome, actions, waiting } = props;
  const { thing, onClose, closeLabel = '关闭' } = props;
  return (
    <li className={s.card} data-thing={thing}>
      <div className={s.stage}>
        {picture}
        {onClose && (
          <button
            type="button"
            className={s.close}
            aria-label={closeLabel}
            // The second of a double click would close the next card.
            onClick={({ detail }) => detail !== 2 && onClose()}
          >
            <Icon of={X} size={14} />
          </button>
        )}
        {actions && !waiting && <div className={s.actions}>{actions}</div>}
      </div>
      {progress && <div className={s.progress}>{progress}</div>}
      <div className={s.text}>
        <div className={s.head}>
          <b title={title} data-names={namesFiles || undefined}>
            <TitleText title={title} cutEnd={cutEnd} namesFiles={namesFiles} />
          </b>
          {badge}
        </div>
        {children}
        {error && (
          <p className={s.error} title={error}>
            {error}
          </p>
        )}
        {outcome && <p role="status">{outcome}</p>}
      </div>
      {actions && waiting && <div className={s.fixed}>{actions}</div>}
    </li>
  );
}

function TitleText({ title, cutEnd, namesFiles }: Pick<CardProps, 'title' | 'cutEnd' | 'namesFiles'>) {
  if (namesFiles) {
    return title.split(' · ').map((name, place) => (
      // biome-ignore lint/suspicious/noArrayIndexKey: two may be the same
      <SeriesName key={place} ending={3}>
        {name.replace(/\.\w{3,4}$/, '')}
      </SeriesName>
    ));
  }
  // Cards of one task often differ in a short end only, such as " · 图片 2", so that is not cut.
  const [, start = title, end] = (!cutEnd && /^(.+)( · .{1,6})$/.exec(title)) || [];
  return (
    <>
      <span className="cut">{start}</span>
      {end}
    </>
  );
}

/** Stands where the picture will be: waiting, at work, or failed. */
export function CardStage({ icon, failed, children }: { icon?: LucideIcon; failed?: boolean; children?: ReactNode }) {
  return (
    <div className={s.empty} data-failed={failed || undefined}>
      {icon ? <Icon of={icon} size={24} /> : <Spinner size={20} />}
      {children}
    </div>
  );
}

/** Four pictures of one task in the place of one. */
export function PictureGrid({ children }: { children: ReactNode }) {
  return <div className={s.grid}>{children}</div>;
}
