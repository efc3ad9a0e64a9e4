/*
 * Drives one task store through writes, reads and account changes, against a storage held in
 * memory and a clock that stands still. Tests either go through the store's own operations or put
 * text straight under an account's key, as another window or an earlier session would. Results are
 * then compared on three sides: the list the store gives, the text in the storage, and the events
 * it announced. The storage and the events are new for each test, but the store itself is not, so
 * what it remembers about accounts outlives a test.
 */
import { beforeEach, describe, expect, test } from 'vitest';
import { beginAccountScope } from '../../base/account-scope.ts';
import type { StoredGenerationTask } from '../../base/stored-generation-task.ts';
import { memoryStorage } from './memory-storage.fixture.ts';
import { roomForTasks } from './task-records.ts';
import { createTaskStore } from './task-store.ts';

/**
 * The store and the ages below use the same instant, so limits such as exactly 48 hours can be
 * tested without drift.
 */
const now = Date.parse('2025-03-10T12:00:00.000Z');
const hoursAgo = (hours: number) => new Date(now - hours * 3_600_000).toISOString();
/**
 * Tests write under this key by hand, so it has to match the key that the store builds for the
 * signed-in account.
 */
const keyOf = (account: number) => `plrn.generation.tasks.v2:account:actor-${account}`;
const signIn = (account: number) => beginAccountScope({ actor_user_id: account });

let storage = memoryStorage();
let events: string[] = [];
const store = createTaskStore({
  // A getter, because each test replaces the storage while the store is created once: a plain
  // property would go on reading and writing the first one.
  get storage() {
    return storage;
  },
  now: () => now,
  announce: (event) => events.push(event),
});

/**
 * Updated an hour ago and not now: a record that the store has dated anew can be told from one
 * that kept its time.
 */
const makeTask = (id: string, fields: Partial<StoredGenerationTask> = {}): StoredGenerationTask => ({
  id,
  businessMode: 'domestic',
  workspace: '商品套图',
  createdAt: hoursAgo(2),
  updatedAt: hoursAgo(1),
  ...fields,
});
/**
 * Reads the text itself, past the list that the store has already parsed, so it shows what was
 * really written.
 */
const storedIn = (account: number): StoredGenerationTask[] => JSON.parse(storage.texts.get(keyOf(account)) ?? '[]');
const ids = (tasks: StoredGenerationTask[]) => tasks.map(({ id }) => id);

beforeEach(() => {
  storage = memoryStorage();
  events = [];
  // Several tests end with another account signed in, and the store takes its key from whoever is
  // signed in at the call.
  signIn(7);
});

test('a new task keeps its own times; a known one is merged and dated', () => {
  store.upsertGenerationTask(makeTask('a', { status: '生成中', title: '风衣', progress: 60 }));
  expect(store.loadGenerationTasks()).toMatchObject([{ updatedAt: hoursAgo(1), storageAccountScope: 'actor-7' }]);

  // Neither title nor creation time is given here: the merge has to take both from the stored
  // record.
  store.upsertGenerationTask({ id: 'a', businessMode: 'domestic', workspace: '商品套图', status: '已完成' });
  const [task] = store.loadGenerationTasks();
  expect(task).toMatchObject({ title: '风衣', status: '已完成', createdAt: hoursAgo(2), updatedAt: hoursAgo(0) });
  expect(task?.runtimeLogs?.map(({ status }) => status)).toEqual(Array(5).fill('done'));

  expect(store.patchGenerationTask('a', { title: undefined })).toBe(true);
  // An undefined field is lost when the record is turned into JSON, and the store keeps that form
  // in memory as well, so the key itself is gone.
  expect(store.loadGenerationTasks()[0]).not.toHaveProperty('title');
  expect(store.patchGenerationTask('unknown', { title: 'b' })).toBe(false);
  // Four writing calls, three events: the patch of an unknown id ends before anything is written.
  expect(events).toEqual(Array(3).fill('plrn-task-store-change'));
});

