/*
 * Runs the tracker of last orders against a task store in memory, and judges it by the warning a
 * next press would get, by `isPaidElsewhere`, and by which failed tasks end up as made good. A
 * test notes requests for things under some wishes, then lists records under the same ids, and the
 * followed list carries each new state into the tracker. `list` writes to the shared `tasks`,
 * which is set anew before each test and which `madeGoodOf` replaces by a store with its own
 * clock.
 */
import { beforeEach, expect, test } from 'vitest';
import { beginAccountScope } from '../base/account-scope.ts';
import { createLastOrders, type KnownOrders, storedOrders } from './last-orders.ts';
import { repeatWarning } from './repeated-order.ts';
import { cloneDetails, summaryDetails } from './store/clone-summary.ts';
import { memoryStorage } from './store/memory-storage.fixture.ts';
import { type StoredChanges, storedTask } from './store/stored-task.fixture.ts';
import { isMadeGood } from './store/task-records.ts';
import { createTaskStore } from './store/task-store.ts';

/**
 * Compared as whole texts with what `repeatWarning` gives, so a change of wording has to be made
 * here too. In order they say: keep only what failed; the last batch is still being generated;
 * what exists already would be made again; the last result is still being checked; the pictures
 * only need saving again. Each adds that points are charged anew.
 */
const someFailed = '再次生成会重做并重新扣点，请只保留失败的商品和内容';
const running = '上一批仍在生成，再次提交会全部重做并重新扣点';
const added = '其中已生成的会重做并重新扣点';
const lost = '上次提交的结果正在核对，再次生成会重新扣点';
const unsaved = '图片已生成，只需重新保存；再次生成会重新扣点';

/**
 * Fields that `list` lays over a record. The keys are words of these tests, not the `RequestState`
 * that comes of them: `pictured` counts as `made`, and `broken` as partly made, since it failed
 * with pictures. An explicit `taskId: undefined` overrides an id that an earlier state left.
 */
const states: Readonly<Record<string, StoredChanges>> = {
  made: { status: '已完成', taskId: 't' },
  pictured: { status: '已完成', taskId: 't', resultImages: ['https://img.example/1.png'] },
  unsaved: { status: '保存失败', taskId: 't' },
  partly: { status: '部分完成', taskId: 't' },
  failed: { status: '生成失败', taskId: 't' },
  // The service has failed after some of its pictures.
  broken: { status: '生成失败', taskId: 't', resultImages: ['https://img.example/1.png'] },
  // The seller may order it once more, and it is looked for all the same.
  askedFor: { status: '提交失败', taskId: undefined, generationSubmissionState: 'unknown' },
  // The service didn't know it when it was asked.
  missed: {
    status: '等待恢复',
    generationSubmissionState: 'unknown',
    details: { notFoundSince: '2025-03-10T12:00:04.000Z' },
  },
  running: { status: '生成中', taskId: 't' },
  // As earlier versions wrote down what the service looks at by hand.
  reviewed: { status: '操作失败，请稍后重试', taskId: 't' },
  lost: { status: '等待恢复', taskId: undefined, generationSubmissionState: 'unknown' },
  leaving: { status: '上传素材', generationSubmissionState: 'unconfirmed' },
  onItsWay: { status: '提交中', generationSubmissionState: 'unknown' },
  unsent: { status: '等待继续生成', generationSubmissionState: 'unconfirmed', generationRoute: 'v2' },
};

let tasks: ReturnType<typeof createTaskStore>;

beforeEach(() => {
  beginAccountScope({ actor_user_id: 7 });
  tasks = createTaskStore({ storage: memoryStorage(), now: Date.now, announce: () => undefined });
});

/**
 * Moves a task on, or lists it for the first time. The record under this id is spread first, so
 * its creation time, picture count and details outlive the change, and only the fields that the
 * state names are replaced.
 */
function list(id: string, state: string): void {
  const known = tasks.loadGenerationTasks().find((task) => task.id === id);
  tasks.upsertGenerationTask(storedTask({ ...known, id, ...states[state] }));
}

