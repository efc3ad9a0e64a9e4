/*
 * Plays whole analyses through a designer page whose service, storage and time are in the hands of
 * the test. A test sets what the service answers, presses what a seller would press, lets time
 * pass and reads rows, status and blockers. Leaving the page and opening another on the same
 * storage stands for a restart or a new sign-in. Much of it turns on one distinction: an analysis
 * that has surely ended may be ordered again, while one whose reply got lost bars its photo.
 */
import { expect, test } from 'vitest';
import { ApiRequestError, transportError } from '../../core/base/request-errors.ts';
import { buildEcommerceSetAnalyzeBody } from '../../core/contracts/ecommerce-set/analyze-body.ts';
import { ecommerceSetPendingTaskKey } from '../../core/contracts/ecommerce-set/pending-request.ts';
import { analysisRequest } from './analysis-request.ts';
import { analysisBlocker, generationBlocker, generationHints, regenerationBlocker } from './button-rules.ts';
import { analysisReply, designerPage, materialOf } from './designer.fixture.ts';
import { typedPrompts } from './designer-state.ts';
import type { DesignerWork } from './designer-work.ts';
import { wayOn } from './parking.ts';
import { analysisWarning } from './press-warnings.ts';
import { setDraftKey } from './set-request.ts';
import { workMessage } from './shown-words.ts';

/**
 * The name tells one photo from another: a later material named "cup" counts as the same product
 * photo again, which the tests about barred photos build on.
 */
async function openWithPhoto(name = 'cup') {
  const page = designerPage();
  const work = page.open();
  await page.pass(1);
  work.updateMaterials(() => [materialOf(name, 'product')]);
  return { page, work };
}

/** What a restart finds, and a way to what an earlier version has written. */
function storedDraft({ storage }: ReturnType<typeof designerPage>) {
  const keys = [...Array(storage.length).keys()].map((place) => storage.key(place) ?? '');
  // The draft is found by a field inside it, since the storage holds other records too. Without a
  // match the key is empty and the draft reads as an empty object.
  const key = keys.find((name) => storage.getItem(name)?.includes('analysedRows')) ?? '';
  const write = (draft: object) => storage.setItem(key, JSON.stringify(draft));
  return { draft: JSON.parse(storage.getItem(key) ?? '{}'), write };
}

const prompts = (work: DesignerWork) => work.view.getState().rows.map(({ prompt }) => prompt);
const says = (work: DesignerWork) => {
  const { status, message } = work.view.getState();
  return [status, message];
};

test('the order is what the service’s contract lets through unchanged', async () => {
  const { work } = await openWithPhoto();
  // The note mentions a photo, so that the comparison covers more than plain words.
  work.changeNotes('参考 @图片1 ');
  const request = analysisRequest(work.view.getState(), 'r1');
  const { analysis_profile: profile, ...rest } = request;
  const { analysis_profile: sentProfile, ...sent } = buildEcommerceSetAnalyzeBody(request);
  // Everything outside the profile has to be equal. The profile is compared loosely, as the
  // contract may add fields to it but not change those given.
  expect(sent).toEqual(rest);
  expect(sentProfile).toMatchObject(profile);
  // One line for each of the four images, and 26 rules.
  expect(request.analysis_requirement.split('\n')).toHaveLength(30);
});

test('an analysis writes the rows; those typed into meanwhile keep their text', async () => {
  const { page, work } = await openWithPhoto();
  let isDone = false;
  // Asked anew at each poll, so setting isDone later is enough to end the analysis.
  page.answers.queryAnalysis = () => (isDone ? analysisReply(4) : { status: 'running' });
  void work.startAnalysis();
  await page.pass(10);
  expect(says(work)).toEqual(['analyzing', '分析中，任务仍在后台处理中']);
  work.updateSetItem(2, '我自己写的');
  // Row 3 is empty again when the result comes, so there is nothing to keep and the analysis fills
  // it. Row 2 holds text and stays.
  work.updateSetItem(3, '又删掉了');
  work.updateSetItem(3, '');
  isDone = true;
  await page.pass(3);
  expect(says(work)).toEqual(['analysis_success', '分析成功']);
  expect(prompts(work)).toEqual(['第 1 屏', '我自己写的', '第 3 屏', '第 4 屏']);
  expect(page.analyses).toHaveLength(1);
});

