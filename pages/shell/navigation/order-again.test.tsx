/*
 * Drives the pages in a browser against a pretended shop to see what a seller reads before paying
 * again for something already made. The large table crosses each variant of orderPages with each
 * situation; a case fills the form, presses once, brings the situation about, reads the line and
 * presses again. In shop.ends a test lays down beforehand how its next orders will end, and
 * shop.charges tells afterwards how many were paid for. The later tests follow single pages
 * through what the table can't express: orders left unsent, tasks dropped from the list, and
 * pictures made anew from their cards.
 */
import { expect, test, vi } from 'vitest';
import { type Locator, page } from 'vitest/browser';
import type { PageId } from '../../core/base/page-id.ts';
import { noFolder } from '../../core/tasks/saving/saving-host.fixture.ts';
import { loadGenerationTasks } from '../../core/tasks/store/task-store.ts';
import { pressElsewhere } from '../../ui/second-click.fixture.ts';
import { imageOrderPageIds, type OrderPage, orderPages, type Situation, upload } from './order-pages.fixture.ts';
import { agePageStore, fillTaskList, open, quit, shop } from './shop.fixture.tsx';

/** How much the seller has then of what the next press makes, of two things and of a single one. */
const situations: Readonly<Record<Situation, readonly [ofTwo: number, ofOne?: number]>> = {
  'one failed': [1],
  'they are still being made': [2, 1],
  'one is added': [2],
  'their folder was gone': [2, 1],
  'the list has dropped them': [2, 1],
  'all are there': [2, 1],
};
/**
 * Page, variant and situation are multiplied out here, so a new entry in orderPages is tested
 * without a change in this file. Combinations that make no sense give an empty list, which flatMap
 * drops.
 */
const cases = Object.entries(orderPages).flatMap(([id, variants]) =>
  Object.entries(variants).flatMap(([name, orderPage]) =>
    (Object.keys(situations) as Situation[]).flatMap((situation) => {
      // A number of the page's own goes first, and ?? lets its 0 stand. Otherwise a page of a
      // single thing reads the second place: 'one failed' has none, so the count is undefined and
      // the case falls away.
      const count = orderPage.has?.[situation] ?? situations[situation][orderPage.isSingle ? 1 : 0];
      const isPossible = count !== undefined && (situation !== 'one is added' || orderPage.add);
      return isPossible
        ? [[`${name}: ${situation}`, { id: id as PageId, situation, count, ...orderPage }] as const]
        : [];
    }),
  ),
);

/**
 * Has to match both wordings of lineOf: one has 已有 right before the bracket, the other has the
 * number in between and is found by the comma behind it. Should the wording change, the checks for
 * no line at all would pass without testing anything.
 */
const anyLine = page.getByText(/已有（含处理中、未保存）|（含处理中、未保存），/);
/**
 * For 图片 and 2 it gives 同样要求的图片已有 2 张…, for 张 and 2 it gives 其中 2 张已有…. The first kind counts in 张
 * or 条, since its unit names the thing and not the measure.
 */
const lineOf = (unit: OrderPage['unit'], count: number): string =>
  unit === '图片' || unit === '视频'
    ? `同样要求的${unit}已有 ${count} ${unit === '图片' ? '张' : '条'}（含处理中、未保存），新${unit}另外扣点`
    : `其中 ${count} ${unit}已有（含处理中、未保存），再次生成会重新扣点`;

