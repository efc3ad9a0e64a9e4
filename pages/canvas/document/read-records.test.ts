/*
 * Feeds odd records to the readers and checks that a wrong field falls back while the card stays,
 * and that a record without a usable id or type drops out. The last test hands a node so read to
 * the media fit record, to see that a place made up by the reader isn't sent as a move.
 */
import { expect, test, vi } from 'vitest';
import { createMediaFitRecord } from '../board/media-fit-record.ts';
import { canvasNode } from './canvas-node.fixture.ts';
import { nodeMediaAddress } from './node-reading.ts';
import { readCanvasDocument, readCanvasGroup, readCanvasNode } from './read-records.ts';

const picture = canvasNode({ type: 'image', current_payload: { preview_url: 'https://cdn.example/a.png' } });
/**
 * Text isn't turned into a number: with x '12' the whole position falls back, the good y of 3
 * included.
 */
const start = { position: { x: 0, y: 0 }, isPlaceUnknown: true };
const usualSize = { size: { width: 320, height: 220 }, isPlaceUnknown: true };

// Each odd part is spread over the sound picture card, so whatever the second object doesn't name
// must come out unchanged.
test.each<[odd: object, shown: object]>([
  [{}, {}],
  [{ position: null }, start],
  [{ position: { x: '12', y: 3 } }, start],
  [{ size: 'large' }, usualSize],
  [{ z_index: null }, { z_index: 0, isPlaceUnknown: true }],
  [{ title: { text: '主图' } }, { title: '' }],
  [
    { last_run_error: ['x'], editor_state: 'x', active_run: {} },
    { last_run_error: null, editor_state: null, active_run: null },
  ],
  [{ active_run: 7 }, { active_run: '7' }],
])('a card with %j keeps its picture and the rest', (odd, shown) => {
  const node = readCanvasNode({ ...picture, ...odd });
  expect(node).toEqual({ ...picture, ...shown });
  expect(node && nodeMediaAddress(node)).toBe('https://cdn.example/a.png');
});

test('only cards without an id or of an unknown type are left out', () => {
  const nodes = [null, { ...picture, id: '' }, { ...picture, type: 'hologram' }, picture];
  const edge = { id: 'e', source_node_id: 'a', target_node_id: 'b' };
  // A single null coordinate costs the whole viewport, even beside a good zoom, while the revision
  // passes through.
  const workspace = { id: 'c', title: 5, revision: 3, viewport: { x: null, y: 0, zoom: 1 } };
  expect(readCanvasDocument({ workspace, nodes, edges: [null, edge] })).toEqual({
    workspace: { id: 'c', title: '', revision: 3, viewport: null },
    nodes: [picture],
    edges: [edge],
  });
});

test.each([
  [
    { id: 'g', title: 7, node_ids: ['a', null] },
    { id: 'g', title: '', node_ids: ['a'] },
  ],
  [
    { id: 'g', title: '主图', node_ids: 'a' },
    { id: 'g', title: '主图', node_ids: [] },
  ],
  [{ title: '主图', node_ids: ['a'] }, undefined],
])('the group %j is read as %j', (record, group) => {
  expect(readCanvasGroup(record)).toEqual(group);
});

// The untouched card gives one move for a picture of 1000 by 1000; with its position missing there
// is none.
test.each([
  [{}, 1],
  [{ position: null }, 0],
])('the place that the page gives a card with %j is not sent when its picture loads', (odd, moves) => {
  const node = readCanvasNode({ ...picture, ...odd });
  const moveNodes = vi.fn();
  createMediaFitRecord({ nodeOf: () => node, keyOf: (id) => id, moveNodes }).reportMediaSize(picture, 1000, 1000);
  expect(moveNodes).toHaveBeenCalledTimes(moves);
});