/**
 * Places one press for all things in the text, then lets each request reach its state. `a:made
 * b:failed` notes `a` and `b` with the ids `of-a` and `of-b` under the same wishes.
 */
function ordersOf(text: string, kept?: KnownOrders) {
  const orders = createLastOrders(tasks, kept);
  orders.follow();
  const requests = text.split(' ').map((entry) => entry.split(':') as [thing: string, state: string]);
  // Noted before their records exist, the requests start as `unlisted`, which counts for nothing.
  // Each `list` below brings the real state in.
  orders.note(
    requests.map(([thing]) => ({ thing, id: `of-${thing}` })),
    '晨光',
  );
  for (const [thing, state] of requests) list(`of-${thing}`, state);
  return {
    ...orders,
    says: (things: string, wishes = '晨光') => repeatWarning(orders.standing({ things: things.split(' '), wishes })),
  };
}

// A thing also counts as added when the form wants more of it than its order holds. For `a:made`
// and `a a`, one state stands against two wanted, so `added` and `paid` are both 1. For `a:made
// b:failed`, the form `a b` gives 1 paid and 1 failed, but `b` alone has nothing paid.
test.each([
  // The last press, the form, what is said, and what of it stays when the seller wants other pictures.
  ['a:made b:failed', 'a b', someFailed, someFailed],
  ['a:made b:failed', 'b', '', ''],
  ['a:made b:failed', 'c', '', ''],
  ['a:partly', 'a', someFailed, someFailed],
  ['a:broken', 'a', someFailed, someFailed],
  ['a:running b:made', 'a b', running, ''],
  ['a:reviewed', 'a', running, ''],
  ['a:lost', 'a', lost, ''],
  ['a:lost b:running', 'a b', running, ''],
  ['a:made b:unsaved', 'a b c', added, added],
  ['a:made b:unsent', 'a b', added, added],
  ['a:made b:unsaved', 'a b', unsaved, ''],
  ['a:made b:made', 'a b', '', ''],
  ['a:failed b:failed', 'a b c', '', ''],
  // One more of the same.
  ['a:made', 'a a', added, added],
])('after %s, before a press for %s: "%s"', (before, form, said, saidOfOthers) => {
  const { says } = ordersOf(before);
  // With other wishes `standingOf` leaves out what is running, lost, unsaved or gone, so only what
  // is paid, failed or added can still lead to a warning.
  expect([says(form), says(form, '黄昏')]).toEqual([said, saidOfOthers]);
});

test('a closed card doesn’t make its picture free, nor does a restart', () => {
  const { says, known } = ordersOf('a:running b:made');
  list('of-a', 'unsaved');
  // Closing takes the record from the list, but `known` keeps the last state it heard, here
  // `unsaved`.
  tasks.writeGenerationTasks([]);
  expect(says('a b')).toBe(unsaved);

  // The trip through JSON is what a draft does to the orders. The new tracker follows nothing, so
  // it answers from the kept states alone, and `c` is in none of them.
  const kept: KnownOrders = JSON.parse(JSON.stringify(known.getState()));
  const later = createLastOrders(tasks, kept);
  expect(repeatWarning(later.standing({ things: ['a', 'b', 'c'], wishes: '晨光' }))).toBe(added);
});

test('what the list has dropped by itself is told before it is made again', () => {
  const { says, note, known } = ordersOf('a:made b:made');
  // Crowds the list with 120 records dated a minute ahead, so that it drops older ones by itself,
  // then takes the newcomers out again. Removing the old records with `writeGenerationTasks` would
  // be closing their cards, which doesn't make them `gone`.
  const dropAll = () => {
    const later = new Date(Date.now() + 60_000).toISOString();
    const others = Array.from({ length: 120 }, (_, place) => ({ id: `other-${place}`, updatedAt: later }));
    tasks.upsertGenerationTasks(others.map((other) => storedTask({ ...other, ...states.made })));
    tasks.writeGenerationTasks(tasks.loadGenerationTasks().filter(({ id }) => !id.startsWith('other-')));
  };
  expect(says('a b')).toBe('');
  dropAll();
  // Both are `gone` now, which is counted only under the wishes they were ordered with.
  expect([says('a b'), says('a'), says('a b', '黄昏')]).toEqual([added, added, '']);
  // A draft knows it also after a restart.
  const kept: KnownOrders = JSON.parse(JSON.stringify(known.getState()));
  expect(repeatWarning(createLastOrders(tasks, kept).standing({ things: ['a'], wishes: '晨光' }))).toBe(added);

  // He has read so and ordered one of them again. Then he closes its card.
  note([{ thing: 'a', id: 'again' }], '晨光');
  list('again', 'made');
  expect([says('a'), says('b')]).toEqual(['', added]);
  // `again` leaves the list by hand, so the crowding below can't drop it, and it stays `made`.
  tasks.writeGenerationTasks([]);
  dropAll();
  expect(says('a')).toBe('');
});

