/*
 * Checks that an order pressed while the service can't be reached costs nothing, and that pressing
 * again with a connection costs exactly one charge. Each test has its own folder, service and
 * client. An entry of `pages` prepares one page's work up to the paying press and returns that
 * press, which the test calls twice, first under `withoutConnection`. The last test goes through
 * the host's proxy directly and looks at how it reports a refused certificate.
 */
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { httpFetch } from '../../host/cloud/http-client.ts';
import { performApiRequest } from '../../host/cloud/request-proxy.ts';
import type { ApiClient } from '../../pages/core/api/client/create-client.ts';
import { beginAccountScope } from '../../pages/core/base/account-scope.ts';
import { memoryStorage } from '../../pages/core/tasks/store/memory-storage.fixture.ts';
import { createPresenterWork } from '../../pages/presenter/presenter-work.ts';
import { createToolJournal } from '../../pages/toolbox/tool-journal.ts';
import { createVideoToolsWork } from '../../pages/toolbox/video-tools-work.ts';
import { type Service, startService } from '../../service/service.ts';
import { withoutConnection } from './service-fetch.ts';
import { signedInClient } from './signed-in-client.ts';

let folder: string;
let service: Service;
let apiClient: ApiClient;

beforeEach(async () => {
  folder = await mkdtemp(path.join(tmpdir(), 'without-connection-'));
  service = await startService({ folder });
  service.state.taskMs = 0;
  apiClient = await signedInClient(service);
});
afterEach(async () => {
  // Ends the account scope that a test has begun, so the next one doesn't start inside it.
  beginAccountScope(null);
  await service.stop();
  await rm(folder, { recursive: true });
});

const session = { access_token: 't', actor_user_id: 1001 };
/**
 * The pause ignores the time asked for and lasts 5 ms, so repeated looks at a task don't slow the
 * test.
 */
const clock = { now: Date.now, pause: () => pause(5) };
const film = () => new File([new Uint8Array(32)], 'film.mp4', { type: 'video/mp4' });

/** Each gives the press that pays. */
const pages: Record<string, () => Promise<() => Promise<unknown>>> = {
  // Preparation runs while the service is still reachable. Only the returned press meets the
  // missing connection.
  async 数字人口播() {
    const store = memoryStorage();
    const parts = { store, now: Date.now, upload: vi.fn(), copyText: async () => {}, announceQuotaChange() {} };
    const page = () => ({ session, confirm: async () => true });
    const work = createPresenterWork({ account: beginAccountScope(session), apiClient, parts, page });
    await work.loadOptions();
    work.change({ script: '出门也能喝一杯鲜榨果汁。' });
    // Handed out without its object, so this method must work without `this`.
    return work.submitAudioBatch;
  },

  async 视频处理() {
    const account = beginAccountScope(session);
    const journal = createToolJournal(memoryStorage(), 'journal');
    const work = createVideoToolsWork({ account, apiClient, journal, clock, onTaskSettled() {} });
    // The file has to be chosen before anything can be submitted.
    await work.chooseFile(film());
    return () => work.submit('erase_standard', 'source');
  },
};

test.each(Object.keys(pages))(
  '%s: an order pressed without a connection, then with one, is paid for once',
  async (name) => {
    // Both presses come from the same work object, so the second one meets whatever state the
    // failed first one left.
    const press = await pages[name]?.();
    await withoutConnection(service, async () => press?.());
    // Without this look in between, a charge from the first press and none from the second would
    // also add up to one.
    expect(service.state.records.charges).toEqual([]);
    await press?.();
    expect(service.state.records.charges).toHaveLength(1);
  },
);

test('an order stays here when the certificate of the service isn’t trusted', async () => {
  const url = `https://127.0.0.1:${service.port}/client/generation-v2/submit`;
  const platform = { folder: () => folder, flushPageStorage: async () => {} };
  // The proxy doesn't reject here but answers with status 0. `neverLeft` tells the caller that the
  // order was not sent, unlike a reply that got lost.
  const reply = await performApiRequest({ url, method: 'POST', body: '{}' }, platform, httpFetch);
  expect(reply).toMatchObject({ status: 0, neverLeft: true });
});