test.each(cases)('%s', async (_, { id, situation, count, market, model, fill, add, redo, ...orderPage }) => {
  const { isSingle, button, close, unit, bars } = orderPage;
  open(id, market);
  await fill();
  if (model) await page.getByLabelText(/模型$/).selectOptions(model);
  const press = page.getByRole('button', { name: button });
  expect(anyLine.elements()).toEqual([]);

  // The ends have to be set before the press, because its orders use them up. Situations not named
  // here leave the shop to its usual end.
  if (situation === 'one failed') shop.ends = ['completed', 'refused'];
  if (situation === 'they are still being made') shop.ends = ['running', 'running'];
  if (situation === 'their folder was gone') shop.refusalOfSave = () => noFolder;
  await press.click();
  const wanted = isSingle ? 1 : 2;
  // A refused order isn't charged, so of two with one failed a single charge is awaited. Waiting
  // for it also keeps the next steps from running before the orders have arrived.
  const paid = situation === 'one failed' ? 1 : wanted;
  await expect.poll(() => shop.charges.length).toBe(paid);
  // What this button closes appears when all has ended, so while orders are running there is
  // nothing to press and waiting for it would fail.
  if (close && situation !== 'they are still being made') await page.getByRole('button', { name: close }).click();
  if (situation === 'one is added') await add?.();
  if (situation === 'the list has dropped them') await fillTaskList();
  await redo?.();
  // A count of 0 belongs to pages whose next press makes only what is missing. There is nothing to
  // read there, and the second press is left out.
  if (count === 0) return expect.poll(() => anyLine.elements()).toEqual([]);
  await expect.element(page.getByText(lineOf(unit, count))).toBeVisible();
  expect(anyLine.elements()).toHaveLength(1);
  if (bars?.includes(situation)) return;

  // It bars nothing, and it is true.
  pressElsewhere();
  await press.click();
  // The second press makes the whole order again and not just the difference: after 'one is added'
  // that is 2 + 2 + 1 = 5 charges, after 'one failed' 1 + 2 = 3.
  await expect.poll(() => shop.charges.length).toBe(paid + wanted + (situation === 'one is added' ? 1 : 0));
});

test.each([...imageOrderPageIds, 'batch', 'ecommerce_set_designer'] as const)(
  '%s: before the rest is sent, the seller reads when some of it has been made since',
  async (id) => {
    const [{ fill, button, close }] = Object.values(orderPages[id]) as [OrderPage];
    open(id);
    await fill();
    const choose = async (model: string) => {
      await page.getByLabelText(/模型$/).selectOptions(model);
      pressElsewhere();
    };
    // The dot stands for the unit, which is 张 on some of these pages and 条 on batch.
    const warning = page.getByText(/^其中 1 .已有/);
    await choose('Ombrix3.5');
    // The first order is paid for and the second stays behind unsent. It has not been made yet, so
    // the button for the rest is there without a warning.
    shop.ends = ['completed', 'unsent'];
    await page.getByRole('button', { name: button }).click();
    const rest = page.getByRole('button', { name: '继续生成', exact: true });
    await expect.element(rest).toBeEnabled();
    expect([shop.charges.length, warning.elements().length]).toEqual([1, 0]);

    // The other model orders both things, 1 + 2 = 3 charges, and so makes what the first one had
    // left. Back at the first model, sending the rest would pay for that one a second time, which
    // is what the warning says.
    await choose('Ombrix3.0');
    await page.getByRole('button', { name: button }).click();
    await expect.poll(() => shop.charges.length).toBe(3);
    if (close) await page.getByRole('button', { name: close }).click();
    await choose('Ombrix3.5');
    await expect.element(warning).toBeVisible();

    // After a weekend the list of tasks knows neither of them any more.
    quit();
    agePageStore(3);
    open(id);
    await fill();
    await choose('Ombrix3.5');
    await expect.element(warning).toBeVisible();
    // To 商品套图 no photo is the same any more: another button sends what was left.
    await page.getByRole('button', { name: /^继续生成($|上次的 1 张)/ }).click();
    await expect.poll(() => shop.charges.length).toBe(4);
  },
);

