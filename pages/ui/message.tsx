import { CircleAlert, CircleCheck, Info, type LucideIcon, TriangleAlert } from 'lucide-react';
import type { ReactNode } from 'react';
import { classes } from './classes.ts';
import { Icon } from './icon.tsx';
import s from './message.module.css';
import { Spinner } from './spinner.tsx';

export type Tone = 'info' | 'success' | 'warning' | 'danger';

const marks: Record<Tone, LucideIcon> = {
  info: Info,
  success: CircleCheck,
  warning: TriangleAlert,
  danger: CircleAlert,
};

export type MessageProps = {
  /** Left out for plain notes. */
  tone?: Tone | undefined;
  /** The work that it speaks of goes on. */
  busy?: boolean | undefined;
  /** Without a ground, for narrow places. */
  bare?: boolean;
  /** A small button at its end. */
  action?: ReactNode;
  children: ReactNode;
  className?: string;
  'aria-label'?: string;
};

/** The outcome of an action, beside the control that caused it. Nothing shows while there is nothing to say. */
export function Message({ tone, busy, bare, action, children, className, ...name }: MessageProps) {
  if (!children) return null;
  return (
    <div
      {...name}
      role={tone === 'danger' ? 'alert' : 'status'}
      className={classes(s.message, className)}
      data-tone={tone}
      data-bare={bare || undefined}
    >
      {busy ? <Spinner /> : tone && <Icon of={marks[tone]} />}
      <span>{children}</span>
      {action}
    </div>
  );
}

type WorkMessageProps = { message: string; hasFailed: boolean; busy?: boolean };

/** What the work of a page has said last. */
export function WorkMessage({ message, hasFailed, busy }: WorkMessageProps) {
  return (
    <Message bare busy={busy} tone={hasFailed ? 'danger' : undefined}>
      {message}
    </Message>
  );
}

/** Where something will appear: says what is missing and what will come. */
export function Empty({ icon, title, children }: { icon: LucideIcon; title: string; children?: ReactNode }) {
  return (
    <div className={s.empty}>
      <Icon of={icon} size={28} />
      <b>{title}</b>
      {children}
    </div>
  );
}
