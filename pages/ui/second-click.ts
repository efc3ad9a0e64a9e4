import { numberOf } from './composed-number.ts';

/** Two clicks that lie closer together than this were meant as one. */
const doubleClick = { milliseconds: 500, pixels: 10 };

let last: MouseEvent | undefined;
/** The press that a card's paid button took last, for as long as the hand rests there. */
let resting: { press: MouseEvent; thing: string | Element } | undefined;
/** The number field that the hand was in when it pressed last, and what was typed there. */
let left: { field: HTMLInputElement; typed: string } | undefined;
let isMeant = true;

/**
 * False where the click that is being handled
 * - follows another one at the same place, whatever took that: the same button, or a dialog or a list that has closed
 *   since. `event.detail` can't tell: it starts anew when the hand moves a little.
 * - meets the card of another thing, which has moved under the resting hand since it pressed a paid button there.
 * - has taken the hand from a number field that shows another number since: what was typed there isn't allowed.
 */
export const isMeantClick = (): boolean => isMeant;

const isAt = (place: MouseEvent, { clientX, clientY }: MouseEvent): boolean =>
  Math.hypot(clientX - place.clientX, clientY - place.clientY) <= doubleClick.pixels;

const belongsToLast = (event: MouseEvent): boolean =>
  last !== undefined && event.timeStamp - last.timeStamp < doubleClick.milliseconds && isAt(last, event);

/** Whether a press begins the second click of a double one that was meant for something outside of `place`. */
export const isMeantElsewhere = (press: PointerEvent, place: Element): boolean =>
  belongsToLast(press) && !place.contains(last?.target as Node);

/** At the click the field has changed already. */
function noteField() {
  const field = document.activeElement as HTMLInputElement | null;
  left = field?.matches('[inputmode="numeric"], [type="number"]') ? { field, typed: field.value } : undefined;
}

function note(event: MouseEvent) {
  isMeant = true;
  const target = event.target as Element;
  // Keys press without a count. A disabled button takes no click, but one that is busy does.
  const isTaken = !target.closest?.(':disabled:not([aria-busy])');
  if (event.detail === 0 || !isTaken) return;
  const card = target.closest?.('[data-paid]')?.closest('li');
  // What failed again has a new card, which may lie where the last one did.
  const thing = card?.dataset.thing ?? card;
  // A finger rests nowhere.
  const isMouse = (event as PointerEvent).pointerType !== 'touch';
  const hasMoved = isMouse && thing && resting && isAt(resting.press, event) && thing !== resting.thing;
  const isOtherNumber = left && numberOf(left.field.value) !== numberOf(left.typed);
  isMeant = !belongsToLast(event) && !hasMoved && !isOtherNumber;
  last = event;
  if (isMeant) resting = isMouse && thing ? { press: event, thing } : undefined;
}

function forget() {
  resting = undefined;
}

const scrollingKeys = ['PageUp', 'PageDown', 'Home', 'End', 'ArrowUp', 'ArrowDown', ' '];

// The controls are also loaded where there is no window.
if (typeof window !== 'undefined') {
  window.addEventListener('pointerdown', noteField, true);
  window.addEventListener('click', note, true);
  window.addEventListener('pointermove', (event) => resting && !isAt(resting.press, event) && forget(), true);
  // New cards scroll their wall, too, so only wheel and keys tell that the seller did.
  window.addEventListener('wheel', forget, { capture: true, passive: true });
  window.addEventListener('keydown', ({ key }) => scrollingKeys.includes(key) && forget(), true);
}
