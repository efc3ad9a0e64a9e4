/*
 * Lets three short gradient strokes travel along an edge's path. React renders the gradients and
 * paths without coordinates, and a loop of animation frames then writes these into the DOM,
 * reading them from a sampled copy of the path. The loop runs only while the path could be sampled
 * and the layer is active.
 */
import { useEffect, useMemo, useRef } from 'react';
import { useLayerActive } from '../../ui/index.ts';
import s from './edges.module.css';
import { pointAtLength, samplePath, segmentPath } from './path-sample.ts';

const periodMs = 3000;
const segments = [0, 1, 2];

/** Three lights that run along a line while its source is at work. They are drawn without React, frame by frame. */
export function CanvasEdgeFlow({ path, id }: { path: string; id: string }) {
  // A dragged card changes `path`, which makes a new sample and restarts the loop; `start`
  // outlives that and keeps the phase.
  const sample = useMemo(() => samplePath(path), [path]);
  const isShown = useLayerActive();
  const group = useRef<SVGGElement>(null);
  // They go on from where they are while a card is dragged.
  const start = useRef<number>(undefined);

  useEffect(() => {
    const lights = group.current;
    if (!sample || !lights || !isShown) return undefined;
    // Both lists come in document order, so index 0 to 2 finds the gradient and the path of the
    // same light.
    const gradients = [...lights.querySelectorAll('linearGradient')];
    const lines = [...lights.querySelectorAll('path')];
    // A light covers 12% of the line but at least 2 units: 60 on a line of 500, 2 on a line of 10.
    const length = Math.max(0.12 * sample.totalLength, 2);
    let frame = requestAnimationFrame(function draw(now) {
      start.current ??= now;
      const phase = ((now - start.current) / periodMs) % 1;
      for (const segment of segments) {
        // The lights run a third of the line apart and wrap at its end. With phase 0.5 on a line
        // of 300 they begin at 150, 250 and 50.
        const from = ((phase + segment / segments.length) % 1) * sample.totalLength;
        const [tail, head] = [pointAtLength(sample, from), pointAtLength(sample, from + length)];
        setAll(gradients[segment], { x1: tail.x, y1: tail.y, x2: head.x, y2: head.y });
        setAll(lines[segment], { d: segmentPath(sample, from, length) });
      }
      frame = requestAnimationFrame(draw);
    });
    // `frame` is replaced with each drawing, so this cancels the request that is still waiting.
    return () => cancelAnimationFrame(frame);
  }, [sample, isShown]);

  if (!sample) return null;
  return (
    <g ref={group} className={s.flow}>
      {segments.map((segment) => (
        <g key={segment}>
          <linearGradient id={gradientId(id, segment)} gradientUnits="userSpaceOnUse">
            <stop offset="0%" stopOpacity="0" />
            <stop offset="38%" stopOpacity="0.2" />
            <stop offset="78%" stopOpacity="0.92" />
            <stop offset="100%" stopOpacity="0.94" />
          </linearGradient>
          <path stroke={`url(#${gradientId(id, segment)})`} />
        </g>
      ))}
    </g>
  );
}

/** Valid in the page whatever the edge's id holds, and different for each. */
function gradientId(edgeId: string, segment: number): string {
  const safe = edgeId.replaceAll(/[^\w-]/g, '_');
  // Ids such as `a:b` and `a_b` both become `a_b` above; the code points, 61-3a-62 and 61-5f-62,
  // keep them apart.
  const code = Array.from(edgeId, (character) => character.codePointAt(0)?.toString(16)).join('-');
  return `tessal-edge-flow-gradient-${safe}-${code}-${segment}`;
}

function setAll(element: Element | undefined, attributes: Record<string, string | number>): void {
  for (const [name, value] of Object.entries(attributes)) element?.setAttribute(name, String(value));
}
