/*
 * Checks that whole sets ordered earlier still reach the page, the disk and their records. Each
 * test first puts a leftover into storage, then opens the page and lets its time pass while
 * prepared answers come back. The three leftovers are a request in the recovery ledger, a task the
 * page is waiting for, and a parked task that the page doesn't wait for. Storage has to be filled
 * before `open`, since the work picks the leftovers up from there.
 */
import { expect, test } from 'vitest';
import type { StoredGenerationTask } from '../../core/base/stored-generation-task.ts';
import type { EcommerceSetPendingTask } from '../../core/contracts/ecommerce-set/pending-request.ts';
import { buildGenerationV2Body } from '../../core/contracts/generation-v2/request/canonical-body.ts';
import { generationV2QueryPath } from '../../core/contracts/generation-v2/task-reply.ts';
import { taskReply } from '../../core/tasks/image-requests/image-service.fixture.ts';
import { createImageRecoveryLedger } from '../../core/tasks/image-requests/ledger.ts';
import { newPendingRequest } from '../../core/tasks/ledger-record.ts';
import { designerPage, materialOf } from './designer.fixture.ts';
import { setPromptItems } from './image-types.ts';
import { createParkedTasks } from './parked-tasks.ts';
import { createPendingTasks } from './pending-task.ts';

/** Nothing starts a task for a whole set any more. These are as earlier versions have left them. */

const url = (name: string) => `https://media.example/${name}.png`;
/**
 * Three rows, numbered from 1, which all the tests share as the items of the set.
 */
const rows = setPromptItems({ mode: 'main_image_set', count: 3 }, ['一', '二', '三']).map((row) => ({
  ...row,
  ratio: '1:1',
}));
/**
 * Spread into both the ledger request and the stored task, so that they belong to the same page
 * and market.
 */
const ofPage = { page: 'ecommerce_set_designer', businessMode: 'domestic', workspace: '商品套图' } as const;

test('a whole set of the newer road is saved under its numbers, without the image that failed', async () => {
  // Only `open` and passing time drive this test; no button is pressed.
  const page = designerPage();
  const id = 'ecommerce-set-1766635506007-000000ff';
  const body = buildGenerationV2Body(
    {
      model: 'image_gpt_2_5',
      business_mode: 'domestic',
      workspace: 'multi_image',
      client_request_id: id,
      output_count: 3,
      resolution: '1K',
      aspect_ratio: '1:1',
      task_type: 'ecommerce_set',
      analysis_id: 'a1',
      mode: 'main_image_set',
      items: rows,
    },
    'quote',
  );
  const taskId = `v2_${id}`;
  // The request carries a task id and a query path, so it stands for one the service has already
  // accepted and that only needs asking about.
  const accepted = { taskId, generationQueryPath: generationV2QueryPath(taskId), resultIndex: undefined };
  const request = newPendingRequest(body, { ...ofPage, ...accepted, id, outputDir: 'D:\\out' });
  const workflow = { page: ofPage.page, workspace: 'multi_image' };
  createImageRecoveryLedger(page.storage).mergeImageRecoveryRecords('domestic', [request], undefined, workflow);
  // Outputs count from 0 while rows count from 1. The middle one fails, so numbering the two
  // images by their place alone would wrongly call the last one 2.
  const outputs = [
    { index: 0, status: 'completed', result_url: url('a') },
    { index: 1, status: 'failed', error_code: 'REFUSED' },
    { index: 2, status: 'completed', result_url: url('c') },
  ];
  const data = { status: 2, result_urls: [url('a'), url('c')], outputs };
  page.answers.query = (of) => taskReply(of, 'completed', { output_count: 3, partial_success: true, data });
  const work = page.open();
  await page.pass(5);
  // The file numbers keep the gap: outputs 0 and 2 become images 1 and 3.
  expect(page.saved).toMatchObject([
    { images: [url('a'), url('c')], imageNumbers: [1, 3], subDirs: [`商品套图_${id}`] },
  ]);
  const { slots, isWholeTask, currentSetId } = work.view.getState();
  expect([isWholeTask, currentSetId]).toEqual([true, id]);
  // Slots are keyed by image number, and the failed one keeps its place with an error text that
  // names it.
  expect(slots).toMatchObject({
    1: { status: 'succeeded' },
    2: { status: 'failed', error: '第 2 张：未返回可保存结果' },
    3: { status: 'succeeded' },
  });
});