test('prompts that gave way to an analysis don’t come back; those beyond its rows do, and what was typed since', async () => {
  const { page, work } = await openWithPhoto();
  // Six prompts are typed and the count goes back to four, so rows 5 and 6 are out of sight but
  // kept when the analysis starts.
  work.changeSetCount(6);
  for (let index = 1; index <= 6; index += 1) work.updateSetItem(index, `马克杯 ${index}`);
  work.changeSetCount(4);
  page.answers.queryAnalysis = () => ({ status: 'running' });
  void work.startAnalysis();
  await page.pass(1);
  work.updateSetItem(2, '水壶在窗边');
  work.updateSetItem(4, '水壶在桌上');
  // The analysis was ordered for four images. Its result brings the page back to four rows,
  // although three are chosen by now.
  work.changeSetCount(3);
  page.answers.queryAnalysis = () => analysisReply(4);
  await page.pass(3);
  expect(prompts(work)).toEqual(['第 1 屏', '水壶在窗边', '第 3 屏', '水壶在桌上']);
  // Another count takes the analysed prompts away. Rows 1 and 3 turn empty and don't fall back to
  // the mugs typed before; row 2 was typed during the analysis and stays.
  work.changeSetCount(3);
  expect(prompts(work)).toEqual(['', '水壶在窗边', '']);
  // Row 4 returns with what was typed meanwhile, rows 5 and 6 with the mugs that the analysis
  // never replaced.
  work.changeSetCount(6);
  expect(prompts(work)).toEqual(['', '水壶在窗边', '', '水壶在桌上', '马克杯 5', '马克杯 6']);
});

test.each(['image_gpt', 'image_gpt_2_5'])(
  'what is typed into the rows of an analysis is ordered from %s as it stands, also from one row alone',
  async (model) => {
    const { page, work } = await openWithPhoto();
    work.changeSetModel(model);
    // startAnalysis returns as soon as the task is known and leaves the polling to run on, so time
    // has to pass before the rows arrive.
    await Promise.all([work.startAnalysis(), page.pass(5)]);
    // All three hold ratios or sizes of the kind that is stripped from the service's prompts. In
    // the seller's own text they belong to the picture and must stay.
    const typed = [
      '蜂蜜与水按1:1比例冲泡\n杯子高宽比例 3:4',
      '装饰画布尺寸：40x60cm，挂在客厅',
      '4:5 的相框，尺寸 4:3',
    ];
    typed.forEach((text, place) => {
      // Only the blank in front and the line break at the end may go; the break inside the first
      // text has to survive.
      work.updateSetItem(place + 1, ` ${text}\n`);
    });
    await Promise.all([work.startSetGeneration(), page.pass(30)]);
    const sent = () => page.set().images.map(({ regenerateRequest }) => regenerateRequest?.payload.prompt);
    expect(sent()).toEqual([...typed, '第 4 屏']);
    // Drawing one row again makes a set of one image, and its text must come from row 2 as it was
    // typed.
    await Promise.all([work.regenerateSetImage(2), page.pass(30)]);
    expect(sent()).toEqual([typed[1]]);
  },
);

// Nothing at all, a ratio with its label, and a ratio with an orientation and a comma: once the
// ratio is taken off, none of them leaves anything to draw.
test.each([
  ['image_gpt', ''],
  ['image_gpt', '比例 3:4'],
  ['image_gpt_2_5', ' 4:5 竖版，'],
])('%s draws nothing from "%s"', async (model, text) => {
  const { work } = await openWithPhoto();
  work.changeSetModel(model);
  for (let index = 1; index <= 4; index += 1) work.updateSetItem(index, index === 3 ? text : '杯子');
  const state = work.view.getState();
  expect(generationHints(state, '')).toEqual(['第 3 张提示词未填写或无效；填写完整后可直接生成，无需重新分析。']);
  // The hint names the row for the whole set, while the blocker bars that row alone: 1, 2 and 4
  // can still be drawn one by one.
  const blockers = state.rows.map((row) => regenerationBlocker(state, row));
  expect(blockers).toEqual(['', '', '请先填写这张图片的提示词', '']);
});

