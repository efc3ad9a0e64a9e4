/*
 * Pins down the rules of the set designer that need no page: how types, ratios and tiers are
 * chosen, which photos go with a prompt, and how replies and errors of the service are read. The
 * rules are called directly with small made-up values, so no service or clock takes part. The
 * prompt cases share three photos, of which the first and third are products; the image cases
 * share three items numbered from 1.
 */
import { expect, test } from 'vitest';
import { ApiRequestError, transportError } from '../../core/base/request-errors.ts';
import { storedTask } from '../../core/tasks/store/stored-task.fixture.ts';
import { materialOf } from './designer.fixture.ts';
import { setImageResults } from './image-results.ts';
import { setImageTypes, setPromptItems } from './image-types.ts';
import {
  notesRecord,
  type PromptOrigin,
  referencesForRow,
  relabelMaterials,
  unresolvedReferences,
} from './materials.ts';
import { endsTask, isFailedReply, isSuccessStatus, replyStatus } from './service-replies.ts';
import { choicesForModel, olderModelSetCapabilities, ratiosOfModel } from './set-choices.ts';
import { isLastWord, setDesignerErrorText } from './set-errors.ts';
import { recordStatusLabel } from './shown-words.ts';

// Fewer images are not simply the first ones of a longer set. With three, the closing image still
// comes last and the middle one is 细节图 / 材质, which the set of five doesn't have. The joined text
// checks the order as well.
test.each([
  ['detail_page_set', 5, '首图 / 主视觉,卖点图 / 功效,成分图 / 配料,场景图 / 使用,收尾图 / CTA'],
  ['detail_page_set', 3, '首图 / 主视觉,细节图 / 材质,收尾图 / CTA'],
  ['detail_page_set', 1, '首图 / 主视觉'],
  ['main_image_set', 7, '标准主图,白底主图,卖点主图,人群痛点主图,细节主图,套装 / SKU 主图,转化主图'],
] as const)('a %s of %i has its types spread over it', (mode, count, types) => {
  expect(setImageTypes(mode, count).join()).toBe(types);
});

test('the service says which counts and ratios the older models have; half an answer says nothing', () => {
  // The counts come in falling order to show that they are sorted. The second model is closed,
  // which is an answer too: it gets empty lists instead of being left out.
  const models = {
    image_gpt: { allowed_counts: [6, 4], allowed_ratios: ['3:4'] },
    image_nanoBanana2: { available: false },
  };
  const known = olderModelSetCapabilities({ models });
  expect(known).toEqual({
    image_gpt: { counts: [4, 6], ratios: ['3:4'] },
    image_nanoBanana2: { counts: [], ratios: [] },
  });
  // This model has no entry of its own in the answer, so it keeps its six ratios; the empty lists
  // of image_nanoBanana2 must not spill over to it.
  expect(ratiosOfModel('image_nanoBanana2_1', known)).toHaveLength(6);
  // The repeated 4 costs the model its whole entry, the good ratio included.
  expect(
    olderModelSetCapabilities({ models: { image_gpt: { allowed_counts: [4, 4], allowed_ratios: ['3:4'] } } }),
  ).toEqual({});
});

// A ratio stays if the new model has it, as 4:5 does in the last two rows, and otherwise falls
// back to 1:1. The tier is judged apart from it: only the first row has to leave 1K, for 2K.
test.each([
  ['image_gpt', '4:5', 'image_ombrix2_5', '1:1', '2K'],
  ['image_nanoBanana2', '16:9', 'image_gpt_2_5', '1:1', '1K'],
  ['image_nanoBanana2', '4:5', 'image_gpt_2_5', '4:5', '1K'],
  ['image_gpt', '4:5', 'image_nanoBanana2_1', '4:5', '1K'],
])('from %s with %s to %s: %s, %s', (old, ratio, model, newRatio, tier) => {
  const changed = choicesForModel({ model: old, ratio, resolution: '1K' }, model);
  expect(changed).toEqual({ model, ratio: newRatio, resolution: tier });
});

const [first, second, third] = relabelMaterials([
  materialOf('a', 'product'),
  materialOf('b'),
  materialOf('c', 'product'),
]);
/**
 * Destructured entries may count as undefined for the type checker; this drops that possibility
 * without a cast.
 */
const materials = [first, second, third].flatMap((material) => material ?? []);
const row = (prompt: string, references: string[] = []) => {
  const [item] = setPromptItems({ mode: 'main_image_set', count: 1 }, [prompt]);
  if (!item) throw new Error('There is no row');
  return { ...item, references };
};
/**
 * The one analysed prompt is what a row's text is compared with: the same words mean that nobody
 * has touched it.
 */
const origin: PromptOrigin = { materials, analysisId: '', analysedPrompts: ['杯子在桌上'] };

test.each<[what: string, analysisId: string, prompt: string, references: string[], expected: string]>([
  ['written by hand goes with all products', '', '配 @图片2', [], '@图片1,@图片3,@图片2'],
  ['of an analysis that names a reference gets the product too', 'a', '配 @图片2', [], '@图片1,@图片2'],
  ['of an analysis that nobody has touched has its references', 'a', '杯子在桌上', ['@图片2'], '@图片1,@图片2'],
  ['of an analysis that was edited has none of them', 'a', '杯子在窗边', ['@图片2'], '@图片1'],
])('a prompt %s', (_what, analysisId, prompt, references, expected) => {
  expect(referencesForRow(row(prompt, references), { ...origin, analysisId }).join()).toBe(expected);
});

