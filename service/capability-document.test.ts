/*
 * Builds both capability documents and hands them to the checks that belong to the pages'
 * contract, expecting one model in each.
 */
import { expect, test } from 'vitest';
import {
  assertGenerationV2Capabilities,
  assertMinimaxH3V2Capabilities,
} from '../pages/core/contracts/generation-v2/capabilities/views.ts';
import { imageCapabilities, videoCapabilities } from './capability-document.ts';

test('the documents that the service builds pass the program’s own comparison', () => {
  // Passing through JSON drops undefined fields, as a real reply would.
  const overTheWire = (document: unknown) => JSON.parse(JSON.stringify(document));
  expect(assertGenerationV2Capabilities(overTheWire(imageCapabilities())).models).toHaveLength(1);
  expect(assertMinimaxH3V2Capabilities(overTheWire(videoCapabilities())).models).toHaveLength(1);
});
