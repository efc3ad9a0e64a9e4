/*
 * Drives the client's pose calls with canned replies and checks both what they send and what they
 * make of the answers. The uploads have a client with a bridge of its own; the other cases use
 * recordedClient, whose answers must stand in the order of the requests. Several cases turn on the
 * split between tasks of the v2 route and older ones, and on which of the two the client asks
 * next.
 */
import { describe, expect, it } from 'vitest';
import type { PoseSubmitRequest } from '../pose/requests.ts';
import { createApiClient } from './create-client.ts';
import { recordedClient } from './recorded-client.fixture.ts';

const request: PoseSubmitRequest = {
  clientRequestId: 'r1',
  pricingKey: 'price',
  mode: 'image',
  modelId: 'image_nanoBanana2_1',
  customerAssetId: 'c1',
  count: 1,
  sizeTier: '2K',
  generationMode: 'standard',
  textPrompt: 'x',
  poseSources: [{ assetId: 'p1' }],
};
const newer = { ...request, modelId: 'image_gpt_2_5' };
const newerReceipt = {
  client_request_id: 'pose:r1',
  task_id: 'v2_1',
  model_id: 'image_gpt_2_5',
  query_path: '/client/generation-v2/tasks/v2_1',
  charged_points: '1.50',
};
const newerTask = {
  ...newerReceipt,
  success: true,
  terminal: true,
  status: 'completed',
  data: { status: 2, result_urls: ['https://cdn.example/a.png'] },
};

describe('submitting a pose run', () => {
  it('needs a price, except for the model that is never quoted', async () => {
    // The first answer is for the submit and the second for the query; the two rejected calls
    // above them in time must use up neither.
    const { client, requests } = recordedClient([200, newerReceipt], [200, newerTask]);
    await expect(client.submitPose({ ...request, pricingKey: ' ' })).rejects.toThrow('报价已失效，请重新确认');
    await expect(client.quotePose(newer)).rejects.toThrow('3.5 姿势任务请直接提交生成');
    expect(requests).toEqual([]);
    expect(await client.submitPose(newer)).toEqual({ mainTaskId: 'v2_1', chargedPoints: '1.50', queryRoute: 'v2' });
    // The request holds a pricingKey and a textPrompt as well, and neither may be sent for this
    // model.
    expect(Object.keys(requests[0]?.body as object).join(' ')).toBe(
      'clientRequestId mode modelId customerAssetId count sizeTier generationMode poseSources',
    );
    // The client remembers on which road the task runs.
    expect(await client.queryPoseTask('v2_1')).toMatchObject({
      status: 'completed',
      queryRoute: 'v2',
      chargedPoints: '1.50',
    });
    // The query was given no route, so the v2 address can only come from what the submit left
    // behind.
    expect(requests[1]?.call).toBe('GET /client/generation-v2/tasks/v2_1');
  });

  it('that the service hasn’t settled ends as a case to look up, after one request', async () => {
    // Three things make this reply unsettled rather than broken: it echoes the request id, its
    // task_id is null and its status is needs_reconcile.
    const unsettled = { client_request_id: 'pose:r1', task_id: null, status: 'needs_reconcile' };
    const { client, requests } = recordedClient([200, unsettled]);
    await expect(client.submitPose(request)).rejects.toMatchObject({
      status: 202,
      payload: unsettled,
      message: '正在恢复连接',
    });
    expect(requests).toHaveLength(1);
    // The single answer is repeated for each lookup. For r1 it is the unsettled run, hence null;
    // for r2 the echoed pose:r1 doesn't match, so the same reply is refused.
    expect(await client.findPoseTaskByRequest('r1')).toBeNull();
    await expect(client.findPoseTaskByRequest('r2')).rejects.toThrow('姿势任务回执无效');
  });
});

