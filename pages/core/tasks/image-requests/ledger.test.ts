/*
 * Checks the ledger of pending image requests over a store in memory: which changes and removals
 * it allows, and when it refuses to read or write at all. Each test starts with a new account
 * scope, an empty store and one unsent request, held in variables of the module. Most tests put a
 * record into a given state, try one more step, and expect either the new content or the exact
 * refusal.
 */
import { beforeEach, describe, expect, test } from 'vitest';
import { type AccountScopeSnapshot, beginAccountScope } from '../../base/account-scope.ts';
import { generationV2QueryPath } from '../../contracts/generation-v2/task-reply.ts';
import { memoryStorage } from '../store/memory-storage.fixture.ts';
import { createImageRecoveryLedger, imageRecoveryLedgerKey, type RemovalReason } from './ledger.ts';
import type { PendingImageRequest } from './pending-request.ts';
import { posterRequests } from './poster-requests.fixture.ts';

const workflow = { page: 'poster', workspace: 'poster' };
const unreadable = '图片原请求恢复记录无法读取；请保留本地数据并联系支持，为避免重复扣点暂不创建新任务';
const alreadySent = '不能更改已发出的图片请求，系统正在查询原任务';

let account: AccountScopeSnapshot;
let storage: ReturnType<typeof memoryStorage>;
let key: string;
let request: PendingImageRequest;

beforeEach(() => {
  account = beginAccountScope({ actor_user_id: 42 });
  storage = memoryStorage();
  key = imageRecoveryLedgerKey('domestic', account, workflow);
  [request] = posterRequests(1, '/out') as [PendingImageRequest];
});

/** The page's view of its ledger; a new one has to check what it finds. */
function openLedger() {
  // The store is bound when the ledger is opened, but account and request are read at each call,
  // so a test can change the account under an open ledger.
  const ledger = createImageRecoveryLedger(storage);
  return {
    read: () => ledger.readImageRecoveryLedger('domestic', account, workflow),
    merge: (...records: PendingImageRequest[]) =>
      ledger.mergeImageRecoveryRecords('domestic', records, account, workflow),
    // No test stores an id "other", so a removal also has to pass over an id that it doesn't find.
    remove: (reason: RemovalReason) =>
      ledger.removeImageRecoveryRecords('domestic', [request.id, 'other'], reason, account, workflow),
  };
}

const accepted = (taskId = 'v2_1') => ({ taskId, generationQueryPath: generationV2QueryPath(taskId) });
const unknown = { generationSubmissionState: 'unknown' } as const;

test('every account, mode and page has a ledger of its own', () => {
  const keyOf = (page: string, workspace: string) =>
    imageRecoveryLedgerKey('crossBorder', account, { page, workspace });
  // The page white is keyed without its workspace. The page batch has two ledgers, so its key
  // needs the workspace too.
  expect(keyOf('white', 'white_bg')).toBe('plrn.image.pending.v1:crossBorder:white:account:actor-42');
  expect(keyOf('batch', 'detail')).toBe('plrn.image.pending.v1:crossBorder:batch:detail:account:actor-42');
  expect(() => keyOf('batch', 'poster')).toThrow('未登记的图片恢复工作流，不能跨页面读写原请求');
});

// Only the first damage breaks the JSON. The others still parse: without its brackets, for
// example, the list of one record is a plain object. So the ledger has to check the content as
// well.
test.each<[string, (text: string) => string]>([
  ['cut short', (text) => text.slice(0, -1)],
  ['no list', (text) => text.slice(1, -1)],
  ['a repeated id', (text) => `[${text.slice(1, -1)},${text.slice(1, -1)}]`],
  ['a record of another account', (text) => text.replace('actor-42', 'actor-7')],
  ['a changed request', (text) => text.replace('"output_count":1', '"output_count":2')],
])('a ledger with %s bars everything and stays as it is', (_, damage) => {
  openLedger().merge(request);
  const damaged = damage(storage.texts.get(key) ?? '');
  storage.texts.set(key, damaged);
  const ledger = openLedger();
  expect(ledger.read).toThrow(unreadable);
  expect(() => ledger.merge(...posterRequests(1, '/out'))).toThrow(unreadable);
  expect(() => ledger.remove('cancel-unconfirmed')).toThrow(unreadable);
  // The refused merge and removal must not have written over the text, which may be the only trace
  // of requests already sent.
  expect(storage.texts.get(key)).toBe(damaged);
});

describe('what a stored request may become', () => {
  const reworded = () => ({
    regenerateRequest: {
      submitMethod: 'generation-v2' as const,
      payload: { ...request.regenerateRequest.payload, prompt: '黄昏中的保温杯' },
    },
  });
  // Each row gives the stored state, the changes and whether they are allowed. The changes are
  // functions because the rewording reads the request, which doesn't exist yet when the table is
  // built.
  test.each<[string, Partial<PendingImageRequest>, () => Partial<PendingImageRequest>, boolean]>([
    ['unsent, then sent', {}, () => unknown, true],
    ['sent, then unsent', unknown, () => ({}), false],
    ['sent, then refused for its price', unknown, () => ({ generationSubmissionState: 'quote_changed' }), true],
    ['sent, then accepted', unknown, () => ({ ...unknown, ...accepted() }), true],
    ['accepted, then without its task', { ...unknown, ...accepted() }, () => unknown, false],
    ['accepted, then with another task', accepted(), () => accepted('v2_2'), false],
    ['rejected, then unsent', { generationSubmissionState: 'rejected' }, () => ({}), false],
    ['sent, with another folder', unknown, () => ({ ...unknown, outputDir: '/elsewhere' }), true],
    ['sent, with other words', unknown, () => ({ ...unknown, ...reworded() }), false],
    ['in another batch', {}, () => ({ generationBatchId: 'other' }), false],
  ])('%s', (_, before, changes, isAllowed) => {
    const ledger = openLedger();
    ledger.merge({ ...request, ...before });
    // The changes are laid over the original request, not over the stored record: an empty change
    // is therefore a record that has lost its state or task id.
    const change = () => ledger.merge({ ...request, ...changes() });
    if (isAllowed) expect(change()).toMatchObject([changes()]);
    else expect(change).toThrow(alreadySent);
  });
});

