/*
 * Checks how the rows of a batch run are found, summed up and remembered as acknowledged. The
 * first tests feed lists of listed and dropped tasks to the grouping and compare the ids that are
 * left, in order. Then statuses alone decide whether a run has ended and what its summary says.
 * The last two keep the closed notices in a storage in memory and look at them through the same
 * functions that write them.
 */
import { expect, test } from 'vitest';
import type { StoredGenerationTask } from '../../base/stored-generation-task.ts';
import {
  batchCompletionNoticeKey,
  batchRowsFinished,
  batchRowsSummary,
  isBatchCompletionAcked,
  markBatchCompletionAcked,
  storedBatchTasksFromLatestGroup,
} from './batch-rows.ts';
import { memoryStorage } from './memory-storage.fixture.ts';
import { storedTask } from './stored-task.fixture.ts';

const row = (id: string, fields: Partial<StoredGenerationTask> = {}): StoredGenerationTask => ({
  id,
  businessMode: 'domestic',
  page: 'batch',
  workspace: '主图批量',
  status: '已完成',
  ...fields,
});

test('the run that changed last is shown in the order of its rows', () => {
  // None of these has a time, so all tie and the first that fits decides: batch-9-10. The copies
  // of batch-9-1 on another page or market must not slip in.
  const tasks = [
    row('x-1', { workspace: '详情批量' }),
    row('batch-9-10'),
    row('batch-8-1'),
    row('batch-9-2'),
    row('batch-9-1', { page: 'product' }),
    row('batch-9-1', { businessMode: 'crossBorder' }),
    row('batch-9-1'),
  ];
  const idsOf = (workspace: string) =>
    storedBatchTasksFromLatestGroup('domestic', workspace, tasks).map(({ id }) => id);
  // Ordered by number: as text, 10 would come before 2.
  expect(idsOf('主图批量')).toEqual(['batch-9-1', 'batch-9-2', 'batch-9-10']);
  expect(idsOf('白底批量')).toEqual([]);
});

// The columns are listed ids, dropped ids, those still shown, and the rows expected. Run b changed
// an hour after a. Dropped tasks of b complete it once b is chosen, but can get it chosen only
// while one of them is shown.
test.each([
  ['a run that is listed in part', ['b-1', 'a-0'], ['b-0', 'a-1', 'b-2'], [], 'b-0 b-1 b-2'],
  ['one of which nothing is left', ['a-0'], ['b-0', 'b-1'], [], 'a-0'],
  ['one that the page still shows in part', ['a-0'], ['b-0', 'b-1'], ['b-1'], 'b-0 b-1'],
  ['an earlier one that the page still shows', ['b-0'], ['a-0'], ['a-0'], 'b-0'],
  ['one of the other market', [], ['x-0'], ['x-0'], ''],
])('of %s what the list has dropped is shown, too, or none of it', (_, listed, dropped, shown: string[], rows) => {
  const times: Record<string, string> = { a: '2026-07-01T08:00:00Z', b: '2026-07-01T09:00:00Z' };
  const rowsOf = (ids: string[]) =>
    ids.map((id) => {
      // An id with an unknown first letter gets no time and the other market, which keeps it out
      // although it is shown.
      const updatedAt = times[id.slice(0, 1)];
      return row(id, updatedAt ? { updatedAt } : { businessMode: 'crossBorder' });
    });
  const isShown = ({ id }: StoredGenerationTask) => shown.includes(id);
  const group = storedBatchTasksFromLatestGroup('domestic', '主图批量', rowsOf(listed), rowsOf(dropped), isShown);
  expect(group.map(({ id }) => id).join(' ')).toBe(rows);
});

// Partly done rows count as done. A running row is in neither count, so the summary makes sense
// only once the run has finished; an empty batch never has.
test.each([
  [['已完成', '已完成'], true, '批量任务已全部完成，共 2 条'],
  [['已完成', '部分完成', '已完成', '生成失败'], true, '批量任务完成 3 条，失败 1 条'],
  [['已完成', '生成中'], false, '批量任务已全部完成，共 1 条'],
  [[], false, '批量任务已全部完成，共 0 条'],
])('rows %j: finished %j, "%s"', (statuses, finished, summary) => {
  const rows = statuses.map((status) => storedTask({ status }));
  expect([batchRowsFinished(rows), batchRowsSummary(rows)]).toEqual([finished, summary]);
});

test('the notice of a run is closed once for all its rows', () => {
  const storage = memoryStorage();
  // Unreadable notes count as none, and the next mark replaces them.
  storage.texts.set('plrn.batch.completion.acked.v1:account:unclaimed-session', 'broken');
  // The row without an id is passed over; batch-9-2 then names the whole run, batch:batch-9.
  markBatchCompletionAcked(batchCompletionNoticeKey([{ id: '' }, { id: 'batch-9-2' }]), storage);
  // No rows give an empty key, for which nothing is written.
  markBatchCompletionAcked(batchCompletionNoticeKey([]), storage);
  expect(isBatchCompletionAcked('batch:batch-9', storage)).toBe(true);
  expect(isBatchCompletionAcked('batch:batch-8', storage)).toBe(false);
  expect(isBatchCompletionAcked('', storage)).toBe(false);
});

test('that a notice was closed is known for as long as its tasks can be there', () => {
  const storage = memoryStorage();
  const daysAgo = (days: number) => new Date(Date.now() - days * 86_400_000).toISOString();
  // One note on either side of the longest time that tasks are kept.
  const notes = { 'batch:old': daysAgo(31), 'batch:recent': daysAgo(29) };
  storage.texts.set('plrn.batch.completion.acked.v1:account:unclaimed-session', JSON.stringify(notes));
  // Old notes go when another is written. Reading alone doesn't look at their age, so this mark
  // has to come before the questions.
  markBatchCompletionAcked('batch:new', storage);
  const isKnown = ['batch:old', 'batch:recent', 'batch:new'].map((key) => isBatchCompletionAcked(key, storage));
  expect(isKnown).toEqual([false, true, true]);
});
