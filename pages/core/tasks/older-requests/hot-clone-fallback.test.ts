/*
 * Checks when a refused fast request goes out again in the plain mode. Every row names the error
 * of the first call and how many calls must follow from it; a second call succeeds. Where one is
 * due, its body is compared whole, so a leftover fast field fails the test.
 */
import { expect, test, vi } from 'vitest';
import type { Fields } from '../../base/read-first.ts';
import { ApiRequestError } from '../../base/request-errors.ts';
import { submitHotCloneWithFallback } from './hot-clone-fallback.ts';

const body = {
  model: 'image_gpt_fast',
  output_count: 4,
  client_request_id: 'r',
  params: { task_type: 'hot_clone_image', hot_clone_gpt_mode: 'fast', direct_output_count: 4, tile_ratio: '3:4' },
};

const refused = (status: number, message: string, payload: unknown = {}) =>
  new ApiRequestError(status, payload, message);

// Status, wording and payload decide together. 402 is a refusal too, but speaks of points, so it
// isn't repeated; 422 with task_id 't1' stops at the id, since a task already exists.
test.each<[what: string, error: Error, requests: number]>([
  ['doesn’t know the mode', refused(422, '请求参数不正确'), 2],
  ['says so in a successful reply', refused(200, '输出张数不支持', { code: 4001 }), 2],
  ['has no points', refused(402, '点数不足，请充值后再试'), 1],
  ['may have taken the request', refused(502, '接口暂时无法访问'), 1],
  ['never answers', refused(0, '接口请求超时', { code: 'request_timeout' }), 1],
  ['answers something unreadable', refused(200, '接口返回格式异常', { code: 'invalid_json' }), 1],
  ['has a task for it all the same', refused(422, '接口处理异常', { task_id: 't1' }), 1],
])('where the service %s', async (_, error, requests) => {
  const submitGeneration = vi.fn(async (_body: Fields) => ({}));
  submitGeneration.mockRejectedValueOnce(error);
  await submitHotCloneWithFallback({ submitGeneration }, body).catch(() => {});
  expect(submitGeneration).toHaveBeenCalledTimes(requests);
  if (requests === 1) return;
  expect(submitGeneration.mock.lastCall?.[0]).toEqual({
    model: 'image_gpt',
    output_count: 1,
    client_request_id: 'r',
    params: {
      task_type: 'hot_clone_image',
      tile_ratio: '3:4',
      selected_model: 'image_gpt',
      client_result_flow: 'single_output',
    },
  });
});
