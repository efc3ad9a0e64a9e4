/*
 * Checks what the run journal writes, refuses and leaves alone, against an in-memory store whose
 * raw texts the tests read and set directly. Before each test the store is empty and a new account
 * scope begins, so no entry carries over. Two of the tests also look at the stored text after a
 * refusal, since a refused put must leave it as it was.
 */
import { beforeEach, expect, test } from 'vitest';
import { beginAccountScope } from '../../core/base/account-scope.ts';
import { memoryStorage } from '../../core/tasks/store/memory-storage.fixture.ts';
import { createCanvasRunJournal, type RunEntry } from './run-journal.ts';

const entry = (fields: Partial<RunEntry> = {}): RunEntry => ({
  nodeId: 'card',
  request: { expected_revision: 3, client_op_id: 'canvas-op:1' },
  snapshot: { editor: {}, references: [] },
  ...fields,
});
/**
 * The slash of the canvas id a/b is escaped to %2F, and user 7 is part of the key.
 */
const key = 'plrn.canvas.pending.v1:a%2Fb:account:actor-7';

let storage = memoryStorage();
let journal = createCanvasRunJournal('', beginAccountScope(), () => storage);
beforeEach(() => {
  storage = memoryStorage();
  journal = createCanvasRunJournal('a/b', beginAccountScope({ actor_user_id: 7 }), () => storage);
});

test('a run only gains its id, and goes with its own operation', () => {
  journal.put(entry());
  journal.put(entry({ runId: 'run' }));
  expect(JSON.parse(storage.texts.get(key) ?? '')).toEqual([entry({ runId: 'run' })]);
  // The stored entry is already named, so even the same request can't bring another id.
  expect(() => journal.put(entry({ runId: 'other' }))).toThrow('此节点正在处理中');
  const other = { expected_revision: 4, client_op_id: 'canvas-op:2' };
  expect(() => journal.put(entry({ request: other }))).toThrow('此节点正在处理中');
  expect(() => journal.settle('card', other.client_op_id)).toThrow('原任务编号不一致，保留恢复记录');
  journal.settle('card', 'canvas-op:1');
  expect(journal.read().size).toBe(0);
});

test.each([
  ['no list', { nodeId: 'card' }],
  ['a card twice', [entry(), entry()]],
  ['no card', [entry({ nodeId: '' })]],
  ['a revision that is none', [entry({ request: { expected_revision: -1, client_op_id: 'a' } })]],
  ['a dry run', [{ ...entry(), request: { ...entry().request, dry_run: true } }]],
])('a journal with %s is not read', (_case, stored) => {
  storage.texts.set(key, JSON.stringify(stored));
  // The new entry is valid and for another card, so the refusal comes from the old text: put reads
  // before it writes.
  expect(() => journal.put(entry({ nodeId: 'other' }))).toThrow('画布原请求恢复记录无法读取');
  expect(storage.texts.get(key)).toBe(JSON.stringify(stored));
});

test('another account writes nothing, and too much is not written', () => {
  // The message alone reaches the limit of 2,000,000 characters. The JSON around it goes over, and
  // write throws before it calls setItem.
  const editor = { message: 'x'.repeat(2_000_000) };
  expect(() => journal.put(entry({ snapshot: { editor, references: [] } }))).toThrow('本地任务记录空间不足');
  beginAccountScope({ actor_user_id: 8 });
  expect(() => journal.put(entry())).toThrow('账号已切换，本次未提交');
  expect(storage.texts.size).toBe(0);
});
