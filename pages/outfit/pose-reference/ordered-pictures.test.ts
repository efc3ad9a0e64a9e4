import { expect, test } from 'vitest';
import { someMadeText } from '../../core/tasks/repeated-order.ts';
import { storedTask } from '../../core/tasks/store/stored-task.fixture.ts';
import { assetOf } from '../outfit-page.fixture.ts';
import type { Material } from '../workspace/materials.ts';
import { remadePictures, withOrdered, withOrdersAsListed } from './ordered-pictures.ts';
import { poseDraft } from './pose-draft.ts';
import { poseEntryKey } from './pose-entry.ts';
import { firstPoseForm, type PoseForm } from './pose-form.ts';

const materialOf = (name: string): Material => ({ id: name, assetId: name, name, asset: assetOf(name) });

/** So many pictures of each piece, in these poses. */
function formOf(poses: readonly string[], pieces: number, count: number, mode: 'random' | 'sequence'): PoseForm {
  const garments = Array.from({ length: pieces }, (_, place) => materialOf(`衣服${place}`));
  return {
    ...firstPoseForm,
    model: materialOf('模特'),
    garments,
    quantities: Object.fromEntries(garments.map(({ id }) => [id, count])),
    pool: poses.map((name) => ({ templateId: name, name })),
    settings: { ...firstPoseForm.settings, prompt: '自然光', mode },
  };
}

test('the form remembers the last thousand pictures by their poses, and none for good', () => {
  const poses = Array.from({ length: 25 }, (_, place) => `${place}`);
  let { orders } = firstPoseForm;
  const warnings = poses.map((drawn, press) => {
    const form = { ...formOf(poses, 100, 1, 'random'), orders };
    const requests = form.garments.map(({ assetId }) => {
      const poseGenerationPoseKey = poseEntryKey({ templateId: drawn, name: drawn });
      const details = { poseModelAssetId: '模特', poseGarmentAssetId: assetId, poseGenerationPoseKey };
      return storedTask({ id: `${press} ${assetId}`, details, status: '已完成' });
    });
    orders = withOrdersAsListed(withOrdered(form, requests), [], requests).orders;
    const warningOf = (pose = '') => remadePictures({ ...formOf([pose], 100, 1, 'sequence'), orders });
    return [warningOf(poses[Math.max(press - 9, 0)]), warningOf(poses[0])];
  });
  expect(warnings.map(([newest]) => newest)).toEqual(poses.map(() => someMadeText));
  expect(warnings.at(-1)).toEqual([someMadeText, '']);
});

test('pictures that earlier versions knew by their numbers have the poses that are bound', async () => {
  const form = formOf(['a', 'b', 'c'], 1, 4, 'sequence');
  const wishes = JSON.stringify(['自然光', 'image_gpt_2_5', '1K', '3:4']);
  const numbered = (...states: string[][]) =>
    states.map((own, place) => [
      JSON.stringify(['模特', '衣服0', `${place + 1}`]),
      own.map((state, press) => ({ requests: { [`${place} ${press}`]: state }, wishes })),
    ]);
  // The first was ordered once more alone.
  const orders = Object.fromEntries(numbered(['gone', 'made'], ['gone'], ['failed'], ['made']));
  const draft = { ...poseDraft.stored(form), orders };
  const read = await poseDraft.read(draft, async () => [assetOf('模特'), assetOf('衣服0')]);
  const warningOf = (poses: string, count: number, mode: 'random' | 'sequence') =>
    remadePictures({ ...formOf([...poses], 1, count, mode), orders: read.form.orders });
  expect([warningOf('a', 2, 'sequence'), warningOf('b', 1, 'sequence'), warningOf('c', 1, 'sequence')]).toEqual([
    '',
    someMadeText,
    '',
  ]);
  expect([warningOf('cab', 1, 'random'), warningOf('ab', 4, 'random')]).toEqual(['', '']);
  expect(warningOf('cab', 4, 'random')).toContain('请只保留失败的服装和张数');
});
