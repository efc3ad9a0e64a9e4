import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { loadGenerationTasks } from '../../core/tasks/store/task-store.ts';
import { pressElsewhere } from '../../ui/second-click.fixture.ts';
import { type OrderPage, orderPages } from './order-pages.fixture.ts';
import { agePageStore, fillTaskList, open, quit, shop } from './shop.fixture.tsx';

const pages = [
  ['video', orderPages.video.视频生成 as OrderPage],
  ['motion_transfer', orderPages.motion_transfer.动作迁移 as OrderPage],
] as const;
const warning = page.getByText('其中已生成的会重做并重新扣点');

const cases = pages.flatMap(([id, film]) => [
  [id, 'a weekend', async () => agePageStore(3), film] as const,
  [id, '120 newer records of other pages', fillTaskList, film] as const,
]);

test.each(cases)(
  '%s: after %s the newly opened page says that a press makes the film again',
  async (id, _, pass, film) => {
    const press = page.getByRole('button', { name: film.button });
    open(id);
    await film.fill();
    await press.click();
    await expect.poll(() => loadGenerationTasks().map(({ status }) => status)).toEqual(['已完成']);
    quit();
    await pass();
    open(id);
    await film.fill();
    await expect.element(warning).toBeVisible();
    pressElsewhere();
    await press.click();
    await expect.poll(() => shop.charges.length).toBe(2);
  },
);

test.each(pages)(
  '%s: whoever closes the card of a film after a weekend reads nothing of it',
  async (id, { fill, button }) => {
    open(id);
    await fill();
    await page.getByRole('button', { name: button }).click();
    const close = page.getByRole('button', { name: '关闭任务卡片' });
    await expect.element(close).toBeVisible();
    agePageStore(3);
    await close.click();
    await expect.element(close).not.toBeInTheDocument();
    await expect.element(page.getByRole('button', { name: button })).toBeEnabled();
    expect(warning.query()).toBeNull();
    quit();
    open(id);
    await fill();
    await expect.element(page.getByRole('button', { name: button })).toBeEnabled();
    expect(warning.query()).toBeNull();
  },
);
