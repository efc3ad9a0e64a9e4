/*
 * Runs the registered upload against a real HTTP server on a local port, while a faked clock lets
 * minutes pass on command. `answer` decides how the server treats the next request and
 * `isSignedIn` whether the account still holds; both are shared and must be set before `upload()`
 * is called.
 */
import http, { type RequestListener } from 'node:http';
import type { AddressInfo } from 'node:net';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { poseOperations } from '../../bridge/pose.ts';
import { TestDesktop } from '../desktop.fixture.ts';
import type { Host } from '../host.ts';
import { registerPose } from './register-pose.ts';

const minute = 60_000;
/** Far more than a connection holds on its way. */
const photo = new Uint8Array(20 * 1024 ** 2);
let server: http.Server;
let answer: RequestListener;
let isSignedIn: boolean;

beforeEach(async () => {
  // Only these two are faked. Whatever else the sockets and streams wait for goes on in real time.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  isSignedIn = true;
  // `answer` is looked up at each request, so a test can change it without a new server.
  server = http.createServer((request, reply) => answer(request, reply));
  await new Promise<void>((listening) => server.listen(0, '127.0.0.1', listening));
});
afterEach(() => {
  vi.useRealTimers();
  server.closeAllConnections();
  server.close();
});

/** What the page hands over for its account. */
function upload(): Promise<unknown> {
  let uploading: Promise<unknown> | undefined;
  const assertCurrent = () => {
    if (!isSignedIn) throw new Error('SESSION_STALE');
  };
  const host = {
    platform: new TestDesktop(),
    settings: { cloudApiBaseUrl: `http://127.0.0.1:${(server.address() as AddressInfo).port}` },
    serveForAccount(operation: unknown, handler: (...args: unknown[]) => Promise<unknown>) {
      // `registerPose` registers several operations; only the upload is run, and at once, so
      // `uploading` is set when it returns.
      if (operation !== poseOperations.poseUploadAsset) return;
      const request = { kind: 'customer', mime: 'image/png', filename: '模特.png', bytes: photo };
      uploading = handler({ accessToken: 'token', assertCurrent }, request);
    },
  };
  registerPose(host as unknown as Host);
  return uploading ?? Promise.reject(new Error('nobody uploads'));
}

test('a photo that a sign-out leaves behind is given up, and a line that stands still; a slow one brings it', async () => {
  answer = (request) => void request.once('data', () => (isSignedIn = false)).resume();
  await expect(upload()).rejects.toThrow();

  isSignedIn = true;
  // The server stops reading after the first piece, then the clock jumps by the whole limit of
  // 120,000 ms with nothing moving.
  answer = (request) => void request.once('data', () => request.pause() && vi.advanceTimersByTime(2 * minute));
  await expect(upload()).rejects.toThrow('aborted');

  const receipt = { assetId: 'a-1', kind: 'customer', size: photo.length, mime: 'image/png', createdAt: 'today' };
  answer = async (request, reply) => {
    // The steps add up to three minutes, more than the limit, yet each is small: a piece of 65,536
    // bytes moves the clock by 562.5 ms. It passes only because moving data restarts the timer.
    for await (const piece of request) vi.advanceTimersByTime((3 * minute * piece.length) / photo.length);
    reply.end(JSON.stringify(receipt));
  };
  expect(await upload()).toEqual(receipt);
});
