import { expect, test } from 'vitest';
import { generationBlocker } from './button-rules.ts';
import { analysisReply, designerPage, materialOf } from './designer.fixture.ts';
import type { DesignerWork } from './designer-work.ts';
import { promptWarnings } from './remake-warning.ts';
import { setDraftKey } from './set-request.ts';

/** What stands above the button, which is open all the same. */
function read(work: DesignerWork): string[] {
  const state = work.view.getState();
  const draftKey = setDraftKey(state, work.ownerKey);
  expect(generationBlocker(state, draftKey)).toBe('');
  return promptWarnings(state, draftKey);
}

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
    void work.startAnalysis();
    await page.pass(1);
    // They are still written for the first one.
    work.updateMaterials(product('shoe'));
    page.answers.queryAnalysis = () => analysisReply(4);
    await page.pass(3);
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
    const seen = [1, 2, 3, 4].map((index) => {
      later.updateSetItem(index, '红鞋在窗边');
      return read(later);
    });
    expect(seen).toEqual([ofOtherProduct, ofOtherProduct, ofOtherProduct, []]);
  },
);
