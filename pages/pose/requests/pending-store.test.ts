/*
 * Checks the life of a paid request: written down before it is sent, kept while its fate is
 * unknown, and dropped once the service is known not to have it. The fake service takes one answer
 * for the submission and one for the look-up by request id, and most cases compare the resulting
 * message and stored status. Storage and account are new for each test.
 */
import { beforeEach, expect, it } from 'vitest';
import type { PoseCapabilities } from '../../core/api/pose/requests.ts';
import type { PoseTaskView } from '../../core/api/pose/task-view.ts';
import { beginAccountScope } from '../../core/base/account-scope.ts';
import { ApiRequestError, transportError } from '../../core/base/request-errors.ts';
import { memoryStorage } from '../../core/tasks/store/memory-storage.fixture.ts';
import { createPosePendingStore } from './pending-store.ts';
import type { PoseRequestInput } from './request-body.ts';

/**
 * The smallest offer that the input below fits, so the draft itself gives no reason for a refusal.
 */
const option = { generationMode: 'standard', sizeTier: '1K', aspectRatios: ['1:1'], countValues: [1] } as const;
const capabilities: PoseCapabilities = {
  mode: 'image',
  models: ['image_gpt_2_5', 'image_gpt'].map((modelId) => ({ modelId, displayName: modelId, options: [option] })),
};
const input: PoseRequestInput = {
  mode: 'image',
  modelId: 'image_gpt_2_5',
  customerAssetId: 'photo',
  count: 1,
  sizeTier: '1K',
  generationMode: 'standard',
  aspectRatio: '1:1',
  conditionKind: 'mannequin',
  poseSources: [{ templateId: 't1' }],
};
/**
 * Pads the number to a well-formed UUID: 1 ends in 000000000001.
 */
const idOf = (number: number) => `00000000-0000-4000-8000-${String(number).padStart(12, '0')}`;
const id = idOf(1);
const refusal = (status: number, payload: object = {}) => new ApiRequestError(status, payload, `refused ${status}`);
/**
 * Status 0 stands for a reply that didn't arrive, which leaves open whether the request did.
 */
const lost = () => new ApiRequestError(0, { code: 'network_error' }, 'lost');
/**
 * The look-up's way of saying that the service doesn't know the request.
 */
const unknown = () => refusal(404);

const key = 'pose:pending:actor-7';
let storage = memoryStorage();
beforeEach(() => {
  storage = memoryStorage();
  beginAccountScope({ actor_user_id: 7 });
});

/** A service that answers the submission and the look-up as told; errors are thrown. */
function storeWith(submission: unknown, lookUp: unknown = unknown()) {
  const sent: string[] = [];
  const give = (answer: unknown) => {
    // An answer that is an error is thrown, so one table can hold both replies and failures.
    if (answer instanceof Error) throw answer;
    return answer;
  };
  const api = {
    submitPose: async ({ clientRequestId }: { clientRequestId: string }) => {
      // Written down before it leaves.
      expect(storage.getItem(key)).toContain(clientRequestId);
      // Counts the attempts that reach the service, whatever the answer turns out to be.
      sent.push(clientRequestId);
      return give(submission) as never;
    },
    findPoseTaskByRequest: async () => give(lookUp) as PoseTaskView | null,
  };
  return { sent, store: createPosePendingStore({ accountScope: 'actor-7', storage, api }) };
}

/**
 * Turns success and failure into a plain string that a table can hold.
 */
const outcomeOf = (work: Promise<unknown>) =>
  work.then(
    () => 'taken',
    ({ message }) => message,
  );

