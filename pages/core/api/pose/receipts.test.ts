/*
 * Tests how replies of the pose routes are read: amounts of points, the receipt of a submitted
 * run, and the view of a running or finished task. Each table mixes good replies with bad ones,
 * and a bad one is expected to give the common error sentence.
 */
import { describe, expect, it } from 'vitest';
import { parsePoseSubmitReceipt, poseReceiptDecimal } from './receipts.ts';
import { poseTaskViewFromReply } from './task-view.ts';

const invalid = '姿势任务回执无效';
/**
 * Turns a thrown error into its message, so that accepted and refused values fit in one table.
 */
const read = (reading: () => unknown) => {
  try {
    return reading();
  } catch (error) {
    return (error as Error).message;
  }
};

it.each([
  [3, '3'],
  [1.25, '1.25'],
  ['0.00', '0.00'],
  [-1, invalid],
  [Number.POSITIVE_INFINITY, invalid],
  ['1e3', invalid],
  ['00', invalid],
  ['1.', invalid],
])('reads the points %j as %s', (value, points) => {
  expect(read(() => poseReceiptDecimal(value))).toBe(points);
});

describe('a submit receipt', () => {
  // The slash in the id matters: the query path must contain it encoded, as t%2F1.
  const receipt = { task_id: 't/1', charged_points: 2 };
  // This model is on the newer road, where the query path is required. The same receipt is
  // therefore refused without a path and accepted with the generation-v2 one.
  const newer = { ...receipt, task_id: 'v2_1', model_id: 'image_gpt_2_5' };
  it.each([
    [receipt, { mainTaskId: 't/1', chargedPoints: '2' }],
    [
      { ...receipt, query_path: '/client/generation/tasks/t%2F1' },
      { mainTaskId: 't/1', chargedPoints: '2' },
    ],
    [{ ...receipt, query_path: '/client/generation/tasks/other' }, invalid],
    [newer, invalid],
    [
      { ...newer, query_path: '/client/generation-v2/tasks/v2_1' },
      { mainTaskId: 'v2_1', chargedPoints: '2', queryRoute: 'v2' },
    ],
    [{ task_id: 't' }, invalid],
    [{ ...receipt, allowed: false }, invalid],
  ])('%j', (reply, result) => {
    expect(read(() => parsePoseSubmitReceipt(reply))).toEqual(result);
  });
});

describe('a task as the pose studio shows it', () => {
  const url = 'https://cdn.example/a.png';
  it.each<[reply: object, view: unknown]>([
    [
      { status: 2, result_urls: [url] },
      { status: 'completed', subTasks: [{ genericResultUrl: url, subTaskId: 't' }] },
    ],
    [{ state: 'Success' }, { status: 'needs_reconcile', chargedPoints: '' }],
    [
      { task_status: 'failed', refunded_points: 1.5 },
      { status: 'failed', refundedPoints: '1.5' },
    ],
    [{ task_id: 'other' }, invalid],
    [{ result_urls: [url, url] }, invalid],
    [{ result_urls: ['http://cdn.example/a.png'] }, invalid],
  ])('%j', (reply, view) => {
    // The task asked for is "t", so a reply that names "other" is refused, while one without a
    // name is taken as its own.
    const result = read(() => poseTaskViewFromReply('t', reply));
    // A text stands for the error sentence. Views are compared only in the fields the row names.
    if (typeof view === 'string') expect(result).toBe(view);
    else expect(result).toMatchObject(view as object);
  });
});
