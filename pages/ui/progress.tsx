import { Check, X } from 'lucide-react';
import type { CSSProperties, ReactNode, Ref } from 'react';
import { classes } from './classes.ts';
import { Icon } from './icon.tsx';
import s from './progress.module.css';
import { Spinner } from './spinner.tsx';

type ProgressProps = {
  /** Percent. Left out when nobody knows how long it will take. */
  value?: number | undefined;
  state?: 'run' | 'done' | 'fail';
  large?: boolean;
  'aria-label'?: string;
};

export function Progress({ value, state = 'run', large, ...rest }: ProgressProps) {
  const share = { '--at': state === 'run' ? `${value}%` : '100%' } as CSSProperties;
  return (
    <div
      {...rest}
      role="progressbar"
      aria-valuemin={0}
      aria-valuemax={100}
      aria-valuenow={state === 'run' ? value : 100}
      className={s.progress}
      data-state={state === 'run' && value === undefined ? 'endless' : state}
      data-large={large || undefined}
      style={share}
    >
      <i className={s.fill} />
    </div>
  );
}

export type Step = { label: string; note?: ReactNode; state?: 'run' | 'done' | 'fail' };

/** Steps one below the other: those of a running task, or what the user is to do. */
export function Steps({ steps }: { steps: readonly Step[] }) {
  return (
    <ol className={s.steps}>
      {steps.map(({ label, note, state }, index) => (
        <li key={label} className={s.step} data-state={state} aria-current={state === 'run' ? 'step' : undefined}>
          <i className={s.mark}>
            {state === 'run' && <Spinner />}
            {state === 'done' && <Icon of={Check} size={12} />}
            {state === 'fail' && <Icon of={X} size={12} />}
            {!state && index + 1}
          </i>
          <span>{label}</span>
          {note && <small>{note}</small>}
        </li>
      ))}
    </ol>
  );
}

/** Stands in the shape of what is loaded for the first time. Give it the size by `className`. */
export function Skeleton({ className, ref }: { className?: string; ref?: Ref<HTMLDivElement> }) {
  return <div ref={ref} className={classes(s.skeleton, className)} aria-hidden />;
}
