/*
 * Plays orders against the task store and checks which failures get the id of a later request as
 * `madeGoodBy`. `put` moves the shared clock on by a second and stores a state, and the result is
 * read back from the store's lists. A failure has to be stored before the later request leaves, so
 * the order of the `put` calls is part of each case.
 */
import { expect, test } from 'vitest';
import { isMadeGood } from './made-good.ts';
import { clock, fillList, put, states, tasks } from './ordered-things.fixture.ts';

/** Presses one after the other, each with how its requests end, `*4` for four pictures. Gives the failures that were made good. */
function madeGoodOf(story: string): string[] {
  for (const [press, requests] of story.split(' ').entries()) {
    const placed = requests.split('+').map((request, place) => {
      const [state = '', outputCount = '1'] = request.split('*');
      return { id: `press${press + 1}-${place + 1}`, state, outputCount };
    });
    // A failure counts once it ended no later than the next press was ordered: in `failed made` it
    // is put at second 4, and the second press gets its `createdAt` at second 5.
    clock.now += 1_000;
    const createdAt = new Date(clock.now).toISOString();
    // The whole press is stored before its first request goes on its way, so its pictures are
    // summed: four single ones cover `failed*4`, while one alone gives 1 against 4.
    for (const { id, state, outputCount } of placed) {
      const { generationRoute } = states[state] ?? {};
      put(id, 'leaving', { outputCount, createdAt, generationRoute });
    }
    for (const { id, state } of placed) {
      if (state !== 'leaving') put(id, 'onItsWay');
      put(id, state);
    }
  }
  return tasks.loadGenerationTasks().flatMap((task) => (isMadeGood(task) ? task.id : []));
}

test.each([
  ['failed made', ['press1-1']],
  ['failed running', ['press1-1']],
  ['failed lost', ['press1-1']],
  ['askedFor made', ['press1-1']],
  // The program may end before the service has answered.
  ['failed onItsWay', ['press1-1']],
  // The later card speaks for both.
  ['failed failed', ['press1-1']],
  ['failed failed made', ['press2-1', 'press1-1']],
  // Each makes good one.
  ['failed+failed made', ['press1-2']],
  ['failed+failed made made', ['press1-2', 'press1-1']],
  ['made failed', []],
  // It hasn't left.
  ['failed leaving', []],
  ['failed unsent', []],
  // Something of it was made, or may still be.
  ['broken made', []],
  ['unsaved made', []],
  ['lost made', []],
  // Both were wanted.
  ['failed+made', []],
  // Fewer pictures make good no larger order.
  ['failed*4 made', []],
  ['failed*4 made*4', ['press1-1']],
  ['failed*4 made+made+made+made', ['press1-1']],
])('of %s these are made good: %j', (story, madeGood) => {
  expect(madeGoodOf(story)).toEqual(madeGood);
});

// With equal times the failure would count as ended, so it is the shared group of the two ids that
// holds it back.
test('what leaves with the same press makes no failure good, however fast that has come', () => {
  const createdAt = new Date(clock.now).toISOString();
  put('press-1', 'failed', { createdAt, updatedAt: createdAt });
  put('press-2', 'made', { createdAt });
  expect(tasks.loadGenerationTasks().filter(isMadeGood)).toEqual([]);
});

test('a refused request that goes out again under its own id makes good none, and its end is told again', () => {
  put('one', 'failed', { taskId: undefined });
  put('one', 'onItsWay');
  put('one', 'failed');
  expect(tasks.loadGenerationTasks().map(({ madeGoodBy }) => madeGoodBy)).toEqual([undefined]);
});

test('what was made good shows again once the service has it after all, and its time stays until then', () => {
  madeGoodOf('failed made');
  const failure = () => tasks.loadGenerationTasks().find(({ id }) => id === 'press1-1');
  expect(failure()?.madeGoodBy).toBe('press2-1');
  // The failure was put at second 4 and made good at second 7, and it is now second 8. A mark that
  // renewed `updatedAt` would miss the limit of second 6.
  expect(Date.parse(failure()?.updatedAt ?? '')).toBeLessThan(clock.now - 2_000);
  put('press1-1', 'running');
  put('press1-1', 'failed');
  expect(failure()?.madeGoodBy).toBeUndefined();
});

test('a failure is also made good after the clock was set back', () => {
  put('one', 'failed');
  // One day back, the failure's end lies ahead of `now`, which `hadEnded` takes as ended.
  clock.now -= 86_400_000;
  put('two', 'made');
  expect(tasks.loadGenerationTasks().filter(isMadeGood)).toMatchObject([{ id: 'one', madeGoodBy: 'two' }]);
});

test('a failure that the list has dropped is made good, too', () => {
  put('one', 'failed');
  fillList();
  put('two', 'running');
  expect(tasks.droppedGenerationTasks().filter(isMadeGood)).toMatchObject([{ id: 'one', madeGoodBy: 'two' }]);
});
