/*
 * Checks in a browser where the dashboard's two buttons for all tasks lead, by the markets of the
 * stored tasks. In the first row the cross-border task is seventh, outside the summary, so the
 * history is enough. In the second it is sixth and listed, so the task center has to open.
 */
import { expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { beginAccountScope } from '../../core/base/account-scope.ts';
import type { BusinessMode } from '../../core/base/business-mode.ts';
import { storedTask } from '../../core/tasks/store/stored-task.fixture.ts';
import { upsertGenerationTasks } from '../../core/tasks/store/task-store.ts';
import { render } from '../../ui/render.fixture.ts';
import { DashboardPage } from './dashboard-page.tsx';

/** The newest first. Six are listed. */
test.each<[what: string, markets: BusinessMode[], opened: string]>([
  ['of 国内电商 alone', [...Array(6).fill('domestic'), 'crossBorder'], 'history'],
  ['one of them of 跨境电商', [...Array(5).fill('domestic'), 'crossBorder'], 'task_center'],
])('both buttons open the list that has all tasks of the summary: %s', async (_, markets, opened) => {
  // Seven tasks in one row and six in the other, so the rows store under different accounts and
  // don't mix.
  beginAccountScope({ actor_user_id: markets.length });
  upsertGenerationTasks(
    markets.map((businessMode, place) => storedTask({ id: `${place} of ${markets.length}`, businessMode })),
  );
  const onNavigate = vi.fn();
  render(<DashboardPage session={null} onNavigate={onNavigate} pageCalled={() => undefined} />);
  for (const name of ['查看全部任务', '查看全部']) await page.getByRole('button', { name, exact: true }).click();
  expect(onNavigate.mock.calls).toEqual([[opened], [opened]]);
});
