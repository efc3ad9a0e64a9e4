/*
 * Pins down what the client concludes about a request whose reply was lost, using a recorded
 * client that gives prepared answers and keeps the calls made. The cases start from one valid
 * answer or history entry and change a few fields, so each row shows which field decides. The
 * lookup route comes first, then the history that is read after a 404, then films with their own
 * routes, and last the input that is refused before any call. Checking the calls matters as much
 * as checking the results, because a wrong fallback could still produce a plausible result.
 */
import { describe, expect, it } from 'vitest';
import type { Fields } from '../../base/read-first.ts';
import { recordedClient } from '../client/recorded-client.fixture.ts';

/**
 * A complete accepted answer. The colon of task id 't:1' is percent-encoded in its query path, and
 * the path has to match in exactly that form.
 */
const answer = {
  lookup_contract_version: 1,
  success: true,
  found: true,
  client_request_id: 'r1',
  generation_route: 'legacy',
  can_resubmit: false,
  retry_after_seconds: 0,
  recovery_state: 'accepted',
  model_id: 'image_gpt',
  task_id: 't:1',
  query_path: '/client/generation/tasks/t%3A1',
};
/**
 * Every state other than accepted must carry null for both task fields. A waiting time is allowed
 * here, whereas an accepted answer must have 0.
 */
const without = { task_id: null, query_path: null, retry_after_seconds: 4 };

describe('the service’s answer about a lost request', () => {
  // The row for `not_found` also clears the model, since an answer that found nothing may not name
  // one.
  it.each<[state: Fields, result: unknown]>([
    [{}, { kind: 'accepted', source: 'lookup', taskId: 't:1', modelId: 'image_gpt', queryPath: answer.query_path }],
    [
      { ...without, recovery_state: 'rejected' },
      { kind: 'rejected', source: 'lookup' },
    ],
    [
      { ...without, recovery_state: 'accepting' },
      { kind: 'accepting', source: 'lookup', retryAfterSeconds: 4 },
    ],
    [
      { ...without, recovery_state: 'not_found', found: false, model_id: null },
      { kind: 'unresolved', source: 'lookup', reason: 'not_found', retryAfterSeconds: 4 },
    ],
  ])('%j is understood', async (state, result) => {
    const { client, requests } = recordedClient([200, { ...answer, ...state }]);
    expect(await client.lookupOriginalGenerationRequest('r1', 7, 'image_gpt')).toEqual(result);
    expect(requests.map(({ call }) => call)).toEqual(['GET /client/generation/requests/r1']);
  });

  // Each row breaks one agreement between fields: a waiting time of 2 beside an accepted task, an
  // unencoded colon in the path, a rejected state that still has its task, or a `not_found` that
  // still names the model. The last row has a state that is not known at all.
  it.each<[broken: Fields]>([
    [{ can_resubmit: true }],
    [{ client_request_id: 'r2' }],
    [{ retry_after_seconds: 2 }],
    [{ model_id: 'image_nanoBanana2' }],
    [{ task_id: 'v2_1', query_path: '/client/generation/tasks/v2_1' }],
    [{ query_path: '/client/generation/tasks/t:1' }],
    [{ recovery_state: 'rejected' }],
    [{ ...without, recovery_state: 'not_found', found: false }],
    [{ ...without, recovery_state: 'lost' }],
  ])('%j proves nothing', async (broken) => {
    const { client } = recordedClient([200, { ...answer, ...broken }]);
    // The error carries status 200 because the HTTP call itself succeeded; only the content was
    // unusable.
    await expect(client.lookupOriginalGenerationRequest('r1', 7, 'image_gpt')).rejects.toMatchObject({
      status: 200,
      payload: { code: 'invalid_generation_lookup_contract' },
      message: '原任务回执无效，请稍后恢复',
    });
  });

  it('that fails is passed on; the history isn’t asked', async () => {
    const { client, requests } = recordedClient([500, {}]);
    await expect(client.lookupOriginalGenerationRequest('r1', 7, 'image_gpt')).rejects.toMatchObject({ status: 500 });
    // One request in all: a 500 does not lead to the history, unlike the 404 used further down.
    expect(requests).toHaveLength(1);
  });
});

/**
 * An entry that passes every check: right request and account, a legacy task id, the workspace
 * that belongs to image_gpt, and one output.
 */
const entry = {
  client_request_id: 'r1',
  actor_user_id: 7,
  task_id: 't1',
  model_id: 'image_gpt',
  workspace: 'poster',
  output_count: 1,
  status: 'running',
};
/**
 * Exactly one full page of entries for another request, so the scan has to go on to offset 200.
 */
const others = Array(200).fill({ ...entry, client_request_id: 'r2' });

