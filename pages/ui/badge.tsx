import { Check, Clock, ClockAlert, type LucideIcon, Minus, X } from 'lucide-react';
import type { ReactNode } from 'react';
import s from './badge.module.css';
import { classes } from './classes.ts';
import { Icon } from './icon.tsx';
import { Spinner } from './spinner.tsx';

/** `idle` has not started, `wait` needs the user, `none` says that there is no state. */
export type BadgeState = 'idle' | 'cancelled' | 'run' | 'wait' | 'done' | 'fail' | 'none';

const marks: Partial<Record<BadgeState, LucideIcon>> = {
  idle: Clock,
  cancelled: Minus,
  wait: ClockAlert,
  done: Check,
  fail: X,
};

/** `bare` is for captions under pictures, where only failures keep their ground. */
export function Badge({ state, bare, children }: { state: BadgeState; bare?: boolean; children: ReactNode }) {
  const mark = marks[state];
  return (
    <span className={s.badge} data-state={state} data-bare={(bare && state !== 'fail') || undefined}>
      {mark && <Icon of={mark} size={12} />}
      {state === 'run' && <Spinner size={10} />}
      {children}
    </span>
  );
}

/** A plain fact about a thing, such as its kind. With `onRemove` it can be taken away. */
export function Tag(props: { children: ReactNode; onRemove?: () => void; removeLabel?: string }) {
  const { children, onRemove, removeLabel = '移除' } = props;
  return (
    <span className={s.tag}>
      {children}
      {onRemove && (
        <button type="button" aria-label={removeLabel} onClick={onRemove}>
          <Icon of={X} size={12} />
        </button>
      )}
    </span>
  );
}

/** The number of unread things. Without one it is a dot. */
export function Count({ children, label }: { children?: ReactNode; label?: string }) {
  if (children === undefined) return <i className={s.dot} role="img" aria-label={label} />;
  return (
    <span className={s.count} title={label}>
      {children}
    </span>
  );
}

/** Stands before every amount of points: the yellow coin. */
export function Points({ children }: { children: ReactNode }) {
  return <span className={s.points}>{children}</span>;
}

/** A name of which the last characters always show: in a series only they differ. */
export function SeriesName({ children: name, ending }: { children: string; ending: number }) {
  // A blank where it is cut goes with the end: the beginning would lose it.
  const start = [...name].slice(0, -ending).join('').trimEnd();
  return (
    <span className={s.series} title={name}>
      <span className="cut">{start}</span>
      <span>{name.slice(start.length)}</span>
    </span>
  );
}

/** A folder, cut at the front: its last part is what matters. */
export function Path({ children, className }: { children: string; className?: string }) {
  return (
    <span className={classes(s.path, className)} title={children}>
      <bdi>{children}</bdi>
    </span>
  );
}
