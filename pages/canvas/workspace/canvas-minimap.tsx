/*
 * Draws the board in its own coordinates at small size, and moves the board to the point that is
 * pressed or dragged to. The document's nodes give the map's box and one rectangle for each card,
 * while the view and stage stores give the part in sight, which is cut out of a tint. That tint is
 * written straight to its path element, so panning redraws it without a React rendering.
 */
import { type PointerEvent, useLayoutEffect, useRef } from 'react';
import { useShallow } from 'zustand/react/shallow';
import { type Box, boundsOf, boxOf } from '../board/boxes.ts';
import { visibleBox } from '../board/viewport.ts';
import type { CanvasNode } from '../document/canvas-records.ts';
import s from './dock.module.css';
import { useCanvas, useDocument, useNode } from './open-canvas.tsx';

const margin = 40;

/** The whole board, stretched to the map. What is out of sight is tinted. */
export function CanvasMinimap() {
  const canvas = useCanvas();
  const ids = useDocument(useShallow(({ nodes }) => nodes.map(({ id }) => id)));
  // mapBox builds a new object at each call. Comparing its four numbers keeps the old one while
  // they are equal, so a change that leaves the box alone causes no rendering here.
  const map = useDocument(useShallow(({ nodes }) => mapBox(nodes)));
  const { x, y, width, height } = map;
  const tint = useRef<SVGPathElement>(null);

  useLayoutEffect(() => {
    const show = () =>
      tint.current?.setAttribute(
        'd',
        tintPath({ x, y, width, height }, canvas.view.getState(), canvas.stage.getState()),
      );
    show();
    const stops = [canvas.view, canvas.stage].map((store) => store.subscribe(show));
    return () => {
      for (const stop of stops) stop();
    };
  }, [canvas, x, y, width, height]);

  function centre(event: PointerEvent<SVGSVGElement>): void {
    const widget = event.currentTarget.getBoundingClientRect();
    // A widget without size would make the divisions below yield NaN or Infinity. Otherwise each
    // axis is scaled by itself, as the drawing is stretched: a quarter across a map with x -40 and
    // width 280 is -40 + 0.25 * 280 = 30.
    if (!widget.width || !widget.height) return;
    canvas.centreOn({
      x: x + ((event.clientX - widget.left) / widget.width) * width,
      y: y + ((event.clientY - widget.top) / widget.height) * height,
    });
  }

  function press(event: PointerEvent<SVGSVGElement>): void {
    if (event.button !== 0) return;
    event.preventDefault();
    // Keeps the moves coming when the pointer leaves the map, and is also what onPointerMove
    // checks to tell a drag from mere hovering.
    event.currentTarget.setPointerCapture(event.pointerId);
    centre(event);
  }

  return (
    <svg
      className={s.map}
      role="img"
      aria-label="画布小地图"
      viewBox={`${x} ${y} ${width} ${height}`}
      preserveAspectRatio="none"
      onPointerDown={press}
      onPointerMove={(event) => event.currentTarget.hasPointerCapture(event.pointerId) && centre(event)}
    >
      {ids.map((id) => (
        <MapCard key={id} id={id} />
      ))}
      <path ref={tint} fillRule="evenodd" />
    </svg>
  );
}

function MapCard({ id }: { id: string }) {
  const node = useNode(id);
  if (!node) return null;
  const { x, y, width, height } = boxOf(node);
  return (
    <rect
      data-text={node.type === 'markdown' || undefined}
      x={x}
      y={y}
      width={Math.max(1, width)}
      height={Math.max(1, height)}
      rx="3"
    />
  );
}

function mapBox(nodes: readonly CanvasNode[]): Box {
  const bounds = boundsOf(nodes.map(boxOf));
  if (!bounds) return { x: 0, y: 0, width: 1000, height: 700 };
  // Bounds of 200 by 100 at 0, 0 become a map of 280 by 180 at -40, -40.
  return {
    x: bounds.x - margin,
    y: bounds.y - margin,
    width: Math.max(1, bounds.width + 2 * margin),
    height: Math.max(1, bounds.height + 2 * margin),
  };
}

/** The map without the window that shows what is in sight. */
function tintPath(map: Box, ...shown: Parameters<typeof visibleBox>): string {
  const seen = visibleBox(...shown);
  const left = Math.max(map.x, seen.x);
  const top = Math.max(map.y, seen.y);
  const right = Math.max(left, Math.min(map.x + map.width, left + seen.width));
  const bottom = Math.max(top, Math.min(map.y + map.height, top + seen.height));
  // Two closed rectangles, the map and the window. With the even-odd fill the inner one stays a
  // hole.
  return `M${map.x} ${map.y}h${map.width}v${map.height}h${-map.width}ZM${left} ${top}H${right}V${bottom}H${left}Z`;
}