it('finds a lost submit by its request', async () => {
  const { client } = recordedClient([200, newerReceipt]);
  // The receipt has no status of its own. The lookup builds the view from 'submitted', which comes
  // out as queued.
  expect(await client.findPoseTaskByRequest('r1')).toMatchObject({
    mainTaskId: 'v2_1',
    status: 'queued',
    queryRoute: 'v2',
  });
});

// The depth map must cost nothing, and its price must be a decimal text: '0.00' passes, but the
// number 0 and the text '00' don't.
it.each([
  ['0.00', true],
  ['0.5', false],
  ['00', false],
  [0, false],
])('accepts a quote with %j points for the depth map: %s', async (depthPointsDue, isAccepted) => {
  const quote = {
    modelId: request.modelId,
    pricingKey: 'k',
    expiresAt: 't',
    estimatedGenerationPoints: '2',
    depthPointsDue,
  };
  const { client } = recordedClient([200, { data: quote }]);
  // A rejection is turned into its message, so that one expectation serves both outcomes.
  const outcome = await client.quotePose(request).catch((error: Error) => error.message);
  expect(outcome).toEqual(isAccepted ? quote : '姿势报价回执无效');
});

it('asks the pose route for a task that the generation route doesn’t know', async () => {
  const view = { mainTaskId: 't', resultAccessPath: '/x' };
  const { client, requests } = recordedClient([404, {}], [200, { data: view }]);
  expect(await client.queryPoseTask('t')).toEqual(view);
  expect(requests.map(({ call }) => call)).toEqual(['GET /client/generation/tasks/t', 'GET /client/pose/tasks/t']);
});

it('takes a refusal of the pose route for no task', async () => {
  // The refusal comes with status 200 and no mainTaskId, so only its content tells it from a task.
  const { client } = recordedClient([404, {}], [200, { success: false, message: '系统繁忙，请稍后重试' }]);
  await expect(client.queryPoseTask('t')).rejects.toThrow('系统繁忙');
});

describe('the pose history', () => {
  // The number sets the task id and the day of creation alike, so a higher number is a newer run.
  const entry = (id: number, fields: object = {}) => ({
    task_kind: 'pose',
    client_request_id: `pose:${id}`,
    task_id: `t${id}`,
    status: 2,
    created_at: `2026-01-0${id}`,
    ...fields,
  });

  it('joins the account’s history with the pose route’s list, each run once', async () => {
    // An image task in the account's history, which must not show up among the pose runs.
    const other = { ...entry(5), task_kind: 'image' };
    const items = [other, entry(1), entry(3, { model_id: 'image_gpt_2_5', task_id: 'v2_3', pose_mode: 'text' })];
    const { client, requests } = recordedClient(
      [200, { data: { items, total: 9 } }],
      [200, { data: { items: [{ mainTaskId: 't1', status: 'failed', createdAt: '2026-01-04' }], nextCursor: 'more' } }],
      [404, {}],
    );
    const first = await client.listPoseTasks();
    // The run t1 is in both lists and comes out once, as the pose route gave it: failed, not
    // completed. Its later creation puts it before v2_3.
    expect(first.items).toEqual([
      { mainTaskId: 't1', status: 'failed', createdAt: '2026-01-04' },
      expect.objectContaining({ mainTaskId: 'v2_3', mode: 'text', status: 'completed', count: 1, queryRoute: 'v2' }),
    ]);
    // Only the addresses of the second page matter here, so its outcome is dropped. The offset is
    // 3 because the account's page held three entries, the image task included, although just two
    // runs were shown.
    await client.listPoseTasks(first.nextCursor).catch(() => {});
    expect(requests.slice(2).map(({ call }) => call)).toEqual([
      'GET /account/history?limit=50&offset=3',
      'GET /client/pose/tasks?limit=20&cursor=more',
    ]);
  });

  it('ends with the account’s history where the pose route has no list', async () => {
    // The account's total of 1 is reached and the 404 closes the other list, so no cursor is left.
    const { client } = recordedClient([200, { data: { items: [entry(1)], total: 1 } }], [404, {}]);
    expect(await client.listPoseTasks()).toMatchObject({ items: [{ mainTaskId: 't1' }], nextCursor: '' });
  });

  it('refuses a damaged cursor of its own', async () => {
    const { client, requests } = recordedClient();
    // Behind the prefix stands %7B, a lone opening brace. It must be refused before either list is
    // asked.
    await expect(client.listPoseTasks('posehist:%7B')).rejects.toThrow('姿势历史游标无效');
    expect(requests).toEqual([]);
  });
});

