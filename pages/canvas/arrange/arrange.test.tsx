/*
 * Runs the layered layout on small boards and checks that joined cards stand in order, groups keep
 * their shape and nothing covers them. Each layout test puts the places back into copies of the
 * cards and runs again, since only that shows that a tidy board stays put. The last test checks
 * the room that a card is given in the layout.
 */
import { expect, test } from 'vitest';
import { type Box, boundsOf, boxOf, overlaps } from '../board/boxes.ts';
import { canvasNode } from '../document/canvas-node.fixture.ts';
import type { CanvasEdge, CanvasNode } from '../document/canvas-records.ts';
import { frameWithTitle } from '../groups/frame-box.ts';
import { layoutChanged } from './arrange-nodes.ts';
import { layoutBoxOf } from './blocks.ts';
import { runLayeredLayout } from './layered-layout.ts';

const edge = (source_node_id: string, target_node_id: string) => ({ source_node_id, target_node_id }) as CanvasEdge;
/**
 * They overlap, and `end` stands left of `start`, so the order that is expected later can come
 * only from the edges.
 */
const nodes = ['end', 'start', 'middle', 'alone'].map((id, index) =>
  canvasNode({ id, type: 'image', position: { x: index * 50, y: 500 - index } }),
);

test('joined cards stand from left to right and apart, and are tidy from then on', async () => {
  // No card is called `elsewhere`, so the last edge has to be left out without harm to the others.
  const edges = [edge('start', 'middle'), edge('middle', 'end'), edge('elsewhere', 'start')];
  const places = await runLayeredLayout(nodes, edges, { x: 140, y: 120 });
  const [end, start, middle] = nodes.map(({ id }) => places.get(id) ?? { x: 0, y: 0 });
  expect([...places.values()].every(({ x, y }) => x % 12 === 0 && y % 12 === 0)).toBe(true);
  // The origin 140 is no multiple of 12: 140 / 12 rounds to 12, and 12 * 12 is 144.
  expect(Math.min(...[...places.values()].map(({ x }) => x))).toBe(144);
  expect(Number(middle?.x) - Number(start?.x)).toBeGreaterThan(320);
  expect(Number(end?.x) - Number(middle?.x)).toBeGreaterThan(320);

  expect(layoutChanged(nodes, places)).toBe(true);
  const tidy = nodes.map((node) => ({ ...node, position: places.get(node.id) ?? node.position }));
  expect(layoutChanged(tidy, await runLayeredLayout(tidy, edges, { x: 140, y: 120 }))).toBe(false);
});

/** The first two share a card. */
const groupMembers = [
  [0, 1],
  [1, 2],
  [4, 5],
];
const groupsOf = (cards: readonly CanvasNode[]) =>
  groupMembers.map((members) => {
    const inside = members.flatMap((index) => cards[index] ?? []);
    return { nodes: inside, box: frameWithTitle(inside.map(boxOf)) as Box };
  });

test('groups keep their shape, those that share a card also to each other, and nothing else lies in them', async () => {
  const cards = [
    [0, 0],
    [700, 350],
    [1500, 20],
    [350, 100], // in the first group's frame
    [1000, 50], // in the second one's
    [1050, 330],
    [40, 900],
  ].map(([x = 0, y = 0], index) => canvasNode({ id: `${index}`, position: { x, y } }));
  // Cards 0, 1 and 2 become one block through card 1, so the first edge runs inside it and is
  // dropped. The next two make a circle between that block and card 3.
  const edges = [edge('0', '1'), edge('2', '3'), edge('3', '0'), edge('1', '5'), edge('6', '4')];
  const tidy = async (before: readonly CanvasNode[]) => {
    const places = await runLayeredLayout(before, edges, { x: 140, y: 120 }, groupsOf(before));
    return before.map((node) => ({ ...node, position: places.get(node.id) ?? node.position }));
  };
  const after = await tidy(cards);
  // The way from the first member to the second, for example 700 and 350 for cards 0 and 1.
  const shapes = (nodes: readonly CanvasNode[]) =>
    groupMembers.map(([one = 0, other = 0]) => {
      const [from, to] = [nodes[one]?.position, nodes[other]?.position];
      return [Number(to?.x) - Number(from?.x), Number(to?.y) - Number(from?.y)];
    });
  expect(shapes(after)).toEqual(shapes(cards));
  const [first, second, third] = groupsOf(after).map(({ box }) => box);
  const alone = after.filter((_, index) => index === 3 || index === 6).map(boxOf);
  // The first two frames both hold card 1 and so must overlap; they count as one box here.
  const boxes = [boundsOf([first, second] as Box[]), third, ...alone] as Box[];
  const covered = boxes.filter((one, index) => boxes.slice(index + 1).some((other) => overlaps(one, other)));
  expect(covered).toEqual([]);
  expect(await tidy(after)).toEqual(after);
});

const unsized = { width: 0, height: 0 };
// Each result includes the margin of 96 by 68. The picture of 1000 by 2000 is shown 320 wide and
// so 640 high, which makes 416 by 708. With neither size nor picture the height falls back to 220,
// and 288 with the margin.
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
