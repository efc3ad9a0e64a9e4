/*
 * Checks when the follower tells the end of a batch and which lines it counts. The tests put tasks
 * into the store, or run an order against scripted answers, and then compare the full list of
 * messages, so a message too early or told twice fails as well. Batches are recognised by the ids
 * of their lines, which is why the ids here share a prefix and end in a place number.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { ApiRequestError } from '../../core/base/request-errors.ts';
import { storedTask } from '../../core/tasks/store/stored-task.fixture.ts';
import { batchOrder, batchPages } from './batch-work.fixture.ts';

afterEach(() => vi.unstubAllGlobals());

test('a batch that ends while an older one goes on is told, though the older one has said something since', () => {
  const { start, parts } = batchPages();
  const { follower, messages } = start();
  // The group is derived from the id and not from taskId, so the batch name has to be part of the
  // id.
  const line = (batch: string, status: string) =>
    storedTask({ id: `batch-detail-${batch}-0`, page: 'batch', workspace: '详情页图片', taskId: batch, status });
  // Both batches are registered, so each is looked at on its own. The latest group alone could be
  // the older one, which is still running.
  follower.begin(['batch-detail-older-0', 'batch-detail-newer-0']);
  // The page reads the list now and then, and not after each change.
  parts.tasks.upsertGenerationTasks([line('older', '生成中'), line('newer', '已完成')]);
  expect(messages()).toEqual(['批量任务已全部完成，共 1 条']);
});

test('a line that the service turns out never to have taken is counted, for nobody has read of it', async () => {
  const pages = batchPages();
  const { run, messages } = pages.start();
  // A 502 doesn't tell whether the service took the line, so the second line stays undecided until
  // the patch below settles it.
  pages.answers.submit = ({ client_request_id: id }) => {
    if (String(id).endsWith('-1')) throw new ApiRequestError(502, {}, '');
    return { task_id: `t_${id}` };
  };
  await pages.passWhile(run(batchOrder(['杯.jpg', '鞋.jpg'])));
  // The sweep has looked its request up.
  const refused = { status: '提交失败', generationSubmissionState: 'rejected' } as const;
  pages.parts.tasks.patchGenerationTask(pages.lines()[1]?.id ?? '', refused);
  // The refusal became known only through the patch, yet it counts: two lines, one done and one
  // failed.
  expect(messages()).toEqual(['批量任务完成 1 条，失败 1 条']);
});

test('a film that was refused counts as failed at the end of its batch, though the list has dropped it by then', async () => {
  const pages = batchPages();
  const { run, messages } = pages.start();
  pages.answers.submit = ({ client_request_id: id }) => {
    // This reply states plainly that nothing was allowed or charged, so the first film is refused
    // at once while the second goes on.
    if (String(id).endsWith('-0')) throw new ApiRequestError(402, { allowed: false, charged: false }, '点数不足');
    return { task_id: `t_${id}` };
  };
  pages.answers.query = () => ({ status: 'running' });
  const settings = { videoScripts: ['转动', '上升'] };
  const films = run(batchOrder(['杯.jpg'], { taskType: 'video', settings }));
  await pages.pass(60_000);
  // These 120 finished tasks crowd the refused film out of the list. The check below proves it:
  // one batch line is left of two.
  const others = Array.from({ length: 120 }, (_, place) => storedTask({ id: `other-${place}`, status: '已完成' }));
  const updatedAt = new Date(pages.parts.clock.now()).toISOString();
  pages.parts.tasks.upsertGenerationTasks(others.map((other) => ({ ...other, updatedAt })));
  expect(pages.lines().filter(({ page }) => page === 'batch')).toHaveLength(1);

  pages.answers.query = () => ({ status: 'completed', result_urls: ['https://media.example/film.mp4'] });
  await pages.passWhile(films);
  const told = ['批量任务完成 1 条，失败 1 条'];
  expect(messages()).toEqual(told);
  // He hasn't closed it, and signs in anew.
  const later = pages.start();
  // The new follower has begun no batch itself and finds this one as the latest group. It tells
  // the end again because the notice was never closed, and only closing is remembered in the
  // storage.
  later.follower.look({ businessMode: 'domestic', taskType: 'video', isPreparing: false });
  expect(later.messages()).toEqual(told);
});

test('sheets that the seller can still send keep their batch open; those that he gives up have not failed', () => {
  const { start, parts } = batchPages();
  const { follower, messages } = start();
  // The status says failed, but a line on route v2 that is unsent and not cancelled can still be
  // sent, and so its batch isn't over.
  const unsent = { generationRoute: 'v2', generationSubmissionState: 'unconfirmed', status: '准备失败' } as const;
  const sheets = [0, 1, 2].map((place) =>
    storedTask({ id: `batch-detail-gpt25-${place}`, page: 'batch', workspace: '详情页图片', ...unsent }),
  );
  follower.begin(sheets.map(({ id }) => id));
  parts.tasks.upsertGenerationTasks(sheets);
  expect(messages()).toEqual([]);
  // The first sheet completes and the other two are cancelled. Cancelled ones are left out of the
  // count, so the message speaks of 1 and not of 3, and of no failure.
  parts.tasks.upsertGenerationTasks(
    sheets.map((sheet, place) => ({
      ...sheet,
      ...(place > 0 ? { status: '已取消生成' } : { taskId: 't', status: '已完成' }),
    })),
  );
  expect(messages()).toEqual(['批量任务已全部完成，共 1 条']);
});

test('a sheet that waits for days to be sent keeps its batch open, though the list has dropped it', () => {
  const { start, parts } = batchPages();
  const { follower, messages } = start();
  // Three days of 86,400,000 milliseconds each, long enough for the waiting sheet to leave the
  // list.
  const createdAt = new Date(Date.now() - 3 * 86_400_000).toISOString();
  const sheet = { page: 'batch', workspace: '详情页图片', generationRoute: 'v2', createdAt } as const;
  const made = { id: 'batch-a-0', taskId: 't', status: '已完成', leftAt: new Date().toISOString() };
  const left = { id: 'batch-a-1', generationSubmissionState: 'quote_changed', status: '等待继续生成' } as const;
  follower.begin([made.id, left.id]);
  parts.tasks.upsertGenerationTasks([made, left].map((one) => storedTask({ ...sheet, ...one })));
  // One of two sheets is listed. Judged by the list alone the batch would seem complete, so
  // silence shows that dropped sheets are looked at too.
  expect([parts.tasks.loadGenerationTasks().length, messages()]).toEqual([1, []]);
  // Giving up the last sheet that could be sent ends the batch, and the one that was made is all
  // that counts.
  parts.tasks.upsertGenerationTask(storedTask({ ...sheet, ...left, status: '已取消生成' }));
  expect(messages()).toEqual(['批量任务已全部完成，共 1 条']);
});
