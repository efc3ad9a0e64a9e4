/*
 * Holds a new order against a batch that is still being made and checks the warning shown before
 * the press. Each row pairs an order under way with the one on the page now, and gives the text
 * expected: the warning about a running batch or nothing. The page that ordered and another one
 * opened beside it have to say the same, so the answer can't rest on what a single page remembers.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { productKey } from './batch-lines.ts';
import { batchOrder, batchPages, photo, template } from './batch-work.fixture.ts';

afterEach(() => vi.unstubAllGlobals());

const running = '上一批仍在生成，再次提交会全部重做并重新扣点';

const filmOf = (picture: string) => batchOrder([picture], { taskType: 'video', settings: { videoScripts: ['转动'] } });
const sheetsIn = (scene: string) => batchOrder(['杯.jpg'], { materials: { sceneFiles: [photo(scene)] } });
/**
 * Makes one product for each scene and binds that scene to it alone: ('窗台', '草地') gives 0.jpg with
 * 窗台 and 1.jpg with 草地.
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

test.each([
  ['the same film', filmOf('杯.jpg'), filmOf('杯.jpg'), running],
  ['a film from another picture', filmOf('杯.jpg'), filmOf('鞋.jpg'), ''],
  [
    'the same after a look at Ombrix3.5',
    batchOrder(['杯.jpg'], { settings: { imageRatio: '1:1' } }),
    batchOrder(['杯.jpg'], { settings: { imageRatio: '3:4' } }),
    running,
  ],
  ['another template', batchOrder(['杯.jpg'], { templates: [template('影棚')] }), batchOrder(['杯.jpg']), ''],
  ['another scene for all', sheetsIn('窗台'), sheetsIn('草地'), ''],
  ['another scene for one of two', sheetsWithOwn('窗台', '草地'), sheetsWithOwn('窗台', '海边'), running],
  ['other scenes for both', sheetsWithOwn('窗台', '草地'), sheetsWithOwn('草地', '海边'), ''],
])('while a batch is made, before a press for %s both pages say: %s', async (_, before, order, text) => {
  const pages = batchPages();
  const { run, warningBefore, openAnother } = pages.start();
  // The service never reports an end, so the batch is still under way when the warning is read.
  pages.answers.query = () => ({ status: 'running' });
  void run(before);
  await pages.pass(1_000);
  expect([warningBefore(order), openAnother().warningBefore(order)]).toEqual([text, text]);
});
