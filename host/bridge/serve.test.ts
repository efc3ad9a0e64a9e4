/*
 * Checks that `requireAll` lists the channels still without a handler, and passes once they have
 * one.
 */
import { expect, it } from 'vitest';
import { operations } from '../../bridge/desktop-bridge.ts';
import type { Operation } from '../../bridge/operation.ts';
import { createBridgeServer } from './serve.ts';

it('names the operations that no feature serves', () => {
  const { serve, requireAll } = createBridgeServer({ answer() {} }, () => true);
  // These two are held back, so the error must name exactly their channels.
  const { openPath, fileUrls, ...others } = operations;
  for (const operation of Object.values<Operation>(others)) serve(operation, () => {});
  expect(requireAll).toThrow('open-path, file-urls');
  serve(openPath, () => {});
  serve(fileUrls, () => []);
  expect(requireAll).not.toThrow();
});
