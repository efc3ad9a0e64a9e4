/*
 * Runs the history list in a real browser against the task store and checks which sets get an
 * entry, what state they show and which pictures they hold. Each test empties localStorage and
 * begins an account scope before it writes tasks, then renders. Two of them write to the store
 * again afterwards, so they also check that a mounted list follows the store.
 */
import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { beginAccountScope } from '../../core/base/account-scope.ts';
import { storedTask } from '../../core/tasks/store/stored-task.fixture.ts';
import { upsertGenerationTasks } from '../../core/tasks/store/task-store.ts';
import { render } from '../../ui/render.fixture.ts';
import type { DesignerWork } from './designer-work.ts';
import { regenerationDetail } from './regeneration-group.ts';
import { SetHistory } from './set-history.tsx';

test('a set that was made good goes whole, also with an image that never left', async () => {
  localStorage.clear();
  beginAccountScope({ actor_user_id: 7 });
  const own = { page: 'ecommerce_set_designer', createdAt: new Date().toISOString() } as const;
  const madeGood = { ...own, status: '生成失败', madeGoodBy: 'b-1', generationBatchId: 'a' } as const;
  upsertGenerationTasks([
    storedTask({ ...own, id: 'b', title: '新的一套', status: '已完成', generationBatchId: 'b' }),
    storedTask({ ...madeGood, id: 'a', title: '旧的一套' }),
    storedTask({ ...madeGood, id: 'a-1', title: '第 1 张' }),
    storedTask({ ...own, id: 'a-2', title: '第 2 张', status: '已取消生成', generationBatchId: 'a' }),
  ]);
  // An empty object will do for the work, since it is used only by the buttons of an opened entry,
  // and no test presses these.
  render(<SetHistory work={{} as DesignerWork} businessMode="domestic" onShow={() => undefined} />);
  await expect.element(page.getByText('新的一套')).toBeVisible();
  // A details element has the role group, so this counts entries. Only b is left: a-1 and a-2 get
  // none of their own while the record of a is in the list.
  expect(page.getByRole('group').elements()).toHaveLength(1);
});

test('a set whose failed image was made by its row since is complete here, too, and shows that image', async () => {
  localStorage.clear();
  beginAccountScope({ actor_user_id: 7 });
  const own = { page: 'ecommerce_set_designer', createdAt: new Date().toISOString() } as const;
  const spec = { resolution: '1K', count: 2, mode: 'main_image_set', format: 'png' };
  // Ties the new record to set a and names the second place as the one it fills.
  const preview = JSON.stringify({ version: 1, index: 2, groupId: 'a', results: {}, spec });
  // A sign stands in for pictures that can't be loaded.
  const sample = (name: string) => `${location.origin}/service/samples/${name}.jpg`;
  const set = { ...own, title: '一套', outputCount: '2', status: '部分成功', resultImages: [sample('bowls')] } as const;
  const anew = { ...own, status: '已完成', generationBatchId: 'b', resultImages: [sample('stool')] } as const;
  upsertGenerationTasks([storedTask({ ...set, id: 'a', generationBatchId: 'a' })]);
  render(<SetHistory work={{} as DesignerWork} businessMode="domestic" onShow={() => undefined} />);
  const entry = page.getByRole('group').filter({ hasText: '一套' });
  // Waiting for the partial state first proves that the later success comes from the second write.
  await expect.element(entry).toHaveTextContent('部分成功');

  upsertGenerationTasks([
    storedTask({ ...anew, id: 'b', title: '第 2 张重新生成', details: { [regenerationDetail]: preview } }),
    storedTask({ ...anew, id: 'b-1' }),
  ]);
  // Title and badge run together in the text. One picture of the set and one made anew give 2 of
  // 2.
  await expect.element(entry).toHaveTextContent('一套成功');
  // Pictures are rendered only while the entry is open.
  await entry.getByText('一套').click();
  await expect.element(entry.getByRole('img', { name: '一套 第 2 张' })).toHaveAttribute('src', sample('stool'));
});

test('a set that was made by its rows after all had failed stays, however many these are', async () => {
  localStorage.clear();
  beginAccountScope({ actor_user_id: 7 });
  // Later minutes make the new records newer than their set, which could then fall out of the
  // newest entries.
  const at = (minute: number) => new Date(Date.now() + minute * 60_000).toISOString();
  const own = { page: 'ecommerce_set_designer', status: '生成失败', createdAt: at(0), updatedAt: at(0) } as const;
  const spec = { resolution: '1K', count: 8, mode: 'main_image_set', format: 'png' };
  const places = [1, 2, 3, 4, 5, 6, 7, 8];
  // Writes a record and its image under ids fixed by the index, so a second call for the same
  // index updates them.
  const makeAnew = (index: number, status: '生成中' | '已完成') => {
    const preview = JSON.stringify({ version: 1, index, groupId: 'a', sequence: index, results: {}, spec });
    const resultImages = status === '已完成' ? [`https://media.example/${index}.png`] : [];
    const anew = { ...own, status, createdAt: at(index), generationBatchId: `b${index}`, resultImages };
    upsertGenerationTasks([
      storedTask({
        ...anew,
        id: `b${index}`,
        title: `第 ${index} 张重新生成`,
        details: { [regenerationDetail]: preview },
      }),
      storedTask({ ...anew, id: `b${index}-1`, taskId: `t${index}` }),
    ]);
  };
  const ofSet = (place: number) => ({ id: `a-${place}`, generationBatchId: 'a', details: { 结果序号: `${place}/8` } });
  // Points to the image that makeAnew writes: place 3 gives b3-1.
  const madeGood = (place: number) => ({ madeGoodBy: `b${place}-1` });
  upsertGenerationTasks([
    storedTask({ ...own, ...madeGood(1), id: 'a', title: '一套', outputCount: '8', generationBatchId: 'a' }),
    ...places.map((place) => storedTask({ ...own, ...ofSet(place), ...madeGood(place) })),
  ]);
  // Eight new records exceed the limit of six entries, so the set stays only because its group is
  // looked up from them.
  for (const place of places) makeAnew(place, place === 8 ? '生成中' : '已完成');
  render(<SetHistory work={{} as DesignerWork} businessMode="domestic" onShow={() => undefined} />);
  const entry = page.getByRole('group').filter({ hasText: '一套' });
  // Seven are done and the eighth is moving, which outweighs the failed state of the set's own
  // record.
  await expect.element(entry).toHaveTextContent('一套生成中');
  makeAnew(8, '已完成');
  await expect.element(entry).toHaveTextContent('一套成功');
  await entry.getByText('一套').click();
  // Polls because the pictures appear only after the toggle event; each address differs, as it
  // also serves as the key.
  await expect.poll(() => entry.getByRole('img').elements()).toHaveLength(8);
});
