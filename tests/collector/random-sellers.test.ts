/*
 * Lets 40 simulated sellers act at random on the real collector, page library and service, all in
 * one process without a browser. The page code reaches the collector and the cloud through a
 * stubbed `window.pelorin`, and `cloud` hands requests straight to the service. Each clearing
 * compares the cloud before and after with the batches known locally when the seller was asked.
 * Sellers share the service, the stub and the clock, so they run one after another.
 */
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { products, testCollector } from '../../host/collector/collector.fixture.ts';
import { saveLocalHotProductBatch } from '../../host/collector/save-batch.ts';
import { createCollectorLibrary } from '../../pages/collector/create-collector-library.ts';
import { libraryActions } from '../../pages/collector/library-actions.ts';
import { beginAccountScope } from '../../pages/core/base/account-scope.ts';
import { numbersOf } from '../../pages/core/tasks/numbers.fixture.ts';
import { type Service, startService } from '../../service/service.ts';

const address = '/client/hot-products';
const day = 86_400_000;
let service: Service;

beforeAll(async () => {
  service = await startService();
  // The session is entered by hand; its token is the one that `cloud` sends.
  service.state.records.sessions.push({ token: 'token', accountId: 1001, deviceId: 'd1', replaced: false });
  beginAccountScope({ access_token: 'token', actor_user_id: 1001 });
});
// The clock that the sellers moved forward and the stubbed `window` would otherwise outlast these
// tests.
afterAll(async () => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
  await service.stop();
});

async function cloud(method: string, path: string, body?: object) {
  const headers = { Authorization: 'Bearer token', 'Content-Type': 'application/json' };
  // A `Request` with GET must not have a body, so only POST gets one.
  const sent = method === 'POST' ? { method, headers, body: JSON.stringify(body) } : { method, headers };
  const reply = await service.answer(new Request(`https://api.pelorin.example${path}`, sent));
  return { status: reply.status, payload: await reply.json() };
}

const inCloud = () => (service.state.records.collected ?? []).map(({ clientBatchId }) => clientBatchId);

/** Does thirty things in any order. Gives how many batches he has cleared in the cloud. */
async function sell(seed: number): Promise<number> {
  // The same seed gives the same deeds, so a failure can be repeated.
  const random = numbersOf(seed);
  // Gives undefined for an empty list, which the callers handle.
  const oneOf = <Item>(list: readonly Item[]) => list[Math.floor(random() * list.length)];
  service.state.records.collected = [];
  const collector = testCollector(({ call, body }) => cloud(...(call.split(' ') as [string, string]), body));
  // Moves the status out of the body; anything but 200 counts as failed.
  const answer = ({ status, ...body }: { status: number }) => ({
    ok: status === 200,
    status,
    statusText: '',
    body: JSON.stringify(body),
  });
  vi.stubGlobal('window', {
    pelorin: {
      hotCollectorLocalRequest: async ({ method, path, body }: Record<string, string>) =>
        answer(await collector.page(method ?? '', path ?? '', body)),
      apiRequest: async ({ method = '', url = '' }) => {
        const { status, payload } = await cloud(method, url.slice(new URL(url).origin.length));
        return answer({ status, ...payload });
      },
    },
  });
  const library = createCollectorLibrary('token');
  // Explains a failure, and its length gives new batches their ids.
  const story = [`seller ${seed}`];
  let cleared = 0;

  const here = async () =>
    (await collector.library.readHotProductStore()).batches.map(({ client_batch_id }) => client_batch_id);

  async function clear(): Promise<void> {
    const before = inCloud();
    // Stays empty unless the confirmation is asked for, so clearing the cloud without asking fails
    // the check.
    let known: string[] = [];
    const actions = libraryActions(library, async () => {
      known = await here();
      return true;
    });
    await actions.clearFiltered();
    const gone = before.filter((id) => !inCloud().includes(id));
    const left = await here();
    // Here the same products go that the table has listed.
    const listed = known.filter((id) => !left.includes(id));
    story.push(`gone: ${gone}`);
    // More may vanish locally than in the cloud, as with batches never uploaded, but not the other
    // way round.
    expect(listed, story.join('\n')).toEqual(expect.arrayContaining(gone));
    cleared += gone.length;
  }

  const deeds: Record<string, () => unknown> = {
    'collects without a connection': () =>
      saveLocalHotProductBatch(collector, { batch_id: `${story.length}`, items: products(3) }),
    'sends what waits': async () => {
      const { batches } = await collector.library.readHotProductStore();
      const waiting = oneOf(batches.filter(({ cloud_sync_status }) => cloud_sync_status === 'pending'));
      // With nothing pending this deed does nothing.
      if (waiting) await collector.page('POST', `${address}/batches/${waiting.batch_id}/cloud-sync`);
    },
    'collects on another computer': () =>
      cloud('POST', `${address}/batches`, { client_batch_id: `other ${story.length}`, products: products(2) }),
    'comes back the next day': () => vi.setSystemTime(Date.now() + day),
    'chooses other days': () =>
      library.setFilters({ timeRange: oneOf(['today', 'yesterday', '7d', '30d'] as const) ?? '7d' }),
    'reads the table': () => library.loadLibrary(),
    clears: clear,
  };
  for (let count = 0; count < 30; count++) {
    const [name = '', act] = oneOf(Object.entries(deeds)) ?? [];
    // Noted before acting, so the story names the deed that failed and its length differs for each
    // deed.
    story.push(name);
    await act?.();
  }
  return cleared;
}

test('sellers with random hands clear nothing in the cloud that the table has not listed', async () => {
  let cleared = 0;
  for (let seed = 0; seed < 40; seed++) cleared += await sell(seed);
  // Without enough real clearings the check inside `clear` would prove nothing.
  expect(cleared).toBeGreaterThan(100);
});
