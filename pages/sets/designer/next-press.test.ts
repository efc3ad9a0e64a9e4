import { expect, test } from 'vitest';
import { type ApiRequestError, transportError } from '../../core/base/request-errors.ts';
import { lookupAnswer, taskReply } from '../../core/tasks/image-requests/image-service.fixture.ts';
import { designerPage, fill, materialOf } from './designer.fixture.ts';

const noConnection = transportError('network_error', { neverLeft: true });

/** A set of nine, of which four are paid for when the connection breaks. */
async function brokenSet(error: (place: number) => ApiRequestError = () => noConnection) {
  const page = designerPage();
  const charged: string[] = [];
  let isBroken = true;
  page.answers.lookup = (id) => lookupAnswer(id, 'not_found');
  page.answers.submit = (id) => {
    if (isBroken && charged.length === 4) throw error(Number(id.split('-').at(-1)));
    charged.push(id);
    return taskReply(id, 'running');
  };
  const work = page.open();
  await page.pass(1);
  fill(work, { count: 9 });
  await Promise.all([work.startSetGeneration(), page.pass(30)]);
  isBroken = false;
  return { page, work, charged };
}

test('where the connection breaks in the middle of a set, the next press pays for the rest alone', async () => {
  const { page, work, charged } = await brokenSet();
  await Promise.all([work.startSetGeneration(), page.pass(30)]);
  expect([charged.length, new Set(charged).size]).toEqual([9, 9]);
  expect(page.set().set).toMatchObject({ status: '已完成', outputCount: '9' });
});

test('after a restart the rest is sent as it was, into the folder that the page shows', async () => {
  const { page, work, charged } = await brokenSet();
  page.leave(work);
  page.outputDir = 'E:\\新';
  const later = page.open();
  await page.pass(1);
  later.updateMaterials(() => [{ ...materialOf('cup', 'product'), asset_id: 'asset-anew' }]);
  await Promise.all([later.sendUnsent(), page.pass(30)]);
  expect(new Set(charged).size).toBe(9);
  expect(page.saved.map(({ outputDir }) => outputDir)).toEqual([
    ...Array(4).fill('D:\\out'),
    ...Array(5).fill('E:\\新'),
  ]);
  expect(Object.keys(later.view.getState().slots)).toHaveLength(9);
});

test('an image whose reply got lost for good holds back none that never left', async () => {
  const { page, work, charged } = await brokenSet((place) =>
    place === 5 ? transportError('network_error') : noConnection,
  );
  await Promise.all([work.sendUnsent(), page.pass(30)]);
  expect(charged).toHaveLength(8);
});

test.each(['image_gpt_2_5', 'image_gpt'])(
  'after a restart the images of %s stand beside their prompts again, not those of a newer set',
  async (model) => {
    const page = designerPage();
    const work = page.open();
    await page.pass(1);
    const finish = async () => {
      await Promise.all([work.startSetGeneration(), page.pass(30)]);
      return work.view.getState();
    };
    fill(work, { model });
    const { currentSetId, slots } = await finish();
    work.updateSetItem(1, '另一个商品');
    await finish();
    const first = page.tasks.loadGenerationTasks().find(({ id }) => id === currentSetId);
    if (first) work.restoreTaskRecord(first);
    page.leave(work);
    const later = page.open();
    expect(later.view.getState()).toMatchObject({ currentSetId, slots, status: 'all_success' });
    expect(later.remarked.getState().message).toBe('');

    // An analysis is about another set.
    await page.pass(1);
    later.updateMaterials(() => [materialOf('lamp', 'product')]);
    await Promise.all([later.startAnalysis(), page.pass(5)]);
    page.leave(later);
    expect(page.open().view.getState().slots).toEqual({});
  },
);
