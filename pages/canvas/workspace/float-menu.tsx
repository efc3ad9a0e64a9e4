import type { LucideIcon } from 'lucide-react';
import type { ComponentProps, KeyboardEvent } from 'react';
import { classes, Icon } from '../../ui/index.ts';
import { Float } from './float.tsx';
import s from './float-menu.module.css';

/** A menu that stands at a place of its own, not at the button that opened it. */
export function FloatMenu({ label, className, children, ...rest }: ComponentProps<typeof Float> & { label: string }) {
  return (
    <Float {...rest} role="menu" aria-label={label} className={classes(s.menu, className)} onKeyDown={moveFocus}>
      <div className="hint">{label}</div>
      {children}
    </Float>
  );
}

interface MenuItemButtonProps {
  icon: LucideIcon;
  label: string;
  /** At the right end. */
  hint?: string;
  /** For one of several choices; its icon shows on the chosen one. */
  checked?: boolean;
  /** The keyboard begins here. */
  first?: boolean;
  onClick: () => void;
}

export function MenuItemButton({ icon, label, hint, checked, first, onClick }: MenuItemButtonProps) {
  const choice = checked !== undefined && { role: 'menuitemradio', 'aria-checked': checked, title: label };
  return (
    <button ref={first ? takeFocus : undefined} type="button" role="menuitem" {...choice} onClick={onClick}>
      <Icon of={icon} size={14} />
      <span className="cut">{label}</span>
      {hint && <small className="num">{hint}</small>}
    </button>
  );
}

/** When the menu closes, the focus goes back to where it was. */
function takeFocus(row: HTMLElement | null) {
  const menu = row?.closest('[role="menu"]');
  const before = document.activeElement;
  row?.focus({ preventScroll: true });
  return () => {
    if (before instanceof HTMLElement && menu?.contains(document.activeElement)) before.focus({ preventScroll: true });
  };
}

function moveFocus(event: KeyboardEvent<HTMLElement>): void {
  const step = { ArrowDown: 1, ArrowUp: -1 }[event.key];
  if (!step) return;
  event.preventDefault();
  const rows = [...event.currentTarget.querySelectorAll('button')];
  const now = rows.indexOf(document.activeElement as HTMLButtonElement);
  rows.at((now + step) % rows.length)?.focus();
}