test('a card that is closed before its request has left doesn’t count as being made', () => {
  const { says } = ordersOf('a:leaving b:made');
  expect(says('a b')).toBe(running);
  // Without its record a `leaving` request turns `unsent`, which isn't counted. So `a` has no
  // order left and is added, beside the one paid for `b`.
  tasks.writeGenerationTasks([]);
  expect(says('a b')).toBe(added);
});

test('new words that were tried on one photo are told before they are ordered for all', () => {
  const { says, note } = ordersOf('a:made b:failed c:made');
  note([{ thing: 'a', id: 'tried' }], '黄昏');
  list('tried', 'failed');
  // The trial failed, so nothing is paid for under the new wishes and each thing goes by its
  // newest order: 2 failed, 1 paid.
  expect(says('a b c', '黄昏')).toBe(someFailed);
  list('tried', 'made');
  // Now `a` is paid for under the new wishes, and `b` and `c`, which have no order with them,
  // count as added. Asked without `a`, their old orders decide: 1 failed, 1 paid.
  expect([says('a b c', '黄昏'), says('b c', '黄昏'), says('a', '黄昏')]).toEqual([added, someFailed, '']);
  // The old words again: what was made with them counts.
  expect([says('a b c'), says('a c')]).toEqual([someFailed, '']);
});

test('of many orders those stay that something came of', () => {
  const { says, note, known } = ordersOf('a:made b:failed');
  const noteAll = (wishes: string, place: number, state: string) => {
    note(
      ['a', 'b'].map((thing) => ({ thing, id: `${wishes}-${thing}-${place}` })),
      wishes,
    );
    for (const thing of ['a', 'b']) list(`${wishes}-${thing}-${place}`, state);
  };
  for (let place = 0; place < 20; place++) noteAll('黄昏', place, 'failed');
  // Ten orders are kept for each thing and those in vain go first, so `a` has its first one beside
  // nine failures, while `b` has only failures under the new wishes. For the old wishes `a` is
  // paid and `b` added. For the new ones nothing was paid, so `countingOrders` steps back nine
  // times until `a` shows its paid order: 1 paid, 1 failed.
  expect([says('a b'), says('a b', '黄昏')]).toEqual([added, someFailed]);
  // However often other words are ordered, the old ones still count.
  for (let place = 0; place < 20; place++) noteAll('正午', place, 'made');
  // Once no order in vain is left to drop, the earliest one that a later order with the same
  // wishes hides goes instead. Nothing later has the wishes of the first order of `a`, so it stays
  // among the 10.
  expect([says('a b'), known.getState().a?.length]).toEqual([added, 10]);
});

test('what an earlier version has kept in a draft still counts', () => {
  const made = { requests: { one: 'made' }, wishes: '晨光' };
  // In the older form an order carries its predecessor in `before`. `storedOrders` unrolls that
  // with the oldest first, so `a` becomes `made`, then `failed`, and the text under `c` gives an
  // empty list.
  const kept = { a: { requests: { two: 'failed' }, wishes: '晨光', before: made }, b: made, c: 'unreadable' };
  const orders = createLastOrders(tasks, storedOrders(JSON.parse(JSON.stringify(kept))));
  const says = (...things: string[]) => repeatWarning(orders.standing({ things, wishes: '晨光' }));
  // Alone, `a` steps back from its failure to the order that was paid for. Beside `b`, whose last
  // order is paid for, it doesn't, and the failure counts.
  expect([says('a'), says('a', 'b'), says('b', 'c')]).toEqual(['', someFailed, added]);
  expect(storedOrders(JSON.parse(JSON.stringify(orders.known.getState())))).toEqual(orders.known.getState());
});

