/*
 * Presses the save button four times against a stubbed host whose second reply fails, and checks
 * after each press which links are still in the field.
 */
import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import type { ApiClient } from '../core/api/client/create-client.ts';
import { render } from '../ui/render.fixture.ts';
import { LocalWatermarkRemovalPage } from './local-watermark-removal-page.tsx';

test('of several links those that are not saved yet stay for the next press', async () => {
  const replies = [{ ok: true }, { ok: false, error: '没有找到视频' }, { ok: true }, { ok: true }];
  // The path is built before `shift()` shortens the list, so the four calls give /4.mp4 down to
  // /1.mp4 and no two cards share a key.
  const localWatermarkRemove = async () => ({ title: '杯', filePath: `/${replies.length}.mp4`, ...replies.shift() });
  Object.assign(window, { pelorin: { localWatermarkRemove } });
  render(<LocalWatermarkRemovalPage title="视频去水印" businessMode="domestic" apiClient={{} as ApiClient} />);
  const field = page.getByLabelText('视频分享链接');
  // The first one twice, and another one that begins like it.
  await field.fill(
    '手冲壶 https://a.example/1这个杯子不错，复制打开（https://a.example/1）\n杯 https://a.example/12；https://b.example/2。',
  );

  const left: string[] = [];
  for (const _press of [1, 2, 3, 4]) {
    await page.getByRole('button', { name: '保存视频' }).click();
    // The field is read once it can be edited again, when the save has ended.
    await expect.element(field).toBeEnabled();
    left.push((field.element() as HTMLTextAreaElement).value);
  }
  const both = 'https://a.example/12\nhttps://b.example/2';
  expect(left).toEqual([both, both, 'https://b.example/2', '']);
  Object.assign(window, { pelorin: undefined });
});
