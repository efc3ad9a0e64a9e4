/*
 * Tests a running service through real requests, from sign-in and uploads to faults made on
 * purpose. All tests share one folder and one service and run in order, so records left by one are
 * there for the next. The upload test stops the service and puts a restarted one in its place,
 * which the later tests then use. Tests that need an account sign in again for a token of their
 * own.
 */
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { ask } from './ask.ts';
import { type Service, startService } from './service.ts';

let folder: string;
let service: Service;

beforeAll(async () => {
  folder = await mkdtemp(path.join(tmpdir(), 'service-test-'));
  service = await startService({ folder });
});
// The service stops first, so that it no longer uses the folder when that is removed.
afterAll(async () => {
  await service.stop();
  await rm(folder, { recursive: true });
});

const signIn = async (deviceId: string) => {
  const body = { username: 'demo', password: 'pelorin', device_id: deviceId };
  const { json } = await ask(service, '/account/login', { body });
  return (json as { data: { access_token: string } }).data.access_token;
};

test('a second device ends the first one’s sign-in', async () => {
  const first = await signIn('a');
  const second = await signIn('b');
  // The first token is tried only after the second sign-in, since that is what ends it.
  const refused = await ask(service, '/account/session/check', { token: first });
  expect([refused.status, refused.json]).toEqual([401, { detail: '账号已在其他设备登录，本设备已下线' }]);
  expect((await ask(service, '/account/session/check', { token: second })).status).toBe(200);
});

test('an upload comes back byte for byte, also after a restart', async () => {
  const token = await signIn('a');
  // Holds values that are not valid text, such as ff, so a conversion to a string on the way would
  // show.
  const bytes = Buffer.from('89504e470d0a1a0a00ff', 'hex');
  const prepare = { filename: '商品.png', contentType: 'image/png', size: bytes.length, kind: 'product' };
  const { uploadUrl, objectKey } = (
    (await ask(service, '/client/upload/prepare', { token, body: prepare })).json as {
      data: { uploadUrl: string; objectKey: string };
    }
  ).data;
  const put = async (address: string, type: string) =>
    (await ask(service, address, { method: 'PUT', bytes, type })).status;
  // The first try has a spoiled signature and the second a content type other than the prepared
  // one. Neither uses up the prepared upload, so the third still succeeds.
  expect(await put(`${uploadUrl}0`, 'image/png')).toBe(403);
  expect(await put(uploadUrl, 'image/jpeg')).toBe(403);
  expect(await put(uploadUrl, 'image/png')).toBe(200);
  const done = await ask(service, '/client/upload/complete', { token, body: { objectKey } });
  const { url } = (done.json as { data: { url: string } }).data;

  // Starting again on the same folder proves that the bytes are read from disk and that the
  // address outlives the process.
  await service.stop();
  service = await startService({ folder });
  expect((await ask(service, url)).bytes).toEqual(bytes);
});

test('every finished film and picture is found under the path that the history names for it', async () => {
  const token = await signIn('a');
  const output = { width: 64, height: 64, rows: 1, cols: 1 };
  // The account must be the one that demo signs in to, or its history would not list these tasks.
  const kind = {
    accountId: 1001,
    model: '',
    businessMode: 'domestic',
    body: {},
    points: 1,
    outcome: 'complete',
  } as const;
  // Times at the very start of the epoch let the tasks count as finished without any waiting.
  const times = { createdAt: 1, decidedAt: 1, readyAt: 1 };
  const routes = ['legacy', 'motion', 'canvas', 'presenter-video'] as const;
  // The tasks go straight into the records, one for each route, without being ordered through the
  // routes themselves.
  service.state.records.tasks.push(
    ...routes.map((route) => ({
      ...{ ...kind, ...times, route, workspace: route, outputs: [output] },
      ...{ id: `of-${route}`, clientRequestId: `request-${route}` },
    })),
  );
  const listed = (await ask(service, '/account/history?limit=4', { token })).json as {
    data: { items: { query_path: string }[] };
  };
  // Asks under the paths just as the history gives them, so a path that leads nowhere fails the
  // test.
  const replies = await Promise.all(listed.data.items.map((item) => ask(service, item.query_path, { token })));
  expect(replies.map(({ json }) => (json as { data: { result_urls: string[] } }).data.result_urls?.length)).toEqual(
    routes.map(() => 1),
  );
});

test('a dropped reply leaves its effect behind', async () => {
  const token = await signIn('a');
  service.faults.order({ path: '/client/tickets', method: 'POST', kind: 'drop-reply' });
  const body = { type: 'other', title: '问题', content: '说明' };
  await expect(ask(service, '/client/tickets', { token, body })).rejects.toThrow();
  // The client saw an error, yet the ticket exists, so the fault strikes after the handler has
  // done its work. The exact list also means that no earlier test may leave a ticket.
  expect(service.state.records.tickets.map((ticket) => ticket.title)).toEqual(['问题']);
});

test('what was to be held is let go also when its request comes after that, and later orders hold again', async () => {
  // What the service answers does not matter here, only that a reply arrives.
  const replied = () => ask(service, '/storage/none').then(() => 'replied');
  // A reply that is still open after 50 ms loses the race and counts as held.
  const isHeld = (reply: Promise<string>) => Promise.race([reply, new Promise((go) => setTimeout(go, 50, 'held'))]);
  service.faults.order({ path: '/storage/', kind: 'late', ms: 20 });
  service.faults.order({ path: '/storage/', kind: 'hold-reply', times: 2 });
  const underWay = replied();
  // The list falls from two orders to one when the first request has taken the late one. Only then
  // is the release sent, while that request is still on its way to the hold.
  await expect.poll(() => service.faults.list().length, { interval: 1 }).toBe(1);
  service.faults.release();
  expect([await underWay, await replied()]).toEqual(['replied', 'replied']);

  // An order given after the release must hold again: the release covers what was ordered before
  // it, not what follows.
  service.faults.order({ path: '/storage/', kind: 'hold-reply' });
  const later = replied();
  expect(await isHeld(later)).toBe('held');
  service.faults.release();
  expect(await later).toBe('replied');
});