// The columns are the answer to the submission, the answer to the look-up, the expected message
// and the status left in storage. A refusal counts only once the look-up confirms it. For 402, an
// unknown request is dropped, a lost look-up leaves it open, and a found task turns it into an
// accepted one. No status means that the record is gone.
it.each([
  ['a receipt', { mainTaskId: 'v2_1', chargedPoints: '1.5' }, unknown(), 'taken', 'accepted'],
  ['no reply', lost(), unknown(), 'lost', 'submit_unknown'],
  [
    'no connection',
    transportError('network_error', { neverLeft: true }),
    lost(),
    '服务器连接失败，请稍后重试',
    undefined,
  ],
  ['a server at fault', refusal(502), unknown(), 'refused 502', 'submit_unknown'],
  ['a receipt without a task', {}, unknown(), '提交回执缺少任务标识', 'submit_unknown'],
  ['invalid fields', refusal(422), unknown(), 'refused 422', undefined],
  [
    'invalid fields of a task that has a name',
    refusal(422, { task_id: 'v2_1' }),
    lost(),
    'refused 422',
    'submit_unknown',
  ],
  ['too few points', refusal(402), unknown(), 'refused 402', undefined],
  ['a refusal, though it can not be asked again', refusal(402), lost(), 'refused 402', 'submit_unknown'],
  [
    'a refusal, though the service has the task',
    refusal(402),
    { mainTaskId: 'v2_1', subTasks: [] },
    'taken',
    'accepted',
  ],
  ['a new price', refusal(409, { code: 'QUOTE_CHANGED' }), unknown(), '正在恢复连接', 'submit_unknown'],
])('after %s', async (_what, submission, lookUp, outcome, status) => {
  const { store, sent } = storeWith(submission, lookUp);
  expect(await outcomeOf(store.submitDirect({ ...input, clientRequestId: id }, capabilities))).toBe(outcome);
  expect(store.find(id)?.status).toBe(status);
  // Whatever is still on record blocks a second submission under the same id, and the single entry
  // in the sent list proves that nothing left twice.
  if (status) {
    expect(await outcomeOf(store.submitDirect({ ...input, clientRequestId: id }, capabilities))).toBe(
      '该任务正在处理中',
    );
  }
  expect(sent).toEqual([id]);
});

it('asks for a new quote once the price has changed', async () => {
  // The code comes under "error" here and under "code" in the table above, and both must be
  // understood.
  const { store } = storeWith(refusal(409, { error: 'QUOTE_CHANGED' }));
  // This model goes through the quoted submission, where a changed price is an answer of its own.
  // Sent directly, as in the table above, the same reply leaves the request unknown.
  const quoted = { ...input, modelId: 'image_gpt', clientRequestId: id };
  const quote = { modelId: 'image_gpt', pricingKey: 'p', expiresAt: '', estimatedGenerationPoints: '1' };
  expect(await outcomeOf(store.submit(quoted, capabilities, quote))).toMatch('报价已变化');
  expect(store.find(id)?.status).toBe('quote_changed');
  // There is no task to find after a changed quote, so recovering gives null and not an error.
  expect(await store.recover(id)).toBeNull();
  // The quote must be for the model that is ordered, even when only the quote is replaced.
  expect(await outcomeOf(store.submit(quoted, capabilities, { ...quote, modelId: 'other' }))).toMatch(
    '报价与当前模型不一致',
  );
});

// Each case starts from a lost reply. Neither silence nor a 404 is proof that the request won't
// turn up, so the record stays open. Only the explicit rejection ends it.
it.each([
  ['the task', { mainTaskId: 'v2_1', subTasks: [] }, 'taken', 'accepted'],
  ['nothing yet', null, 'taken', 'submit_unknown'],
  ['that it knows nothing', unknown(), 'taken', 'submit_unknown'],
  [
    'that it never began',
    refusal(409, { code: 'POSE_PRECHECK_REJECTED' }),
    '原请求未受理，未开始扣点；请检查后重新生成',
    undefined,
  ],
])('learns %s about a request whose reply was lost', async (_what, lookUp, outcome, status) => {
  const { store } = storeWith(lost(), lookUp);
  await outcomeOf(store.submitDirect({ ...input, clientRequestId: id }, capabilities));
  expect(await outcomeOf(store.recover(id))).toBe(outcome);
  expect(store.find(id)?.status).toBe(status);
});

