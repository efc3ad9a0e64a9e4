/*
 * Checks how repetitionOf judges an order after an earlier one whose outcome is unknown. The time
 * is an argument, so minutes pass without waiting.
 */
import { expect, test } from 'vitest';
import { newOlderTask } from '../../core/tasks/older-requests/older-task.ts';
import { repetitionOf } from './earlier-order.ts';

const order = {
  id: 'motion-1',
  businessMode: 'domestic',
  page: 'motion_transfer',
  workspace: '',
  outputDir: '',
} as const;
const task = { ...newOlderTask(order), generationSubmissionState: 'unknown', details: { signature: 'same' } } as const;
/**
 * Counted from the task's own creation, 19 and 20 minutes lie exactly on both sides of the limit.
 */
const sentAt = Date.parse(task.createdAt ?? '');

test.each([
  [19, '上次提交的结果正在核对，不会重复扣点，请稍候'],
  [20, '上次提交的结果正在核对，不会重复扣点，请稍候。改动任一设置可重新提交，会重新扣点'],
])('%i minutes after an order without a reply the same one is refused with: %s', (minutes, message) => {
  const repeated = (signature: string, at: number) => repetitionOf([task], { film: 'photos', signature }, at);
  expect(repeated('same', sentAt + minutes * 60_000)).toMatchObject({ kind: 'running', message });
  // Asked at the very moment of the first order: a changed signature has no wait.
  expect(repeated('changed', sentAt)).toEqual({ kind: 'new' });
});
