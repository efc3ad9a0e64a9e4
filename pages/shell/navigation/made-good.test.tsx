import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import type { PageId } from '../../core/base/page-id.ts';
import { isTaskRunning } from '../../core/tasks/store/task-records.ts';
import { loadGenerationTasks } from '../../core/tasks/store/task-store.ts';
import { pressElsewhere } from '../../ui/second-click.fixture.ts';
import { savingPages } from './order-pages.fixture.ts';
import { open, shop } from './shop.fixture.tsx';

const packages = savingPages.product_package?.['一键商品素材包 with Ombrix3.5'];
/** Of a product one step is made and one has failed. */
const ofTwoSteps = packages && {
  ...packages,
  async fill() {
    await packages.fill();
    await page.getByRole('tab', { name: '主图参数' }).click();
    await page.getByRole('checkbox', { name: '启用主图' }).click();
    await page.getByRole('tab', { name: '执行' }).click();
  },
};

const pages = {
  ...savingPages,
  product_package: { ...savingPages.product_package, '一键商品素材包, two steps': ofTwoSteps },
};
const cases = Object.entries(pages).flatMap(([id, variants]) =>
  Object.entries(variants).flatMap(([name, orderPage]) =>
    orderPage ? [[name, { id: id as PageId, ...orderPage }] as const] : [],
  ),
);

/** Red marks, on cards and in lists. */
const failures = () => document.querySelectorAll('[data-state="fail"]').length;

test.each(cases)('%s: what has failed for want of points is gone once it was made', async (_name, orderPage) => {
  const { id, market, model, fill, isSingle, button, close } = orderPage;
  open(id, market);
  await fill();
  if (model) await page.getByLabelText(/模型$/).selectOptions(model);
  const press = page.getByRole('button', { name: button });
  const isOne = isSingle || id === 'buyer_show';
  // Of a set that was made in part there is something to see.
  shop.ends = isOne ? ['refused'] : [id === 'ecommerce_set_designer' ? 'refused' : 'completed', 'refused'];
  await press.click();
  await expect.poll(failures).toBeGreaterThan(0);
  await expect.poll(() => shop.ends).toEqual([]);
  if (close) await page.getByRole('button', { name: close }).click();

  pressElsewhere();
  const retry = id === 'buyer_show_batch' ? page.getByRole('button', { name: '重试生成失败' }) : press;
  const before = shop.charges.length;
  await retry.click();
  await expect.poll(() => shop.charges.length).toBeGreaterThan(before);
  await expect.poll(() => loadGenerationTasks().filter(isTaskRunning)).toEqual([]);
  // The cards of 模特换姿 stay.
  if (id === 'pose_studio') await expect.element(page.getByText('请只补做这一张')).not.toBeInTheDocument();
  else await expect.poll(failures).toBe(0);

  open('dashboard');
  await expect.poll(() => page.getByText('失败待处理').query()?.nextElementSibling?.textContent).toBe('0');
  open('task_center');
  await expect.element(page.getByText('任务队列已刷新')).toBeVisible();
  expect(failures()).toBe(0);
  if (id === 'pose_studio' || id === 'motion_transfer') return;
  open('history', market);
  await expect.element(page.getByText(/点数不足|余额/).first()).toBeVisible();
});