// The third column is the ratio at the time of ordering the analysis, the fourth says when the
// seller changes it to 1:1. Where he never does, it was 1:1 from the start, so each case must end
// in 1:1.
test.each([
  ['the ratio of the page is changed afterwards', 'image_gpt', '4:5', 'after'],
  ['the ratio of the page is changed afterwards', 'image_ombrix2_5', '3:4', 'after'],
  ['the ratio of the page is changed meanwhile', 'image_gpt', '4:5', 'meanwhile'],
  ['the ratio of the page is changed meanwhile', 'image_gpt_2_5', '4:5', 'meanwhile'],
  ['the service writes of another ratio', 'image_gpt', '1:1', 'never'],
  ['the service writes of another ratio', 'image_gpt_2_5', '1:1', 'never'],
])('where %s, a set of %s is ordered at the ratio that the page shows', async (_what, model, asked, changed) => {
  const { page, work } = await openWithPhoto();
  work.changeSetModel(model);
  work.changeChoice({ ratio: asked });
  // Each item claims 4:5 in all of the cases, and that claim must never reach the page or the
  // order.
  const items = [1, 2, 3, 4].map((index) => ({ index, prompt: `第 ${index} 屏`, ratio: '4:5' }));
  page.answers.queryAnalysis = () => ({ status: 'running' });
  void work.startAnalysis();
  await page.pass(1);
  if (changed === 'meanwhile') work.changeChoice({ ratio: '1:1' });
  page.answers.queryAnalysis = () => ({ analysis_id: 'a1', items });
  await page.pass(3);
  if (changed === 'after') work.changeChoice({ ratio: '1:1' });
  expect(work.view.getState()).toMatchObject({ status: 'analysis_success', ratio: '1:1' });
  await Promise.all([work.startSetGeneration(), page.pass(30)]);
  const ordered = page.set().images.map(({ regenerateRequest }) => regenerateRequest?.payload.aspect_ratio);
  expect(ordered).toEqual(Array(4).fill('1:1'));
});

test('what the page remarks is over with what it speaks of, and then the state of the work shows again', async () => {
  const { page, work } = await openWithPhoto();
  work.updateSetItem(1, '晨光里的杯子');
  // The typed prompt is stored but the photo isn't, so the next page asks for the photo again.
  page.leave(work);
  const later = page.open();
  const remark = () => later.remarked.getState().message;
  expect(remark()).toBe('已恢复本地提示词草稿，请重新上传商品图后生成');
  later.updateMaterials(() => [materialOf('cup', 'product')]);
  expect(remark()).toBe('');

  // The prompts come with the first reply. There is no task to poll, and awaiting startAnalysis is
  // enough.
  page.answers.analyse = () => analysisReply(4);
  await later.startAnalysis();
  later.writeByHand();
  // The remark and the status are held apart: the remark covers the message for a while and
  // doesn't overwrite it.
  expect([remark(), says(later)[1]]).toEqual(['已切换为手动提示词，当前逐图内容可继续编辑', '分析成功']);
  later.updateSetItem(1, '窗边的杯子');
  expect(remark()).toBe('');
});

test('photos that were changed meanwhile make the result out of date', async () => {
  const { page, work } = await openWithPhoto();
  void work.startAnalysis();
  // startAnalysis has built its request before it first waits, so this photo isn't part of it and
  // the result describes an older list.
  work.updateMaterials((list) => [...list, materialOf('scene')]);
  await page.pass(3);
  expect(work.view.getState()).toMatchObject({ isStale: true, message: '分析结果已过期，请重新分析' });
});

