/*
 * Checks that a page doesn't stay locked when a request is sent and no reply ever comes. Each page
 * is opened with the real client functions for texts and analyses over a bridge that never
 * answers, while its other calls go to the shop. The test orders, lets the time run out, and
 * expects a message and then a button that can be pressed again.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { createApiClient } from '../../core/api/client/create-client.ts';
import type { PageId } from '../../core/base/page-id.ts';
import { pressElsewhere } from '../../ui/second-click.fixture.ts';
import { type OrderPage, orderPages, upload } from './order-pages.fixture.ts';
import { open } from './shop.fixture.tsx';

const maybePaid = '连接中断，本次可能已扣点';
const fillFacts = async () => {
  await page.getByLabelText('商品名称').fill('云朵台灯');
  await page.getByLabelText('核心卖点').fill('暖光从下方散开');
};

/** Connections stay open there, and nothing comes back. */
function silentService() {
  // The promise never settles, so only a time limit of the client can end the call.
  const apiRequest = vi.fn(() => new Promise<never>(() => {}));
  const client = createApiClient({ network: { bridge: { apiRequest }, fetch } });
  const { generateContentPackage, analyzeEcommerceSet, generateVideoScript, generateDigitalHumanScript } = client;
  const writes = { generateContentPackage, analyzeEcommerceSet, generateVideoScript, generateDigitalHumanScript };
  return { apiRequest, writes };
}

const [show] = Object.values(orderPages.buyer_show) as [OrderPage];

// `next` is given where another button has to work afterwards; otherwise it is the one pressed
// before.
test.each<[PageId, string, fill: () => Promise<unknown>, button: string, says: string, next?: string]>([
  ['xiaohongshu_note', '小红书笔记生成', fillFacts, '生成小红书文案', maybePaid],
  ['douyin_post', '抖音图文生成', fillFacts, '生成抖音文案', maybePaid],
  ['content_agent', '文案脚本', fillFacts, '生成内容', maybePaid],
  ['ai_director', 'Ombrix编导台', () => page.getByLabelText('想拍什么').fill('杯子'), '生成脚本', maybePaid],
  [
    'digital_human',
    '数字人口播',
    async () => {
      await page.getByText('帮我写文案').click();
      await fillFacts();
    },
    '生成文案',
    maybePaid,
  ],
  ['buyer_show', '买家秀生成', show.fill, '生成 4 张买家秀', maybePaid],
  [
    'ecommerce_set_designer',
    '商品套图',
    () => upload('上传商品图')('甲'),
    '分析商品图',
    '服务响应超时，任务可能仍在后台处理中，请到任务记录查看。',
    '生成套图',
  ],
])(
  '%s (%s) can be used again after a request that nobody answers',
  async (id, _, fill, button, says, next = button) => {
    // Only timeouts are faked, and they also advance with real time, so that polling goes on.
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'], shouldAdvanceTime: true });
    onTestFinished(() => void vi.useRealTimers());
    const { apiRequest, writes } = silentService();
    open(id, 'domestic', { ...writes, getDigitalHumanOptions: async () => ({ voice_list: [{ id: 'v1' }] }) });
    await fill();
    await page.getByRole('button', { name: button }).click();
    // The request has to be under way before the clock jumps, or its time limit wouldn't be
    // running yet.
    await expect.poll(() => apiRequest.mock.calls.length).toBe(1);
    vi.advanceTimersByTime(20 * 60_000);
    await expect.element(page.getByText(says).first()).toBeVisible();
    // Where a page has no such rows, the loop does nothing.
    for (const row of page.getByLabelText(/第 . 张提示词/).all()) await row.fill('放在晨光里');
    pressElsewhere();
    await expect.element(page.getByRole('button', { name: next })).toBeEnabled();
  },
);
