import type { KeyboardEvent } from 'react';

/**
 * For `onKeyDown` of a list whose rows end in a bin: Tab goes from the field of a row to that of the next one, or a Space that
 * is typed there would delete the row. Shift+Tab still stops at the bins.
 */
export function tabPastBin({ key, shiftKey, ctrlKey, nativeEvent, target }: KeyboardEvent): void {
  if (key !== 'Tab' || shiftKey || ctrlKey || nativeEvent.isComposing || !(target instanceof HTMLInputElement)) return;
  const bin = target.closest('li')?.lastElementChild;
  // The browser goes on from there, and marks what stands in the next field.
  if (bin instanceof HTMLButtonElement) bin.focus({ preventScroll: true });
}