test('what is read is what the page store holds, whoever wrote it or changed their own record later', () => {
  const payload = { prompt: '风衣' };
  store.upsertGenerationTask(makeTask('a', { regenerateRequest: { submitMethod: 'generation', payload } }));
  // The caller changes its own object after handing it over. The store has taken a copy by way of
  // JSON, so its list must still say what was stored.
  payload.prompt = '雨衣';
  // Strict equality also tells a missing key from one that is undefined, which is how a list in
  // memory could differ from its text.
  expect(store.loadGenerationTasks()).toStrictEqual(storedIn(7));
  store.patchGenerationTask('a', { title: undefined, status: '生成中' });
  expect(store.loadGenerationTasks()).toStrictEqual(storedIn(7));

  const ofAnotherWindow = [makeTask('b'), ...storedIn(7)];
  // The text now differs from the one the store remembers, and that alone makes it parse again.
  storage.texts.set(keyOf(7), JSON.stringify(ofAnotherWindow));
  expect(store.loadGenerationTasks()).toStrictEqual(ofAnotherWindow);
  // With no room the write fails, and the remembered list may only change after a successful one:
  // otherwise readers would see a state that was not stored.
  storage.room = 0;
  store.patchGenerationTask('b', { status: '已完成' });
  expect(store.loadGenerationTasks()).toStrictEqual(ofAnotherWindow);
});

test('many tasks are stored as one change', () => {
  store.upsertGenerationTask(makeTask('a', { title: '风衣' }));
  store.upsertGenerationTasks([makeTask('b'), makeTask('a', { status: '已完成' }), makeTask('c')]);
  // New records are put in front, as b, c, a, then sorted by their last update. Only a was dated
  // now; b and c are equally old and keep their order.
  expect(ids(store.loadGenerationTasks())).toEqual(['a', 'b', 'c']);
  expect(store.loadGenerationTasks()[0]).toMatchObject({ title: '风衣', status: '已完成' });
  expect(events).toHaveLength(2);
});

test('records leave 48 hours after their creation, unless paid images are still to come', () => {
  // Both in days: since the creation, and since the last update. With 4 and 1 the end came 72
  // hours after the creation, past the 48, and is one day old, so it is still told. With 4 and 3
  // it has been quiet too long.
  const days = (age: number, quiet: number) => ({ createdAt: hoursAgo(24 * age), updatedAt: hoursAgo(24 * quiet) });
  const lost = { generationSubmissionState: 'unknown' } as const;
  const refused = { generationSubmissionState: 'rejected', status: '提交失败' } as const;
  // Of the two records made from this, only the one with a picture on the web stays: a local
  // address means that the seller has it.
  const partlyFailed = { ...days(4, 4), taskId: 't3', status: '生成失败' } as const;
  const records = [
    makeTask('old', { createdAt: hoursAgo(49), updatedAt: hoursAgo(0) }),
    makeTask('undated', { createdAt: 'soon', updatedAt: undefined }),
    makeTask('recent', { createdAt: hoursAgo(48) }),
    makeTask('paid', { ...days(4, 4), taskId: 't1', status: '生成中' }),
    makeTask('perhaps paid', { ...days(29, 29), ...lost, status: '等待恢复' }),
    makeTask('saved late', { ...days(4, 1), taskId: 't1', status: '已完成' }),
    makeTask('saved', { ...days(4, 3), taskId: 't1', status: '已完成' }),
    makeTask('refused late', { ...days(4, 1), ...refused }),
    makeTask('refused', { ...days(4, 3), ...refused }),
    makeTask('unsaved', { ...days(4, 4), taskId: 't2', status: '保存失败' }),
    makeTask('partly failed', {
      ...partlyFailed,
      resultImages: ['plrn-local://preview/1.png', 'https://img.example/2'],
    }),
    makeTask('partly failed, saved', { ...partlyFailed, resultImages: ['plrn-local://preview/1.png'] }),
    makeTask('being uploaded', { ...days(4, 4), ...unsent, status: '上传素材' }),
    makeTask('waiting in its ledger', { ...days(4, 4), ...newer, ...unsent, status: '等待继续生成' }),
    makeTask('waiting in its journal', { ...days(4, 4), ...unsent, page: 'outfit_batch', status: '等待继续生成' }),
    makeTask('given up', { ...days(31, 1), taskId: 't4', status: '保存失败' }),
    makeTask('left unsent, and refused today', { ...days(4, 0), ...refused, leftAt: hoursAgo(0) }),
    { ...makeTask('nameless'), workspace: '' },
    'damaged',
  ];
  // Among the limits: exactly 48 hours is not yet too old, an unreadable date never counts as old,
  // and 31 days exceed even the 30 that paid work gets.
  const kept = ['undated', 'recent', 'paid', 'perhaps paid', 'saved late', 'refused late', 'unsaved', 'partly failed'];
  kept.push('being uploaded', 'left unsent, and refused today');
  // Written past the store, since its own write would already leave out what is outdated.
  storage.texts.set(keyOf(7), JSON.stringify(records));
  expect(ids(store.loadGenerationTasks())).toEqual(kept);
  // Reading also writes the shortened list back, but without an event: those who show tasks read
  // on every event.
  expect(ids(storedIn(7))).toEqual(kept);
  expect(events).toEqual([]);
});

