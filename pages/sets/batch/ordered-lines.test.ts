/*
 * Counts how many lines of a new order are there already while an earlier batch is being made.
 * Each row gives the earlier order, the next one and the number expected. The rows show which
 * changes make a line another thing, such as a longer film or an edited template, and which don't,
 * such as another model alone.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { productKey } from './batch-lines.ts';
import { batchOrder, batchPages, photo, template } from './batch-work.fixture.ts';

afterEach(() => vi.unstubAllGlobals());

const filmOf = (picture: string, videoDuration = '6') =>
  batchOrder([picture], { taskType: 'video', settings: { videoScripts: ['转动'], videoDuration } });
const sheetsIn = (scene: string) => batchOrder(['杯.jpg'], { materials: { sceneFiles: [photo(scene)] } });
/**
 * The products have the same names and places in each call, so two orders differ by their bound
 * scenes alone.
 */
const sheetsWithOwn = (...scenes: string[]) => {
  const names = scenes.map((_, place) => `${place}.jpg`);
  const bindings = Object.fromEntries(
    names.map((name, place) => {
      const own = { sceneFiles: scenes.slice(place, place + 1).map(photo), modelFiles: [] };
      return [productKey(photo(name), place), own];
    }),
  );
  return batchOrder(names, { settings: { matchMode: 'exact' }, materials: { bindings } });
};
/**
 * The template keeps its name and changes its ratio only, which tells a changed template from a
 * replaced one.
 */
const sheetsAfter = (输出比例: string) => batchOrder(['杯.jpg'], { templates: [template('影棚', { 输出比例 })] });

test.each([
  ['the same film', filmOf('杯.jpg'), filmOf('杯.jpg'), 1],
  ['a film from another picture', filmOf('杯.jpg'), filmOf('鞋.jpg'), 0],
  ['a longer film', filmOf('杯.jpg'), filmOf('杯.jpg', '10'), 0],
  [
    'the same after a look at Ombrix3.5',
    batchOrder(['杯.jpg'], { settings: { imageRatio: '1:1' } }),
    batchOrder(['杯.jpg'], { settings: { imageRatio: '3:4' } }),
    1,
  ],
  [
    'the same with another model',
    batchOrder(['杯.jpg']),
    batchOrder(['杯.jpg'], { settings: { imageModel: 'image_gpt_2_5' } }),
    1,
  ],
  ['another template', sheetsAfter('3:4'), batchOrder(['杯.jpg']), 0],
  ['the same template after a change', sheetsAfter('3:4'), sheetsAfter('1:1'), 0],
  ['another scene for all', sheetsIn('窗台'), sheetsIn('草地'), 0],
  ['another scene for one of two', sheetsWithOwn('窗台', '草地'), sheetsWithOwn('窗台', '海边'), 1],
  ['other scenes for both', sheetsWithOwn('窗台', '草地'), sheetsWithOwn('草地', '海边'), 0],
])('while a batch is made, the number before a press for %s', async (_, before, order, count) => {
  const { start, answers, pass } = batchPages();
  const { run, work, countOwn } = start();
  answers.query = () => ({ status: 'running' });
  void run(before);
  await pass(1_000);
  // Pictures are chosen anew.
  work.clearTable();
  // The number is for lines, not for the whole order: of two products where only the second has a
  // new scene, one still counts. Clearing the table must not lower it.
  expect(countOwn(order)).toBe(count);
});
