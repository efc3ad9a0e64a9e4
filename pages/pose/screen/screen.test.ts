/*
 * Checks the wording and selection rules of the pose page without drawing anything: what a card
 * says, what is noted before the next press, how poses are named, which templates pass the
 * filters, when a choice can be confirmed and how a phrase joins the prompt. Most cases are rows
 * of a table, with the expected text written out, so a changed text has to be changed here too.
 * Small builders fill in the fields that a case doesn't care about.
 */
import { expect, it } from 'vitest';
import type { PoseTaskView } from '../../core/api/pose/task-view.ts';
import { mannequinCondition } from '../assets/pose-condition.ts';
import { poseNames } from '../workspace/library-entries.ts';
import { firstForm, firstState, type PoseTaskItem } from '../workspace/pose-view.ts';
import { itemWords, nextPressNote } from './card-words.ts';
import { confirmBlocker, noFilters, visibleTemplates } from './template-filters.ts';
import { withPhrase } from './word-bank.ts';

/**
 * Blank points, shared by the task and its one picture.
 */
const points = { chargedPoints: '', refundedPoints: '' };
/**
 * One task with one picture of the same status. Spreading the empty url adds no field, so without
 * a url the picture has no result at all.
 */
const task = (status: PoseTaskView['status'], url = ''): PoseTaskView => ({
  mainTaskId: 't',
  mode: 'image',
  status,
  estimatedGenerationPoints: '',
  ...points,
  subTasks: [{ subTaskId: 't', status, ...points, ...(url && { genericResultUrl: url }) }],
});

// The badge and the stage text are separate answers and may differ. The two completed rows show
// why the url matters: without a picture the card still runs, with one it is done.
it.each<[status: PoseTaskItem['status'], task: PoseTaskView | undefined, state: string, badge: string, stage: string]>([
  ['queued', undefined, 'idle', '等待中', '等待中'],
  ['submitting', undefined, 'run', '提交中', '提交中'],
  ['submit_unknown', undefined, 'run', '正在恢复连接', '正在恢复连接'],
  ['quote_changed', undefined, 'fail', '生成失败', '生成失败'],
  ['quote_changed', task('processing'), 'run', '生成中', '请重试'],
  ['accepted', task('queued'), 'run', '排队中', '生成中'],
  ['accepted', task('completed'), 'run', '已完成', '正在恢复连接'],
  ['accepted', task('completed', 'https://a'), 'done', '已完成', '生成中'],
  ['accepted', task('quality_pending', 'https://a'), 'run', '验姿中', '验姿中'],
  ['accepted', task('timeout_refunded'), 'fail', '超时已退点', '生成失败'],
])('a card that is %s', (status, known, state, badge, stage) => {
  // Only status and task vary; the blank ids have no part in the expected words.
  const item = { clientRequestId: '', receiptId: '', batchId: '', batchIndex: 0, status, task: known };
  // Compares these three fields and lets the words carry others besides.
  expect(itemWords(item)).toMatchObject({ state, badge, stage });
});

// The changes are laid over an accepted item of the batch 'run'. Giving it another batchId
// therefore leaves it alone in its run.
it.each<[what: string, item: Partial<PoseTaskItem>, isRunning: boolean, note: string]>([
  ['refused beside others', { status: 'failed' }, false, '请只补做这一张，已完成的会重新扣点'],
  ['refused for its price', { status: 'quote_changed' }, false, '请只补做这一张，已完成的会重新扣点'],
  ['refused alone', { status: 'failed', batchId: 'other' }, false, ''],
  ['refused in a folder', { status: 'failed', folderPhotoKey: 'a.png#1' }, false, ''],
  ['waiting for its turn', { status: 'queued' }, true, ''],
  ['left over', { status: 'queued' }, false, '点击立即生成可继续'],
])('before the next press, a picture that is %s', (_what, changes, isRunning, note) => {
  const one = { clientRequestId: '', receiptId: '', batchId: 'run', batchIndex: 0, status: 'accepted' } as const;
  const item = { ...one, ...changes };
  // The second item has a task id and so stands for a picture that was already accepted, which a
  // repeat of the whole run would charge again.
  const run = [item, { ...one, mainTaskId: 't' }];
  expect(nextPressNote(item, run, isRunning)).toBe(note);
  // Whoever has ordered again since may have it by now.
  const later = nextPressNote(item, [...run, { ...one, batchId: 'later' }], isRunning);
  // A later batch silences the advice about a refused picture, but a queued one keeps whatever
  // note it had.
  expect(later).toBe(item.status === 'queued' ? note : '');
});