test('an unreadable list counts as empty and is replaced by the next write', () => {
  storage.texts.set(keyOf(7), '[{"id":');
  // Parsing throws, and the store answers with an empty list while the damaged text stays where it
  // is until something is written.
  expect(store.loadGenerationTasks()).toEqual([]);
  store.upsertGenerationTask(makeTask('a'));
  expect(ids(storedIn(7))).toEqual(['a']);
});

/**
 * All of them get the same times, so a stable sort keeps them in the order of their numbers.
 */
const many = (count: number, name: string, fields: Partial<StoredGenerationTask>) =>
  Array.from({ length: count }, (_, index) => makeTask(`${name}-${index}`, fields));
const older = { regenerateRequest: { submitMethod: 'generation', payload: {} } } as const;
/**
 * By this route a request counts as held in a ledger: while unsent it takes no room and isn't kept
 * beyond its 48 hours.
 */
const newer = {
  generationRoute: 'v2',
  regenerateRequest: { submitMethod: 'generation-v2', payload: {} },
} as const;
/**
 * The retention test further up uses this too; that works because test bodies run only after the
 * whole module has been evaluated.
 */
const unsent = { generationSubmissionState: 'unconfirmed' } as const;

test('120 records stay, the newest first; settled ones leave before those that run', () => {
  const minutesAgo = (minutes: number) => new Date(now - minutes * 60_000).toISOString();
  const settled = many(120, 'done', { status: '已完成' });
  const dated = settled.map((task, index) => ({ ...task, updatedAt: minutesAgo(index) }));
  // That makes 121 records, one too many. The running one is the oldest by far, yet done-119, the
  // oldest settled one, has to go.
  store.writeGenerationTasks([makeTask('running', { status: '生成中', updatedAt: minutesAgo(500) }), ...dated]);
  const kept = ids(store.loadGenerationTasks());
  expect([kept.length, kept.slice(-2)]).toEqual([120, ['done-118', 'running']]);
  // A running status alone protects nobody from the limit: without a task id or a submission state
  // these are counted like others, and where none is settled the oldest goes.
  store.writeGenerationTasks([makeTask('new'), ...dated].map((task) => ({ ...task, status: '生成中' })));
  expect(store.loadGenerationTasks()).toHaveLength(120);
});

test('what somebody takes out of the list is told before it goes; what the list drops by itself is not', () => {
  const told: string[][] = [];
  // Notes the length of the stored list at the moment of the call, which proves that watchers hear
  // of it before the write.
  const stop = store.watchClosedTasks((closed) => told.push([...closed, `of ${storedIn(7).length}`]));
  const settled = many(120, 'done', { status: '已完成' });
  const outdated = makeTask('outdated', { createdAt: hoursAgo(50) });
  storage.texts.set(keyOf(7), JSON.stringify([outdated, ...settled]));
  // Two records go here and neither is told: the outdated one was too old already, and one settled
  // task exceeds the 120.
  store.writeGenerationTasks([makeTask('new'), ...settled]);
  expect(told).toEqual([]);
  store.writeGenerationTasks(store.loadGenerationTasks().filter(({ id }) => id !== 'new'));
  stop();
  // Empties the list after the watcher has been removed, so nothing more may be told.
  store.writeGenerationTasks([]);
  expect(told).toEqual([['new', 'of 120']]);
});

