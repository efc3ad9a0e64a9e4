/*
 * Calls the handler registered for the `plrn-pose` scheme directly, with real files in the folder
 * of a `TestDesktop`. The tests share that folder, so order counts: the listed script is absent
 * while the table of refusals runs, and the last test puts a link in its place and removes it
 * again.
 */
import { mkdirSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { expect, it } from 'vitest';
import { TestDesktop } from '../desktop.fixture.ts';
import { registerPoseResourceProtocol } from './pose-resources.ts';

const desktop = new TestDesktop();
const detector = path.join(desktop.root, 'resources/pose/detector');
mkdirSync(detector, { recursive: true });
const model = 'pose_landmarker_full.task';
const script = 'vision_wasm_internal.js';
writeFileSync(path.join(detector, model), 'model');
writeFileSync(path.join(detector, 'other.js'), 'other');
writeFileSync(path.join(desktop.root, 'outside.js'), 'outside');
registerPoseResourceProtocol(desktop);

/**
 * Without a handler for the scheme all three values are undefined, which fails the comparisons.
 */
const ask = async (address: string, method = 'GET') => {
  const reply = await desktop.schemes.get('plrn-pose')?.(new Request(address, { method }));
  return [reply?.status, await reply?.text(), reply?.headers.get('access-control-allow-origin')];
};

it('serves a file of the detector to any page', async () => {
  expect(await ask(`plrn-pose://runtime/${model}`)).toEqual([200, 'model', '*']);
});

// `other.js` exists but isn't listed, while the script is listed but doesn't exist; both get the
// same answer.
it.each([
  [`plrn-pose://runtime/${model}`, 'HEAD'],
  [`plrn-pose://runtime/${model}`, 'POST'],
  [`plrn-pose://runtime/${model}?v=1`],
  [`plrn-pose://runtime/${model}#v`],
  [`plrn-pose://runtime/detector/${model}`],
  [`plrn-pose://other/${model}`],
  ['plrn-pose://runtime/pose%5Flandmarker_full.task'],
  ['plrn-pose://runtime/other.js'],
  [`plrn-pose://runtime/${script}`],
])('refuses %s %s', async (address, method?: string) => {
  expect(await ask(address, method)).toEqual([404, 'not found', '*']);
});

it('refuses a link that leads out of its folder', async () => {
  // The link has a listed name in the right folder, so the address passes and only the look at the
  // disk can refuse it.
  const link = path.join(detector, script);
  symlinkSync(path.join(desktop.root, 'outside.js'), link);
  expect((await ask(`plrn-pose://runtime/${script}`))[0]).toBe(404);
  rmSync(link);
});
