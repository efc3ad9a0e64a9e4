import type { FocusEvent as ReactFocusEvent } from 'react';

const tick = 'input:is([type="checkbox"], [type="radio"])';

/** Letters and digits mean nothing to these: whoever types them believes himself in a field. */
const wordless = `button, summary, [type="file"], ${tick}`;

/** What these keys leave alone after the mouse. An open list isn't meant: there an option has the focus. */
const sparedAfterMouse: Record<string, string> = {
  ' ': `[data-paid], [aria-pressed], select, ${tick}`,
  ArrowUp: '[type="radio"]',
  ArrowDown: '[type="radio"]',
};

/** What the mouse has pressed and Tab hasn't led to since. A dialog that closes can give it the focus in between. */
const pressed = new WeakSet<Element>();
let isTabDown = false;

/** Of buttons beside one another Tab reaches one, and the arrow keys the others. */
const groupOf = (control: Element): Element => control.closest('[role="radiogroup"]') ?? control;

function press({ target }: PointerEvent) {
  // Another window may have heard that it was let go.
  isTabDown = false;
  const place = target as Element;
  const control = place.closest('button, select, input') ?? place.closest('label')?.control;
  if (control) pressed.add(groupOf(control));
}

function follow({ target, relatedTarget }: FocusEvent) {
  // Where a dialog ends, Tab reaches a guard, which sends it on to the beginning.
  const isSentOn = (relatedTarget as Element | null)?.hasAttribute('data-base-ui-focus-guard');
  if (isTabDown || isSentOn) pressed.delete(groupOf(target as Element));
}

/** Letters, digits and signs, also those that an input method takes. */
export const isForText = (key: string) => /^(\S|Process)$/u.test(key);

function isStray(key: string, control: Element): boolean {
  if (isForText(key) && control.matches(wordless)) return true;
  const spared = isForText(key) ? 'select' : sparedAfterMouse[key];
  return spared !== undefined && control.matches(spared) && pressed.has(groupOf(control));
}

/**
 * What the mouse has pressed keeps the focus, since Tab and Ctrl+V go on from there. A key that is then meant for a text or
 * for scrolling takes it away, so that neither it nor the next one orders, changes or deletes anything.
 */
function takeKey(event: KeyboardEvent) {
  const { key, ctrlKey, altKey, metaKey } = event;
  isTabDown = key === 'Tab';
  const control = event.target as HTMLElement;
  if (ctrlKey || altKey || metaKey || !isStray(key, control)) return;
  control.blur();
  // The browser would choose the next button all the same.
  if (key.startsWith('Arrow')) event.preventDefault();
  if (key === ' ') setTimeout(() => release(control));
}

/** What the space bar went down on looks pressed until it loses the focus, and it had lost it before. */
function release(control: HTMLElement) {
  if (!document.activeElement?.contains(control)) return;
  control.focus({ preventScroll: true });
  control.blur();
}

/**
 * For `onBlur` of a region that has keys of its own and can take the focus: a letter on one of its buttons leaves it nowhere,
 * and then no key would come there.
 */
export function keepFocus({ currentTarget, relatedTarget }: ReactFocusEvent<HTMLElement>): void {
  if (!relatedTarget && document.activeElement === document.body) currentTarget.focus();
}

// The controls are also loaded where there is no window.
if (typeof window !== 'undefined') {
  window.addEventListener('pointerdown', press, true);
  window.addEventListener('focusin', follow, true);
  window.addEventListener('keydown', takeKey, true);
  window.addEventListener('keyup', () => (isTabDown = false), true);
}