test('white: of what another form has left, the seller has a number of its own', async () => {
  const [{ fill, button }] = Object.values(orderPages.white) as [OrderPage];
  open('white');
  await fill();
  // The first round pays for one picture and leaves one unsent, the second pays for two with
  // another model: 1, then 3 charges. The rest now belongs to a form that differs from the one on
  // the page.
  for (const [model, end, charges] of [
    ['Ombrix3.5', 'unsent', 1],
    ['Ombrix3.0', 'completed', 3],
  ] as const) {
    await page.getByLabelText(/模型$/).selectOptions(model);
    shop.ends = ['completed', end];
    pressElsewhere();
    await page.getByRole('button', { name: button }).click();
    await expect.poll(() => shop.charges.length).toBe(charges);
  }
  await expect.element(page.getByRole('button', { name: /^继续生成上次的 1 张/ })).toBeVisible();
  await page.getByRole('button', { name: '删除图片2' }).click();
  // With the second photo gone, the form itself has one picture already made, and so has the rest
  // from before. Both numbers are 1, so the same line has to stand there twice.
  await expect.poll(() => page.getByText(lineOf('张', 1)).elements().length).toBe(2);
});

test.each(['商品套图', '商品套图 with Ombrix3.5'])('%s goes on showing what the list has dropped', async (name) => {
  const { fill, model = 'Ombrix3.0', button } = orderPages.ecommerce_set_designer[name] as OrderPage;
  open('ecommerce_set_designer');
  await fill();
  await page.getByLabelText(/模型$/).selectOptions(model);
  await page.getByRole('button', { name: button }).click();
  const pictures = page.getByRole('button', { name: /^下载第 \d 张$/ });
  await expect.poll(() => pictures.elements().length).toBe(2);
  await fillTaskList();
  await page.getByRole('tab', { name: '任务历史' }).click();
  // The empty history proves that the list has really dropped the tasks. Without this step the
  // pictures could still be coming from there.
  await expect.element(page.getByText('暂无任务历史')).toBeVisible();
  await page.getByRole('tab', { name: '生成结果' }).click();
  expect(pictures.elements()).toHaveLength(2);
});

test('videoBatch: the table goes on showing films that the list has dropped, as long as their scripts are on the page', async () => {
  const [{ fill, button, close }] = Object.values(orderPages.videoBatch) as [OrderPage];
  // The last cell of a row tells how its film stands. It is read anew at each call, so that poll
  // sees the table change.
  const states = () =>
    page
      .getByRole('row', { name: /^视频任务/ })
      .elements()
      .map((row) => row.lastElementChild?.textContent);
  open('videoBatch');
  await fill();
  shop.ends = ['refused', 'completed'];
  await page.getByRole('button', { name: button }).click();
  await expect.element(page.getByText('批量任务完成 1 条，失败 1 条')).toBeVisible();
  await page.getByRole('button', { name: close }).click();
  const made = ['提交失败点数不足', '已保存 1 个结果'];
  await expect.poll(states).toEqual(made);
  await fillTaskList();
  await expect.element(page.getByText(/重新扣点/)).toBeVisible();
  expect(states()).toEqual(made);

  // The photo is gone, the scripts are as they were.
  quit();
  open('videoBatch');
  await expect.poll(states).toEqual(made);
  // The results hang on the scripts: once both are rewritten, their rows wait as if nothing had
  // been made, and the third row still asks for a script.
  for (const place of ['01', '02']) await page.getByLabelText(`视频任务 ${place}`).fill('换一个');
  await expect.poll(states).toEqual(['等待创建', '等待创建', '待填写脚本']);
});