test('an order that was stopped before it left hides none that has been paid for', () => {
  const { says, note } = ordersOf('a:made b:unsaved');
  const things = ['a', 'b'];
  // Both things share one id, so a single `list` changes the state in the orders of both.
  const orderAnew = (id: string) =>
    note(
      things.map((thing) => ({ thing, id })),
      '黄昏',
    );
  // The seller has typed on during the uploads, and once more.
  orderAnew('stopped');
  orderAnew('again');
  // No record was listed under `stopped` or `again`, so both are still `unlisted` and the first
  // order counts.
  expect([says('a b c'), says('a b')]).toEqual([added, unsaved]);
  list('again', 'unsent');
  expect([says('a b c'), says('a b')]).toEqual([added, unsaved]);
  list('again', 'running');
  // Under the old wishes their own paid order counts, although a newer one is running under
  // others.
  expect([says('a b'), says('a b', '黄昏')]).toEqual([unsaved, running]);
});

test('a press that came to nothing, as for want of points, hides none that was paid for', () => {
  const { says, note } = ordersOf('a:made b:failed');
  const orderAnew = (press: string, ...states: string[]) => {
    const requests = ['a', 'b'].map((thing) => ({ thing, id: `${press}-${thing}` }));
    note(requests, '晨光');
    // Until the service refuses it, a request looks as if it were being made.
    for (const { id } of requests) list(id, 'running');
    for (const [place, state] of states.entries()) list(requests[place]?.id ?? '', state);
  };
  for (const press of ['second', 'third']) {
    orderAnew(press, 'failed', 'failed');
    // Every last order is in vain, so both things step back together, by one press after `second`
    // and by two after `third`, to where `a` was paid for.
    expect([says('a b'), says('b')]).toEqual([someFailed, '']);
  }
  orderAnew('fourth', 'made', 'made');
  orderAnew('fifth', 'failed', 'failed');
  // One step back reaches `fourth`, where both were made; `c` has no orders and is added.
  expect([says('a b'), says('a b c')]).toEqual(['', added]);
  orderAnew('sixth', 'failed', 'made');
  // `b` is paid for in its last order, so nothing steps back and the failure of `a` counts.
  expect(says('a b')).toBe(someFailed);
});

// A later order counts with any wishes, an earlier one only with the same: `黄昏:made` pays for the
// unsent one when it comes after it, not before.
test.each([
  ['晨光:unsent', false],
  ['晨光:unsent 黄昏:made', true],
  ['晨光:unsent 黄昏:failed', false],
  ['晨光:made 晨光:unsent', true],
  ['黄昏:made 晨光:unsent', false],
])('of %s, what was left unsent is paid for elsewhere: %s', (text, isPaid) => {
  const { follow, note, isPaidElsewhere } = createLastOrders(tasks);
  follow();
  for (const entry of text.split(' ')) {
    const [wishes = '', state = ''] = entry.split(':');
    // The name of the state serves as the id, so a row can use each state only once.
    note([{ thing: 'a', id: state }], wishes);
    list(state, state);
  }
  expect(isPaidElsewhere([{ id: 'unsent' }])).toBe(isPaid);
});

test('a picture that seemed lost counts once it has come', () => {
  const { says } = ordersOf('a:made b:failed');
  list('of-b', 'made');
  expect(says('a b')).toBe('');
});

