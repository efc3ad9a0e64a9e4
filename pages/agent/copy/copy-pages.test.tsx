import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import type { ApiClient } from '../../core/api/client/create-client.ts';
import { transportError } from '../../core/base/request-errors.ts';
import { box, render } from '../../ui/render.fixture.ts';
import { pressElsewhere } from '../../ui/second-click.fixture.ts';
import { ContentAgentPage } from './content-agent-page.tsx';
import { SocialCopyPage } from './social-copy-page.tsx';

const session = { access_token: 't', actor_user_id: 7 };
const inputs = (apiClient: ApiClient) => ({ apiClient, session, title: '小红书笔记生成', onNavigate: () => {} });

test.each([
  ['a note', '生成小红书文案', (api: ApiClient) => <SocialCopyPage {...inputs(api)} kind="xiaohongshu" />],
  ['a script', '生成内容', (api: ApiClient) => <ContentAgentPage {...inputs(api)} />],
])('%s stays until the next one is there, and a lost reply may have cost points', async (_, button, show) => {
  const answers: (() => Promise<unknown>)[] = [
    async () => ({ body: '第一篇' }),
    () => Promise.reject(transportError('network_error')),
    async () => ({ success: false, message: '' }),
    async () => ({ code: 402, detail: '主账号余额不足' }),
    async () => ({ code: 402, body: '第二篇' }),
  ];
  const generateContentPackage = () => answers.shift()?.();
  render(show({ generateContentPackage } as unknown as ApiClient));
  await page.getByLabelText('商品名称').fill('云朵台灯');
  await page.getByLabelText('核心卖点').fill('暖光从下方散开');
  const write = () => {
    pressElsewhere();
    return page.getByRole('button', { name: button }).click();
  };
  const text = () => box.textContent;

  await write();
  await expect.poll(text).toContain('第一篇');
  await write();
  await expect.poll(text).toContain('连接中断，本次可能已扣点');
  expect(text()).toContain('第一篇');
  await expect.element(page.getByRole('alert')).toBeVisible();
  await page.getByLabelText('目标人群').fill('租房人群');
  await expect.element(page.getByRole('alert')).not.toBeInTheDocument();
  await write();
  await expect.poll(text).toContain('文案生成失败');
  expect(text()).toContain('第一篇');
  await write();
  await expect.poll(text).toContain('主账号余额不足');
  expect(text()).toContain('第一篇');
  await write();
  await expect.poll(text).toContain('第二篇');
  expect(text()).not.toContain('第一篇');
});
