import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import type { PageId } from '../../core/base/page-id.ts';
import { type OrderPage, savingPages } from './order-pages.fixture.ts';
import { open, quit, shop } from './shop.fixture.tsx';

const pages = ['multi_image', 'white', 'sku_image', 'hot_clone', 'buyer_show', 'buyer_show_batch', 'batch'] as const;

/** Each with the 3.5 model. */
const cases = pages.map((id): [PageId, OrderPage] => {
  const variants = Object.entries(savingPages[id] ?? {});
  const [, orderPage] = variants.find(([name]) => name.endsWith('with Ombrix3.5')) ?? variants[0] ?? [];
  if (!orderPage) throw new Error(`Nobody orders on ${id}`);
  return [id, orderPage];
});

test.each(cases)(
  '%s: what a new price has kept back isn’t said to be in work, beside what is and after a restart',
  async (id, { fill, model, button }) => {
    // That page orders one picture at a time.
    const isSingle = id === 'buyer_show';
    const counts = () =>
      page
        .getByText(/个任务/)
        .elements()
        .map(({ textContent }) => textContent);
    const inWork = id === 'multi_image' ? '1 个任务处理中，结果会自动更新' : '1 个任务处理中';
    const wanted = [...(isSingle ? [] : [inWork]), '1 个任务未提交、未扣点'];
    open(id);
    await fill();
    if (model) await page.getByLabelText(/模型$/).selectOptions(model);
    shop.ends = isSingle ? ['repriced'] : ['lost', 'repriced'];
    await page.getByRole('button', { name: button }).click();
    await expect.poll(counts).toEqual(wanted);
    quit();
    open(id);
    await expect.poll(counts).toEqual(wanted);
  },
);