it('cards call a pose as the library does now, and are silent about one that has left it', () => {
  // The asset id is derived from the receipt, so 'of-gone' below marks exactly the pose 'gone' as
  // deleted.
  const own = (receiptId: string) => ({
    ...{ receiptId, referenceAssetId: `of-${receiptId}`, referencePreviewUrl: '', status: 'ready' as const },
    ...mannequinCondition,
  });
  const view = {
    ...firstForm,
    ...firstState,
    templates: [
      { templateId: 'a', name: '叉腰', ...mannequinCondition },
      { templateId: 'b', name: '待标注', ...mannequinCondition },
    ],
    readyPoses: [own('gone'), own('r1'), own('r2')],
    uploadedReferences: [{ referenceAssetId: 'not-a-pose-yet', status: 'uploaded' as const }],
    receiptNames: { r1: '坐着.jpg' },
    deletedAssetIds: ['of-gone'],
  };
  // Template 'b' is expected under its place instead of its stored name. 'r2' has no file name and
  // gets 2 although it is third in the list: the deleted pose isn't counted, and neither does the
  // mere upload shift the number.
  const names = poseNames(view);
  const shown = ['template:a', 'template:b', 'r1', 'r2', 'gone', ''].map((key) => names.get(key));
  expect(shown).toEqual(['叉腰', '姿势 02', '坐着.jpg', '我的姿势 2', undefined, undefined]);
});

/**
 * 'c' has no subject, so it passes neither the adult nor the child filter and shows up only where
 * age and gender are left open.
 */
const templates = [
  { templateId: 'a', subject: 'woman', family: 'sit', view: 'front', ...mannequinCondition },
  { templateId: 'b', subject: 'child', family: 'sit', view: 'left', ...mannequinCondition },
  { templateId: 'c', family: 'walk', view: 'front', ...mannequinCondition },
];

// The third row asks for a male child and still gets 'b': gender isn't applied to children.
it.each([
  [{}, 'abc'],
  [{ age: 'adult' }, 'a'],
  [{ age: 'child', gender: 'man' }, 'b'],
  [{ gender: 'woman' }, 'a'],
  [{ family: 'sit', view: 'left' }, 'b'],
] as const)('the filters %j let through %s', (filters, shown) => {
  const visible = visibleTemplates(templates, { ...noFilters, ...filters });
  // The ids are joined in list order, so the order of the result is checked as well.
  expect(visible.map(({ template }) => template.templateId).join('')).toBe(shown);
});

// The first row passes during loading because it holds no template. The last holds a known one and
// must wait all the same.
it.each([
  [['receipt:x'], { isLoading: true, error: '' }, ''],
  [['template:a'], { isLoading: false, error: '' }, ''],
  [['template:x'], { isLoading: false, error: '' }, '所选姿势已下线，请移除后重新选择'],
  [['template:a'], { isLoading: true, error: '' }, '姿势模板正在刷新，请稍候确认'],
])('chosen poses %j can be confirmed or not', (keys, state, reason) => {
  expect(confirmBlocker(keys, templates, state)).toBe(reason);
});

// The full stop and the space behind it give way to one comma, and an empty prompt gets no comma
// in front.
it.each([
  ['侧身。 ', '侧身，双手叉腰'],
  ['', '双手叉腰'],
])('a phrase joins the prompt %j', (prompt, joined) => {
  expect(withPhrase(prompt, '双手叉腰')).toBe(joined);
});
