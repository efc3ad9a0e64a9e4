/*
 * Checks that a failure is no longer shown as one after the same order has succeeded. The first
 * test has requests refused for want of points, the second loses one on its way to the service.
 * Both wait for a red mark, order again without planned ends, and expect the marks gone from the
 * dashboard and the task center as well.
 */
import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import type { PageId } from '../../core/base/page-id.ts';
import type { StoredGenerationTask } from '../../core/base/stored-generation-task.ts';
import { isAt } from '../../core/base/task-states.ts';
import { createLegacySweep } from '../../core/tasks/older-requests/legacy-sweep.ts';
import { isMadeGood } from '../../core/tasks/store/made-good.ts';
import { isTaskRunning } from '../../core/tasks/store/task-records.ts';
import { loadGenerationTasks } from '../../core/tasks/store/task-store.ts';
import { taskParts } from '../../core/tasks/task-parts.ts';
import { pressElsewhere } from '../../ui/second-click.fixture.ts';
import { savingPages } from './order-pages.fixture.ts';
import { agePageStore, open, shop } from './shop.fixture.tsx';

const packages = savingPages.product_package?.['一键商品素材包 with Ombrix3.5'];
/** Of a product one step is made and one has failed. */
const ofTwoSteps = packages && {
  ...packages,
  // Adds the main picture as a second step, then returns to the tab 执行 before the test presses the
  // button.
  async fill() {
    await packages.fill();
    await page.getByRole('tab', { name: '主图参数' }).click();
    await page.getByRole('checkbox', { name: '启用主图' }).click();
    await page.getByRole('tab', { name: '执行' }).click();
  },
};

/**
 * The inner spread is needed: this key replaces the one from savingPages, and the page's usual
 * variants would be dropped with it.
 */
const pages = {
  ...savingPages,
  product_package: { ...savingPages.product_package, '一键商品素材包, two steps': ofTwoSteps },
};
/**
 * One case per variant. A variant that is undefined gives none.
 */
const cases = Object.entries(pages).flatMap(([id, variants]) =>
  Object.entries(variants).flatMap(([name, orderPage]) =>
    orderPage ? [[name, { id: id as PageId, ...orderPage }] as const] : [],
  ),
);

/** Red marks, on cards and in lists. */
const failures = () => document.querySelectorAll('[data-state="fail"]').length;

async function expectNoneElsewhere(): Promise<void> {
  open('dashboard');
  // The figure is the element right after its label.
  await expect.poll(() => page.getByText('失败待处理').query()?.nextElementSibling?.textContent).toBe('0');
  open('task_center');
  // Without this wait, zero marks could just mean that the list hasn't been drawn yet.
  await expect.element(page.getByText('任务队列已刷新')).toBeVisible();
  expect(failures()).toBe(0);
}

test.each(cases)('%s: what has failed for want of points is gone once it was made', async (_name, orderPage) => {
  const { id, market, model, fill, isSingle, button, close } = orderPage;
  open(id, market);
  await fill();
  if (model) await page.getByLabelText(/模型$/).selectOptions(model);
  const press = page.getByRole('button', { name: button });
  // These pages send a single request, so the one planned end is the refusal. The others get two
  // ends, with the refusal last.
  const isOne = isSingle || id === 'buyer_show';
  // Of a set that was made in part there is something to see.
  shop.ends = isOne ? ['refused'] : [id === 'ecommerce_set_designer' ? 'refused' : 'completed', 'refused'];
  await press.click();
  await expect.poll(failures).toBeGreaterThan(0);
  // A refusal left over here would hit the second order.
  await expect.poll(() => shop.ends).toEqual([]);
  if (close) await page.getByRole('button', { name: close }).click();

  pressElsewhere();
  const retry = id === 'buyer_show_batch' ? page.getByRole('button', { name: '重试生成失败' }) : press;
  const before = shop.charges.length;
  await retry.click();
  await expect.poll(() => shop.charges.length).toBeGreaterThan(before);
  // Of two products one may leave when the other one is made.
  const isOpen = (task: StoredGenerationTask) => isTaskRunning(task) || (isAt(task, 'failed') && !isMadeGood(task));
  // The failed record may stay in the store, provided that isMadeGood holds for it.
  await expect.poll(() => loadGenerationTasks().filter(isOpen)).toEqual([]);
  // The cards of 模特换姿 stay.
  if (id === 'pose_studio') await expect.element(page.getByText('请只补做这一张')).not.toBeInTheDocument();
  else await expect.poll(failures).toBe(0);

  await expectNoneElsewhere();
  if (id === 'pose_studio' || id === 'motion_transfer') return;
  // Made good isn't erased: the history still gives the reason of the failure.
  open('history', market);
  await expect.element(page.getByText(/点数不足|余额/).first()).toBeVisible();
});

/** The program asks the service for what it has lost, which doesn't know it. */
async function looksForAnHour(): Promise<void> {
  agePageStore(1);
  const client = {
    lookupOriginalGenerationRequest: async () => ({ kind: 'unresolved', reason: 'not_found' }) as never,
    queryTask: async () => ({}),
  };
  // Sweeps twice, now and 3,600,000 ms later, so the second round finds the same requests an hour
  // older and still unknown to the service.
  for (const later of [0, 3_600_000]) {
    // The later time goes to the sweep alone; the page keeps its own clock.
    const clock = { ...taskParts.clock, now: () => Date.now() + later };
    await createLegacySweep(client, 7, { ...taskParts, clock }).sweep();
  }
}

/** Alone, or summed up by another record. Pages of photos and garments look after their own. */
const lostCases = cases.filter(([name]) => ['一键复刻爆款', '商品套图', '视频生成'].includes(name));

test.each(lostCases)('%s: what never reached the service is gone once it was made', async (_name, orderPage) => {
  const { id, market, fill, button } = orderPage;
  open(id, market);
  await fill();
  const press = page.getByRole('button', { name: button });
  shop.ends = ['lost'];
  await press.click();
  await expect.poll(() => loadGenerationTasks().some((task) => isAt(task, 'lost'))).toBe(true);
  // A record with a taskId was accepted by the service. Those have to be finished first, so that
  // the lost one is what remains for the sweep.
  const isComing = (task: StoredGenerationTask) => Boolean(task.taskId) && isTaskRunning(task);
  await expect.poll(() => loadGenerationTasks().filter(isComing)).toEqual([]);
  await looksForAnHour();
  // The sweep has to turn the lost request into a visible failure first, or its absence at the end
  // would prove nothing.
  await expect.poll(failures).toBeGreaterThan(0);
  pressElsewhere();
  const before = shop.charges.length;
  await press.click();
  await expect.poll(() => shop.charges.length).toBeGreaterThan(before);
  await expect.poll(() => loadGenerationTasks().filter(isTaskRunning)).toEqual([]);
  await expect.poll(failures).toBe(0);
  await expectNoneElsewhere();
});
