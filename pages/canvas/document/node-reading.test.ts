/*
 * Checks that a card's picture, the composer's reference image and the saved asset all take the
 * same address from one image node.
 */
import { expect, test } from 'vitest';
import { composerReferenceImages } from '../composer/reference-images.ts';
import { canvasNodeAsset } from '../media/node-asset.ts';
import { canvasNode } from './canvas-node.fixture.ts';
import { nodeMediaAddress } from './node-reading.ts';

const file = 'file://server/share/a.png';
const shown = 'https://cdn.example/a.png';

// An address that may not be drawn is passed over: a file: preview gives way to the https
// download, and with neither drawable the result is ''.
test.each([
  [{ preview_url: shown, download_url: file }, shown],
  [{ preview_url: file, download_url: shown }, shown],
  [{ preview_url: 'plrn-local://preview/a', download_url: '//server/share/a.png' }, ''],
])('of %j a card draws, cites and saves %j', (current_payload, address) => {
  const node = canvasNode({ type: 'image', current_payload });
  expect(nodeMediaAddress(node)).toBe(address);
  expect(composerReferenceImages([node])[0]?.url).toBe(address);
  expect(canvasNodeAsset(node)?.url ?? '').toBe(address);
});
