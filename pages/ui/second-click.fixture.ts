/**
 * The hand presses beside everything. Between two presses at the same place, which would count as one double click; a
 * test of the whole program has its page do it.
 */
export const pressElsewhere = (): unknown =>
  window.dispatchEvent(new MouseEvent('click', { detail: 1, clientX: -100 }));

/** A double click that was meant for something else: the first has brought the button under the hand. */
export function doubleClickOnto(button: Element): void {
  const { x: clientX, y: clientY } = button.getBoundingClientRect();
  for (const target of [document.body, button])
    target.dispatchEvent(new MouseEvent('click', { bubbles: true, detail: 1, clientX, clientY }));
}