test.each([
  ['部分成功', '部分成功'],
  ['保存中', '生成中'],
  ['等待继续生成', '等待继续生成'],
  // Written by an earlier version for what the service looked at by hand.
  ['操作失败，请稍后重试', '生成中'],
])('a set whose record says "%s" stands among the earlier ones as "%s"', (status, label) => {
  expect(recordStatusLabel(storedTask({ status })).label).toBe(label);
});

test('a token is read whole, and one that no photo has is named', () => {
  expect(unresolvedReferences([row('配 @图片12 和 @图片3')], origin)).toEqual(['@图片12']);
  const notes = notesRecord(' 参考 @图片2 \n@图片12，@图片2', materials);
  expect(notes).toMatchObject({
    plain_text: '参考 @图片2\n@图片12，@图片2',
    mentions: [{ token: '@图片2', label: '图片2' }],
  });
});

test('the inner frame of a reply says how far a task is', () => {
  // The outer success only says that the question was answered. Were it taken for the task's
  // status, polling would end while the images are still being made.
  const reply = { status: 'success', data: { result: { status: 'running' } } };
  expect([replyStatus(reply), endsTask(reply)]).toEqual(['running', false]);
  // An empty reply counts as still under way, so a follower goes on asking.
  expect([replyStatus({}), endsTask({})]).toEqual(['生成中', false]);
  expect(isSuccessStatus('partial-failed')).toBe(true);
  // Capitals in the status don't matter, and a success of false is enough even one layer down.
  expect([isFailedReply({ status: 'Cancelled' }), isFailedReply({ data: { success: false } })]).toEqual([true, true]);
});

// The last column decides whether the follower gives the task up or asks again. Missing points and
// an unknown task are final; a rate limit, a 502 and transport errors leave the task alive, since
// it may still be running.
test.each([
  [new ApiRequestError(402, {}, '点数不足'), '积分不足，请充值或续费后重试。', true],
  [new ApiRequestError(429, {}, '请求过于频繁，请稍后重试'), '请求过于频繁，请稍后重试', false],
  [new ApiRequestError(502, {}, '服务暂时不可用'), '模型分析异常，可稍后重试分析，或填完逐图提示词直接生成。', false],
  [transportError('network_error'), '网络故障，任务可能仍在后台处理中，客户端不会重复提交。', false],
  [transportError('request_timeout'), '服务响应超时，任务可能仍在后台处理中，请到任务记录查看。', false],
  [new ApiRequestError(404, {}, '任务不存在'), '任务不存在', true],
])('%s reads "%s"; it ends a task: %s', (error, text, ends) => {
  expect([setDesignerErrorText(error, 'analysis'), isLastWord(error)]).toEqual([text, ends]);
});

const items = [{ index: 1 }, { index: 2 }, { index: 3 }];
const url = (name: string) => `https://media.example/${name}.png`;

test('a task of the newer road numbers its images from 0, and ends without those that it lacks', () => {
  // Output 0 belongs to item 1. The third output is completed but brings no address, so it counts
  // as running for as long as the reply isn't terminal.
  const outputs = [
    { index: 0, status: 'completed', result_url: url('a') },
    { index: 1, status: 'pending' },
    { index: 2, status: 'completed' },
  ];
  const reply = { model_id: 'image_gpt_2_5', data: { outputs } };
  // Whole-number keys are listed in rising order, so the states come out by image number whatever
  // order the outputs had.
  const statesOf = (answer: unknown) => Object.values(setImageResults(answer, items, 't')).map(({ status }) => status);
  expect(statesOf(reply)).toEqual(['succeeded', 'queued', 'running']);
  // The same outputs with the end declared: nothing more can come for image 3, so waiting turns
  // into failure.
  expect(setImageResults({ ...reply, terminal: true }, items)[3]).toEqual({
    status: 'failed',
    error: '第 3 张：服务端未生成有效结果',
  });
});

test('images of the older road come by number, else by place', () => {
  // Image 2 comes first on purpose: its number counts, not its place. The file address of image 3
  // isn't accepted as a result, and as the task is done, that image has failed.
  const numbered = {
    status: 'done',
    items: [
      { index: 2, image_url: url('b') },
      { index: 1, status: 'failed', message: '图片违规' },
      { index: 3, image_url: 'file://server/c.png' },
    ],
  };
  expect(setImageResults(numbered, items)).toMatchObject({
    1: { status: 'failed', error: '第 1 张：图片违规' },
    2: { status: 'succeeded', url: url('b') },
    3: { status: 'failed', error: '第 3 张：服务端未返回该图片结果' },
  });
  // Without numbers the addresses go to images 1 and 2 by place. The third has none and takes the
  // running status of the task.
  const plain = { status: 'running', items: [{}, {}, {}], result_urls: [url('a'), url('b')] };
  expect(Object.values(setImageResults(plain, items)).map(({ status }) => status)).toEqual([
    'succeeded',
    'succeeded',
    'running',
  ]);
});
