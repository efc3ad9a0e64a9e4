import type { KeyboardEvent } from 'react';

/** For the row that an opening menu begins at. When the menu closes, the focus goes back to where it was. */
export function takeFocus(row: HTMLElement | null) {
  const menu = row?.closest('[role="menu"]');
  const before = document.activeElement;
  row?.focus({ preventScroll: true });
  return () => {
    if (before instanceof HTMLElement && menu?.contains(document.activeElement)) before.focus({ preventScroll: true });
  };
}

/** The arrow keys of a menu. */
export function moveFocus(event: KeyboardEvent<HTMLElement>): void {
  const step = { ArrowDown: 1, ArrowUp: -1 }[event.key];
  if (!step) return;
  event.preventDefault();
  const rows = [...event.currentTarget.querySelectorAll('button')];
  const now = rows.indexOf(document.activeElement as HTMLButtonElement);
  rows.at((now + step) % rows.length)?.focus();
}
