/*
 * Checks how long a sentence stays above the button and which of two voices is heard. Each test
 * tells sentences through a notice over its own task store in memory, then changes the form, the
 * records or the press, and reads what is still said. The places that order sentences come from a
 * counter shared by the whole module, so the tests rely on their order alone and not on their
 * values.
 */
import { beforeEach, expect, test } from 'vitest';
import { beginAccountScope } from '../base/account-scope.ts';
import { createNotice } from './notice.ts';
import { memoryStorage } from './store/memory-storage.fixture.ts';
import { storedTask } from './store/stored-task.fixture.ts';
import { createTaskStore } from './store/task-store.ts';

const form = { photos: ['好.jpg', '坏.jpg'], ratio: '1:1' };

let tasks: ReturnType<typeof createTaskStore>;
let notice: ReturnType<typeof createNotice<'photos' | 'ratio'>>;

beforeEach(() => {
  beginAccountScope({ actor_user_id: 7 });
  tasks = createTaskStore({ storage: memoryStorage(), now: Date.now, announce: () => undefined });
  notice = createNotice(tasks);
  notice.follow(form);
});

const says = () => notice.said.getState().message;

// A failure without a subject gets the fields 'all', so a new ratio ends it. With named fields
// only those count, and a success gets none, so even emptied photos leave it standing.
test.each([
  ['a failure', true, {}, { ratio: '3:4' }, false],
  ['a failure that is about the photos', true, { fields: ['photos'] }, { ratio: '3:4' }, true],
  ['a failure that is about the photos', true, { fields: ['photos'] }, { photos: ['好.jpg'] }, false],
  ['what went well', false, {}, { photos: [] }, true],
] as const)('%s (%s, %j) after the change %j: still said is %s', (_, hasFailed, subject, change, isSaid) => {
  const sentence = '图片无法读取：坏.jpg';
  notice.tell(sentence, hasFailed, subject);
  // Told while the last photo was added.
  const seen = { ...form, photos: [...form.photos, '三.jpg'] };
  // Telling has cleared the remembered form, so this first call sets what later ones are compared
  // with, the third photo included. The next call brings a new array of the same entries, which is
  // no change.
  notice.follow(seen);
  notice.follow({ ...seen, photos: [...seen.photos] });
  expect(says()).toBe(sentence);
  notice.follow({ ...seen, ...change });
  expect(says()).toBe(isSaid ? sentence : '');
});

// The record that is saved from the start isn't waited for, or the sentence could not end. Of the
// other three, the closed one is gone and the failed one has a new status, but the open one only
// goes from one running status to another, so the sentence stays until that one is done.
test('a sentence about pictures ends once the last of them is there or its card is closed', () => {
  const statuses = { first: '已完成', open: '等待恢复', failed: '保存失败', closed: '生成失败' };
  tasks.upsertGenerationTasks(Object.entries(statuses).map(([id, status]) => storedTask({ id, status })));
  const sentence = '已自动保存 1 张，1 张处理中，失败 2 张';
  notice.tell(sentence, true, { tasks: Object.keys(statuses) });
  tasks.writeGenerationTasks(tasks.loadGenerationTasks().filter(({ id }) => id !== 'closed'));
  tasks.patchGenerationTask('failed', { status: '已完成' });
  tasks.patchGenerationTask('open', { status: '生成中' });
  expect(says()).toBe(sentence);
  tasks.patchGenerationTask('open', { status: '已完成' });
  expect(says()).toBe('');
});

test('a request that the full list of tasks could not take: its failure is told until the next press', () => {
  tasks.upsertGenerationTask(storedTask({ id: 'other', status: '生成中' }));
  // The id isn't in the list, so nothing is watched and a change of another record can't end the
  // sentence. Having tasks as its subject, it isn't bound to the form either.
  notice.tell('本地任务记录未能保存，本次未提交', true, { tasks: ['unlisted'] });
  tasks.patchGenerationTask('other', { status: '已完成' });
  expect(says()).toBe('本地任务记录未能保存，本次未提交');
  notice.press();
  expect(says()).toBe('');
});

test('the page speaks of its last press, and what is taken back takes nothing else along', () => {
  const first = notice.press();
  const takeBack = first('正在上传素材');
  const second = notice.press();
  expect(says()).toBe('');
  second('正在提交');
  // The first sentence is no longer the one being said, so taking it back does nothing. The voice
  // of the first press is mute as well, even for a failure.
  takeBack();
  first('图片无法读取：坏.jpg', true);
  expect(says()).toBe('正在提交');
});

test.each(['page', 'requests'] as const)(
  'a failure without a card is read until the form changes, whatever is saved meanwhile, when the %s says so',
  (voice) => {
    const { tell } = voice === 'page' ? notice : notice.requests;
    const saved = () => tell('已自动保存 2 张图片', false, { tasks: ['earlier'], fields: 'all' });
    // Without a subject no card tells of this failure, so sentences about tasks are dropped until
    // it ends, failures among them.
    tell('图片上传失败', true);
    tell('保存目录不可用', true, { tasks: ['earlier'] });
    saved();
    expect(notice.said.getState()).toMatchObject({ message: '图片上传失败', hasFailed: true });
    const { follow } = voice === 'page' ? notice : notice.requests;
    // The first call only sets the form to compare with; the changed ratio in the second ends the
    // failure.
    follow(form);
    follow({ ...form, ratio: '3:4' });
    saved();
    expect(says()).toBe('已自动保存 2 张图片');
  },
);

test('a press comes before the news of earlier pictures; what has failed of them is read once it has gone well', () => {
  const ofPress = notice.press();
  const ofRequests = notice.requests.tell;
  ofPress('正在提交');
  // The sentence of the press names no tasks and so stays in front. Once it names some, a failure
  // in the other voice beats its success. Between two successes the later is heard, and at the end
  // the failure of the press outlasts a later success.
  ofRequests('生成失败', true, { tasks: ['earlier'] });
  expect(says()).toBe('正在提交');
  ofPress('图片已保存', false, { tasks: ['own'] });
  expect(says()).toBe('生成失败');
  ofRequests('已自动保存 1 张图片', false, { tasks: ['other'] });
  expect(says()).toBe('已自动保存 1 张图片');
  ofPress('点数不足', true, { tasks: ['own'] });
  ofRequests('已自动保存 2 张图片', false, { tasks: ['other'] });
  expect(says()).toBe('点数不足');
  notice.press();
  expect(says()).toBe('');
});