// Each of these is a definite end, so the same photo isn't barred. Four images are asked for: the
// endless prompt exceeds 100,000 characters, is emptied and dropped, and leaves three rows, just
// like the reply with too few items. A 500 to the order itself counts as an end too, unlike the
// 502 and 503 further down.
test.each([
  [
    'a refusal',
    () => Promise.reject(new ApiRequestError(429, {}, '请求过于频繁，请稍后重试')),
    '请求过于频繁，请稍后重试',
  ],
  ['a 500', () => Promise.reject(new ApiRequestError(500, {}, 'Internal Server Error')), '操作失败，请稍后重试。'],
  ['no task', () => ({ status: 'ok' }), '分析结果暂无法确认，请重试；如仍失败请联系支持。'],
  [
    'items numbered 1, 3, 2',
    () => numbered(1, 3, 2, 4),
    '模型分析异常：逐图结果数量或索引与本次套图不一致，请重新分析。',
  ],
  ['too few items', () => analysisReply(3), '模型分析异常：逐图结果数量或索引与本次套图不一致，请重新分析。'],
  [
    'an endless prompt',
    () => ({
      analysis_id: 'a1',
      items: ['杯子', '杯子', '杯子', '杯'.repeat(1_000_000)].map((prompt) => ({ prompt })),
    }),
    '模型分析异常：逐图结果数量或索引与本次套图不一致，请重新分析。',
  ],
  ['template wording', () => withPrompt('画布尺寸：750'), '分析内容不完整，请重新分析或手动填写提示词。'],
])('after %s the analysis may be ordered again', async (_what, answer, message) => {
  const { page, work } = await openWithPhoto();
  page.answers.analyse = answer;
  await work.startAnalysis();
  expect(says(work)).toEqual(['analysis_failed', message]);
  expect(analysisBlocker(work.view.getState())).toBe('');
});

/**
 * May stand below the table that uses it, because the table holds functions that call it only when
 * their test runs.
 */
const numbered = (...indexes: number[]) => ({
  analysis_id: 'a1',
  items: indexes.map((index) => ({ index, prompt: '杯子' })),
});
/**
 * One item for four images would fail the count as well; the template check comes first and gives
 * the more useful message.
 */
const withPrompt = (prompt: string) => ({ analysis_id: 'a1', items: [{ prompt }] });

test('a lost reply bars the same photo and nothing else; the request is never sent again', async () => {
  const { page, work } = await openWithPhoto();
  page.answers.analyse = () => Promise.reject(transportError('network_error'));
  await work.startAnalysis();
  expect(says(work)[1]).toContain('可更换商品图或张数后重新分析');
  expect(analysisBlocker(work.view.getState())).toContain('也可直接填写提示词');
  // Passing time neither sends the request again nor lifts the bar.
  await page.pass(700);
  expect(page.analyses).toHaveLength(1);

  work.updateMaterials(() => [materialOf('lamp', 'product')]);
  page.answers.analyse = () => analysisReply(4);
  await work.startAnalysis();
  expect(says(work)[0]).toBe('analysis_success');
  // Ordering the lamp moved the cup's lost record aside and didn't drop it, so the cup is still
  // barred after another analysis has succeeded.
  work.updateMaterials(() => [materialOf('cup', 'product')]);
  expect(analysisBlocker(work.view.getState())).not.toBe('');
  page.leave(work);
  const later = page.open();
  later.updateMaterials(() => [materialOf('cup', 'product')]);
  expect(analysisBlocker(later.view.getState())).not.toBe('');
  // Whatever number it has this time.
  later.updateMaterials(() => [materialOf('room'), materialOf('cup', 'product')]);
  expect(analysisBlocker(later.view.getState())).not.toBe('');
});

// With these errors the service may have taken the order, so they count as lost. The part of the
// sentence that advises a retry is cut off, and the ways that remain open are added.
test.each([
  [new ApiRequestError(503, {}, ''), '服务暂时不可用。'],
  [new ApiRequestError(502, {}, ''), '模型分析异常。'],
  // Nobody has answered for 20 minutes.
  [transportError('request_timeout'), '服务响应超时，任务可能仍在后台处理中，请到任务记录查看。'],
])('after %s the seller isn’t advised to try the same again, and can order his own prompts', async (error, reason) => {
  const { page, work } = await openWithPhoto();
  // The prompts are there before the analysis fails, and the failure must neither empty them nor
  // hold back a set made from them.
  for (let index = 1; index <= 4; index += 1) work.updateSetItem(index, '我自己写的');
  page.answers.analyse = () => Promise.reject(error);
  await work.startAnalysis();
  expect(says(work)).toEqual(['analysis_failed', `${reason}${wayOn}`]);
  await Promise.all([work.startSetGeneration(), page.pass(30)]);
  expect([says(work)[0], page.sentOlder.length]).toEqual(['all_success', 4]);
});

