import { beforeEach, expect, test } from 'vitest';
import { beginAccountScope } from '../base/account-scope.ts';
import { createLastOrders, type KnownOrders, storedOrders } from './last-orders.ts';
import { repeatWarning } from './repeated-order.ts';
import { memoryStorage } from './store/memory-storage.fixture.ts';
import { type StoredChanges, storedTask } from './store/stored-task.fixture.ts';
import { createTaskStore } from './store/task-store.ts';

const someFailed = '再次生成会重做并重新扣点，请只保留失败的商品和内容';
const running = '上一批仍在生成，再次提交会全部重做并重新扣点';
const added = '其中已生成的会重做并重新扣点';
const lost = '上次提交的结果正在核对，再次生成会重新扣点';
const unsaved = '图片已生成，只需重新保存；再次生成会重新扣点';

const states: Readonly<Record<string, StoredChanges>> = {
  made: { status: '已完成', taskId: 't' },
  unsaved: { status: '保存失败', taskId: 't' },
  partly: { status: '部分完成', taskId: 't' },
  failed: { status: '生成失败', taskId: 't' },
  // The service has failed after some of its pictures.
  broken: { status: '生成失败', taskId: 't', resultImages: ['https://img.example/1.png'] },
  running: { status: '生成中', taskId: 't' },
  // As earlier versions wrote down what the service looks at by hand.
  reviewed: { status: '操作失败，请稍后重试', taskId: 't' },
  lost: { status: '等待恢复', generationSubmissionState: 'unknown' },
  leaving: { status: '上传素材', generationSubmissionState: 'unconfirmed' },
  unsent: { status: '等待继续生成', generationSubmissionState: 'unconfirmed', generationRoute: 'v2' },
};

let tasks: ReturnType<typeof createTaskStore>;

beforeEach(() => {
  beginAccountScope({ actor_user_id: 7 });
  tasks = createTaskStore({ storage: memoryStorage(), now: Date.now, announce: () => undefined });
});

const list = (id: string, state: string) => tasks.upsertGenerationTask(storedTask({ id, ...states[state] }));

function ordersOf(text: string, kept?: KnownOrders) {
  const orders = createLastOrders(tasks, kept);
  orders.follow();
  const requests = text.split(' ').map((entry) => entry.split(':') as [thing: string, state: string]);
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
  expect([says(form), says(form, '黄昏')]).toEqual([said, saidOfOthers]);
});

test('a closed card doesn’t make its picture free, nor does a restart', () => {
  const { says, known } = ordersOf('a:running b:made');
  list('of-a', 'unsaved');
  tasks.writeGenerationTasks([]);
  expect(says('a b')).toBe(unsaved);

  const kept: KnownOrders = JSON.parse(JSON.stringify(known.getState()));
  const later = createLastOrders(tasks, kept);
  expect(repeatWarning(later.standing({ things: ['a', 'b', 'c'], wishes: '晨光' }))).toBe(added);
});

test('a card that is closed before its request has left doesn’t count as being made', () => {
  const { says } = ordersOf('a:leaving b:made');
  expect(says('a b')).toBe(running);
  tasks.writeGenerationTasks([]);
  expect(says('a b')).toBe(added);
});

test('new words that were tried on one photo are told before they are ordered for all', () => {
  const { says, note } = ordersOf('a:made b:failed c:made');
  note([{ thing: 'a', id: 'tried' }], '黄昏');
  list('tried', 'failed');
  expect(says('a b c', '黄昏')).toBe(someFailed);
  list('tried', 'made');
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
  expect([says('a b'), says('a b', '黄昏')]).toEqual([added, someFailed]);
  // However often other words are ordered, the old ones still count.
  for (let place = 0; place < 20; place++) noteAll('正午', place, 'made');
  expect([says('a b'), known.getState().a?.length]).toEqual([added, 10]);
});

test('what an earlier version has kept in a draft still counts', () => {
  const made = { requests: { one: 'made' }, wishes: '晨光' };
  const kept = { a: { requests: { two: 'failed' }, wishes: '晨光', before: made }, b: made, c: 'unreadable' };
  const orders = createLastOrders(tasks, storedOrders(JSON.parse(JSON.stringify(kept))));
  const says = (...things: string[]) => repeatWarning(orders.standing({ things, wishes: '晨光' }));
  expect([says('a'), says('a', 'b'), says('b', 'c')]).toEqual(['', someFailed, added]);
  expect(storedOrders(JSON.parse(JSON.stringify(orders.known.getState())))).toEqual(orders.known.getState());
});

test('an order that was stopped before it left hides none that has been paid for', () => {
  const { says, note } = ordersOf('a:made b:unsaved');
  const things = ['a', 'b'];
  const orderAnew = (id: string) =>
    note(
      things.map((thing) => ({ thing, id })),
      '黄昏',
    );
  // The seller has typed on during the uploads, and once more.
  orderAnew('stopped');
  orderAnew('again');
  expect([says('a b c'), says('a b')]).toEqual([added, unsaved]);
  list('again', 'unsent');
  expect([says('a b c'), says('a b')]).toEqual([added, unsaved]);
  list('again', 'running');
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
    expect([says('a b'), says('b')]).toEqual([someFailed, '']);
  }
  orderAnew('fourth', 'made', 'made');
  orderAnew('fifth', 'failed', 'failed');
  expect([says('a b'), says('a b c')]).toEqual(['', added]);
  orderAnew('sixth', 'failed', 'made');
  expect(says('a b')).toBe(someFailed);
});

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
  const pictures = ['made', 'failed'].map((state, place) =>
    storedTask({ ...whole, ...states[state], id: `${whole.id}-${place + 1}` }),
  );
  tasks.writeGenerationTasks(pictures);
  expect(says('a')).toBe(someFailed);
});
