/*
 * Holds the table of task states against the predicates for service texts, then checks older words
 * and words taken over from the service.
 */
import { expect, test } from 'vitest';
import { isTaskDone, isTaskFailed } from './status-words.ts';
import { taskStateOf, taskStates, wordOfStatus } from './task-states.ts';

test('the states agree with what the words mean in a reply, but for what may still be sent or was given up', () => {
  const meaning = { unsaved: 'failed', failed: 'failed', cancelled: 'failed', saved: 'done', partly: 'done' };
  const meaningOf = (word: string) => (isTaskDone(word) ? 'done' : isTaskFailed(word) ? 'failed' : undefined);
  const others = Object.entries(taskStates).filter(([word, state]) => {
    // States missing from the map, such as open or lost, expect a word that reads neither as done
    // nor as failed.
    const expected = state in meaning ? meaning[state as keyof typeof meaning] : undefined;
    return meaningOf(word) !== expected;
  });
  // 准备失败 contains 失败 though it may still be sent; 已放弃报价 contains no failure word.
  expect(others).toEqual([
    ['准备失败', 'waiting'],
    ['已放弃报价', 'cancelled'],
  ]);
});

// The order of the checks decides: 生成完成，保存失败 also reads as done, but the saving failure is asked
// first.
test.each([
  ['操作失败，请稍后重试', 'lost'],
  ['查询失败', 'lost'],
  ['待核对', 'lost'],
  ['部分保存失败', 'unsaved'],
  ['生成完成，保存失败', 'unsaved'],
  ['生成完成', 'saved'],
  ['生成超时', 'failed'],
  ['处理中', 'open'],
  [undefined, 'open'],
])('%s of an earlier version is %s', (status, state) => {
  expect(taskStateOf({ status })).toBe(state);
});

test.each([
  ['completed', 'made'],
  ['upstream_timeout_error', 'failed'],
  ['awaiting_manual_review', 'open'],
  ['provider_is_busy_now', 'open'],
  ['等待核对', 'open'],
])('a record is never at an end for the service saying "%s" alone, unless that failed: %s', (said, state) => {
  expect(taskStateOf({ status: wordOfStatus(said) })).toBe(state);
});