test('prompts that were out of date can be used when the reply to a new analysis is lost', async () => {
  const { page, work } = await openWithPhoto();
  page.answers.analyse = () => analysisReply(4);
  await work.startAnalysis();
  work.updateMaterials(() => [materialOf('lamp', 'product')]);
  expect(generationBlocker(work.view.getState(), '')).toBe('分析结果已过期，请重新分析');
  page.answers.analyse = () => Promise.reject(transportError('network_error'));
  await work.startAnalysis();
  // The lost request bars a further analysis of the lamp. If the old prompts stayed out of date,
  // the page would ask for the very thing that it refuses.
  expect(generationBlocker(work.view.getState(), '')).toBe('');
});

test('what is typed after a lost reply outlives a restart, and the request still bars its photo', async () => {
  const { page, work } = await openWithPhoto();
  page.answers.analyse = () => Promise.reject(transportError('network_error'));
  await work.startAnalysis();
  work.updateSetItem(1, '我自己写的');
  // The sixth row exists only with this count, and the restart has to bring back both the count
  // and its text.
  work.changeSetCount(6);
  work.updateSetItem(6, '最后一屏');
  await page.pass(1);
  page.leave(work);
  const later = page.open();
  expect([prompts(later)[0], prompts(later)[5]]).toEqual(['我自己写的', '最后一屏']);
  expect(says(later)[1]).toContain('也可直接填写提示词');
  // The bar holds for the photo together with the number of images, so the count has to be four
  // again before it shows.
  later.changeSetCount(4);
  later.updateMaterials(() => [materialOf('cup', 'product')]);
  expect(analysisBlocker(later.view.getState())).not.toBe('');
});

// A number is thrown as an error with that status, an object is returned as a reply. All of them
// tell of trouble with the service or with the question, and nothing about the task itself. A 500
// therefore ends an order but not a poll.
test.each<unknown>([
  500,
  401,
  0,
  { success: false, message: '系统繁忙，请稍后重试' },
  { code: 500, message: '系统繁忙，请稍后重试', data: null },
  { success: false, message: '查询失败，请稍后重试' },
  { success: false, message: '查询分析任务失败，请稍后重试' },
  { success: false, message: '分析服务繁忙' },
  { success: false, message: 'Internal Server Error' },
])('a question answered with %j ends no analysis', async (answer) => {
  const { page, work } = await openWithPhoto();
  page.answers.queryAnalysis = () =>
    typeof answer === 'number' ? Promise.reject(new ApiRequestError(answer, {}, '服务暂时不可用')) : answer;
  void work.startAnalysis();
  // Long enough for many polls to fail in a row; the first good answer afterwards must still be
  // taken.
  await page.pass(400);
  page.answers.queryAnalysis = () => analysisReply(4);
  await page.pass(10);
  expect(says(work)).toEqual(['analysis_success', '分析成功']);
});

// These sentences speak of the analysis or its photo, not of the question about it, so waiting on
// would be pointless.
test.each(['分析失败，请稍后重试', '商品图下载异常'])(
  'an analysis of which the service says no more than %s has ended, and may be ordered again',
  async (message) => {
    const { page, work } = await openWithPhoto();
    page.answers.queryAnalysis = () => ({ success: false, message });
    void work.startAnalysis();
    await page.pass(5);
    expect([says(work)[0], analysisBlocker(work.view.getState())]).toEqual(['analysis_failed', '']);
  },
);

// The analysis is ordered at 1:1 and the page then changed to 3:4. While it is under way its own
// 1:1 comes back. Once it is lost the draft decides, with 3:4; a draft that has no ratio leaves
// the 1:1 of the record.
test.each([
  ['is under way', () => ({ task_id: 'an1' }), false, '1:1'],
  ['got lost', () => Promise.reject(transportError('network_error')), false, '3:4'],
  // Its draft was written by an earlier version.
  ['got lost', () => Promise.reject(transportError('network_error')), true, '1:1'],
])(
  'after a restart the ratio of an analysis that %s holds where nothing newer is known',
  async (_, answer, isOld, ratio) => {
    const { page, work } = await openWithPhoto();
    page.answers.analyse = answer;
    page.answers.queryAnalysis = () => ({ status: 'running' });
    work.changeChoice({ ratio: '1:1' });
    void work.startAnalysis();
    await page.pass(3);
    work.changeChoice({ ratio: '3:4' });
    page.leave(work);
    // The three fields are named only to keep them out of the older draft. Resolution and format
    // must come back as 1K and jpeg without them, too.
    const { ratio: _ratio, resolution: _resolution, format: _format, ...older } = storedDraft(page).draft;
    if (isOld) storedDraft(page).write(older);
    expect(page.open().view.getState()).toMatchObject({ ratio, resolution: '1K', format: 'jpeg' });
  },
);

