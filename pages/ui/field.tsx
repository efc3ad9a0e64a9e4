import { type ReactNode, useId } from 'react';
import { classes } from './classes.ts';
import s from './field.module.css';

export type FieldProps = {
  label?: ReactNode;
  /** Stands at the right end of the label, such as a count. */
  note?: ReactNode;
  hint?: ReactNode;
  /** What is wrong with the entry and how to mend it. */
  error?: ReactNode;
  /** Places the whole field in its form. */
  className?: string | undefined;
};

/** What joins a control with its label, hint and error. */
export type ControlIds = {
  id: string;
  'aria-labelledby': string | undefined;
  'aria-describedby': string | undefined;
  'aria-invalid': true | undefined;
};

/** A control with a name of its own keeps it for screen readers: by itself, the label beside it would win. */
export const ownName = (control: { 'aria-label'?: string | undefined }) =>
  control['aria-label'] && { 'aria-labelledby': undefined };

/**
 * Brings what is wrong into sight: in a low window it may come to stand below the edge. Where nobody is writing, as when the
 * page opens, nothing moves.
 */
export function showToWriter(line: HTMLElement | null): void {
  if (line?.parentElement?.contains(document.activeElement)) line.scrollIntoView({ block: 'nearest' });
}

/** Label above, hint and error below. Every control brings its own; use it directly only for parts that have none. */
export function Field({
  label,
  note,
  hint,
  error,
  className,
  children,
}: FieldProps & { children: ReactNode | ((ids: ControlIds) => ReactNode) }) {
  const id = useId();
  const described = [hint && `${id}-hint`, error && `${id}-error`].filter(Boolean).join(' ');
  const ids: ControlIds = {
    id,
    'aria-labelledby': label ? `${id}-label` : undefined,
    'aria-describedby': described || undefined,
    'aria-invalid': error ? true : undefined,
  };
  return (
    <div className={classes(s.field, className)}>
      {label && (
        <label className={s.label} htmlFor={id}>
          <span id={`${id}-label`}>{label}</span>
          {note && <span className="num">{note}</span>}
        </label>
      )}
      {typeof children === 'function' ? children(ids) : children}
      {hint && (
        <p id={`${id}-hint`} className="hint">
          {hint}
        </p>
      )}
      {error && (
        <p id={`${id}-error`} ref={showToWriter} className={s.error}>
          {error}
        </p>
      )}
    </div>
  );
}

/** Two fields side by side. */
export function FieldGrid({ children }: { children: ReactNode }) {
  return <div className={s.grid}>{children}</div>;
}
