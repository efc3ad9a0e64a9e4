import { expect, test } from 'vitest';
import { canvasNode } from '../document/canvas-node.fixture.ts';
import type { CanvasEdge } from '../document/canvas-records.ts';
import { layoutChanged } from './arrange-nodes.ts';
import { layoutBoxOf, runLayeredLayout } from './layered-layout.ts';

const edge = (source_node_id: string, target_node_id: string) => ({ source_node_id, target_node_id }) as CanvasEdge;
const nodes = ['end', 'start', 'middle', 'alone'].map((id, index) =>
  canvasNode({ id, type: 'image', position: { x: index * 50, y: 500 - index } }),
);

test('joined cards stand from left to right and apart, and are tidy from then on', async () => {
  const edges = [edge('start', 'middle'), edge('middle', 'end'), edge('elsewhere', 'start')];
  const places = await runLayeredLayout(nodes, edges, { x: 140, y: 120 });
  const [end, start, middle] = nodes.map(({ id }) => places.get(id) ?? { x: 0, y: 0 });
  expect([...places.values()].every(({ x, y }) => x % 12 === 0 && y % 12 === 0)).toBe(true);
  expect(Math.min(...[...places.values()].map(({ x }) => x))).toBe(144);
  expect(Number(middle?.x) - Number(start?.x)).toBeGreaterThan(320);
  expect(Number(end?.x) - Number(middle?.x)).toBeGreaterThan(320);

  expect(layoutChanged(nodes, places)).toBe(true);
  const tidy = nodes.map((node) => ({ ...node, position: places.get(node.id) ?? node.position }));
  expect(layoutChanged(tidy, await runLayeredLayout(tidy, edges, { x: 140, y: 120 }))).toBe(false);
});

const unsized = { width: 0, height: 0 };
test.each([
  ['its size', {}, { width: 416, height: 288 }],
  [
    'its picture',
    { size: unsized, current_payload: { attributes: { width_px: 1000, height: 2000 } } },
    { width: 416, height: 708 },
  ],
  ['nothing', { size: unsized }, { width: 416, height: 288 }],
])('a card takes up the room that %s says', (_, fields, box) => {
  expect(layoutBoxOf(canvasNode({ type: 'image', ...fields }))).toEqual(box);
});