test('waiting can be given up for a moment', async () => {
  const { page, work } = await openWithPhoto();
  page.answers.queryAnalysis = () => ({ status: 'running' });
  void work.startAnalysis();
  await page.pass(3);
  work.stopForegroundWait();
  expect(says(work)).toEqual(['analyzing', '已停止前台等待，任务仍在后台处理中']);
  page.answers.queryAnalysis = () => analysisReply(4);
  // The result is ready, but a task that is no longer waited for is asked about only after a
  // pause: not yet after 4, and surely after 3 more.
  await page.pass(4);
  expect(says(work)[0]).toBe('analyzing');
  await page.pass(3);
  expect(says(work)[0]).toBe('analysis_success');
});

test('waiting can be given up before the service has answered, too', async () => {
  const { page, work } = await openWithPhoto();
  // Does nothing until the order has reached the service; only then does the promise put its own
  // resolver here. Time has to pass before it is called.
  let answer = () => {};
  page.answers.analyse = () => new Promise((resolve) => (answer = () => resolve({ task_id: 'an1' })));
  void work.startAnalysis();
  await page.pass(0);
  // The line that has the button for it.
  expect(workMessage(work.view.getState())).toBe('提交中');
  work.stopForegroundWait();
  answer();
  await page.pass(3);
  // The task id arrives when nobody waits in front of the page any more, so the record rests with
  // a quieter message and is polled later.
  expect(says(work)).toEqual(['analyzing', '任务仍在后台处理中，结果会自动更新']);
  await page.pass(5);
  expect([says(work)[0], page.analyses.length]).toEqual(['analysis_success', 1]);
});

test.each([
  ['with its task', { task_id: 'an1' }],
  ['with its prompts', analysisReply(4)],
  ['never', transportError('request_timeout')],
])(
  'who waits no longer for an answer orders his own prompts, and no other analysis until it comes %s',
  async (_, reply) => {
    const { page, work } = await openWithPhoto();
    let answer = () => {};
    // An error stands for a reply that never comes and is thrown; anything else is returned.
    page.answers.analyse = () =>
      new Promise((resolve, reject) => (answer = () => (reply instanceof Error ? reject(reply) : resolve(reply))));
    void work.startAnalysis();
    await page.pass(1);
    work.stopForegroundWait();
    const blocker = () => analysisBlocker(work.view.getState());
    expect(blocker()).toBe('任务提交中');
    for (let index = 1; index <= 4; index += 1) work.updateSetItem(index, '我自己写的');
    await Promise.all([work.startSetGeneration(), page.pass(30)]);
    // A new photo and a new count would normally lift a bar. This one holds for any analysis,
    // because the first order is still unanswered.
    work.updateMaterials(() => [materialOf('kettle', 'product')]);
    work.changeSetCount(6);
    expect(blocker()).toBe('任务提交中');
    await work.startAnalysis();
    expect([page.sentOlder.length, page.analyses.length]).toEqual([4, 1]);
    expect(work.remarked.getState().message).toBe('任务提交中');

    answer();
    await page.pass(3);
    // The analysis was moved aside when the set was ordered, so it is the sweep that looks after
    // its outcome, not the polling of the page.
    await work.sweepParked();
    // It was for prompts that have given way.
    expect([says(work)[0], prompts(work)[0], blocker()]).toEqual(['all_success', '我自己写的', '']);
    // The first photo may be analysed again once its answer is known.
    work.updateMaterials(() => [materialOf('cup', 'product')]);
    // Back to the photo and the count of the first order, the only pair that its lost reply can
    // bar.
    work.changeSetCount(4);
    expect(blocker()).toBe(reply instanceof Error ? wayOn : '');
  },
);

