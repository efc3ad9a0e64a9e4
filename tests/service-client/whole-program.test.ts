/*
 * Takes the program once through signing in, uploading a photo and generating a picture, against a
 * service in this process. All of that happens before the first test; the tests then only examine
 * what it left behind, namely the service's records, the media it serves and the program's log
 * file. They don't depend on each other, but both need the setup to have reached a finished
 * picture.
 */
import { createHash } from 'node:crypto';
import { readFileSync } from 'node:fs';
import path from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type {} from '../../pages/core/base/desktop.ts';
import { mediaHost, type Service, startService } from '../../service/service.ts';
import { ImagePage } from '../images/image-page.ts';
import { launchProgram, type RunningProgram } from '../program/launch.ts';
import { until } from '../program/until.ts';

/**
 * Password and prompt are distinctive, so a hit in the log can only come from the sign-in or the
 * order.
 */
const password = 'Nur-fuer-mich-2718';
const prompt = '一双还没发布的红色联名款运动鞋';

let service: Service;
let program: RunningProgram;
let images: ImagePage;

beforeAll(async () => {
  service = await startService();
  service.state.taskMs = 500;
  // The account must have this password before the program signs in with it.
  service.state.account(1001).password = password;
  program = await launchProgram({ service });
  images = new ImagePage(program);

  await images.open(password);
  await program.page.getByRole('button', { name: '图片 1286.5 点' }).waitFor();

  // Addresses with a signature and failures are what a log likes to keep.
  service.faults.order({ path: '/storage/', kind: 'drop-request' });
  service.faults.order({ path: '/client/generation/tasks/', kind: 'error-after', status: 502 });
  await images.fill({ model: 'Ombrix2.0', count: 1, prompt, photo: 'shoe-white.jpg' });
  await images.generate();
  // Generation goes on after the button is pressed, so the tests may start only once pictures are
  // there.
  await until(images.pictures);
});
afterAll(() => service.stop());

/** What the host fetches, which takes media from public networks only. */
const download = (name: string) =>
  program.page.evaluate(async (url) => {
    const reply = await window.pelorin?.downloadBinary?.({ url });
    const bytes = new Uint8Array(reply?.bytes ?? []);
    const { width, height } = await createImageBitmap(new Blob([bytes]));
    const digest = new Uint8Array(await crypto.subtle.digest('SHA-256', bytes));
    return { width, height, digest: [...digest] };
  }, `https://${mediaHost}/${name}`);

test('a seller signs in, sees the balance, uploads a photo and gets a picture of it', async () => {
  const { uploads, tasks } = service.state.records;
  const photo = readFileSync(path.join(import.meta.dirname, '../../service/samples/shoe-white.jpg'));
  const digest = [...createHash('sha256').update(photo).digest()];
  // Equal digests mean that the stored upload has the same bytes as the sample on disk.
  expect(await download(uploads[0]?.path ?? '')).toMatchObject({ digest });
  expect(await download(`${tasks[0]?.id}-0.png`)).toMatchObject({ width: 1024, height: 1024 });
});

test('the log of that day holds no token, password, prompt or signature', async () => {
  const log = readFileSync(path.join(program.home, 'app-data/Pelorin-dev/api_debug_2_0_1.log'), 'utf8');
  // The paths must be in the log first. Otherwise an empty log would pass the checks below.
  for (const path of ['/account/login', '/client/upload/prepare', '/storage/', '/client/generation/submit']) {
    expect(log).toContain(path);
  }
  const secrets = [...service.state.records.sessions.map(({ token }) => token), password, prompt, 'Bearer '];
  // Filtering down to the strings that were found makes a failure name them.
  expect(secrets.filter((secret) => log.includes(secret))).toEqual([]);
  // The lookahead lets `signature=<redacted>` pass, while `signature=ab12` would match and fail.
  expect(log).not.toMatch(/signature=(?!<redacted>)/);
});
