/*
 * Checks which warnings stand beside a button that can be pressed. Each test drives a page of the
 * fixture through the methods of `work`, lets its time run with `page.pass`, and compares the
 * whole list of warnings after a change. Leaving the page and opening it again plays a new start
 * of the program, so the tests also hold what has to be remembered about the prompts until then.
 */
import { expect, test } from 'vitest';
import { generationBlocker } from './button-rules.ts';
import { analysisReply, designerPage, fill, materialOf } from './designer.fixture.ts';
import type { DesignerWork } from './designer-work.ts';
import { promptWarnings } from './press-warnings.ts';
import { setDraftKey } from './set-request.ts';

/** What stands above the button, which is open all the same. */
function read(work: DesignerWork): string[] {
  // One state serves for the key, the blocker and the warnings. A blocked button fails the test
  // here, before any list is compared.
  const state = work.view.getState();
  const draftKey = setDraftKey(state, work.ownerKey);
  expect(generationBlocker(state, draftKey)).toBe('');
  return promptWarnings(state, draftKey);
}

/**
 * Gives an updater that ignores the photos so far and puts a single product in their place.
 */
const product = (name: string) => () => [materialOf(name, 'product')];
const ofOtherProduct = ['提示词来自之前商品图的分析，换了商品请重新分析'];

test.each(['image_gpt_2_5', 'image_gpt'])(
  'the next day a set with %s says that its prompts were written for another product, until none of them is left',
  async (model) => {
    const page = designerPage();
    const work = page.open();
    await page.pass(1);
    work.changeSetModel(model);
    work.updateMaterials(product('lamp'));
    page.answers.queryAnalysis = () => ({ status: 'running' });
    // Not awaited, because the photos have to change while the analysis is still running.
    void work.startAnalysis();
    await page.pass(1);
    // They are still written for the first one.
    work.updateMaterials(product('shoe'));
    page.answers.queryAnalysis = () => analysisReply(4);
    await page.pass(3);
    // Taking the prompts over by hand must not lose what they were written for: the lamp, which
    // was there at the start of the analysis, and not the shoe that was there at its end.
    work.writeByHand();
    expect(read(work)).toEqual(ofOtherProduct);
    work.updateMaterials(product('lamp'));
    expect(read(work)).toEqual([]);
    await Promise.all([work.startSetGeneration(), page.pass(30)]);

    page.leave(work);
    const later = page.open();
    await page.pass(1);
    later.updateMaterials(product('lamp'));
    expect(read(later)).toEqual([]);
    later.updateMaterials(product('shoe'));
    // Retypes one row after the other. After rows 1 to 3 at least one prompt is still the lamp's,
    // so the warning goes only with the fourth.
    const seen = [1, 2, 3, 4].map((index) => {
      later.updateSetItem(index, '红鞋在窗边');
      return read(later);
    });
    expect(seen).toEqual([ofOtherProduct, ofOtherProduct, ofOtherProduct, []]);
  },
);

test('prompts that were written for an earlier product are known as such also when a larger set brings them back', async () => {
  const page = designerPage();
  const work = page.open();
  await page.pass(1);
  for (const [name, count] of [
    ['lamp', 6],
    ['shoe', 4],
  ] as const) {
    work.changeSetCount(count);
    work.updateMaterials(product(name));
    page.answers.analyse = () => analysisReply(count);
    await work.startAnalysis();
    work.writeByHand();
  }
  // The lamp got six prompts and the shoe four. Rows 5 and 6 are out of sight now, but still hold
  // the lamp's, and the larger set below brings them back.
  expect(read(work)).toEqual([]);
  work.changeSetCount(6);
  expect(read(work)).toEqual(ofOtherProduct);
  page.leave(work);
  const later = page.open();
  later.updateMaterials(product('shoe'));
  expect(read(later)).toEqual(ofOtherProduct);
  later.changeSetCount(4);
  expect(read(later)).toEqual([]);
});

test.each(['image_gpt_2_5', 'image_gpt'])(
  'who writes his own prompts for %s reads before he pays what goes with none of them',
  async (model) => {
    const page = designerPage();
    const work = page.open();
    await page.pass(1);
    fill(work, { model });
    const ofPhotos = (tokens: string) => `提示词未引用 ${tokens}，生成时不会带上；需要时请在提示词中用 @ 引用`;
    const ofNotes = '提示词上方的补充说明只用于分析，生成时不会带上';
    expect(read(work)).toEqual([]);
    work.updateMaterials((photos) => [...photos, materialOf('mug'), materialOf('room', 'scene')]);
    work.changeNotes('图片里不要出现任何文字，参考 @图片2');
    expect(read(work)).toEqual([ofPhotos('@图片2、@图片3'), ofNotes]);
    work.updateSetItem(3, '放在@图片3 里');
    expect(read(work)).toEqual([ofPhotos('@图片2'), ofNotes]);
    await Promise.all([work.startSetGeneration(), page.pass(30)]);
    // Holds the warnings against what was really sent: the mug and the notes must be missing, the
    // cup and the room must be there.
    const sent = JSON.stringify(page.set().images.map(({ regenerateRequest }) => regenerateRequest));
    expect(['cup', 'mug', 'room', '不要出现'].filter((part) => sent.includes(part))).toEqual(['cup', 'room']);

    // It has seen all photos, and read the notes.
    await Promise.all([work.startAnalysis(), page.pass(3)]);
    expect(read(work)).toEqual([]);
    work.writeByHand();
    work.changeMaterialRole('mug', 'product');
    // Notes of nothing but white space count as none, so their warning stays away.
    work.changeNotes(' \n');
    expect(read(work)).toEqual([...ofOtherProduct, ofPhotos('@图片3')]);
  },
);