test('who orders a set while its prompts are being analysed reads first that it takes those that stand there', async () => {
  const { page, work } = await openWithPhoto();
  // Reads the state afresh each time, as the warning depends on how far the analysis has come.
  const read = () => {
    const state = work.view.getState();
    return analysisWarning(state, setDraftKey(state, work.ownerKey));
  };
  for (let index = 1; index <= 4; index += 1) work.updateSetItem(index, '昨天的女鞋');
  let answer = () => {};
  page.answers.analyse = () => new Promise((resolve) => (answer = () => resolve({ task_id: 'an1' })));
  page.answers.queryAnalysis = () => ({ status: 'running' });
  expect(read()).toBe('');
  void work.startAnalysis();
  await page.pass(1);
  // Nothing can be ordered yet.
  expect(read()).toBe('');
  const warning = '商品图正在分析，现在生成会使用当前提示词，分析结果不再显示';
  work.stopForegroundWait();
  // From here on a set can be ordered while the analysis may still bring prompts, and only this
  // overlap calls for the warning. It lasts until a result or a lost reply ends it.
  expect(read()).toBe(warning);
  answer();
  await page.pass(10);
  expect(read()).toBe(warning);
  page.answers.queryAnalysis = () => analysisReply(4);
  await page.pass(3);
  expect([says(work)[0], read()]).toEqual(['analysis_success', '']);

  page.answers.analyse = () => Promise.reject(transportError('request_timeout'));
  await work.startAnalysis();
  // Nothing more comes of it.
  expect(read()).toBe('');
});

test('an analysis goes on after a restart, without its photos', async () => {
  const { page, work } = await openWithPhoto();
  page.answers.queryAnalysis = () => ({ status: 'running' });
  work.changeSetCount(6);
  void work.startAnalysis();
  await page.pass(3);
  page.leave(work);
  // Set before the next page opens, so that the page's first poll already meets the finished
  // result.
  page.answers.queryAnalysis = () => analysisReply(6);
  const later = page.open();
  expect(says(later)).toEqual(['analyzing', '正在恢复未完成的分析任务']);
  await page.pass(3);
  expect(prompts(later)).toHaveLength(6);
  later.updateMaterials(() => [materialOf('cup', 'product')]);
  // Any photo added now puts the prompts out of date, even the one they were made from. Writing by
  // hand lifts that and leaves the texts as they are.
  expect(later.view.getState().isStale).toBe(true);
  later.writeByHand();
  expect([later.view.getState().isStale, prompts(later)[5]]).toEqual([false, '第 6 屏']);
  expect(page.analyses).toHaveLength(1);
});

test.each([
  ['its prompts', () => analysisReply(4), 'analysis_success'],
  ['its task', () => ({ task_id: 'an1' }), 'analysis_success'],
  ['a refusal', () => Promise.reject(new ApiRequestError(402, {}, '点数不足')), 'analysis_failed'],
])(
  'a reply that comes after signing out with %s is found by the page that is open by then',
  async (_what, reply, end) => {
    const { page, work } = await openWithPhoto();
    let answer = () => {};
    // The reply is made only when it is let go, so the refusal doesn't exist as a rejected promise
    // before someone handles it.
    page.answers.analyse = () => new Promise((resolve) => (answer = () => resolve(reply())));
    void work.startAnalysis();
    await page.pass(1);
    page.leave(work);
    const later = page.open();
    later.changeChoice({ ratio: '3:4' });
    await page.pass(1);
    // The run of the page that was left receives this. It may not touch its own view any more, so
    // it writes the outcome into the stored record, where the open page finds it.
    answer();
    await page.pass(10);
    // The ratio chosen on the later page is newer than the analysis and has to outlast its result.
    expect(later.view.getState()).toMatchObject({ status: end, ratio: '3:4' });
    expect(page.analyses).toHaveLength(1);
  },
);

test('a crash takes neither the prompts that have just come nor what was typed during the analysis', async () => {
  const { page, work } = await openWithPhoto();
  work.updateSetItem(1, '分析前写的');
  page.answers.queryAnalysis = () => ({ status: 'running' });
  void work.startAnalysis();
  await page.pass(1);
  work.updateSetItem(2, '我自己写的');
  await page.pass(1);
  // The first page isn't left properly, so only what it had already written while running can be
  // found here.
  const later = page.open();
  expect(prompts(later).slice(0, 2)).toEqual(['分析前写的', '我自己写的']);
  page.answers.queryAnalysis = () => analysisReply(4);
  await page.pass(3);
  // Row 1 was typed before the analysis and gives way; row 2 was typed during it and stays. That
  // difference has to survive the crash as well.
  expect(prompts(later)).toEqual(['第 1 屏', '我自己写的', '第 3 屏', '第 4 屏']);

  page.answers.analyse = () => analysisReply(4);
  later.updateMaterials(() => [materialOf('cup', 'product')]);
  await later.startAnalysis();
  // Opened without any time passing: the new prompts must be in the storage by the time
  // startAnalysis returns.
  expect(prompts(page.open())).toEqual(['第 1 屏', '第 2 屏', '第 3 屏', '第 4 屏']);
});