test('what the list has dropped by itself is remembered for each account; what somebody has closed is not', () => {
  // The store remembers dropped records by account for as long as it lives. No other test uses
  // account 9, so nothing of theirs can show up here.
  signIn(9);
  const settled = many(120, 'early', { status: '已完成' });
  storage.texts.set(
    keyOf(9),
    JSON.stringify([makeTask('weeks old', { ...older, createdAt: hoursAgo(50) }), ...settled]),
  );
  const droppedNow = () => ids(store.droppedGenerationTasks());
  store.loadGenerationTasks();
  // The order itself is emptied to undefined, and strict equality insists on that key. Reading
  // alone was enough to drop the record and remember it.
  expect(store.droppedGenerationTasks()).toStrictEqual([
    { ...makeTask('weeks old', { createdAt: hoursAgo(50) }), regenerateRequest: undefined },
  ]);
  const newer = { status: '已完成', updatedAt: hoursAgo(0) } as const;
  // The refused write would have pushed out early-119. As the list stays as it was, that record
  // must not count as dropped.
  storage.room = 0;
  store.upsertGenerationTask(makeTask('latest', newer));
  expect(droppedNow()).toEqual(['weeks old']);
  storage.room = 5_000_000;
  store.upsertGenerationTask(makeTask('latest', newer));
  // A caller leaves out early-0 on purpose. That is closing, so it must not appear among the
  // dropped ones.
  store.writeGenerationTasks(store.loadGenerationTasks().filter(({ id }) => id !== 'early-0'));
  expect(droppedNow()).toEqual(['weeks old', 'early-119']);
  signIn(8);
  expect(droppedNow()).toEqual([]);
  signIn(9);
  // One that comes back to the list stands there.
  store.upsertGenerationTask(makeTask('early-119', newer));
  // The list had 119 records after the closing, so the returning one fills it to exactly 120 and
  // pushes nobody out.
  expect(droppedNow()).toEqual(['weeks old']);
});

test('what has just been finished stays for its page to see, however many requests are open', () => {
  const open = { ...newer, taskId: 'v2_1', status: '生成中', updatedAt: hoursAgo(0) } as const;
  const finished = () => store.loadGenerationTasks().filter(({ status }) => status === '已完成');
  store.upsertGenerationTasks(many(3, 'outfit', open));
  // Unsent but about to be sent, these 121 must stay and are not counted. Only the three finished
  // ones fall under the limit.
  store.upsertGenerationTasks(many(121, 'white', { ...open, ...unsent, taskId: undefined, status: '准备生成' }));
  for (const id of ['outfit-0', 'outfit-1', 'outfit-2']) store.patchGenerationTask(id, { status: '已完成' });
  expect(ids(finished())).toEqual(['outfit-0', 'outfit-1', 'outfit-2']);
  // The same ids now have a task id and run, so they stay as paid work instead, again beside the
  // limit.
  store.upsertGenerationTasks(many(121, 'white', open));
  expect(ids(finished())).toEqual(['outfit-0', 'outfit-1', 'outfit-2']);
  store.upsertGenerationTasks(many(130, 'later', { status: '已完成' }));
  // 3 and 130 finished ones make 133, so the 13 oldest go and 120 remain. With the 121 open ones
  // that is 241.
  expect([finished().length, store.loadGenerationTasks().length]).toEqual([120, 241]);
});