/**
 * Its `id` equals the `localTaskId` of the record below; that link lets the reply find the stored
 * task.
 */
const localTask: StoredGenerationTask = {
  ...ofPage,
  id: 'local',
  outputDir: 'D:\\earlier',
  status: '生成中',
  taskId: 's1',
};
/**
 * The waiting side of the same task, with the same service id and folder. It is written as pending
 * in one test and parked in the other.
 */
const record: EcommerceSetPendingTask = {
  version: 1,
  ownerKey: '7',
  kind: 'generation',
  status: 'polling',
  clientRequestId: 'r1',
  taskId: 's1',
  startedAt: 0,
  deadlineAt: 0,
  mode: 'main_image_set',
  imageCount: 3,
  outputRatio: '1:1',
  references: ['@图片1'],
  items: rows,
  selectedModel: 'image_gpt',
  resolution: '1K',
  format: 'jpeg',
  localTaskId: 'local',
  outputDir: 'D:\\earlier',
};
/**
 * An empty name gives an item that has its index but no `image_url`, which stands for an image
 * that failed.
 */
const reply = (status: string, ...names: string[]) => ({
  status,
  charged_points: 1.5,
  items: names.map((name, place) => ({ index: place + 1, ...(name && { image_url: url(name) }) })),
});

test('a whole set that the page waits for is shown as it comes, and saved once', async () => {
  const page = designerPage();
  page.put([localTask]);
  createPendingTasks(page.storage).writePendingSetTask(record);
  // Two images of three while the task still runs: the page must count them and save nothing yet.
  page.answers.querySet = () => reply('running', 'a', 'b');
  const work = page.open();
  await page.pass(8);
  expect(work.view.getState()).toMatchObject({ status: 'generating', message: '生成中，已完成 2/3 张', count: 3 });
  page.answers.querySet = () => reply('completed', 'a', 'b', 'c');
  await page.pass(8);
  expect(work.view.getState()).toMatchObject({ pending: undefined, status: 'all_success' });
  // The list has exactly one entry, so the images were saved once although the page had shown part
  // of them before.
  expect(page.saved).toMatchObject([
    { outputDir: 'D:\\earlier', imageNumbers: [1, 2, 3], subDirs: ['商品套图_local'] },
  ]);
  const details = { 生成状态: '已完成', 自动保存: '成功' };
  // The reply gives the points as the number 1.5; the record keeps them as text.
  expect(page.tasks.loadGenerationTasks()).toMatchObject([{ status: '已完成', chargedPoints: '1.5', details }]);

  // The finished set can be worked on further: image 2 is made anew after a product photo is
  // added.
  work.updateMaterials(() => [materialOf('cup', 'product')]);
  // Both run together because the new image needs the page's time to pass before its promise
  // settles.
  await Promise.all([work.regenerateSetImage(2), page.pass(20)]);
  const { slots } = work.view.getState();
  // Only the middle source changes; images 1 and 3 keep theirs.
  expect(Object.values(slots).map(({ source }) => source)).toEqual([
    url('a'),
    expect.stringContaining('/old_'),
    url('c'),
  ]);
});

test('one that nobody waits for is finished in its record', async () => {
  const page = designerPage();
  // An earlier version has died while it saved.
  page.put([{ ...localTask, details: { 自动保存: '保存中' } }]);
  // Parked under the same owner key, '7', by which the list is read back at the end.
  const parked = createParkedTasks(page.storage, Date.now);
  parked.parkSetTask(record);
  // The second name is empty, so images 1 and 3 arrive and the record must hold the indexes [0,
  // 2].
  page.answers.querySet = () => reply('partial_failed', 'a', '', 'c');
  const work = page.open();
  await page.pass(2);
  expect(page.tasks.loadGenerationTasks()).toMatchObject([{ status: '部分成功', generationResultIndexes: [0, 2] }]);
  // The parked entry is gone once its record is finished, and the page stays idle because it never
  // showed this set.
  expect([parked.readParkedSetTasks('7'), work.view.getState().status]).toEqual([[], 'idle']);
});