test('a reply that comes after the next sign-in has begun other work sets its photo free', async () => {
  const { page, work } = await openWithPhoto();
  let answer = () => {};
  page.answers.analyse = () => new Promise((resolve) => (answer = () => resolve({ task_id: 'an1' })));
  void work.startAnalysis();
  await page.pass(1);
  page.leave(work);
  const later = page.open();
  later.updateMaterials(() => [materialOf('lamp', 'product')]);
  // Affects the second order only. The first one already hangs on the promise made above and is
  // answered by hand later.
  page.answers.analyse = () => analysisReply(4);
  await later.startAnalysis();
  later.updateMaterials(() => [materialOf('cup', 'product')]);
  expect(analysisBlocker(later.view.getState())).not.toBe('');
  // The late task id goes into the record that was moved aside. The sweep can then ask for the
  // result, and with the result known the cup is free.
  answer();
  await page.pass(0);
  // The page does so every 15 seconds.
  await later.sweepParked();
  expect(analysisBlocker(later.view.getState())).toBe('');
});

test('typed prompts outlive a restart, and a damaged store of earlier requests lets nothing new leave', async () => {
  const { page, work } = await openWithPhoto();
  work.changeSetCount(6);
  work.updateSetItem(6, '最后一屏');
  work.changeSetCount(4);
  page.leave(work);
  const later = page.open();
  later.changeSetCount(6);
  expect(prompts(later)[5]).toBe('最后一屏');

  // The record stands under 7 but names 8 as its owner, and has no other field. Since such a store
  // can't tell which requests are still open, the order is refused before anything is written or
  // sent.
  page.storage.setItem('plrn.ecommerce-set.parked-tasks.v1', '{"version":1,"tasks":{"7":[{"ownerKey":"8"}]}}');
  later.updateMaterials(() => [materialOf('cup', 'product')]);
  await later.startAnalysis();
  expect([later.remarked.getState().message, page.analyses.length]).toEqual([
    '本地任务记录无法读取，新任务暂未提交',
    0,
  ]);
  expect(page.storage.getItem(ecommerceSetPendingTaskKey)).toBeNull();
});

test('a prompt that was typed or changed is known as such, also after a restart and a failed analysis', async () => {
  const { page, work } = await openWithPhoto();
  const typed = (one = work) => typedPrompts(one.view.getState());
  work.updateSetItem(3, '我自己写的');
  expect(typed()).toEqual([3]);
  const { analyse } = page.answers;
  // A failed analysis replaces no prompt, so row 3 remains the seller's own. The usual answer is
  // put back afterwards, and its success takes the row over.
  page.answers.analyse = () => ({ status: 'failed' });
  await Promise.all([work.startAnalysis(), page.pass(3)]);
  expect(typed()).toEqual([3]);
  page.answers.analyse = analyse;
  await Promise.all([work.startAnalysis(), page.pass(3)]);
  expect(typed()).toEqual([]);
  work.updateSetItem(2, '改过的');
  work.updateSetItem(1, '改过的');
  // Row 1 gets the analysed text back letter by letter and no longer counts as typed: the texts
  // are compared, not the keystrokes.
  work.updateSetItem(1, '第 1 屏');
  expect(typed()).toEqual([2]);

  page.leave(work);
  expect(typed(page.open())).toEqual([2]);
  const { draft, write } = storedDraft(page);
  const { analysedRows: _, typedRows, ...oldest } = draft;
  const openWith = (older: object) => {
    write(older);
    return typed(page.open());
  };
  // Without the analysed texts there is nothing to compare, so the stored list of touched rows
  // decides and row 1 counts again. Without that list as well, each of the four filled rows is
  // taken as typed.
  expect([openWith({ ...oldest, typedRows }), openWith(oldest)]).toEqual([
    [1, 2],
    [1, 2, 3, 4],
  ]);
});