test('a list of earlier versions loses nothing that is paid for or about to be sent, whatever comes after it', () => {
  const open = [
    makeTask('running', { ...older, taskId: 't1', status: '生成中' }),
    makeTask('running, without its request', { taskId: 't2', status: '生成中' }),
    makeTask('without a reply', { ...older, generationSubmissionState: 'unknown', status: '提交任务' }),
    makeTask('unsaved', { ...older, taskId: 't3', status: '保存失败' }),
    makeTask('partly saved', { taskId: 't4', status: '保存部分失败' }),
    makeTask('newer, running', { ...newer, taskId: 'v2_1', status: '生成中' }),
    makeTask('newer, unsaved', { ...newer, taskId: 'v2_2', status: '保存失败' }),
  ].map((task) => ({ ...task, createdAt: hoursAgo(60), updatedAt: hoursAgo(59) }));
  const uploading = makeTask('being uploaded', { ...unsent, status: '上传素材', updatedAt: hoursAgo(2) });
  // It shows as failed, yet no reply ever came: the service is still asked for it, and only this
  // record leads there.
  const lost = { ...older, generationSubmissionState: 'unknown', status: '提交失败', updatedAt: hoursAgo(2) } as const;
  const unseen = makeTask('unknown to the service so far', lost);
  const waiting = makeTask('newer, unsent', { ...newer, ...unsent, status: '等待继续生成' });
  const list = [...many(111, 'done', { status: '已完成' }), waiting, uploading, unseen, ...open];
  storage.texts.set(keyOf(7), JSON.stringify(list));
  // 121 records come back untouched: reading judges their age and doesn't count them. The open
  // ones are 60 hours old and stay because they are owed.
  expect(store.loadGenerationTasks()).toEqual(list);
  store.upsertGenerationTasks(many(150, 'later', { ...newer, ...unsent, status: '准备生成', updatedAt: hoursAgo(0) }));
  expect(ids(store.loadGenerationTasks())).toEqual(expect.arrayContaining(ids([uploading, unseen, ...open])));
});

test('only addresses are kept of result images', () => {
  // An address as well, but of more than 8192 characters: it is missing from what is expected
  // below.
  const address = `https://cdn.example/${'x'.repeat(8192)}`;
  const kept = ['plrn-local://preview/a', 'file:///D:/a.png', 'D:\\a.png', '\\\\nas\\a.png', 'HTTP://cdn.example/a'];
  store.upsertGenerationTask(makeTask('a', { resultImages: ['data:image/png;base64,AA', ...kept, 'blob:x', address] }));
  store.upsertGenerationTask(makeTask('b', { resultImages: ['data:image/png;base64,AA'] }));
  store.upsertGenerationTask(makeTask('c', { resultImages: Array(13).fill('https://cdn.example/a') }));
  const images = Object.fromEntries(store.loadGenerationTasks().map((task) => [task.id, task.resultImages]));
  // Where no image is left the field goes altogether, instead of staying as an empty list. Of 13
  // images the first 12 are kept.
  expect(images).toEqual({ a: kept, b: undefined, c: Array(12).fill('https://cdn.example/a') });
});

test('only what runs takes room from new tasks', () => {
  const running = many(100, 'running', { ...older, taskId: 't', status: '生成中' });
  const others = [
    ...many(50, 'done', { status: '已完成' }),
    ...many(130, 'unsaved', { taskId: 't', status: '保存失败' }),
    ...many(96, 'unsent outfits', { ...unsent, page: 'outfit_batch', status: '等待继续生成' }),
    ...many(96, 'unsent pictures', { ...newer, ...unsent, status: '等待继续生成' }),
    ...many(121, 'pictures without a reply', { ...newer, generationSubmissionState: 'unknown', status: '等待恢复' }),
    ...many(121, 'older ones', { ...older, generationSubmissionState: 'unknown', status: '等待恢复' }),
    makeTask('old', { status: '生成中', createdAt: hoursAgo(72) }),
  ];
  // 120 less the 100 that run. The others are finished, only wait to be saved, have no task at the
  // service as far as is known, or are too old.
  expect(roomForTasks([...running, ...others], now)).toBe(20);
  // Uploads count, though they are unsent: no ledger or journal holds them, so 100 and 19 leave
  // room for one.
  expect(roomForTasks([...running, ...many(19, 'uploading', { ...unsent, status: '上传素材' })], now)).toBe(1);
  // 200 would give a negative number, which is raised to zero.
  expect(roomForTasks([...running, ...running], now)).toBe(0);
});

