/** Two clicks that lie closer together than this were meant as one. */
const doubleClick = { milliseconds: 500, pixels: 10 };

let last: MouseEvent | undefined;
let isSecond = false;

/**
 * Whether the click that is being handled follows another one at the same place, whatever took that: the same button, or
 * a dialog or a list that has closed since. `event.detail` can't tell: it starts anew when the hand moves a little.
 */
export const isSecondClick = (): boolean => isSecond;

const belongsToLast = ({ timeStamp, clientX, clientY }: MouseEvent): boolean =>
  last !== undefined &&
  timeStamp - last.timeStamp < doubleClick.milliseconds &&
  Math.hypot(clientX - last.clientX, clientY - last.clientY) <= doubleClick.pixels;

/** Whether a press begins the second click of a double one that was meant for something outside of `place`. */
export const isMeantElsewhere = (press: PointerEvent, place: Element): boolean =>
  belongsToLast(press) && !place.contains(last?.target as Node);

function note(event: MouseEvent) {
  isSecond = false;
  // Keys press without a count. A disabled button takes no click, but one that is busy does.
  const isTaken = !(event.target as Element).closest?.(':disabled:not([aria-busy])');
  if (event.detail === 0 || !isTaken) return;
  isSecond = belongsToLast(event);
  last = event;
}

// The controls are also loaded where there is no window.
if (typeof window !== 'undefined') window.addEventListener('click', note, true);
