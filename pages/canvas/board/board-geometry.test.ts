/*
 * Checks the geometry of the board against numbers worked out by hand: the view, resizing, the fit
 * to media, places for new cards, and lines with their ports. The cases share a stage of 1200 by
 * 800 and a card of 320 by 220, so a changed constant here shifts many expected values. Plain
 * values go in and come out, except for the board view, which keeps its state between calls.
 */
import { describe, expect, test } from 'vitest';
import { canvasNode } from '../document/canvas-node.fixture.ts';
import { createBoardView } from './board-view.ts';
import { edgeEndpoints, edgePath, nearestPort } from './edge-geometry.ts';
import { fitSizeToMedia } from './media-fit.ts';
import { nextPlace } from './new-node-place.ts';
import { pointAtLength, segmentPath } from './path-sample.ts';
import { resizeFreely, resizeKeepingAspect } from './resize-node.ts';
import { centredOn, clampZoom, firstViewport, fitViewport, showsAny, toScreen, zoomAbout } from './viewport.ts';

const stage = { width: 1200, height: 800 };
const card = { x: 0, y: 0, width: 320, height: 220 };

describe('the view', () => {
  test('fits what is on the board, centred and never closer than three times', () => {
    expect(fitViewport([], stage)).toEqual(firstViewport);
    const one = fitViewport([card], stage);
    // The height decides: 640 of the stage's 800 are filled, which gives about 2.91 and stays just
    // below the limit of 3.
    expect(one.zoom).toBeCloseTo(640 / 220);
    expect(toScreen(one, { x: 160, y: 110 })).toEqual({ x: 600, y: expect.closeTo(400) });
    // By its height this one could grow 6.4 times, so the limit takes effect.
    const small = fitViewport([{ x: 50, y: 50, width: 100, height: 100 }], stage);
    expect(small.zoom).toBe(3);
    expect(toScreen(small, { x: 100, y: 100 })).toEqual({ x: 600, y: 400 });
  });

  test('keeps the point under the pointer while it zooms, also at its limit', () => {
    const near = { x: -40, y: 25, zoom: 3 };
    // 3 * 1.2 would pass the limit. The zoom stays at 3, and the offset must then stay too, or the
    // board would slide at each further step.
    expect(zoomAbout(near, 1.2, { x: 300, y: 200 })).toEqual(near);
    expect(zoomAbout(firstViewport, 1.2, { x: 300, y: 200 })).toEqual({ x: -60, y: expect.closeTo(-40), zoom: 1.2 });
    expect(clampZoom(Number.NaN)).toBe(1);
  });

  test('tells whether any card is in sight', () => {
    // The right edge of the card is at 1 here and at 0 in the next line, where merely touching the
    // stage does not count as in sight.
    expect(showsAny({ x: -319, y: 0, zoom: 1 }, [card], stage)).toBe(true);
    expect(showsAny({ x: -320, y: 0, zoom: 1 }, [card], stage)).toBe(false);
    expect(centredOn({ x: 5, y: 5, zoom: 2 }, { x: 160, y: 110 }, stage)).toEqual({ x: 280, y: 180, zoom: 2 });
  });
});

// Pulling the left edge by 200 would leave a width of 120. It stops at 240, and x becomes 80 so
// that the right edge stays at 320. In the last case 330.5 is rounded to 331.
test.each([
  ['stops at the least width, with the right edge fixed', 'w', { x: 200, y: 0 }, { ...card, x: 80, width: 240 }],
  ['stops at the least height, with the lower edge fixed', 'n', { x: 0, y: 100 }, { ...card, y: 60, height: 160 }],
  ['grows towards the corner', 'se', { x: 10.5, y: 20 }, { x: 0, y: 0, width: 331, height: 240 }],
] as const)('a free resize %s', (_, handle, by, box) => expect(resizeFreely(card, handle, by)).toEqual(box));

// The card is 320 by 180 here. In the first case x grows by a tenth and y by half, so both sides
// grow by half. In the last one the height stops at 160, and 160 * 16 / 9 gives a width of 284.
test.each([
  ['follows the larger change', 'se', { x: 32, y: 90 }, { x: 0, y: 0, width: 480, height: 270 }],
  ['grows from one side alone', 'w', { x: -320, y: 50 }, { x: -320, y: 0, width: 640, height: 360 }],
  ['stops where the card would be too small', 'se', { x: -300, y: 0 }, { x: 0, y: 0, width: 284, height: 160 }],
] as const)('a resize in the shape of the picture %s', (_, handle, by, box) =>
  expect(resizeKeepingAspect({ ...card, height: 180 }, handle, by)).toEqual(box),
);