describe('a full page store', () => {
  const payload = { prompt: 'x'.repeat(4000) };
  const bulky = makeTask('a', { regenerateRequest: { submitMethod: 'generation', payload } });

  test('first costs the requests that were kept for repeating', () => {
    // The prompt alone has 4000 characters. The first attempt fails, and the second, without the
    // request, fits.
    storage.room = 3000;
    expect(store.upsertGenerationTask(bulky)).toBe(true);
    expect(storedIn(7)[0]).toMatchObject({ id: 'a' });
    expect(storedIn(7)[0]).not.toHaveProperty('regenerateRequest');
    // One event for the whole write: the failed first attempt isn't announced.
    expect(events).toEqual(['plrn-task-store-change']);
  });

  test('then refuses the change, says so and leaves the list as it was', () => {
    store.upsertGenerationTask(makeTask('b'));
    const before = storage.texts.get(keyOf(7));
    storage.room = 0;
    expect(store.upsertGenerationTask(bulky)).toBe(false);
    expect(storage.texts.get(keyOf(7))).toBe(before);
    // The first event belongs to record b. The refused change brings only the second kind.
    expect(events).toEqual(['plrn-task-store-change', 'plrn-task-store-full']);
  });
});

describe('two accounts', () => {
  test('one record of another account stops the whole write', () => {
    store.upsertGenerationTask(makeTask('mine'));
    const read = store.loadGenerationTasks();
    signIn(8);
    // The list was read as account 7 and is written as account 8. The new record would be allowed,
    // but it must not go in without the rest.
    expect(store.writeGenerationTasks([makeTask('new'), ...read])).toBe(false);
    expect(store.upsertGenerationTask(makeTask('mine-2', { status: '已完成' }))).toBe(false);
    expect(store.patchGenerationTask('mine', { status: '已完成' })).toBe(false);
    // Still one event, from the first write: a write refused for its account announces nothing,
    // not even a full store.
    expect([storedIn(8), ids(storedIn(7)), events.length]).toEqual([[], ['mine'], 1]);
  });

  // The detail that says it is being saved is what the late patch looks for, together with the id,
  // the owner and the account.
  const saving = makeTask('set-1', { ownerKey: '7', details: { 自动保存: '保存中' }, createdAt: hoursAgo(47) });
  const saved = { status: '已完成', resultImages: ['D:\\1.png', 'blob:x'], details: { 自动保存: '成功' } } as const;

  test('a save that ends after the account changed is written into the list of its own account', () => {
    // The snapshot has to be taken before the account changes: it alone leads back to the right
    // list.
    const account = signIn(7);
    store.upsertGenerationTask(saving);
    signIn(8);
    store.upsertGenerationTask(makeTask('other'));
    const others = storage.texts.get(keyOf(8));
    events = [];

    // An owner that doesn't match the snapshot is refused before any list is read.
    expect(store.patchGenerationTaskAfterSave('set-1', '8', account, saved)).toBe(false);
    expect(store.patchGenerationTaskAfterSave('set-1', '7', account, saved)).toBe(true);
    // The late patch cleans and dates the record as an ordinary write does: the blob address is
    // gone and the time is now.
    expect(storedIn(7)).toMatchObject([{ ...saved, resultImages: ['D:\\1.png'], updatedAt: hoursAgo(0) }]);
    // No event, because the list on show belongs to account 8 and hasn't changed.
    expect([storage.texts.get(keyOf(8)), events]).toEqual([others, []]);
    // It is no longer being saved.
    expect(store.patchGenerationTaskAfterSave('set-1', '7', account, saved)).toBe(false);
  });

  test('a save that ends in its own account is announced as every change', () => {
    const account = signIn(7);
    store.upsertGenerationTask(saving);
    expect(store.patchGenerationTaskAfterSave('set-1', '7', account, saved)).toBe(true);
    // One event for adding the record and one for the end of the save, which takes the way of an
    // ordinary patch here.
    expect(events).toEqual(Array(2).fill('plrn-task-store-change'));
  });
});
