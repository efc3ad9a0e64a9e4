/*
 * Runs the prompt table, and once the whole page, in a browser, to check that typed prompts are
 * replaced only after a question and that the layout keeps its parts apart. Three tests drive a
 * designer from the fixture, changing its work directly or through the buttons and awaiting its
 * pass before they look at the outcome. The layout tests measure real rectangles, so they first
 * wait until the text in question is on the page.
 */
import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import type { ApiClient } from '../../core/api/client/create-client.ts';
import { Layer } from '../../ui/index.ts';
import { box, render } from '../../ui/render.fixture.ts';
import { designerPage, materialOf } from './designer.fixture.ts';
import { EcommerceSetDesignerPage } from './ecommerce-set-designer-page.tsx';
import { PromptTable } from './prompt-table.tsx';

test('an analysis asks before it replaces what the seller has typed, and only then', async () => {
  const { analyses, ...designer } = designerPage();
  const work = designer.open();
  await designer.pass(1);
  work.updateMaterials(() => [materialOf('cup', 'product')]);
  render(
    <Layer>
      <PromptTable work={work} />
    </Layer>,
  );
  // Locators search anew at each use, so the dialog can be named here before it exists and serves
  // for both of its openings.
  const analyse = page.getByRole('button', { name: '分析商品图' });
  const question = page.getByRole('dialog', { name: '替换已填写的提示词？' });
  await analyse.click();
  await designer.pass(3);
  // Nothing was typed yet, so the order went out although no question was answered.
  expect(analyses).toHaveLength(1);

  work.updateSetItem(2, '我自己写的');
  await analyse.click();
  await expect.element(question).toHaveTextContent('第 2 张');
  await question.getByRole('button', { name: '取消' }).click();
  // Waits for the dialog to go, so that the count below is taken after the cancel has taken
  // effect.
  await expect.element(question).not.toBeInTheDocument();
  // Still one analysis, and row 2, which is rows[1], keeps the typed words.
  expect([analyses.length, work.view.getState().rows[1]?.prompt]).toEqual([1, '我自己写的']);

  await analyse.click();
  await question.getByRole('button', { name: '分析并替换' }).click();
  await designer.pass(3);
  // Only the confirmed press raises the count to 2 and puts the text of the analysis in place of
  // the typed one.
  expect([analyses.length, work.view.getState().rows[1]?.prompt]).toEqual([2, '第 2 屏']);
});

test('on a laptop nothing in the head covers anything else, whether the prompts are typed, analysed or out of date', async () => {
  const designer = designerPage();
  const work = designer.open();
  await designer.pass(1);
  work.updateMaterials(() => [materialOf('cup', 'product')]);
  // The same 439 is the right limit in isTidy, which measures from the edge of the viewport;
  // change both together.
  box.style.width = '439px';
  render(
    <Layer>
      <PromptTable work={work} />
    </Layer>,
  );
  const heading = page.getByRole('heading', { name: '逐图提示词' });
  await expect.element(heading).toBeVisible();
  // Measures afresh at each call, because the head holds other parts in each of the three states.
  const isTidy = () => {
    const head = heading.element().parentElement;
    const parts = [...(head?.children ?? [])].map((part) => part.getBoundingClientRect());
    // Two boxes are apart once they are separated along one axis. Touching edges count as apart:
    // one that ends at 100 is free of one that starts at 100.
    const isFree = (one: DOMRect, other: DOMRect) =>
      one.right <= other.left || other.right <= one.left || one.bottom <= other.top || other.bottom <= one.top;
    // Content wider than its box spills out; parts with the class cut are exempt.
    const isWhole = (part: Element) => part.matches('.cut') || part.scrollWidth <= part.clientWidth;
    // Each part is compared only with those after it, so three parts make three pairs and none is
    // compared with itself.
    return (
      [...(head?.children ?? [])].every(isWhole) &&
      parts.every((part, place) => part.right <= 439 && parts.slice(place + 1).every((other) => isFree(part, other)))
    );
  };
  // The measurement below isn't retried, so the text of each state must be awaited first.
  await expect.element(page.getByText('也可先分析商品图再编辑')).toBeVisible();
  expect(isTidy()).toBe(true);
  // Awaited together, so that pass runs while the analysis is still open.
  await Promise.all([work.startAnalysis(), designer.pass(3)]);
  await expect.element(page.getByRole('button', { name: '改为手动输入' })).toBeVisible();
  expect(isTidy()).toBe(true);
  // Notes changed after the analysis put it out of date, which brings the third state of the head.
  work.changeNotes('晨光');
  await expect.element(page.getByText('分析结果已过期，请重新分析')).toBeVisible();
  expect(isTidy()).toBe(true);
});

test('a long note ends before the button that cites a photo', async () => {
  const designer = designerPage();
  const work = designer.open();
  await designer.pass(1);
  work.updateMaterials(() => [materialOf('cup', 'product')]);
  work.changeNotes('保温杯 473 ml，8" 高，'.repeat(20));
  render(
    <Layer>
      <PromptTable work={work} />
    </Layer>,
  );
  const notes = page.getByRole('textbox', { name: '补充说明（支持 @ 图片引用）' });
  await expect.element(notes).toHaveTextContent('473 ml');
  // A range over the contents gives the rectangles of the words themselves; the box of the field
  // could reach under the button without any text there.
  const words = new Range();
  words.selectNodeContents(notes.element());
  const button = page.getByRole('button', { name: '引用图片候选' }).element().getBoundingClientRect();
  // Height is ignored on purpose of strictness: a line that passes the button's left edge counts
  // even above or below it.
  const covered = [...words.getClientRects()].filter(({ right }) => right > button.left);
  expect(covered).toEqual([]);
});

test('another kind of set asks before it empties what the seller has typed', async () => {
  // The empty client has no methods and nobody is signed in, so these steps have to work without
  // either.
  render(
    <Layer>
      <EcommerceSetDesignerPage title="商品套图" businessMode="domestic" apiClient={{} as ApiClient} session={null} />
    </Layer>,
  );
  const kind = (name: string) => page.getByRole('radio', { name });
  await kind('主图套图').click();
  const prompt = page.getByRole('textbox', { name: '第 1 张提示词' });
  await prompt.fill('杯子在窗边');
  // The cancelled switch must leave both the chosen kind and the typed prompt as they were; the
  // second try confirms it and empties the prompt.
  await kind('详情页套图').click();
  await page.getByRole('dialog', { name: '切换套图类型？' }).getByRole('button', { name: '取消' }).click();
  await expect.element(kind('主图套图')).toBeChecked();
  await expect.element(prompt).toHaveTextContent('杯子在窗边');
  await kind('详情页套图').click();
  // Names match by substring unless exact is set, so a button with a longer name containing this
  // word would match too.
  await page.getByRole('button', { name: '切换', exact: true }).click();
  await expect.element(kind('详情页套图')).toBeChecked();
  await expect.element(prompt).toHaveTextContent('');
});