// At the full width of 320 the high picture would be 1280 high; it gets 640 instead, and its width
// shrinks to 160 to keep the shape.
test.each([
  ['a wide picture', card, [4000, 1000], { width: 320, height: 80 }],
  ['a high picture', card, [1000, 4000], { width: 160, height: 640 }],
  ['a card that has the shape already', { width: 320, height: 180 }, [1920, 1080], { width: 320, height: 180 }],
  ['a card without a size', { width: 0, height: 0 }, [100, 100], { width: 320, height: 320 }],
  ['a picture without a size', card, [0, 100], undefined],
] as const)('the card takes the shape of its media: %s', (_, { width, height }, [w, h], fitted) =>
  expect(fitSizeToMedia({ width, height }, w, h)).toEqual(fitted),
);

// Three cards further on is one row lower, by 300, and the tenth card is back at the first place.
test('new cards take nine places in turn', () => {
  const places = [0, 3, 9].map((count) => nextPlace(count, firstViewport, stage));
  expect(places).toEqual([
    { x: 240, y: 200 },
    { x: 240, y: 500 },
    { x: 240, y: 200 },
  ]);
});

test('a new card out of sight is brought to the middle', () => {
  const board = createBoardView({ nodes: () => [], frames: () => [], saveView: () => {} });
  const viewAfter = (y: number) => {
    // Both cases use the same board, so the second would otherwise start from the view that the
    // first one left.
    board.resetViewport();
    board.bringIntoSight(canvasNode({ position: { x: 240, y } }));
    return board.view.getState();
  };
  // At y 500 the view stays as it is. At y 800 the middle of the card, 400 and 910, goes to the
  // middle of the stage, 600 and 400, hence 200 and -510.
  expect([500, 800].map(viewAfter)).toEqual([firstViewport, { x: 200, y: -510, zoom: 1 }]);
});

describe('lines', () => {
  test('leave on the side that faces the other card', () => {
    const below = { ...card, y: 400 };
    // Cards straight above each other count as if the other stood to the right; one unit further
    // left turns the line round.
    expect(edgeEndpoints(card, below)).toEqual({ start: { x: 320, y: 110 }, end: { x: 0, y: 510 } });
    expect(edgeEndpoints(card, { ...below, x: -1 }).start).toEqual({ x: 0, y: 110 });
  });

  test('bend by their length, but never less than a little', () => {
    // A length of 1000 bends by 280. The same share of 100 would be 28, but 56 is expected.
    expect(edgePath({ x: 0, y: 0 }, { x: 100, y: 9 })).toBe('M0 0C56 0 44 9 100 9');
    expect(edgePath({ x: 0, y: 0 }, { x: 1000, y: 9 })).toBe('M0 0C280 0 720 9 1000 9');
  });

  test('find the nearest port of another card, the first of equals', () => {
    const nodes = [
      { id: 'own', box: card },
      { id: 'first', box: { ...card, x: 400 } },
      { id: 'second', box: { ...card, x: 400 } },
    ];
    // The right port of the card itself is only 21 away but is passed over. The next port is at
    // 400, so 341 is within the reach of 60 and 339, at 61, is not.
    expect(nearestPort({ x: 341, y: 110 }, nodes, 'own', 60)).toMatchObject({
      nodeId: 'first',
      side: 'left',
      distance: 59,
    });
    expect(nearestPort({ x: 339, y: 110 }, nodes, 'own', 60)).toBeUndefined();
  });

  test('squeeze a light that reaches beyond their end', () => {
    // 81 points over a length of 160 stand for 2 each, so length 3 lies halfway between points 1
    // and 2.
    const sample = { points: Array.from({ length: 81 }, (_, x) => ({ x, y: 0 })), totalLength: 160 };
    expect(pointAtLength(sample, 3)).toEqual({ x: 1.5, y: 0 });
    // From 154 to 178 in steps of 2 makes 13 points. The ten from 160 on all fall on the last
    // point, so the path keeps its number of points.
    expect(segmentPath(sample, 154, 24)).toBe(`M77 0L78 0L79 0${'L80 0'.repeat(10)}`);
  });
});
