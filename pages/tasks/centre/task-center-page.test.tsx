/*
 * Runs the task centre page in a browser against the task store. Each test writes its tasks into
 * the store, renders the page through show, and then reads the rows or presses their buttons. The
 * account scope is begun before each test, ahead of any writing.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { recordedClient } from '../../core/api/client/recorded-client.fixture.ts';
import { beginAccountScope } from '../../core/base/account-scope.ts';
import { storedTask } from '../../core/tasks/store/stored-task.fixture.ts';
import { upsertGenerationTask } from '../../core/tasks/store/task-store.ts';
import { Layer } from '../../ui/index.ts';
import { box, render } from '../../ui/render.fixture.ts';
import { TaskCenterPage } from './task-center-page.tsx';

const session = { access_token: 'own', actor_user_id: 7 };
const onNavigate = vi.fn();
/**
 * The service is given an empty list to answer with, so the rows looked for are those the tests
 * store themselves.
 */
const { client } = recordedClient([200, { items: [] }]);

beforeEach(() => {
  // The tests compare the complete list of calls, so one left over from an earlier test would fail
  // them.
  onNavigate.mockClear();
  beginAccountScope(session);
  box.style.cssText = 'display: flex; height: 600px';
});

/**
 * The layer and the page get the same flag, as they must hide and show together. Every page but
 * 'product' opens.
 */
const show = (active: boolean) =>
  render(
    <Layer active={active}>
      <TaskCenterPage
        apiClient={client}
        session={session}
        active={active}
        onNavigate={onNavigate}
        canOpen={(id) => id !== 'product'}
      />
    </Layer>,
  );

test('tasks that went on while the page was hidden are up to date when it shows again', async () => {
  // A locator searches anew at each expectation, so it can be made before the row exists and
  // outlives its disappearance.
  const row = page.getByRole('row').filter({ hasText: '红帆布鞋' });

  upsertGenerationTask(storedTask({ title: '红帆布鞋', status: '生成中' }));
  show(true);
  await expect.element(row).toHaveTextContent('生成中');
  show(false);
  // Waiting until the row is gone makes sure the next change is written while the page is hidden.
  await expect.element(row).not.toBeInTheDocument();
  upsertGenerationTask(storedTask({ title: '红帆布鞋', status: '已完成' }));
  show(true);
  await expect.element(row).toHaveTextContent('已完成');
});

test('重试 opens the page in the market of the task, and is not offered where none opens', async () => {
  upsertGenerationTask(storedTask({ id: 'a', title: '云朵台灯', page: 'white', businessMode: 'crossBorder' }));
  upsertGenerationTask(storedTask({ id: 'b', title: '手作陶碗', page: 'product' }));
  show(true);
  const again = (title: string) =>
    page.getByRole('row').filter({ hasText: title }).getByRole('button', { name: '重试' });
  await again('云朵台灯').click();
  // Exactly one call, with the market of the task beside its page.
  expect(onNavigate.mock.calls).toEqual([['white', 'crossBorder']]);
  await expect.element(again('手作陶碗')).toBeDisabled();
});

test.each([
  ['视频生成', 'domestic', 'videoBatch'],
  ['跨境视频', 'crossBorder', 'videoBatch'],
  ['跨境详情页', 'crossBorder', 'batch'],
] as const)('重试 of a batch of %s opens the page where it was ordered', async (workspace, businessMode, ordered) => {
  // All three cases store the page as 'batch', so only the workspace can tell the video batches
  // from the other. It also serves to find the row.
  upsertGenerationTask(storedTask({ id: workspace, title: '帆布包', page: 'batch', workspace, businessMode }));
  show(true);
  const row = page.getByRole('row').filter({ hasText: workspace });
  await row.getByRole('button', { name: '重试' }).click();
  expect(onNavigate.mock.calls).toEqual([[ordered, businessMode]]);
});
