import { type Box, overlaps } from '../board/boxes.ts';
import type { Point, Size } from '../document/canvas-records.ts';

/** Where paper of this size goes, given the cards' place on the stage. All in pixels. */
export type Placing = (cards: Box, own: Size, stage: Size, zoom: number) => Point;

/** What stays free: the rail at the left of the stage, the bars at its top, and the instruction at its foot. */
const rail = 76;
const topBars = 60;
/** The bars at the top leave the middle of their row free. */
const leftBar = 330;
const rightBar = 450;
const instruction = 124;
const edge = 12;
/** Of one card, with the room over them. */
const tools = 40;

/** The title over a card grows with it. */
export const aboveTitle: Placing = (cards, own, stage, zoom) =>
  within(cards, own, stage, cards.y - 28 * Math.max(1, zoom) - 6 - own.height, edge);

export const aboveFrame: Placing = (cards, own, stage) => within(cards, own, stage, cards.y - 48 - own.height, edge);

/** Over the card, when there is no room under it: its buttons must stay in reach. */
export const underCard: Placing = (cards, own, stage) =>
  within(cards, own, stage, cards.y + cards.height + 20, instruction);

/** Nobody writes an instruction for the card yet. One at the foot of the stage has this over its tools, to keep its title. */
export const underEmptyCard: Placing = (cards, own, stage, zoom) =>
  cards.y + own.height + edge > stage.height
    ? aboveTitle(cards, { ...own, height: own.height + tools }, stage, zoom)
    : within(cards, own, stage, cards.y + cards.height + 20, edge);

/** In the middle of its cards, and on the stage as long as they are. */
function within(cards: Box, own: Size, stage: Size, y: number, foot: number): Point {
  const x = cards.x + (cards.width - own.width) / 2;
  if (!overlaps(cards, { x: 0, y: 0, ...stage })) return { x, y };
  const between = Math.max(leftBar, Math.min(x, stage.width - rightBar - own.width));
  const hasRoom = edge + own.height < topBars && between + own.width <= stage.width - rightBar;
  // Under the bars it would cover the title of its card.
  if (y < topBars && hasRoom && Math.abs(between - x) <= own.width / 2) return { x: between, y: Math.max(edge, y) };
  return {
    x: Math.max(rail, Math.min(x, stage.width - own.width - edge)),
    y: Math.max(topBars, Math.min(y, stage.height - own.height - foot)),
  };
}