it('sends nothing that it can not write down', async () => {
  // JSON cut off in the middle, which can't be told apart from lost records of paid work.
  storage.setItem(key, '{"items":[{"body":');
  const damaged = storeWith({ mainTaskId: 'v2_1' });
  expect(await outcomeOf(damaged.store.submitDirect({ ...input, clientRequestId: id }, capabilities))).toBe(
    '本地任务记录读取失败，请联系客服',
  );
  // This storage takes the write without an error but keeps nothing, so only reading it back
  // reveals the loss.
  const full = createPosePendingStore({
    accountScope: 'actor-7',
    storage: { ...memoryStorage(), setItem: () => undefined },
    api: { submitPose: damaged.store.submit as never, findPoseTaskByRequest: async () => null },
  });
  expect(await outcomeOf(full.submitDirect({ ...input, clientRequestId: id }, capabilities))).toMatch('本次未提交');
  // The damaged store has to stop before its service is called, not after.
  expect(damaged.sent).toEqual([]);
});

it('finds a paid task also when the page store is full', async () => {
  const task = { mainTaskId: 'v2_1' };
  const { store } = storeWith(lost(), task);
  await outcomeOf(store.submitDirect({ ...input, clientRequestId: id }, capabilities));
  // The room goes after the request was written down, so only the update with the found task can
  // fail.
  storage.room = 0;
  // The task still reaches the caller. The record keeps its old status, so it can be looked up
  // again.
  expect(await store.recover(id)).toEqual(task);
  expect(store.find(id)?.status).toBe('submit_unknown');
});

it('drops the late answer of another account', async () => {
  const { store } = storeWith({ mainTaskId: 'v2_1' });
  const sending = store.submitDirect({ ...input, clientRequestId: id }, capabilities);
  // Lets the submission get under way before the account changes.
  await Promise.resolve();
  beginAccountScope({ actor_user_id: 8 });
  expect(await outcomeOf(sending)).toBe('账号已切换');
  // The answer must not end up among the records of the account that is signed in by then.
  expect(storage.getItem('pose:pending:actor-8')).toBeNull();
});

it('gives a refused request up also when the account had signed out before the answer', async () => {
  const store = createPosePendingStore({
    accountScope: 'actor-7',
    storage,
    api: {
      // The sign-out happens while the request is out, so the 401 arrives when its account is no
      // longer current.
      submitPose: async () => {
        beginAccountScope(null);
        throw refusal(401);
      },
      findPoseTaskByRequest: () => Promise.reject(unknown()),
    },
  });
  await outcomeOf(store.submitDirect({ ...input, clientRequestId: id }, capabilities));
  beginAccountScope({ actor_user_id: 7 });
  // Once the account is back, recovering brings up the refusal from before and, as the service
  // doesn't know the request, removes the record.
  expect(await outcomeOf(store.recover(id))).toBe('refused 401');
  expect(store.find(id)).toBeUndefined();
});

it('keeps every open request and the newest three hundred others', async () => {
  const record = (number: number, changes: object) => ({
    status: 'accepted',
    body: { ...input, clientRequestId: idOf(number) },
    ...changes,
  });
  // Three records that must survive for different reasons: one with an unknown fate, one whose
  // task has not been seen to end, and one that has ended but belongs to the folder run stored
  // below.
  const open = record(9000, { status: 'submit_unknown' });
  const unsaved = record(9001, { mainTaskId: 'unsaved' });
  const ofFolder = record(9002, { hasEnded: true, batchId: 'folder' });
  // Numbers 10 to 409, oldest first, all ended and free to go.
  const settled = Array.from({ length: 400 }, (_, number) => record(number + 10, { hasEnded: true }));
  storage.setItem(key, JSON.stringify({ version: 2, items: [open, unsaved, ofFolder, ...settled] }));
  storage.setItem('pose:folder-batch:actor-7', JSON.stringify({ batchId: 'folder', jobs: [] }));
  const { store } = storeWith({ mainTaskId: 'v2_1' });
  // Thinning out happens when a new request is added, so one is sent here.
  await store.submitDirect({ ...input, clientRequestId: id }, capabilities);
  const left = store.readAll().map(({ body }) => body.clientRequestId);
  // 3 kept records, 300 settled ones and the new request make 304. Of the settled ones 10 to 109
  // are dropped, so the first left is 110.
  expect(left).toHaveLength(304);
  expect(left.slice(0, 4)).toEqual([idOf(9000), idOf(9001), idOf(9002), idOf(110)]);
});