test('a request for several pictures is known by the record of each', () => {
  const { says } = ordersOf('a:running');
  const [whole] = tasks.loadGenerationTasks();
  if (!whole) throw new Error('not listed');
  // The ids become `of-a-1` and `of-a-2`, which lead back to the request `of-a`. The whole record
  // has to leave the list, since one under the request's own id is preferred to those of its
  // pictures.
  const pictures = ['made', 'failed'].map((state, place) =>
    storedTask({ ...whole, ...states[state], id: `${whole.id}-${place + 1}` }),
  );
  tasks.writeGenerationTasks(pictures);
  expect(says('a')).toBe(someFailed);
});

/**
 * Orders one after the other, each with how its requests have ended; `+`: together with the one before, `*4`: for four
 * pictures. Gives those that were made good.
 */
function madeGoodOf(story: string): string[] {
  let now = Date.parse('2025-03-10T12:00:00.000Z');
  // Replaces the shared store, so that `list`, and a test that goes on after the call, work on
  // this one, whose times come from `now`.
  tasks = createTaskStore({ storage: memoryStorage(), now: () => now, announce: () => undefined });
  const { follow, note } = createLastOrders(tasks);
  follow();
  const end = (id: string, state: string) => {
    now += 1_000;
    list(id, state);
  };
  for (const [press, orders] of story.split(' ').entries()) {
    // Counts through the whole press, also across `+`: `晨光:failed+晨光:failed` as the first press
    // gives `1a` and `1b`. There are letters for four requests.
    let requestCount = 0;
    const placed = orders.split('+').flatMap((entry) => {
      const [wishes = '', ends = ''] = entry.split(':');
      const requests = ends.split(',').map((request) => {
        const [state = '', outputCount = '1'] = request.split('*');
        return { id: `${press + 1}${'abcd'[requestCount++]}`, thing: '甲', state, outputCount };
      });
      now += 1_000;
      note(requests, wishes);
      const createdAt = new Date(now).toISOString();
      tasks.upsertGenerationTasks(
        requests.map(({ id, state, outputCount }) => {
          const { generationRoute } = states[state] ?? {};
          return storedTask({ id, ...states.leaving, generationRoute, outputCount, createdAt });
        }),
      );
      return requests;
    });
    for (const { id, state } of placed) {
      // A request passes through being sent before it ends, unless it is to stay `leaving`.
      if (state !== 'leaving') list(id, 'onItsWay');
      end(id, state);
    }
  }
  // The ids come in the order of the list, which the expected arrays rely on, as in `['2a',
  // '1a']`.
  return tasks.loadGenerationTasks().flatMap((task) => (isMadeGood(task) ? task.id : []));
}

// Pictures are weighed, not requests. With `failed*4` and then `made,made,made,made`, `1a` wanted
// four and `2a` to `2d` stand for one each, so `1a` is made good. With the last of them unsent
// only three count, and it isn't.
test.each([
  ['晨光:failed 晨光:made', ['1a']],
  ['晨光:failed 晨光:running', ['1a']],
  ['晨光:failed 晨光:lost', ['1a']],
  ['晨光:askedFor 晨光:made', ['1a']],
  ['晨光:made 晨光:failed', []],
  // The later card speaks for both.
  ['晨光:failed 晨光:failed', ['1a']],
  ['晨光:failed 晨光:failed 晨光:made', ['2a', '1a']],
  // The program may end before the service has answered.
  ['晨光:failed 晨光:onItsWay', ['1a']],
  // It hasn't left.
  ['晨光:failed 晨光:leaving', []],
  ['晨光:failed 晨光:unsent', []],
  // Refused for its content, it was made with other words.
  ['晨光:failed 黄昏:made', []],
  // Something of it was made, or may still be.
  ['晨光:partly 晨光:made', []],
  ['晨光:broken 晨光:made', []],
  ['晨光:unsaved 晨光:made', []],
  ['晨光:lost 晨光:made', []],
  ['晨光:unsent 晨光:made', []],
  // Both were wanted.
  ['晨光:failed+晨光:made', []],
  ['晨光:failed+晨光:failed 晨光:made', ['1a']],
  ['晨光:failed+晨光:failed 晨光:made+晨光:made', ['1b', '1a']],
  // The seller goes by the card that reads like a failure.
  ['晨光:missed+晨光:failed 晨光:made', ['1b']],
  // Of the pictures of one request, fewer were ordered since.
  ['晨光:failed*4 晨光:made', []],
  ['晨光:failed*4 晨光:made*4', ['1a']],
  ['晨光:failed 晨光:made*4', ['1a']],
  ['晨光:failed*4 晨光:made,made,made,made', ['1a']],
  ['晨光:failed*4 晨光:made,made,made,unsent', []],
  // A single one was tried first.
  ['晨光:failed*4 晨光:failed 晨光:made*4', ['2a', '1a']],
  ['晨光:failed*4 晨光:failed 晨光:failed 晨光:made*4', ['3a', '2a', '1a']],
  // The third was for one of the first two, and the other one is there.
  ['晨光:failed+晨光:failed 晨光:failed 晨光:made', ['1b', '1a']],
])('of %s these are made good: %j', (story, madeGood) => {
  expect(madeGoodOf(story)).toEqual(madeGood);
});