// The allowed time runs from 1 to 300 seconds, both ends included.
it.each([
  [300, true],
  [301, false],
  [0, false],
])('accepts access to a result for %d seconds: %s', async (expiresInSeconds, isAccepted) => {
  const { client } = recordedClient([200, { data: { url: 'https://cdn.example/a?s=1', expiresInSeconds } }]);
  const access = client.getPoseResultAccess('t', 's');
  if (isAccepted) expect(await access).toMatchObject({ expiresInSeconds });
  else await expect(access).rejects.toThrow('姿势结果访问回执无效');
});

it('waits half a minute for a picture to be deleted, since the seller can do nothing else meanwhile', async () => {
  // The reply has to name the same asset and say deleted, or the call would fail despite the 200.
  const { client, requests } = recordedClient([200, { assetId: 'a', deleted: true }]);
  await client.deletePoseAsset('a');
  expect(requests).toMatchObject([{ call: 'DELETE /client/pose/assets/a', timeoutMs: 30_000 }]);
});

describe('a private pose picture', () => {
  const png = (size: number) => new File([new Uint8Array(size)], 'a.png', { type: 'image/PNG' });
  // Built directly, because the recorded client's bridge has no poseUploadAsset.
  const client = (accessToken: string) =>
    createApiClient({
      accessToken,
      network: {
        fetch,
        bridge: {
          // The bridge reports a size of 3 whatever it gets. A picture of 3 bytes therefore has a
          // fitting receipt and one of 4 bytes doesn't, while the name lost.png makes the bridge
          // itself fail.
          poseUploadAsset: async ({ kind, filename, mime }) => {
            if (filename === 'lost.png') throw new Error('PlatformAccountSessionError: SESSION_CALLBACK_FAILED');
            return { assetId: filename, kind: kind as 'depth', size: 3, mime, createdAt: 't' };
          },
        },
      },
    });

  // The third size is one byte over 20 MiB, and an empty file gets the same message. A JPEG is
  // refused as a depth map, though a customer picture may be one.
  it.each([
    ['', png(3), '请先登录后上传姿势素材'],
    ['own', png(0), '姿势图片不能超过 20 MiB'],
    ['own', png(20 * 1024 ** 2 + 1), '姿势图片不能超过 20 MiB'],
    ['own', new File(['abc'], 'a.jpg', { type: 'image/jpeg' }), '姿势图片格式不受支持'],
    ['own', png(4), '私有姿势上传回执无效'],
    ['own', new File(['abc'], 'lost.png', { type: 'image/png' }), '素材上传失败，请检查网络后重试'],
  ])('is refused', async (accessToken, file, message) => {
    await expect(client(accessToken).uploadPoseAsset('depth', file)).rejects.toThrow(message);
  });

  it('goes through the host', async () => {
    expect(await client('own').uploadPoseAsset('depth', png(3))).toMatchObject({ assetId: 'a.png', mime: 'image/png' });
    // With no type given, the ending .jfif has to be enough: the picture goes out as b.jpg with
    // the type image/jpeg.
    const ofTheWeb = new File(['abc'], 'b.jfif');
    const jpeg = { assetId: 'b.jpg', mime: 'image/jpeg' };
    expect(await client('own').uploadPoseAsset('customer', ofTheWeb)).toMatchObject(jpeg);
  });
});