describe('where the service can’t look a request up, the history', () => {
  // The leading 404 sends the client on to the history. Its call is cut off by slice(1), so
  // `calls` holds history reads alone.
  const search = async (...pages: unknown[]) => {
    const answers = pages.map((data) => [200, { data }] as const);
    const { client, requests } = recordedClient([404, {}], ...answers);
    const result = await client.lookupOriginalGenerationRequest('r1', 7, 'image_gpt');
    return { result, calls: requests.slice(1).map(({ call }) => call) };
  };

  it('finds it on a later page', async () => {
    // After the first page the offset is 200, below the total of 201, so a second page is read.
    // There the entry of account 8 shares the request id but causes no conflict, because both ids
    // must match.
    const found = await search(
      { items: others, total: 201 },
      { items: [entry, { ...entry, actor_user_id: 8 }], total: 202 },
    );
    expect(found.result).toEqual({
      kind: 'accepted',
      source: 'history',
      taskId: 't1',
      modelId: 'image_gpt',
      queryPath: '/client/generation/tasks/t1',
      record: entry,
    });
    expect(found.calls).toEqual([
      'GET /account/history?limit=200&offset=0',
      'GET /account/history?limit=200&offset=200',
    ]);
  });

  // The third column is the number of history reads expected, one unless given. A page of 201
  // entries is refused for exceeding the limit of 200, although the wanted entry is in it. With a
  // total of 5000 the scan stops after its fifth page, at offset 1000.
  it.each<[page: unknown, reason: string, pages?: number]>([
    [{ items: [{ ...entry, output_count: 2 }], total: 1 }, 'conflict'],
    [{ items: [{ ...entry, workspace: 'multi_image' }], total: 1 }, 'conflict'],
    [{ items: [entry, entry], total: 2 }, 'conflict'],
    [{ items: [{ ...entry, status: 'Reserving' }], total: 1 }, 'no_task_id'],
    [{ items: [{ ...entry, task_id: 'v2_1' }], total: 1 }, 'no_task_id'],
    [{ items: [], total: 0 }, 'not_found'],
    [{ items: [{ ...entry, actor_user_id: '7' }], total: 1 }, 'not_found'],
    [{ items: [], total: 500 }, 'scan_incomplete'],
    [{ items: [...others, entry], total: 201 }, 'scan_incomplete'],
    [{ items: others, total: 5000 }, 'scan_incomplete', 5],
  ])('leaves it open: case %#, %s', async (page, reason, pages = 1) => {
    const { result, calls } = await search(page);
    // The wait of 3 seconds is fixed for results from the history, whatever the reason.
    expect(result).toEqual({ kind: 'unresolved', source: 'history', reason, retryAfterSeconds: 3 });
    expect(calls).toHaveLength(pages);
  });
});

describe('a lost film', () => {
  // The workspace 'video' is accepted for a model of any kind, so only the model id has to fit the
  // request.
  const film = { ...entry, workspace: 'video', model_id: 'video_google_omni' };
  const lookUp = async (model: string, ...replies: (readonly [number, unknown])[]) => {
    const { client, requests } = recordedClient(...replies);
    const result = await client.lookupOriginalGenerationRequest('r1', 7, model);
    return { result, calls: requests.map(({ call }) => call) };
  };

  it('is found in the history where the service can’t look it up', async () => {
    const { result } = await lookUp(film.model_id, [404, {}], [200, { data: { items: [film], total: 1 } }]);
    expect(result).toMatchObject({ kind: 'accepted', taskId: 't1' });
  });

  it('of moved motion is looked for in the history alone, and leads to its own route', async () => {
    const moved = { ...film, model_id: 'motion_transfer' };
    const { result, calls } = await lookUp('motion_transfer', [200, { data: { items: [moved], total: 1 } }]);
    // No lookup call precedes the history read for this model.
    expect(calls).toEqual(['GET /account/history?limit=200&offset=0']);
    expect(result).toMatchObject({ queryPath: '/client/generation/video-runninghub-motion/tasks/t1' });
  });

  it('of MiniMax H3 is looked up on the v2 route', async () => {
    // The waiting time is taken out because an answer on this route is read without one; the
    // result must still be accepted.
    const { retry_after_seconds: _, ...rest } = answer;
    const queryPath = '/client/generation-v2/tasks/v2_1';
    const known = { generation_route: 'v2', model_id: 'video_minimax_h3', task_id: 'v2_1', query_path: queryPath };
    const { result, calls } = await lookUp('video_minimax_h3', [200, { ...rest, ...known }]);
    expect(calls).toEqual(['GET /client/generation-v2/requests/r1']);
    expect(result).toMatchObject({ kind: 'accepted', taskId: 'v2_1', queryPath });
  });
});

// Each row breaks one rule: a control character, 121 characters where 120 are allowed, a reserved
// prefix, a leading space, account 0, and a model of blanks.
it.each<[id: string, account: number, model: string]>([
  ['a\nb', 7, 'm'],
  ['a'.repeat(121), 7, 'm'],
  ['v2bill_1', 7, 'm'],
  [' r1', 7, 'm'],
  ['r1', 0, 'm'],
  ['r1', 7, ' '],
])('asks nothing about %j of account %d and model %j', async (id, account, model) => {
  const { client, requests } = recordedClient();
  await expect(client.lookupOriginalGenerationRequest(id, account, model)).rejects.toThrow(
    '原请求、账号或模型标识无效',
  );
  // The refusal has to come before the first call, so the list of requests stays empty.
  expect(requests).toEqual([]);
});
