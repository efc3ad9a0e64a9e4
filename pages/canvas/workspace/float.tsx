/*
 * Draws sections above the board, either plain or held at a group of cards. The second kind
 * measures its own size, turns the bounds of its cards into screen pixels and lets `placing`
 * choose the spot. It writes the result straight into the element's style, again whenever the
 * view, the document, the stage or its own size changes.
 */
import { type ComponentProps, useLayoutEffect, useRef } from 'react';
import { classes } from '../../ui/index.ts';
import { boundsOf, boxOf } from '../board/boxes.ts';
import { toScreen } from '../board/viewport.ts';
import type { Size } from '../document/canvas-records.ts';
import s from './float.module.css';
import { useCanvas } from './open-canvas.tsx';
import type { Placing } from './placings.ts';

/** Paper that lies above the board: bars, menus and what belongs to a card. */
export function Float({ className, ...rest }: ComponentProps<'section'>) {
  return <section {...rest} className={classes(s.float, className)} />;
}

type FloatAtProps = ComponentProps<'section'> & { nodeIds: readonly string[]; placing: Placing };

/** Stays at its cards while they or the board move. It is moved directly, because rendering would be too slow for that. */
export function FloatAt({ nodeIds, placing, ...rest }: FloatAtProps) {
  const canvas = useCanvas();
  const paper = useRef<HTMLElement>(null);
  // A string compares by value, so a new array with the same ids doesn't restart the effect below.
  // A `placing` function made anew on each render would restart it.
  const ids = nodeIds.join('\n');

  useLayoutEffect(() => {
    const element = paper.current;
    if (!element) return undefined;
    let own: Size = { width: element.offsetWidth, height: element.offsetHeight };

    const place = () => {
      const { nodeById } = canvas.document.getState();
      const nodes = ids.split('\n').flatMap((id) => nodeById.get(id) ?? []);
      const bounds = boundsOf(nodes.map(boxOf));
      // Without bounds the paper keeps its last place.
      if (!bounds) return;
      const view = canvas.view.getState();
      const cards = {
        ...toScreen(view, bounds),
        width: bounds.width * view.zoom,
        height: bounds.height * view.zoom,
      };
      // The cards are scaled by the zoom but the paper isn't: at zoom 0.5 a card 300 wide counts
      // as 150, while `own` stays in plain pixels.
      const { x, y } = placing(cards, own, canvas.stage.getState(), view.zoom);
      element.style.transform = `translate(${Math.round(x)}px, ${Math.round(y)}px)`;
    };

    place();
    const observer = new ResizeObserver(() => {
      own = { width: element.offsetWidth, height: element.offsetHeight };
      place();
    });
    observer.observe(element);
    const stops = [canvas.view, canvas.document, canvas.stage].map((store) => store.subscribe(place));
    // Without this, a closed paper would go on being placed by the stores.
    return () => {
      observer.disconnect();
      for (const stop of stops) stop();
    };
  }, [canvas, ids, placing]);

  return <Float {...rest} ref={paper} className={classes(s.at, rest.className)} />;
}
