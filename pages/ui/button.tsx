import type { LucideIcon } from 'lucide-react';
import type { ComponentProps, MouseEvent, ReactNode } from 'react';
import s from './button.module.css';
import { classes } from './classes.ts';
import { Icon } from './icon.tsx';
import { isMeantClick } from './second-click.ts';
import { Spinner } from './spinner.tsx';

type Look = {
  /** `spend` is yellow and starts a paid run; `primary` is the main free step; `quiet` repeats in rows, cards and bars. */
  kind?: 'plain' | 'primary' | 'spend' | 'quiet';
  /**
   * A press costs points, ends what does, answers a question, or deletes without one, so it has to be meant
   * (`second-click.ts`). So it is with every `spend`.
   */
  paid?: boolean;
  /** Deletes, clears or gives up. */
  danger?: boolean;
  /** 40, 32, 28 or 24 pixels high. */
  size?: 'l' | 'm' | 's' | 'xs';
  /** The word for work under way ("提交中"). The button keeps its place and ignores presses meanwhile. */
  busy?: string | false | undefined;
};

export type ButtonProps = Look & ComponentProps<'button'> & { icon?: LucideIcon; wide?: boolean };

export function Button({ icon, wide, children, size = 'm', busy, ...rest }: ButtonProps) {
  return (
    <Press {...rest} size={size} busy={busy} data-wide={wide || undefined}>
      <span className={s.face}>
        {icon && <Icon of={icon} size={size === 'l' ? 16 : 14} />}
        {children}
      </span>
      {busy && (
        <span className={s.face}>
          <Spinner />
          {busy}
        </span>
      )}
    </Press>
  );
}

export type IconButtonProps = Look & Omit<ComponentProps<'button'>, 'children'> & { icon: LucideIcon; label: string };

const iconSizes = { l: 20, m: 16, s: 16, xs: 14 } as const;

/** A button without a word: its label is read aloud and shown as a hint. */
export function IconButton({ icon, label, kind = 'quiet', size = 'm', busy, className, ...rest }: IconButtonProps) {
  const name = busy || label;
  return (
    <Press
      title={name}
      {...rest}
      kind={kind}
      size={size}
      busy={busy}
      className={classes(s.square, className)}
      aria-label={name}
    >
      {busy ? <Spinner /> : <Icon of={icon} size={iconSizes[size]} />}
    </Press>
  );
}

/** An action that reads as part of the text around it. */
export function LinkButton({ className, ...rest }: ComponentProps<'button'>) {
  return <button type="button" {...rest} className={classes(s.link, className)} />;
}

/** Buttons side by side. */
export function ButtonRow({ children }: { children: ReactNode }) {
  return <div className={s.row}>{children}</div>;
}

function Press({
  kind = 'plain',
  paid = kind === 'spend',
  danger,
  size,
  busy,
  className,
  onClick,
  onKeyDown,
  ...rest
}: Look & ComponentProps<'button'>) {
  // A busy button stays focusable, so that the keyboard keeps its place.
  const click = (event: MouseEvent<HTMLButtonElement>) => {
    if (busy || (paid && !isMeantClick())) event.preventDefault();
    else onClick?.(event);
  };
  return (
    <button
      type="button"
      {...rest}
      className={classes(s.button, className)}
      data-kind={kind}
      data-paid={paid || undefined}
      data-danger={danger || undefined}
      data-size={size}
      aria-busy={busy ? true : undefined}
      aria-disabled={busy ? true : rest['aria-disabled']}
      onClick={click}
      onKeyDown={(event) => {
        // A key that is held down presses once: the next press may cost points again.
        if (event.repeat && event.key === 'Enter') event.preventDefault();
        onKeyDown?.(event);
      }}
    />
  );
}
