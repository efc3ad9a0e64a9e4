import type { Point } from '../document/canvas-records.ts';
import type { Box } from './boxes.ts';

type Side = 'left' | 'right';

/** Lines begin and end in the middle of a card's left or right side. */
export const nodePort = ({ x, y, width, height }: Box, side: Side): Point => ({
  x: side === 'left' ? x : x + width,
  y: y + height / 2,
});

export interface NearPort {
  nodeId: string;
  side: Side;
  port: Point;
  distance: number;
}

/** Of ports equally near, the first counts. */
export function nearestPort(
  point: Point,
  nodes: Iterable<{ id: string; box: Box }>,
  excludedId: string,
  reach = 80,
): NearPort | undefined {
  let nearest: NearPort | undefined;
  for (const { id, box } of nodes) {
    if (id === excludedId) continue;
    for (const side of ['left', 'right'] as const) {
      const port = nodePort(box, side);
      const distance = Math.hypot(port.x - point.x, port.y - point.y);
      if (distance <= reach && distance < (nearest?.distance ?? Infinity)) {
        nearest = { nodeId: id, side, port, distance };
      }
    }
  }
  return nearest;
}

/** A line leaves on the side that faces the other card. */
export function edgeEndpoints(source: Box, target: Box): { start: Point; end: Point } {
  const isToTheRight = target.x + target.width / 2 >= source.x + source.width / 2;
  return isToTheRight
    ? { start: nodePort(source, 'right'), end: nodePort(target, 'left') }
    : { start: nodePort(source, 'left'), end: nodePort(target, 'right') };
}

export function edgePath(start: Point, end: Point): string {
  const bend = Math.max(56, Math.abs(end.x - start.x) * 0.28);
  return `M${start.x} ${start.y}C${start.x + bend} ${start.y} ${end.x - bend} ${end.y} ${end.x} ${end.y}`;
}
