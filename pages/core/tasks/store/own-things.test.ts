import { beforeEach, expect, test } from 'vitest';
import { beginAccountScope } from '../../base/account-scope.ts';
import { isMadeGood } from './made-good.ts';
import { memoryStorage } from './memory-storage.fixture.ts';
import { countOwn, thingKey } from './own-things.ts';
import { type StoredChanges, storedTask } from './stored-task.fixture.ts';
import { createTaskStore } from './task-store.ts';

/** As the records of requests have them. */
const states: Record<string, StoredChanges> = {
  made: { status: '已完成', taskId: 't' },
  unsaved: { status: '保存失败', taskId: 't' },
  failed: { status: '生成失败', taskId: 't' },
  // It has failed, and the service has made some of its pictures.
  broken: { status: '生成失败', taskId: 't', resultImages: ['https://img.example/1.png'] },
  partly: { status: '部分完成', taskId: 't', resultImages: ['plrn-local://a', 'plrn-local://b', 'plrn-local://c'] },
  // The seller may order it once more, and it is looked for all the same.
  askedFor: { status: '提交失败', generationSubmissionState: 'unknown' },
  running: { status: '生成中', taskId: 't' },
  lost: { status: '等待恢复', generationSubmissionState: 'unknown' },
  leaving: { status: '上传素材', generationSubmissionState: 'unconfirmed' },
  onItsWay: { status: '提交中', generationSubmissionState: 'unknown' },
  unsent: { status: '等待继续生成', generationSubmissionState: 'unconfirmed', generationRoute: 'v2' },
  cancelled: { status: '已取消生成', generationSubmissionState: 'unconfirmed' },
};

const storage = memoryStorage();
let now = 0;
let tasks: ReturnType<typeof createTaskStore>;
const start = () => {
  tasks = createTaskStore({ storage, now: () => now, announce: () => undefined });
};

beforeEach(() => {
  storage.clear();
  beginAccountScope({ actor_user_id: 7 });
  now = Date.parse('2025-03-10T12:00:00.000Z');
  start();
});

function put(id: string, state: string, changes: StoredChanges = {}): void {
  now += 1_000;
  const known = tasks.loadGenerationTasks().find((task) => task.id === id);
  const time = new Date(now).toISOString();
  const { details, ...others } = { createdAt: time, updatedAt: time, ...known, ...states[state], ...changes };
  tasks.upsertGenerationTask(storedTask({ ...others, id, details: { orderedThing: 'a', ...details } }));
}

const countOf = (...things: string[]) => countOwn(tasks.ownThings(), things);
const countDrawn = (thing = 'a') => countOwn(tasks.ownThings(), [thing], true);

/** Other pages make so much that the list drops what was finished before. */
function fillList(): void {
  now += 60_000;
  const updatedAt = new Date(now).toISOString();
  const others = Array.from({ length: 120 }, (_, place) =>
    storedTask({ id: `other-${place}`, status: '已完成', updatedAt }),
  );
  tasks.upsertGenerationTasks(others);
}

function passWeekend(): void {
  now += 3 * 86_400_000;
  start();
}

/** For that the history writes a new record, which doesn't say what was ordered. */
function saveAgain(): void {
  passWeekend();
  tasks.upsertGenerationTask(storedTask({ id: 'one-1', ...states.made, updatedAt: new Date(now).toISOString() }));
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

/** Presses one after the other, each with how its requests end, `*4` for four pictures. Gives the failures that were made good. */
function madeGoodOf(story: string): string[] {
  for (const [press, requests] of story.split(' ').entries()) {
    const placed = requests.split('+').map((request, place) => {
      const [state = '', outputCount = '1'] = request.split('*');
      return { id: `press${press + 1}-${place + 1}`, state, outputCount };
    });
    now += 1_000;
    const createdAt = new Date(now).toISOString();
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

test('what leaves with the same press makes no failure good, however fast that has come', () => {
  const createdAt = new Date(now).toISOString();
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
  expect(Date.parse(failure()?.updatedAt ?? '')).toBeLessThan(now - 2_000);
  put('press1-1', 'running');
  put('press1-1', 'failed');
  expect(failure()?.madeGoodBy).toBeUndefined();
});

test('a failure is also made good after the clock was set back', () => {
  put('one', 'failed');
  now -= 86_400_000;
  put('two', 'made');
  expect(tasks.loadGenerationTasks().filter(isMadeGood)).toMatchObject([{ id: 'one', madeGoodBy: 'two' }]);
});

test('a failure that the list has dropped is made good, too', () => {
  put('one', 'failed');
  fillList();
  put('two', 'running');
  expect(tasks.droppedGenerationTasks().filter(isMadeGood)).toMatchObject([{ id: 'one', madeGoodBy: 'two' }]);
});

test.each([
  ['its card is closed', () => tasks.closeGenerationTask('one')],
  ['a busy day', fillList],
  ['a weekend', passWeekend],
])('in which pose a picture has failed is known after %s, until it is made good', (_, pass) => {
  const missed = () => [...tasks.ownThings().values()].flat().filter(({ pictures }) => pictures === 0);
  const inPose = (poseGenerationPoseKey: string) => ({ details: { orderedThing: 'a', poseGenerationPoseKey } });
  // With one press.
  const createdAt = new Date(now).toISOString();
  put('one', 'failed', { ...inPose('站'), createdAt });
  put('two', 'failed', { ...inPose('坐'), createdAt });
  pass();
  start();
  put('three', 'made', inPose('坐'));
  expect(missed()).toEqual([{ thing: 'a', pictures: 0, pose: '站' }]);
  put('four', 'made', inPose('走'));
  expect(missed()).toEqual([]);
});