test('a request makes good one of two failures, also once each of its pictures has a record', () => {
  expect(madeGoodOf('晨光:failed*2+晨光:failed*2 晨光:made*2')).toEqual(['1a']);
  const [whole, ...others] = tasks.loadGenerationTasks();
  // Two records of one picture each take the place of one for two. Together they still make up for
  // a single failure of two pictures, so the count stays 1.
  const pictures = [1, 2].map((place) => storedTask({ ...whole, id: `${whole?.id}-${place}`, outputCount: '1' }));
  tasks.writeGenerationTasks([...pictures, ...others]);
  expect(tasks.loadGenerationTasks().filter(isMadeGood)).toHaveLength(1);
});

test('what was made good shows again once the service has it after all, and its time stays until then', () => {
  madeGoodOf('晨光:failed 晨光:made');
  const failure = () => tasks.loadGenerationTasks().find(({ id }) => id === '1a');
  // The clock gives 12:00:01 to the first order and 12:00:02 to its failure. The second press
  // starts at 12:00:03, so the mark came later and left `updatedAt` alone.
  expect([failure()?.madeGoodBy, failure()?.updatedAt]).toEqual(['2a', '2025-03-10T12:00:02.000Z']);
  list('1a', 'running');
  expect(failure()?.madeGoodBy).toBeUndefined();
  list('1a', 'failed');
  // Failing again doesn't bring the mark back, although `2a` is still listed.
  expect(failure()?.madeGoodBy).toBeUndefined();
});

test.each([
  ['failed', 'pictured', true],
  ['failed', 'failed', false],
  ['failed', 'unsaved', false],
  // It is given up while nobody follows the orders, as on the home page after a restart.
  ['lost', 'pictured', true],
])('of three clones one is %s and ordered again, the last is %s, so their sum goes: %s', (second, last, goes) => {
  const { follow, note } = createLastOrders(tasks);
  const end = follow();
  const placed = (id: string) => storedTask({ id, ...states.running, createdAt: new Date().toISOString() });
  const ids = ['a', 'b', 'c'];
  // Only the clones are noted; `whole`, their sum, is in no order.
  note(
    ids.map((id) => ({ thing: id, id })),
    '晨光',
  );
  tasks.upsertGenerationTasks([
    storedTask({ id: 'whole', status: '生成中', outputCount: '3', details: summaryDetails }),
    ...ids.map((id, place) => ({ ...placed(id), details: cloneDetails('whole', place) })),
  ]);
  list('a', 'pictured');
  list('b', second);
  note([{ thing: 'b', id: 'again' }], '晨光');
  tasks.upsertGenerationTask(placed('again'));
  if (second === 'lost') {
    // From here this tracker hears of no change, yet `b` has to be hidden all the same.
    end();
    list('b', 'askedFor');
  }
  const hidden = () => tasks.loadGenerationTasks().flatMap((task) => (isMadeGood(task) ? task.id : []));
  expect(hidden()).toEqual(['b']);
  list('c', last);
  // With `a` pictured and `b` made good, `c` decides: the sum goes once `c` has its picture, and
  // stays while `c` has failed or is unsaved.
  expect(hidden().includes('whole')).toBe(goes);
});