// A row without a message is a removal that must succeed. Both terminal-recorded rows have a task
// id, so the status alone decides; for server-rejected a failed status isn't enough while the
// submission state is unknown.
test.each<[RemovalReason, Partial<PendingImageRequest>, string?]>([
  ['cancel-unconfirmed', { generationSubmissionState: 'quote_changed' }],
  ['cancel-unconfirmed', unknown, '受理状态未知的请求不能放弃，系统正在查询原任务'],
  ['terminal-recorded', { ...accepted(), status: '已完成' }],
  ['terminal-recorded', { ...accepted(), status: '保存失败' }, '图片任务尚未明确结束，不能移除恢复记录'],
  ['server-rejected', { generationSubmissionState: 'rejected', status: '生成失败' }],
  ['server-rejected', { ...unknown, status: '生成失败' }, '原请求尚未被服务端明确拒绝，不能清除恢复记录'],
])('removing as %s: %o', (reason, state, refusal) => {
  const ledger = openLedger();
  const [other] = posterRequests(1, '/out') as [PendingImageRequest];
  // The second record shows that a removal takes only the ids it was given.
  ledger.merge({ ...request, ...state }, other);
  if (refusal) expect(() => ledger.remove(reason)).toThrow(refusal);
  else expect(ledger.remove(reason)).toMatchObject([{ id: other.id }]);
});

test('a request that has come to its end can’t be started anew by whoever still holds its record', () => {
  const ledger = openLedger();
  ledger.merge(request);
  ledger.remove('cancel-unconfirmed');
  // A cancelled request never left, so the same record may come back, and this call must not
  // throw.
  ledger.merge(request);
  ledger.merge({ ...request, ...accepted(), status: '已完成' });
  ledger.remove('terminal-recorded');
  // The ledger no longer lists the record, so the refusal must rest on something that outlives the
  // removal.
  expect(() => ledger.merge(request)).toThrow(alreadySent);
});

test('what a page does with its own record changes nothing in the ledger', () => {
  const ledger = openLedger();
  ledger.merge(request);
  const { prompt } = request.regenerateRequest.payload;
  // The prompt lies two objects deep, so a ledger that had copied only the outer record would show
  // the new words.
  request.regenerateRequest.payload.prompt = '另一只保温杯';
  expect(ledger.read()[0]?.regenerateRequest.payload.prompt).toBe(prompt);
});

test('a ledger takes new requests up to its limit, and results of sent ones beyond it', () => {
  const ledger = openLedger();
  ledger.merge({ ...request, message: '' });
  // Measured with an empty message, the rest can be filled with spaces of one character each. If
  // the text has 1,500 characters, room is 1,998,500 and the full record brings it to exactly
  // 2,000,000; one more space is refused.
  const room = 2_000_000 - (storage.texts.get(key)?.length ?? 0);
  const full = { ...request, message: ' '.repeat(room) };
  const tooLong = '待处理图片请求超过本地容量，暂不能提交新任务；旧任务仍会继续查询';
  expect(() => ledger.merge({ ...full, message: `${full.message} ` })).toThrow(tooLong);
  ledger.merge(full);
  // The request is marked as sent while its record is short. The padded record with its task
  // fields then exceeds the limit, and passes because it belongs to a sent request.
  ledger.merge({ ...request, ...unknown });
  expect(ledger.merge({ ...full, ...unknown, ...accepted() })).toHaveLength(1);
});

test('a full store refuses new requests and still takes the results of sent ones', () => {
  const ledger = openLedger();
  ledger.merge({ ...request, ...unknown });
  // The room is set to what the stored texts take up already, so that nothing longer fits.
  storage.room = [...storage.texts.values()].reduce((sum, text) => sum + text.length, 0);
  const refusal = '图片原请求恢复记录无法完整保存，本次未提交；请检查本地存储并保留原请求';
  expect(() => ledger.merge(...posterRequests(1, '/out'))).toThrow(refusal);
  expect(ledger.merge({ ...request, ...unknown, ...accepted(), message: '任务已受理' })).toHaveLength(1);
  // Taking the longer result must not have opened the way for new requests.
  expect(() => ledger.merge(...posterRequests(1, '/out'))).toThrow(refusal);
});

test('nobody reads or writes for an account that has signed out', () => {
  const ledger = openLedger();
  ledger.merge(request);
  const earlier = account;
  account = beginAccountScope();
  // Reading this text would throw, so the empty list shows that it wasn't even looked at.
  storage.texts.set(imageRecoveryLedgerKey('domestic', account, workflow), 'damaged');
  expect(ledger.read()).toEqual([]);
  // The earlier snapshot is put back, but another scope has begun since, so a write with it is
  // refused.
  account = earlier;
  expect(() => ledger.merge(request)).toThrow('账号已切换，本次未提交');
});
