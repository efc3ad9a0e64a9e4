/*
 * Checks how many pictures the seller is said to have of a thing, while its request runs, after it
 * ends and once its card is gone. The counts join the tasks still listed with what the store has
 * noted under the account, so many tests put a request, let the list forget it or start a new
 * store, and count again. `countOf` stops at what is ordered, `countDrawn` adds up whatever there
 * is.
 */
import { expect, test } from 'vitest';
import { beginAccountScope } from '../../base/account-scope.ts';
import { clock, fillList, passWeekend, put, start, states, tasks } from './ordered-things.fixture.ts';
import { countOwn, thingKey } from './own-things.ts';
import { storedTask } from './stored-task.fixture.ts';

const countOf = (...things: string[]) => countOwn(tasks.ownThings(), things);
const countDrawn = (thing = 'a') => countOwn(tasks.ownThings(), [thing], true);

/** For that the history writes a new record, which doesn't say what was ordered. */
function saveAgain(): void {
  // The weekend comes first, so the new record meets a list that has let the old ones go. Having
  // no `orderedThing`, it neither replaces the noted count nor adds to it.
  passWeekend();
  tasks.upsertGenerationTask(storedTask({ id: 'one-1', ...states.made, updatedAt: new Date(clock.now).toISOString() }));
}

test('a thing is the same in other models and with other spaces around its words, and in no other page, words or ratio', () => {
  const key = thingKey('white', 'domestic', ['甲.png'], '晨光', '1:1');
  expect(thingKey('white', 'domestic', ['甲.png'], ' 晨光\n', '1:1')).toBe(key);
  const others = [
    thingKey('sku_image', 'domestic', ['甲.png'], '晨光', '1:1'),
    thingKey('white', 'crossBorder', ['甲.png'], '晨光', '1:1'),
    thingKey('white', 'domestic', ['乙.png'], '晨光', '1:1'),
    thingKey('white', 'domestic', ['甲.png'], '黄昏', '1:1'),
    thingKey('white', 'domestic', ['甲.png'], '晨光', '3:4'),
  ];
  expect(new Set([key, ...others]).size).toBe(6);
});

// What has ended counts the pictures that came, or the full order if the record names none:
// `partly` gives 3, `unsaved` 4. A failure counts what came alone, so `broken` gives 1.
test.each([
  ['made', 4],
  ['unsaved', 4],
  ['running', 4],
  ['onItsWay', 4],
  ['lost', 4],
  ['partly', 3],
  ['broken', 1],
  ['failed', 0],
  ['askedFor', 0],
  ['leaving', 0],
  ['unsent', 0],
  ['cancelled', 0],
])('of a request for four pictures that is %s he has %i', (state, count) => {
  put('one', state, { outputCount: '4' });
  expect(countDrawn()).toBe(count);
  // What is finished stays his, and so does what is closed while it is made.
  tasks.closeGenerationTask('one');
  start();
  expect(countDrawn()).toBe(count);
});

test('each thing counts as often as it is ordered, and pictures that are cut out of one are one thing', () => {
  put('one', 'made', { outputCount: '4', saveAs: { slice: { rows: 2 } as never } });
  put('two', 'running', { details: { orderedThing: 'b' } });
  put('three', 'made', { details: { orderedThing: 'b' } });
  // The slice makes `one` a single thing despite its four pictures, so `a` twice gives min(1, 2) =
  // 1, and `b` three times min(2, 3) = 2.
  expect([countOf('a', 'a'), countOf('a', 'b'), countOf('b', 'b', 'b'), countOf('c')]).toEqual([1, 2, 2, 0]);
});

test.each([
  ['a restart', start],
  ['a busy day', fillList],
  ['a weekend', passWeekend],
  ['one of them was saved once more', saveAgain],
])('pictures still count after %s, each once', (_, pass) => {
  put('one', 'made', { outputCount: '2', resultImages: ['plrn-local://a', 'plrn-local://b'] });
  // In the end each picture has a card of its own.
  const [whole] = tasks.loadGenerationTasks();
  const cards = [1, 2].map((place) =>
    storedTask({ ...whole, id: `one-${place}`, outputCount: '1', resultImages: ['plrn-local://a'] }),
  );
  tasks.writeGenerationTasks(cards);
  put('two', 'running');
  pass();
  // One for each card and one for `two`. If the entry of `one` stayed beside those of its cards,
  // this would be 5.
  expect(countDrawn()).toBe(3);
  put('two', 'failed');
  expect(countDrawn()).toBe(2);
});

test('what another account has ordered doesn’t count, and nothing changes by being asked', () => {
  put('one', 'made');
  expect(tasks.ownThings()).toBe(tasks.ownThings());
  beginAccountScope({ actor_user_id: 8 });
  expect(countOf('a')).toBe(0);
  expect(tasks.ownThings()).toBe(tasks.ownThings());
});

test.each([
  ['its card is closed', () => tasks.closeGenerationTask('one')],
  ['a busy day', fillList],
  ['a weekend', passWeekend],
])('in which pose a picture has failed is known after %s, until it is made good', (_, pass) => {
  const missed = () => [...tasks.ownThings().values()].flat().filter(({ pictures }) => pictures === 0);
  const inPose = (poseGenerationPoseKey: string) => ({ details: { orderedThing: 'a', poseGenerationPoseKey } });
  // With one press.
  const createdAt = new Date(clock.now).toISOString();
  // The shared `createdAt` keeps `two` from making good `one`, which ends a second after both were
  // ordered.
  put('one', 'failed', { ...inPose('站'), createdAt });
  put('two', 'failed', { ...inPose('坐'), createdAt });
  pass();
  start();
  put('three', 'made', inPose('坐'));
  expect(missed()).toEqual([{ thing: 'a', pictures: 0, pose: '站' }]);
  // No failure has this pose, so the one that is left is taken instead.
  put('four', 'made', inPose('走'));
  expect(missed()).toEqual([]);
});