test('product_package: the table goes on showing what the list has dropped, as long as its photo is on the page', async () => {
  const { fill, button } = orderPages.product_package['一键商品素材包 with Ombrix3.5'] as OrderPage;
  // Takes the first letter of the row, which is the photo's name, and its third cell. A column put
  // in before that one would shift what is read here.
  const whites = () =>
    page
      .getByRole('row', { name: /^[甲乙丙]/ })
      .elements()
      .map((row) => `${row.textContent?.slice(0, 1)} ${row.children[2]?.textContent}`);
  const made = (name: string) => `${name} 已完成已保存 1 个文件`;
  const failed = '甲 失败点数不足';
  const report = page.getByRole('button', { name: '按实际结果保存报告' });
  open('product_package');
  await fill();
  await page.getByLabelText(/模型$/).selectOptions('Ombrix3.5');
  shop.ends = ['refused', 'completed'];
  await page.getByRole('button', { name: button }).click();
  await expect.poll(whites).toEqual([failed, made('乙')]);
  await fillTaskList();
  // The task records vanish with the dropped tasks, while the report has to remain because the
  // table still has results to put into it.
  await expect.element(page.getByText('任务记录', { exact: true })).not.toBeInTheDocument();
  await expect.element(report).toBeVisible();
  expect(whites()).toEqual([failed, made('乙')]);

  // The last button belongs to 乙, whose row goes with its photo. The failure of 甲 has to stay, and
  // the next press makes 甲 alone, the one refusal having been used up.
  await page.getByRole('button', { name: '删除商品图' }).last().click();
  await expect.poll(whites).toEqual([failed]);
  pressElsewhere();
  await page.getByRole('button', { name: button }).click();
  await expect.poll(whites).toEqual([made('甲')]);
  await fillTaskList();
  await page.getByRole('button', { name: '删除商品图' }).click();
  await upload('批量上传商品图')('丙');
  await expect.poll(whites).toEqual(['丙 等待中']);
  await expect.element(report).not.toBeInTheDocument();
});

test('outfit_batch: what got lost on its way is ordered once more when the seller has read that it may cost twice', async () => {
  const [{ fill, button }] = Object.values(orderPages.outfit_batch) as [OrderPage];
  open('outfit_batch');
  await fill();
  // One order is lost and the other ends as usual. The lost one counts as being made at first, so
  // the button stays disabled until enough time has passed.
  shop.ends = ['lost'];
  await page.getByRole('button', { name: button }).click();
  await expect.element(page.getByRole('button', { name: '所选组合正在处理' })).toBeDisabled();
  // Read before the clock is replaced: the replacement would otherwise call itself without end.
  // From then on the time stands still at 20 minutes later.
  const now = Date.now();
  vi.spyOn(Date, 'now').mockImplementation(() => now + 20 * 60_000);
  await expect.element(page.getByText(lineOf('张', 1))).toBeVisible();
  await page.getByRole('button', { name: '开始生成（1 张）' }).click();
  await expect.element(page.getByRole('button', { name: '所选组合均已完成' })).toBeDisabled();
  // The lost order was never charged: one charge is from the first press and one from ordering it
  // again.
  expect(shop.charges).toHaveLength(2);

  for (const [answer, charges] of [
    ['取消', 2],
    ['仍然生成', 3],
  ] as const) {
    pressElsewhere();
    const remake = page.getByRole('button', { name: '重新生成' });
    const card = page.getByRole('listitem').filter({ hasText: '甲', has: remake });
    await card.hover();
    await card.getByRole('button', { name: '重新生成' }).hover();
    await card.getByRole('button', { name: '重新生成' }).click();
    await expect.element(page.getByText('再次生成会重新扣点。')).toBeVisible();
    // Opening the question must cost nothing. The number is 2 in both rounds, since 取消 in the
    // first one orders nothing.
    expect(shop.charges).toHaveLength(2);
    await page.getByRole('button', { name: answer }).click();
    await expect.poll(() => shop.charges.length).toBe(charges);
  }
});

/** Without moving, and long after the last one. */
function pressResting(card: Locator, minute: number): void {
  // Each click has the same place and a detail of 1, so neither a moved pointer nor the browser's
  // click count sets one press apart from the next.
  const click = new PointerEvent('click', { bubbles: true, detail: 1, clientX: 9, clientY: 9 });
  // The timeStamp of an event can't be assigned, so a property of its own covers it. Callers pass
  // a higher minute each time: 1 and then 2 lie about 60,000 ms apart, though the test itself
  // hardly waits.
  Object.defineProperty(click, 'timeStamp', { value: performance.now() + minute * 60_000 });
  card.getByRole('button', { name: '重新生成' }).element().dispatchEvent(click);
}

