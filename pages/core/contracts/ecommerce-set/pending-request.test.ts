/*
 * Checks the stored text of pending set requests through its three writers: putting, removing and
 * completing. The cases turn on two rules: a record belongs to one owner, and a step that names a
 * request id may touch only the record with that id. Expected texts are compared character by
 * character, so the order of keys inside a record matters.
 */
import { describe, expect, test } from 'vitest';
import {
  type EcommerceSetPendingTask,
  ecommerceSetPendingTaskPut,
  ecommerceSetPendingTaskRemove,
  markEcommerceSetAnalysisCompleted,
} from './pending-request.ts';

/**
 * Only the fields that these cases need are filled in; the cast hides the missing ones from the
 * type check.
 */
const request = (ownerKey: string, clientRequestId: string) =>
  ({ version: 1, ownerKey, kind: 'analysis', status: 'polling', clientRequestId }) as EcommerceSetPendingTask;
/**
 * Owner keys such as "7" and "8" look like integers, and JavaScript lists those in ascending
 * order. blob(other, first) and blob(first, other) are therefore the same text.
 */
const blob = (...tasks: EcommerceSetPendingTask[]) =>
  JSON.stringify({ version: 2, tasks: Object.fromEntries(tasks.map((task) => [task.ownerKey, task])) });

/**
 * The first two share owner 7 and differ in their request id; the third belongs to owner 8.
 */
const [first, newer, other] = [request('7', 'a'), request('7', 'b'), request('8', 'c')];

describe('a request is stored', () => {
  test.each([
    ['into an empty store', null, blob(first)],
    ['beside that of another owner', blob(other), blob(other, first)],
    ['beside a record of the older form', JSON.stringify(other), blob(other, first)],
    ['in place of the same owner’s', blob(newer, other), blob(first, other)],
    ['over a text that is no JSON', '{"version"', blob(first)],
  ])('%s', (_case, stored, raw) => {
    expect(ecommerceSetPendingTaskPut(stored, '7', first)).toEqual({
      task: first,
      raw: JSON.stringify(JSON.parse(raw)),
      changed: true,
    });
  });

  test('by a late step only while it is still the current one', () => {
    const late = { ...first, status: 'deferred' as const, taskId: 't1' };
    // The spaces around the id show that it still matches "a".
    expect(ecommerceSetPendingTaskPut(blob(first), '7', late, ' a ').raw).toBe(blob(late));
    expect(ecommerceSetPendingTaskPut(blob(newer), '7', late, 'a')).toEqual({
      task: newer,
      raw: blob(newer),
      changed: false,
    });
    // Owner 7 has no record here, so a late step can't bring back one that was removed.
    expect(ecommerceSetPendingTaskPut(blob(other), '7', late, 'a').changed).toBe(false);
  });
});

test('reading changes nothing', () => {
  // The raw text is already in the newer form although nothing counts as changed.
  expect(ecommerceSetPendingTaskPut(JSON.stringify(first), '7')).toEqual({
    task: first,
    raw: blob(first),
    changed: false,
  });
  expect(ecommerceSetPendingTaskPut(blob(first), '8').task).toBe(undefined);
});

test.each([
  [blob(first, other), 'a', blob(other), true],
  [blob(newer), 'a', blob(newer), false],
  [blob(first), '', blob(first), false],
  ['{"version"', 'a', '{"version"', false],
  [null, 'a', '', false],
])('from %s the request "%s" is removed only by its own id', (stored, id, raw, changed) => {
  expect(ecommerceSetPendingTaskRemove(stored, '7', id)).toEqual({ raw, changed });
});

test('a completed analysis is kept unless a newer request has taken its place', () => {
  const snapshot = { status: 'completed', items: [] };
  // The spread keeps `status` in its old place and puts the snapshot last, as the code does;
  // another order would give another text.
  expect(markEcommerceSetAnalysisCompleted(blob(first), '7', 'a', snapshot).raw).toBe(
    blob({ ...first, status: 'completed_analysis', analysisSnapshot: snapshot }),
  );
  expect(markEcommerceSetAnalysisCompleted(blob(newer), '7', 'a', snapshot)).toEqual({
    raw: blob(newer),
    changed: false,
  });
});
