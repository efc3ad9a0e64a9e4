/*
 * Checks the rules that turn products, templates and stored tasks into lines, requests and table
 * rows. The functions are called directly with small in-memory files, so no page is rendered and
 * nothing is uploaded or sent.
 */
import { expect, test } from 'vitest';
import { storedTask } from '../../core/tasks/store/stored-task.fixture.ts';
import { detailLines, materialsOfProduct, noBatchMaterials, productKey, withProducts } from './batch-lines.ts';
import { batchOrder, photo, template } from './batch-work.fixture.ts';
import { detailRequest } from './detail-request.ts';
import { batchRows } from './line-rows.ts';
import { templatePromptChunks } from './template-prompts.ts';

const frame = { id: 'r-0', businessMode: 'domestic', imageModel: 'image_gpt', matchMode: 'normal' } as const;
/**
 * One letter for each address, so that the expected `urls` show their order: product, models,
 * scenes.
 */
const addresses = { product: 'p', models: [], scenes: [] };

test('a product that keeps its place keeps its own scenes; one that moves loses them', () => {
  const [cup, shoe] = [photo('杯.jpg'), photo('鞋.jpg')] as const;
  const before = withProducts(noBatchMaterials, [cup, shoe]);
  const own = { sceneFiles: [photo('窗台.jpg')], modelFiles: [] };
  // Both products get the same scene, so a count of 0 later can only mean that the binding was
  // lost.
  const bound = { ...before, bindings: { [productKey(cup, 0)]: own, [productKey(shoe, 1)]: own } };
  // The cup stays at 0 and keeps its key. The shoe goes from 1 to 2, and since the key holds the
  // place, `withProducts` finds nothing under the new one.
  const after = withProducts(bound, [cup, photo('灯.jpg'), shoe]);
  // `exact` matters here: `normal` would read the shared scenes, which are empty, and give 0 for
  // all three.
  const scenes = [0, 1, 2].map((index) => materialsOfProduct(after, 'exact', index).sceneFiles.length);
  expect(scenes).toEqual([1, 0, 0]);
});

// Equal words under several keys of one scheme become one chunk, and different words are joined by
// a line break. Equal words in two schemes remain two chunks.
test.each([
  [{ '方案 1 补充要求': '暖光', 'prompt_方案 1 补充要求': '暖光', prompt_主图方案1提示词: '暖光' }, ['暖光']],
  [{ '方案 1 补充要求': '暖光', prompt_主图方案1提示词: '特写' }, ['特写\n暖光']],
  [{ prompt_主图方案1提示词: '特写', prompt_主图方案2提示词: '特写' }, ['特写', '特写']],
])('each note of a template stands in the prompt once: %j', (values, chunks) => {
  expect(templatePromptChunks(values)).toEqual(chunks);
});

test('a line without a template sends no words but those about its models', () => {
  const { materials } = batchOrder(['杯.jpg']);
  const [line] = detailLines(materials, 'normal', []);
  if (!line) throw new Error('No line');
  const plain = detailRequest(line, { ...frame, templates: [], addresses });
  expect(plain).toMatchObject({ prompt: '', size: '2448x3264', quality: 'high', urls: ['p'] });
  // With neither template nor model picture, parameters about them must be absent altogether, not
  // merely empty.
  expect(Object.keys(plain.params ?? {}).filter((name) => /active|model_ref|priority/.test(name))).toEqual([]);

  const worn = detailRequest(line, {
    ...frame,
    templates: [],
    addresses: { ...addresses, models: ['m'], scenes: ['s'] },
  });
  expect(worn).toMatchObject({ urls: ['p', 'm', 's'], prompt: expect.stringMatching(/^已上传模特图作为人物参考/) });
});

test('a line with a template sends its prompts and says which of the ticked ones it is', () => {
  const templates = [template('影棚'), template('居家', { 详情页方案1提示词: '暖光', 提示词模式: '综合填写' })];
  const { materials } = batchOrder(['杯.jpg']);
  // Lines run template by template within a product, so index 1 is the only product with the
  // second template.
  const line = detailLines(materials, 'normal', templates)[1];
  if (!line) throw new Error('No line');
  const { prompt, params } = detailRequest(line, { ...frame, imageModel: 'image_nanoBanana2', templates, addresses });
  expect(prompt).toBe('暖光');
  expect(params).toMatchObject({
    selected_template_names: ['影棚', '居家'],
    active_template_name: '居家',
    active_template_prompt_chunks: ['暖光'],
    active_template_prompt_mode: 'combined',
  });
});

// The stored progress is 40 in each case, so the status alone decides whether it is shown. With no
// photos and no started lines, the row comes from the stored task.
test.each([
  ['生成中', '40'],
  ['等待继续生成', undefined],
  ['已取消生成', undefined],
  ['准备失败', undefined],
])('a line shows how far it is only while somebody works on it: %s', (status, progress) => {
  const task = storedTask({ id: 'batch-0', page: 'batch', workspace: '详情页图片', status, progress: 40 });
  const [row] = batchRows('domestic', batchOrder([]), [], [task]);
  expect([row?.status, row?.progress?.toString()]).toEqual([status, progress]);
});

// The stored message has to reach the row word for word, since it tells the seller to choose
// another folder.
test('a line that its folder did not take asks for another one, which brings it', () => {
  const message = '无法创建保存目录，请重新选择目录';
  const task = storedTask({ id: 'batch-0', page: 'batch', workspace: '详情页图片', status: '保存失败', message });
  const [row] = batchRows('domestic', batchOrder([]), [], [task]);
  expect(row?.failure).toBe(message);
});
