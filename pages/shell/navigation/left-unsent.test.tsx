/*
 * Follows orders of which a part was never sent, mostly through a restart, over the pages that
 * order pictures. A test lists in shop.ends how the coming requests end, presses the button, then
 * quits and opens the page again, so that what it says must come from the store. Two rules are
 * held throughout: a request that may have arrived isn't sent a second time, and one that was held
 * back can go out later under its old id.
 */
import { expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import type { PageId } from '../../core/base/page-id.ts';
import { pageClock } from '../../core/tasks/clock.ts';
import { lookupAnswer } from '../../core/tasks/image-requests/image-service.fixture.ts';
import { pressElsewhere } from '../../ui/second-click.fixture.ts';
import { imageOrderPageIds, type OrderPage, savingPages } from './order-pages.fixture.ts';
import { agePageStore, open, quit, shop } from './shop.fixture.tsx';

const pages = ['multi_image', ...imageOrderPageIds, 'buyer_show', 'buyer_show_batch', 'batch'] as const;

/** On the newer road. */
function orderPageOf(id: PageId): OrderPage {
  const variants = Object.entries(savingPages[id] ?? {});
  // Prefers the variant on the newer model and otherwise takes the page's first. The cases are
  // built while the file loads, so a page without variants stops it there and not in a single
  // test.
  const [, orderPage] = variants.find(([name]) => name.endsWith('with Ombrix3.5')) ?? variants[0] ?? [];
  if (!orderPage) throw new Error(`Nobody orders on ${id}`);
  return orderPage;
}

const cases = pages.map((id) => [id, orderPageOf(id)] as const);

async function fillIn({ fill, model }: OrderPage): Promise<void> {
  await fill();
  if (model) await page.getByLabelText(/模型$/).selectOptions(model);
}

/** Of two things the first gets lost on its way, and a new price keeps the second back. One page orders a single one. */
async function orderOverBadLine(id: PageId, orderPage: OrderPage): Promise<void> {
  open(id);
  await fillIn(orderPage);
  // The order matters: the request that is held back comes last, and later tests find it as the
  // last one received.
  shop.ends = id === 'buyer_show' ? ['repriced'] : ['lost', 'repriced'];
  await page.getByRole('button', { name: orderPage.button }).click();
  await expect.element(page.getByText('1 个任务未提交、未扣点')).toBeVisible();
}

test.each(cases)('%s: what was never sent isn’t said to be in work, also after a restart', async (id, orderPage) => {
  const inWork = () =>
    page
      .getByText(/个任务处理中/)
      .elements()
      .map(({ textContent }) => textContent);
  // A lost request counts as in work, since it may have arrived. The one held back by the price
  // must not raise the number to 2.
  const lost = id === 'multi_image' ? '1 个任务处理中，结果会自动更新' : '1 个任务处理中';
  // The single request of this page was held back, so nothing is in work.
  const wanted = id === 'buyer_show' ? [] : [lost];
  await orderOverBadLine(id, orderPage);
  // Comparing the whole list also rules out a second message beside the expected one.
  await expect.poll(inWork).toEqual(wanted);
  quit();
  open(id);
  await expect.element(page.getByText('1 个任务未提交、未扣点')).toBeVisible();
  await expect.poll(inWork).toEqual(wanted);
});

test('product_package: requests that never left aren’t said to be in work, also after a restart and beside older models', async () => {
  const newer = savingPages.product_package?.['一键商品素材包 with Ombrix3.5'];
  if (!newer) throw new Error('Nobody orders packages');
  const says = (text: string) => expect.element(page.getByLabelText('任务处理中')).toHaveTextContent(text);
  open('product_package');
  await fillIn(newer);
  // One request may have arrived and one never left, which gives the 1 and 1 in the line below.
  shop.ends = ['lost', 'unsent'];
  await page.getByRole('button', { name: newer.button }).click();
  await says('白底图：1 个处理中 · 1 个未提交、未扣点');
  quit();
  open('product_package');
  await says('白底图：1 个处理中 · 1 个未提交、未扣点');

  // A package of the older models is made meanwhile.
  await newer.fill();
  // Both new requests stay in work, so the second package is still open when the line of the first
  // is read again.
  shop.ends = ['running', 'running'];
  pressElsewhere();
  await page.getByRole('button', { name: newer.button }).click();
  await expect.element(page.getByRole('button', { name: '处理中' })).toBeVisible();
  await says('白底图：1 个处理中 · 1 个未提交、未扣点');
});

/** These order nothing new while anything of the same form is open. */
const barredPages: readonly PageId[] = [...imageOrderPageIds, 'buyer_show'];

// To 图片生成 no photo is the same after a restart.
test.each(cases.filter(([id]) => id !== 'multi_image'))(
  '%s: what was never sent is sent after a restart, and what may have arrived never again',
  async (id, orderPage) => {
    const received = () => shop.received.map((body) => body.client_request_id);
    await orderOverBadLine(id, orderPage);
    quit();
    open(id);
    const before = received();
    // The last id received is that of the request with the new price, the one left to be sent.
    const left = before.slice(-1);
    await fillIn(orderPage);
    shop.ends = ['running'];
    pressElsewhere();
    await page.getByRole('button', { name: /^继续生成/ }).click();
    await expect.poll(() => shop.charges).toEqual(left);
    // Just one more request has come in, and under the same id: the lost one wasn't repeated, and
    // the rest wasn't ordered as something new.
    expect(received()).toEqual([...before, ...left]);
    const next = page.getByRole('button', { name: orderPage.button });
    // The lost request is still open, which keeps these pages from ordering.
    if (barredPages.includes(id)) await expect.element(next).toBeDisabled();
  },
);

// The form stays empty after the restart here, so what is sent has to come from the stored
// request. The folder, however, is the one chosen now.
test.each(cases.filter(([id]) => ['multi_image', ...imageOrderPageIds].includes(id)))(
  '%s: what waits to be sent goes on also without its form, and comes into the folder that shows by then',
  async (id, orderPage) => {
    await orderOverBadLine(id, orderPage);
    const left = shop.received.slice(-1).map((body) => body.client_request_id);
    quit();
    open(id);
    Object.assign(window.pelorin ?? {}, { selectDirectory: async () => 'E:\\新' });
    await page.getByRole('button', { name: /^选择.*保存位置$/ }).click();
    await expect.element(page.getByText('E:\\新')).toBeVisible();
    // The double click must send once: one file and one charge are expected below.
    await page.getByRole('button', { name: '继续生成上次的 1 张' }).dblClick();
    // The drive is enough to tell the new folder from the earlier one.
    await expect.poll(() => shop.files.map(({ path }) => path.slice(0, 2))).toEqual(['E:']);
    expect(shop.charges).toEqual(left);
    await expect.element(page.getByText(/未提交/)).not.toBeInTheDocument();
  },
);

/**
 * The keys are both the ends given to the shop and the words in the test names; the values are
 * what the seller must read.
 */
const reasons = { refused: '点数不足', unsent: '服务器连接失败，请稍后重试' } as const;
const ends = Object.keys(reasons) as (keyof typeof reasons)[];

test.each(
  (['multi_image', ...imageOrderPageIds, 'ecommerce_set_designer'] as const).flatMap((id) =>
    ends.map((end) => [id, end, orderPageOf(id)] as const),
  ),
)(
  '%s: after a weekend the seller reads why what was left is %s, also beside newer pictures',
  async (id, end, orderPage) => {
    open(id);
    await fillIn(orderPage);
    shop.ends = ['unsent', 'unsent'];
    await page.getByRole('button', { name: orderPage.button }).click();
    await expect.element(page.getByText(/^2 (个任务未提交、未扣点|张尚未提交)$/)).toBeVisible();
    quit();
    agePageStore(3);
    open(id);
    // Another model makes this an order of its own, beside the two requests left over from before.
    await fillIn({ ...orderPage, model: 'Ombrix3.0' });
    pressElsewhere();
    await page.getByRole('button', { name: orderPage.button }).click();
    // The two planned ends are used up by now, so these requests run through and give the two
    // files.
    await expect.poll(() => shop.files.length).toBe(2);

    shop.ends = [end, end];
    await page.getByRole('button', { name: '继续生成上次的 2 张' }).click();
    await expect.element(page.getByRole('alert').filter({ hasText: reasons[end] })).toBeVisible();
    // Both charges belong to the newer pictures. The attempt to continue added none.
    expect(shop.charges).toHaveLength(2);
  },
);

/** By what became of the others: what is said last. */
const lastNews = {
  saved: '已自动保存 1 张图片',
  'given up': '已取消未提交的生成请求',
  'sent from another form': '已自动保存 3 张图片',
} as const;
const ofOthers = Object.keys(lastNews) as (keyof typeof lastNews)[];

test.each(
  ([...imageOrderPageIds, 'ecommerce_set_designer'] as const).flatMap((id) =>
    ofOthers.map((end) => [id, end, orderPageOf(id)] as const),
  ),
)(
  '%s: once only a lost picture locks the button, the seller reads how to get past it, also when others were %s',
  async (id, end, orderPage) => {
    // The pauses between look-ups are short here.
    vi.spyOn(pageClock, 'pause').mockImplementation((ms) => new Promise((go) => setTimeout(go, Math.min(ms, 20))));
    // Always answers not_found, so the lost picture never gets settled by a look-up.
    const lookUp = vi.fn(async (request: string) => lookupAnswer(request, 'not_found'));
    // Counts from zero and waits for at least five more look-ups, which gives the page several
    // rounds to change its words.
    const isLookedUp = async () => {
      lookUp.mockClear();
      await expect.poll(() => lookUp.mock.calls.length).toBeGreaterThan(4);
    };
    const press = page.getByRole('button', { name: orderPage.button });
    open(id, 'domestic', { lookupGenerationV2Request: lookUp });
    await fillIn(orderPage);
    if (end === 'sent from another form') {
      await orderPage.add?.();
      // The added thing makes three requests here. After the restart the form is filled in without
      // it, so the next press is a new order and the three wait beside it.
      shop.ends = ['unsent', 'unsent', 'unsent'];
      await press.click();
      await expect.element(page.getByText(/^3 (个任务未提交、未扣点|张尚未提交)$/)).toBeVisible();
      quit();
      open(id, 'domestic', { lookupGenerationV2Request: lookUp });
      await fillIn(orderPage);
      pressElsewhere();
    }

    // Keeps the drawing in the test's hands: draw is called after several look-ups, so the lost
    // picture is already being searched for when the other one is finished.
    let draw = () => {};
    shop.drawing = new Promise((go) => {
      draw = go;
    });
    shop.ends = ['lost', end === 'given up' ? 'unsent' : 'running'];
    await press.click();
    await isLookedUp();
    draw();
    if (end === 'given up') await page.getByRole('button', { name: '取消未提交请求' }).click();
    if (end === 'sent from another form') await page.getByRole('button', { name: /^继续生成上次的/ }).click();
    // 商品套图 says how its set stands.
    const news = page.getByText(id === 'ecommerce_set_designer' ? /已完成 1\/2 张|成功图片已保留/ : lastNews[end]);
    await expect.element(news).toBeVisible();
    await isLookedUp();

    const now = Date.now();
    // Puts the clock 21 minutes ahead, 1,260,000 ms, without waiting. By then the page has to name
    // the way past the lock, while the earlier news stays and the button remains disabled.
    vi.spyOn(Date, 'now').mockImplementation(() => now + 21 * 60_000);
    await expect.element(page.getByText(/^这份.*。改动任一设置可重新提交，会重新扣点$/)).toBeVisible();
    await expect.element(news).toBeVisible();
    await expect.element(press).toBeDisabled();
  },
);

test('multi_image: the press that sends the rest is said to cost no more than that, and does so', async () => {
  await orderOverBadLine('multi_image', orderPageOf('multi_image'));
  // Two pictures cost 3 points and one was held back, so the next press costs 1.5. Once that one
  // is sent, the button stands for a full order again and the estimate returns to 3.
  await expect.element(page.getByText(/预计 1.5 点/)).toBeVisible();
  pressElsewhere();
  await page.getByRole('button', { name: '继续生成' }).click();
  await expect.poll(() => shop.charges.length).toBe(1);
  await expect.element(page.getByText(/预计 3 点/)).toBeVisible();
});
