/*
 * Checks that long texts of the seller reach the service whole, neither cut nor dropped. write()
 * fills the visible fields with numbered texts, a button sends the order, and expectReceived()
 * searches everything that `shop.received` holds. The forms come from the pages that save
 * pictures; pages for texts, the analysis of a set and the talking avatar have tests of their own,
 * since their steps differ.
 */
import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import type { PageId } from '../../core/base/page-id.ts';
import { pressElsewhere } from '../../ui/second-click.fixture.ts';
import { savingPages, upload } from './order-pages.fixture.ts';
import { open, shop } from './shop.fixture.tsx';
import { sellerWords } from './word-service.fixture.ts';

/** Writes into all fields of several lines that are in sight, and gives what stands in each. */
async function write(): Promise<string[]> {
  // The number makes each text different, so a field that is sent in place of another is noticed.
  // Fields on a closed tab aren't reached, hence one call for each tab.
  const boxes = page.getByRole('textbox').elements();
  const fields = boxes.filter((field) => field.matches('textarea, [aria-multiline]'));
  const texts = fields.map((_, place) => `${sellerWords}，第 ${place + 1} 处`);
  for (const [place, text] of texts.entries()) await page.elementLocator(fields[place] as Element).fill(text);
  return texts;
}

async function press(name: string | RegExp): Promise<void> {
  pressElsewhere();
  await page.getByRole('button', { name, exact: true }).click();
}

/**
 * Walks through nested objects and arrays down to their strings. A string that begins with a brace
 * must be valid JSON, or the parse throws.
 */
const textsIn = (value: unknown): string[] => {
  // Some order with a text that holds all the others.
  if (typeof value === 'string') return value.startsWith('{') ? textsIn(JSON.parse(value)) : [value];
  return typeof value === 'object' && value !== null ? Object.values(value).flatMap(textsIn) : [];
};

/** Each text has arrived, and wherever some of it stands there is all of it. */
async function expectReceived(texts: readonly string[]): Promise<void> {
  expect(texts).not.toEqual([]);
  const received = () => textsIn(shop.received);
  await expect.poll(() => texts.filter((text) => !received().some((one) => one.includes(text)))).toEqual([]);
  // Whole copies are taken out first. If this piece is still found afterwards, it stood in a copy
  // that was cut or altered.
  expect(received().filter((one) => one.replaceAll(sellerWords, '').includes('5 折起'))).toEqual([]);
}

/** These have no room for a wish, or the same as another one. */
const isLeftOut = /^(SKU|批量任务|动作迁移|模特换姿(?!, 文字)|买家秀, |商品套图, )/;
/**
 * The lookahead lets one kind of 模特换姿 through, the one whose name goes on with 文字.
 */
const forms = Object.entries(savingPages).flatMap(([id, variants]) =>
  Object.entries(variants).flatMap(([name, form]) =>
    form && !isLeftOut.test(name) ? [[name, { id: id as PageId, ...form }] as const] : [],
  ),
);

test.each(forms)('%s: the service gets what the seller has written', async (_name, form) => {
  const { id, market, model, fill, button } = form;
  open(id, market);
  await fill();
  if (model) await page.getByLabelText(/模型$/).selectOptions(model);
  const texts: string[] = [];
  // Each part is switched on and filled before the next tab opens. With a model the main pictures
  // use the joint form, without one the separate fields.
  for (const step of id === 'product_package' ? ['主图', '详情页'] : []) {
    await page.getByRole('tab', { name: `${step}参数` }).click();
    await page.getByRole('checkbox', { name: `启用${step}` }).click();
    if (step === '主图') await page.getByText(model ? '综合填写' : '分开控制').click();
    texts.push(...(await write()));
  }
  if (id === 'product_package') await page.getByRole('tab', { name: '执行' }).click();
  else texts.push(...(await write()));
  await press(button);
  // The first field of a set is for its analysis.
  await expectReceived(id === 'ecommerce_set_designer' ? texts.slice(1) : texts);
});

test.each(['Ombrix3.5', 'Ombrix3.0'])('商品套图 with %s: the same after an analysis', async (model) => {
  open('ecommerce_set_designer');
  await upload('上传商品图')('甲');
  await page.getByLabelText(/模型$/).selectOptions(model);
  const [wish = ''] = await write();
  await press('分析商品图');
  await press('分析并替换');
  await expectReceived([wish]);
  // The prompts of the analysis must have arrived before they are overwritten, or its reply could
  // replace what was just written.
  await expect.element(page.getByLabelText('第 2 张提示词')).toHaveTextContent('放在窗边');
  const [, ...prompts] = await write();
  await press('生成套图');
  await expectReceived(prompts);
});

test.each([
  ['ai_director', '生成脚本'],
  ['ai_agent_workflow', '发送消息'],
  ['xiaohongshu_note', '生成小红书文案'],
  ['douyin_post', '生成抖音文案'],
  ['content_agent', '生成内容'],
] as const)('%s: the service gets what the seller has written', async (id, button) => {
  open(id);
  // query() below doesn't wait, so the page has to be there first. Otherwise a name field could be
  // taken for absent.
  await expect.element(page.getByRole('button', { name: button })).toBeVisible();
  const name = page.getByLabelText('商品名称');
  if (name.query()) await name.fill('杯子');
  const texts = await write();
  await press(button);
  await expectReceived(texts);
});

test('数字人口播: the service gets what the seller has written, and his selling points one by one', async () => {
  open('digital_human');
  await page.getByText('改写文案').first().click();
  const script = await write();
  await press('改写文案');
  await expectReceived(script);

  await page.getByText('帮我写文案').click();
  await page.getByLabelText('商品名称').fill('杯子');
  const [, , wish = ''] = await write();
  // Filled after write(), which would overwrite it. The comma within 1,299 must not divide the
  // point, so the price is expected in one piece.
  await page.getByLabelText('核心卖点').fill('到手价¥1,299，保温');
  await press('生成文案');
  await expectReceived([wish, '到手价¥1,299']);
});
