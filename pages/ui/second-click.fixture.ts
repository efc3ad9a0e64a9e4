/**
 * The hand presses beside everything. Between two presses at the same place, which would count as one double click; a
 * test of the whole program has its page do it.
 */
export const pressElsewhere = (): unknown =>
  window.dispatchEvent(new MouseEvent('click', { detail: 1, clientX: -100 }));
