/*
 * Mounts the two copy pages in a real browser and drives them the way a seller would: fill in the
 * facts, press the button, read what the page says. The client is a stub whose
 * generateContentPackage hands out prepared replies, so each press uses up or produces the next
 * one. The tests follow one paid text through later events: a failed reply, an edit during the
 * wait, an edit before the next order, and a change of kind. They wait by polling, because the
 * page updates only after the reply's promise has settled.
 */
import { expect, test, vi } from 'vitest';
import { cdp, page, userEvent } from 'vitest/browser';
import type { ApiClient } from '../../core/api/client/create-client.ts';
import { transportError } from '../../core/base/request-errors.ts';
import { Layer } from '../../ui/index.ts';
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
  // Taken in order, one for each press: copy, a lost connection, a refusal without words, a
  // refusal with words, and a 402 code that still brings copy. The last one shows that a text
  // which is there counts for more than the code beside it. The list is built inside the test
  // body, so each page starts with all five.
  const answers: (() => Promise<unknown>)[] = [
    async () => ({ body: '第一篇' }),
    () => Promise.reject(transportError('network_error')),
    async () => ({ success: false, message: '' }),
    async () => ({ code: 402, detail: '主账号余额不足' }),
    async () => ({ code: 402, body: '第二篇' }),
  ];
  const generateContentPackage = () => answers.shift()?.();
  render(<Layer>{show({ generateContentPackage } as unknown as ApiClient)}</Layer>);
  await page.getByLabelText('商品名称').fill('云朵台灯');
  await page.getByLabelText('核心卖点').fill('暖光从下方散开');
  const write = () => {
    pressElsewhere();
    return page.getByRole('button', { name: button }).click();
  };
  // Reads the whole rendered page, so the checks hold wherever a page puts its message or its
  // text.
  const text = () => box.textContent;

  await write();
  await expect.poll(text).toContain('第一篇');
  await write();
  await expect.poll(text).toContain('连接中断，本次可能已扣点');
  expect(text()).toContain('第一篇');
  await expect.element(page.getByRole('alert')).toBeVisible();
  // Changing an entry takes the failure message away, since it spoke about the order as it stood
  // before. The next press then starts with no alert on the page.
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
  // The first text goes only now, after three failures in a row have left it in place.
  expect(text()).not.toContain('第一篇');
});

test('what the seller changes in a text while the next one is being written stays above it, also in an input method', async () => {
  let answer = (_reply: object) => {};
  // The first reply is there at once; the second stays open until the test calls `answer`. A
  // promise runs its executor immediately, so `answer` is already the real resolver before the
  // page is rendered.
  const replies = [{ body: '第一篇' }, new Promise<object>((resolve) => (answer = resolve))];
  const apiClient = { generateContentPackage: async () => replies.shift() } as unknown as ApiClient;
  render(
    <Layer>
      <SocialCopyPage {...inputs(apiClient)} kind="xiaohongshu" />
    </Layer>,
  );
  await page.getByLabelText('商品名称').fill('云朵台灯');
  await page.getByLabelText('核心卖点').fill('暖光从下方散开');
  const button = page.getByRole('button', { name: '生成小红书文案' });
  await button.click();
  const text = page.getByLabelText('正文文案');
  await expect.element(text).toHaveValue('第一篇');
  pressElsewhere();
  await button.click();
  await text.fill('第一篇，改过');
  // Opens an input method composition with "de" still unconfirmed. The reply then arrives in the
  // middle of it, which is the moment when replacing the field's value could lose what is being
  // typed.
  await cdp().send('Input.imeSetComposition', { text: 'de', selectionStart: 2, selectionEnd: 2 });
  answer({ body: '第二篇' });
  // Waits until the page has dealt with the reply while the composition is still open; committing
  // earlier would test the easy order.
  await expect.element(page.getByText('已完成').first()).toBeVisible();
  await cdp().send('Input.insertText', { text: '的' });
  await userEvent.keyboard('。');
  // The committed 的 and the typed 。 both end up in the seller's own part, and the new text follows
  // on a line below it.
  await expect.element(text).toHaveValue('第一篇，改过的。\n第二篇');
});

test('a text that the seller has edited gives way to the next one only when he says so', async () => {
  // A mock records a call before it runs its implementation, so the first reply is already
  // numbered 1. The number in the text thus tells which order it came from.
  const generateContentPackage = vi.fn(async () => ({ body: `第 ${generateContentPackage.mock.calls.length} 篇` }));
  render(
    <Layer>
      <SocialCopyPage {...inputs({ generateContentPackage } as unknown as ApiClient)} kind="douyin" />
    </Layer>,
  );
  await page.getByLabelText('商品名称').fill('云朵台灯');
  await page.getByLabelText('核心卖点').fill('暖光从下方散开');
  const text = page.getByLabelText('正文文案');
  const write = async () => {
    pressElsewhere();
    await page.getByRole('button', { name: '生成抖音文案' }).click();
  };
  await write();
  await expect.element(text).toHaveValue('第 1 篇');
  // Nobody has touched the first text, so the second replaces it without a question.
  await write();
  await expect.element(text).toHaveValue('第 2 篇');

  await text.fill('第 2 篇，改了一晚上');
  await write();
  await expect.element(page.getByText('替换改过的正文文案？')).toBeVisible();
  await page.getByRole('button', { name: '取消' }).click();
  // Still two calls: cancelling ends the press before anything is sent, so no third text is
  // ordered.
  expect(generateContentPackage).toHaveBeenCalledTimes(2);
  await expect.element(text).toHaveValue('第 2 篇，改了一晚上');
  await write();
  await page.getByRole('button', { name: '生成并替换' }).click();
  await expect.element(text).toHaveValue('第 3 篇');
});

test('a finished text keeps the kind with which it was ordered', async () => {
  const apiClient = { generateContentPackage: async () => ({ body: '第一篇' }) } as unknown as ApiClient;
  const onNavigate = vi.fn();
  render(<ContentAgentPage {...inputs(apiClient)} onNavigate={onNavigate} />);
  await page.getByLabelText('商品名称').fill('云朵台灯');
  await page.getByLabelText('核心卖点').fill('暖光从下方散开');
  await page.getByRole('button', { name: '生成内容' }).click();
  await expect.element(page.getByText('第一篇')).toBeVisible();
  await userEvent.selectOptions(page.getByLabelText('内容类型'), 'store_visit_script');
  // Looks only inside the heading's parent, so that the same words elsewhere on the page, such as
  // in the list of kinds, can't satisfy the check.
  expect(page.getByRole('heading', { name: '结果预览' }).element().parentElement?.textContent).toContain('小红书笔记');
  await page.getByRole('button', { name: '打开目标页' }).click();
  expect(onNavigate).toHaveBeenCalledWith('xiaohongshu_note');
});

test('what a script lacks stands below its button', async () => {
  // An empty client is enough, because the hints follow the entries and nothing is pressed here.
  render(<ContentAgentPage {...inputs({} as ApiClient)} />);
  await expect.element(page.getByText('请填写商品名称或商品类目')).toBeVisible();
  await page.getByLabelText('商品名称').fill('云朵台灯');
  await expect.element(page.getByText('请填写核心卖点或内容需求')).toBeVisible();
});
