import type { Point } from '../document/canvas-records.ts';

const pathSteps = 80;
const segmentSteps = 12;

/** Points at equal distances along a curve, so that a light can move over it without asking the browser again. */
export interface PathSample {
  points: readonly Point[];
  totalLength: number;
}

/** None for a path that can't be drawn. */
export function samplePath(path: string): PathSample | undefined {
  const element = document.createElementNS('http://www.w3.org/2000/svg', 'path');
  element.setAttribute('d', path);
  try {
    const totalLength = element.getTotalLength();
    if (!Number.isFinite(totalLength) || totalLength <= 0) return undefined;
    const points = Array.from({ length: pathSteps + 1 }, (_, step) => {
      const { x, y } = element.getPointAtLength((totalLength * step) / pathSteps);
      return { x, y };
    });
    return { points, totalLength };
  } catch {
    return undefined;
  }
}

/** What lies before the start or behind the end counts as that. */
export function pointAtLength({ points, totalLength }: PathSample, length: number): Point {
  const step = (Math.min(totalLength, Math.max(0, length)) / totalLength) * pathSteps;
  const before = Math.floor(step);
  const from = points[before] as Point;
  const to = points[Math.min(pathSteps, before + 1)] as Point;
  const share = step - before;
  return { x: from.x + (to.x - from.x) * share, y: from.y + (to.y - from.y) * share };
}

export function segmentPath(sample: PathSample, from: number, length: number): string {
  const points = Array.from({ length: segmentSteps + 1 }, (_, step) =>
    pointAtLength(sample, from + (length * step) / segmentSteps),
  );
  return `M${points.map(({ x, y }) => `${x} ${y}`).join('L')}`;
}
