/*
 * Checks what a pose form remembers of earlier orders and which warning it gives before the next
 * press. The helpers build a form and requests, then play presses the way the page does:
 * `withOrdered` notes what is ordered, `withOrdersAsListed` adds what became of it, and
 * `remadePictures` gives the words that are compared. An empty text means that nothing would be
 * made and charged again.
 */
import { expect, test } from 'vitest';
import { someMadeText } from '../../core/tasks/repeated-order.ts';
import { storedTask } from '../../core/tasks/store/stored-task.fixture.ts';
import { assetOf } from '../outfit-page.fixture.ts';
import type { Material } from '../workspace/materials.ts';
import { remadePictures, withOrdered, withOrdersAsListed } from './ordered-pictures.ts';
import { poseDraft } from './pose-draft.ts';
import { poseEntryKey } from './pose-entry.ts';
import { firstPoseForm, type PoseForm } from './pose-form.ts';

/**
 * One name serves as both ids, so quantities, kept by `id`, and orders, kept by `assetId`, speak
 * of the same piece.
 */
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
  const warnings = poses.map((pose, press) => {
    // One of the first is ordered once more.
    const drawn = press === 16 ? '3' : pose;
    const form = { ...formOf(poses, 100, 1, 'random'), orders };
    const requests = form.garments.map(({ assetId }) => {
      const poseGenerationPoseKey = poseEntryKey({ templateId: drawn, name: drawn });
      const details = { poseModelAssetId: '模特', poseGarmentAssetId: assetId, poseGenerationPoseKey };
      return storedTask({ id: `${press} ${assetId}`, details, status: '已完成' });
    });
    // The finished tasks are handed over as dropped ones, so the memory rests on the form alone.
    // `orders` goes on into the next press.
    orders = withOrdersAsListed(withOrdered(form, requests), [], requests).orders;
    const warningOf = (pose = '') => remadePictures({ ...formOf([pose], 100, 1, 'sequence'), orders });
    // A press orders 100 pictures, so the last thousand reach back nine presses: after press 24 to
    // pose 15. Pose 0 is forgotten by then, while pose 3 was ordered again in press 16 and still
    // counts.
    return [warningOf(poses[Math.max(press - 9, 0)]), warningOf('0'), warningOf('3')];
  });
  expect(warnings.map(([newest]) => newest)).toEqual(poses.map(() => someMadeText));
  expect(warnings.at(-1)).toEqual([someMadeText, '', someMadeText]);
});

const requestIn = (pose: string, status: string) => {
  const poseGenerationPoseKey = poseEntryKey({ templateId: pose, name: pose });
  const details = { poseModelAssetId: '模特', poseGarmentAssetId: '衣服0', poseGenerationPoseKey };
  // The id is made of pose and status, so the same pose with another status is another request.
  return storedTask({ id: `${pose} ${status}`, details, status });
};

/** What the seller reads before one more, with the same words as in the last press. */
function warningAfter(...presses: [prompt: string, ...requests: ReturnType<typeof requestIn>[]][]): string {
  let form = formOf(['a', 'b'], 1, 1, 'random');
  for (const [prompt, ...requests] of presses) {
    const ordered = withOrdered({ ...form, settings: { ...form.settings, prompt } }, requests);
    // What is still 准备生成 is noted by the press but missing from the list, so its noted state stays
    // as it was.
    form = withOrdersAsListed(
      ordered,
      requests.filter(({ status }) => status !== '准备生成'),
      [],
    );
  }
  return remadePictures(form);
}

test('one failure is ordered anew: the others still count, and so does this one when nothing has left', () => {
  const [failed, other] = [requestIn('a', '生成失败'), requestIn('b', '生成失败')];
  // Of two failures the new request takes the place of one. One is left, and one picture is asked
  // for, so nothing is made twice.
  expect(warningAfter(['自然光', failed, other], ['自然光', requestIn('b', '生成中')])).toBe('');
  // The unsent request takes over the place of the failure together with its state `failed`, so
  // one more picture still only completes the order.
  expect(warningAfter(['自然光', failed, requestIn('b', '生成中')], ['自然光', requestIn('a', '准备生成')])).toBe('');
});

test('what is ordered with other words takes the place of no failure', () => {
  // Failures are looked up by words and settings. Under 影棚 there are none, so the second request
  // is a new order, and it is still being made.
  const warning = warningAfter(['自然光', requestIn('a', '生成失败')], ['影棚', requestIn('a', '生成中')]);
  expect(warning).toContain('上一批仍在生成');
});

test.each(['first', 'last'])(
  'pictures that earlier versions knew by their numbers have the poses that are bound, with the one that was ordered most %s',
  async (where) => {
    const form = formOf(['a', 'b', 'c'], 1, 4, 'sequence');
    // Written out as earlier versions did. Reading digests it, so it must match the settings of
    // the form value by value, in this order.
    const wishes = JSON.stringify(['自然光', 'image_gpt_2_5', '1K', '3:4']);
    const numbered = (...states: string[][]) =>
      states.map((own, place) => [
        JSON.stringify(['模特', '衣服0', `${place + 1}`]),
        own.map((state, press) => ({ requests: { [`${place} ${press}`]: state }, wishes })),
      ]);
    // The first was ordered once more alone.
    const orders = numbered(['gone', 'made'], ['gone'], ['failed'], ['made']);
    // Turns round the order of the keys, which must make no difference to what is read.
    const kept = Object.fromEntries(where === 'last' ? orders.toReversed() : orders);
    const draft = { ...poseDraft.stored(form), orders: kept };
    const read = await poseDraft.read(draft, async () => [assetOf('模特'), assetOf('衣服0')]);
    const warningOf = (poses: string, count: number, mode: 'random' | 'sequence') =>
      remadePictures({ ...formOf([...poses], 1, count, mode), orders: read.form.orders });
    // Three poses for four numbers: 1 and 4 fall to a, 2 to b, 3 to c. The last order of a joins
    // the two `made` and leaves out the older `gone`; b has only a `gone`, and c a failure that
    // one picture completes.
    expect([warningOf('a', 2, 'sequence'), warningOf('b', 1, 'sequence'), warningOf('c', 1, 'sequence')]).toEqual([
      '',
      someMadeText,
      '',
    ]);
    // The same three poses in another order are the same set, and its one failure covers one
    // picture. The set of a and b was never ordered.
    expect([warningOf('cab', 1, 'random'), warningOf('ab', 4, 'random')]).toEqual(['', '']);
    // Four pictures are more than the one failure, so this is no completion.
    expect(warningOf('cab', 4, 'random')).toContain('请只保留失败的服装和张数');
  },
);
