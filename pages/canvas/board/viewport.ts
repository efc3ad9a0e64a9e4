import type { CanvasViewport, Point, Size } from '../document/canvas-records.ts';
import { type Box, boundsOf, overlaps } from './boxes.ts';

export const firstViewport: CanvasViewport = { x: 0, y: 0, zoom: 1 };

export const zoomStep = 1.2;

const fitMargin = 80;

export const clampZoom = (zoom: number): number => (Number.isFinite(zoom) ? Math.min(3, Math.max(0.1, zoom)) : 1);

/** `at` is a point of the window's board in pixels from its corner. */
export const toBoard = ({ x, y, zoom }: CanvasViewport, at: Point): Point => ({
  x: (at.x - x) / zoom,
  y: (at.y - y) / zoom,
});

export const toScreen = ({ x, y, zoom }: CanvasViewport, point: Point): Point => ({
  x: point.x * zoom + x,
  y: point.y * zoom + y,
});

/** The point of the board under `at` stays there. */
export function zoomAbout(view: CanvasViewport, factor: number, at: Point): CanvasViewport {
  const zoom = clampZoom(view.zoom * factor);
  const change = zoom / view.zoom;
  return { x: at.x - (at.x - view.x) * change, y: at.y - (at.y - view.y) * change, zoom };
}

/** Shows all boxes, centred. */
export function fitViewport(boxes: readonly Box[], stage: Size, margin = fitMargin): CanvasViewport {
  const bounds = boundsOf(boxes);
  if (!bounds) return firstViewport;
  const content = { width: Math.max(1, bounds.width), height: Math.max(1, bounds.height) };
  const room = { width: Math.max(1, stage.width - 2 * margin), height: Math.max(1, stage.height - 2 * margin) };
  const zoom = clampZoom(Math.min(room.width / content.width, room.height / content.height));
  return {
    x: margin - bounds.x * zoom + (room.width - content.width * zoom) / 2,
    y: margin - bounds.y * zoom + (room.height - content.height * zoom) / 2,
    zoom,
  };
}

/** Brings a point of the board to the middle of the stage. */
export const centredOn = ({ zoom }: CanvasViewport, point: Point, stage: Size): CanvasViewport => ({
  x: stage.width / 2 - point.x * zoom,
  y: stage.height / 2 - point.y * zoom,
  zoom,
});

/** The part of the board that the stage shows. */
export function visibleBox({ x, y, zoom }: CanvasViewport, stage: Size): Box {
  const scale = zoom || 1;
  return { x: -x / scale, y: -y / scale, width: stage.width / scale, height: stage.height / scale };
}

/** A canvas without a card has nothing that could be out of sight. */
export function showsAny(view: CanvasViewport, boxes: readonly Box[], stage: Size): boolean {
  const bounds = boundsOf(boxes);
  return !bounds || overlaps(bounds, visibleBox(view, stage));
}
