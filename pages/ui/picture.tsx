import { ImageOff, X } from 'lucide-react';
import type { MouseEvent, ReactNode } from 'react';
import { classes } from './classes.ts';
import { Icon } from './icon.tsx';
import s from './picture.module.css';
import { useBroken } from './use-broken.ts';

type PictureProps = {
  src?: string | undefined;
  alt: string;
  /** Fills its frame. Only below 64 pixels: larger ones are judged by their edges. */
  fill?: boolean;
  selected?: boolean;
  onOpen?: () => void;
  /** The secondary press on a picture that can be opened. */
  onMenu?: () => void;
  className?: string;
  /** A video or canvas in place of an image. */
  children?: ReactNode;
};

/** A whole picture on its mat, square unless placed otherwise. The hairline keeps white grounds from melting away. */
export function Picture({ src, alt, fill, selected, onOpen, onMenu, className, children }: PictureProps) {
  const look = {
    className: classes(s.picture, className),
    'data-fill': fill || undefined,
    'data-selected': selected || undefined,
  };
  // Without an address yet, only the mat: the browser would draw a broken picture.
  const content = children ?? (src && <Image key={src} src={src} alt={alt} />);
  if (!onOpen) return <span {...look}>{content}</span>;
  const openMenu = (event: MouseEvent) => {
    event.preventDefault();
    onMenu?.();
  };
  return (
    <button
      type="button"
      {...look}
      aria-label={alt}
      aria-pressed={selected}
      onClick={onOpen}
      onContextMenu={onMenu && openMenu}
    >
      {content}
    </button>
  );
}

/** Files are moved and addresses expire: then a sign stands in for the image. */
function Image({ src, alt }: { src: string; alt: string }) {
  const [isGone, setGone] = useBroken();
  if (!isGone) {
    return <img src={src} alt={alt} loading="lazy" decoding="async" draggable={false} onError={setGone} />;
  }
  return (
    <span role="img" aria-label={alt}>
      <Icon of={ImageOff} size={16} />
    </span>
  );
}

type ThumbProps = Pick<PictureProps, 'src' | 'selected' | 'onOpen' | 'children'> & {
  /** Its name, written over its lower edge. */
  label: string;
  /** What a press does, where it doesn't show the picture. */
  action?: string;
  /** In place of its name. */
  hint?: string;
  onRemove?: (() => void) | undefined;
  /** What its cross is called, where the name alone says too little. */
  removeLabel?: string;
};

/** A small picture among the settings. */
export function Thumb(props: ThumbProps) {
  const { src, label, action = label, hint = label, selected, onOpen, onRemove, children } = props;
  const { removeLabel = `删除${label}` } = props;
  return (
    <span className={s.thumb} title={hint}>
      <Picture src={src} alt={action} fill selected={selected} onOpen={onOpen}>
        {children}
      </Picture>
      <span className={s.label}>{label}</span>
      {onRemove && (
        <button type="button" className={s.remove} aria-label={removeLabel} onClick={onRemove}>
          <Icon of={X} size={12} />
        </button>
      )}
    </span>
  );
}

/** Thumbs and upload tiles in a row that wraps. */
export function Strip({ children }: { children: ReactNode }) {
  return <div className={s.strip}>{children}</div>;
}