test('outfit_batch: a resting hand makes a failed picture anew from its card, as often as it fails', async () => {
  const [{ fill, button }] = Object.values(orderPages.outfit_batch) as [OrderPage];
  open('outfit_batch');
  await fill();
  // Two refusals are for the first press and one for each press on a card. The length of what is
  // left shows that a press has ordered: 4 - 2 - 1 = 1 after the first, 0 after the second.
  shop.ends = Array(4).fill('refused');
  await page.getByRole('button', { name: button }).click();
  const cards = page.getByRole('listitem').filter({ has: page.getByRole('button', { name: '重新生成' }) });
  await expect.poll(() => cards.elements().length).toBe(2);
  for (const minute of [1, 2]) {
    await expect.element(cards.first().getByRole('button', { name: '重新生成' })).toBeEnabled();
    pressResting(cards.first(), minute);
    await expect.poll(() => shop.ends.length).toBe(2 - minute);
  }
});

// A finished picture keeps its card beside the new one, which makes four; a failed one gives way
// to its successor, which leaves three. Nine refusals are more than the presses can use up.
test.each([
  ['made', [], 4],
  ['refused', Array(9).fill('refused'), 3],
])(
  'outfit_batch: three pictures of one piece on one model were %s: a resting hand makes anew only the one that it has pressed',
  async (_, ends, cardsThen) => {
    open('outfit_batch');
    await upload('本地批量添加衣服')('甲');
    await expect.element(page.getByText('素材已保存在本地')).toBeVisible();
    await upload('本地批量添加模特')('丙');
    await page.getByRole('textbox', { name: '统一张数' }).fill('3');
    shop.ends = ends;
    await page.getByRole('button', { name: '开始生成（3 张）' }).click();
    // Cards whose button is still disabled don't count, so the polls below wait until the pictures
    // have ended and can be pressed.
    const again = page.getByRole('button', { name: '重新生成', disabled: false });
    const cards = page.getByRole('listitem').filter({ has: again });
    await expect.poll(() => cards.elements().length).toBe(3);
    pressResting(cards.nth(1), 1);
    // Four tasks mean that one press has ordered one picture, though all three share the same
    // piece and the same model.
    await expect.poll(() => loadGenerationTasks().length).toBe(4);
    await expect.poll(() => cards.elements().length).toBe(cardsThen);
    // The new card has moved the others on by one.
    pressResting(cards.nth(1), 2);
    pressResting(cards.first(), 3);
    // The end of the pair id tells the pictures of one pair apart. At least four tasks exist by
    // now, so a count of three also shows that others have a different ending.
    const ofSecond = () => loadGenerationTasks().filter(({ details }) => details?.outfitPairId?.endsWith(',2]'));
    await expect.poll(() => ofSecond().length).toBe(3);
  },
);

test('white: beside the button stands how many pictures the press sends, of what was left unsent only those', async () => {
  const [{ fill, button }] = Object.values(orderPages.white) as [OrderPage];
  open('white');
  await fill();
  const isSaid = (count: number) => expect.element(page.getByText(`${count} 张，`)).toBeVisible();
  await isSaid(2);
  // Brings 甲 and 乙 once more together with 丙. The number below is 3 and not 5, because photos that
  // are already there aren't counted twice.
  await orderPages.white?.白底图?.add?.();
  await page.getByLabelText(/模型$/).selectOptions('Ombrix3.5');
  await isSaid(3);
  shop.ends = ['completed', 'unsent', 'unsent'];
  await page.getByRole('button', { name: button }).click();
  await expect.element(page.getByRole('button', { name: '继续生成', exact: true })).toBeEnabled();
  // One of three was made and two were left, so the number is that of the rest and no longer that
  // of the form.
  await isSaid(2);
  shop.ends = ['completed', 'unsent'];
  pressElsewhere();
  await page.getByRole('button', { name: '继续生成', exact: true }).click();
  await expect.poll(() => shop.charges.length).toBe(2);
  await expect.element(page.getByRole('button', { name: '继续生成', exact: true })).toBeEnabled();
  // After the second press one picture is left. For a single one no number is shown, though the
  // button for the rest is still enabled.
  expect(page.getByText(/^\d+ 张，/).elements()).toEqual([]);
});
