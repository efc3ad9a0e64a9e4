/*
 * Checks on both film pages that a film made earlier is still announced when the same form is
 * filled in again after a restart. Between the two visits either the page's store is aged or the
 * task list is filled with newer records.
 */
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
const line = page.getByText(/已有.*（含处理中、未保存）/);

const cases = pages.flatMap(([id, film]) => [
  [id, 'a weekend', async () => agePageStore(3), film] as const,
  [id, '120 newer records of other pages', fillTaskList, film] as const,
]);

test.each(cases)('%s: after %s the newly opened page says that the film is there', async (id, _, pass, film) => {
  const press = page.getByRole('button', { name: film.button });
  open(id);
  await film.fill();
  await press.click();
  // Quitting sooner would leave a film in work instead of a finished one.
  await expect.poll(() => loadGenerationTasks().map(({ status }) => status)).toEqual(['已完成']);
  quit();
  await pass();
  open(id);
  await film.fill();
  await expect.element(line).toBeVisible();
  pressElsewhere();
  await press.click();
  // The line informs and doesn't lock: the second press orders again and is charged again.
  await expect.poll(() => shop.charges.length).toBe(2);
});
