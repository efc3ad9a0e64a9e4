/*
 * Pins how a stored record is read before a task is queried: which route its fields agree on, and
 * which model they name. Contradictions must throw, not fall back to a route or model.
 */
import { expect, test } from 'vitest';
import { taskModelFromRecord, taskQueryRouteFromRecord } from './task-route.ts';

/**
 * The id used below is `v2_a:1`, so these paths match only if the id is encoded before it is
 * compared.
 */
const newer = '/client/generation-v2/tasks/v2_a%3A1';
const older = '/client/generation/tasks/v2_a%3A1';

test.each([
  [{}, undefined],
  [{ generationRoute: 'v2' }, 'v2'],
  [{ query_path: newer }, 'v2'],
  [{ generationRoute: 'v2', generationQueryPath: newer, query_path: newer }, 'v2'],
  [{ query_path: older }, undefined],
  [{ generationRoute: 'legacy', query_path: newer }, '任务查询地址不受支持，请刷新历史记录后重试'],
  [{ generationQueryPath: newer, query_path: older }, '任务查询地址不一致，请刷新历史记录后重试'],
  [{ generationRoute: 'v2', query_path: older }, '任务查询地址不匹配，请刷新历史记录后重试'],
  [{ query_path: '/client/generation-v2/tasks/v2_b' }, '任务查询地址不匹配，请刷新历史记录后重试'],
])('%j is queried by %s', (task, expected) => {
  // Wrapped in a function because `toThrow` has to make the call itself.
  const route = () => taskQueryRouteFromRecord('v2_a:1', task);
  if (expected && expected !== 'v2') expect(route).toThrow(expected);
  else expect(route()).toBe(expected);
});

test('a task has one model, whichever field names it', () => {
  const payload = { model: 'image_gpt_2_5' };
  // `image_gpt` is no v2 model and is passed over, so it does not clash with the one in the
  // payload.
  expect(taskModelFromRecord({ selectedClientModel: 'image_gpt', regenerateRequest: { payload } })).toBe(payload.model);
  expect(taskModelFromRecord({ model: 'image_gpt' })).toBeUndefined();
  expect(() => taskModelFromRecord({ regenerateRequest: { payload }, model_id: 'video_minimax_h3' })).toThrow(
    '任务模型记录不一致，请刷新历史记录后重试',
  );
});
