/*
 * Checks the v2 generation methods through a whole client, looking at both the outcome and the
 * requests that went out. The scripted replies come from `recordedClient`; the timeout test
 * instead builds a client over a network that never answers.
 */
import { describe, expect, it, onTestFinished, vi } from 'vitest';
import { createApiClient } from './create-client.ts';
import { recordedClient } from './recorded-client.fixture.ts';

const form = {
  model: 'image_gpt_2_5',
  business_mode: 'domestic',
  workspace: 'poster',
  client_request_id: 'r1',
  prompt: '一双鞋',
  output_count: 1,
  aspect_ratio: '1:1',
};
const accepted = {
  success: true,
  model_id: 'image_gpt_2_5',
  client_request_id: 'r1',
  task_id: 'v2_1',
  query_path: '/client/generation-v2/tasks/v2_1',
  terminal: false,
  status: 'submitted',
  data: { status: 0 },
};

describe('submitting', () => {
  it('hands over a copy of exactly what leaves, before it leaves', async () => {
    const { client, requests } = recordedClient([200, accepted]);
    const notes: unknown[] = [];
    // The request count is read inside the callback, so the 0 expected below proves that nothing
    // had left by then. The spread keeps the body as it was at that moment.
    const reply = await client.submitGenerationV2(form, (body) => notes.push(requests.length, { ...body }));
    expect(reply).toEqual(accepted);
    expect(notes).toEqual([0, requests[0]?.body]);
  });

  // A page that can't store its record throws from the callback, and that has to stop the post: a
  // request without a record couldn't be traced later.
  it('sends nothing when the request could not be recorded', async () => {
    const { client, requests } = recordedClient([200, accepted]);
    const full = () => {
      throw new Error('磁盘空间不足');
    };
    await expect(client.submitGenerationV2(form, full)).rejects.toThrow('磁盘空间不足');
    expect(requests).toEqual([]);
  });

  // The receipt names `r2` while `r1` was sent. The single recorded request shows that a failed
  // check doesn't lead to a second submit.
  it('refuses the receipt of another request, after one request', async () => {
    const { client, requests } = recordedClient([200, { ...accepted, client_request_id: 'r2' }]);
    await expect(client.submitGenerationV2(form)).rejects.toThrow('请保留原请求标识并恢复查询');
    expect(requests).toHaveLength(1);
  });
});

it.each([
  ['quoteGenerationV2', 30_000],
  ['submitGenerationV2', 1_200_000],
] as const)('%s gives up on a connection that hangs in silence, after %d ms', async (method, patience) => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  onTestFinished(() => void vi.useRealTimers());
  // The bridge's promise never settles, so the client's own timer is the one thing that can end
  // the call.
  const network = { bridge: { apiRequest: () => new Promise<never>(() => {}) }, fetch };
  const failed = vi.fn();
  createApiClient({ baseUrl: 'https://service.example', network })[method](form).catch(failed);
  // For the quote this stops at 29,999 ms, still pending; the next millisecond reaches the 30
  // seconds set by `limitedTo(30)`.
  await vi.advanceTimersByTimeAsync(patience - 1);
  expect(failed).not.toHaveBeenCalled();
  await vi.advanceTimersByTimeAsync(1);
  expect(failed).toHaveBeenCalledWith(expect.objectContaining({ payload: { code: 'request_timeout' } }));
});

// Status 0 means that no reply arrived, so the read is repeated once. A 503 is an answer, if a bad
// one, and ends after one request.
it.each([
  [0, 2],
  [503, 1],
])('reads the capabilities again only when no answer came: status %d, %d requests', async (status, count) => {
  const { client, requests } = recordedClient([status, {}]);
  await expect(client.getGenerationV2Capabilities()).rejects.toMatchObject({ status });
  expect(requests.map(({ call, timeoutMs }) => [call, timeoutMs])).toEqual(
    Array(count).fill(['GET /client/generation-v2/capabilities?image_contract=gpt25_direct_submit_v1', 12_000]),
  );
});

it('asks each route for its own tasks', async () => {
  const { client, requests } = recordedClient([200, accepted], [200, { status: 1 }]);
  await client.queryTask('v2_1', 'v2', 'image_gpt_2_5');
  await client.queryTask('t1');
  // `t1` is refused as a v2 task before sending, which is why the list below holds two calls and
  // not three.
  await expect(client.queryTask('t1', 'v2')).rejects.toThrow();
  expect(requests.map(({ call }) => call)).toEqual([
    'GET /client/generation-v2/tasks/v2_1',
    'GET /client/generation/tasks/t1',
  ]);
});
