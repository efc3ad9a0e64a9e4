/*
 * Drives the two buyer-show pages the way a seller does, from upload to saved files, against a
 * service that is started anew for each test. A test opens a page, orders, and then compares three
 * things: what the page says, which files lie in the picture folder, and which charges the service
 * has recorded. Faults and task times are set on the service just before the order that should
 * meet them, because they act on the requests that follow.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { type Service, startService } from '../../service/service.ts';
import { launchProgram } from '../program/launch.ts';
import { BuyerShowPages, photo } from './buyer-show-pages.ts';

let service: Service;

beforeEach(async () => {
  service = await startService();
  service.state.taskMs = 1_000;
});
afterEach(() => service.stop());

/**
 * A charge that was given back does not count as paid.
 */
const charges = () => service.state.records.charges.filter(({ refunded }) => !refunded);

async function openPage(...where: Parameters<BuyerShowPages['open']>) {
  const program = await launchProgram({ service });
  const pages = new BuyerShowPages(program);
  await pages.open(...where);
  return { program, pages };
}

test('a product photo and one of a buyer become four photos with a comment that can be edited and copied', async () => {
  const { program, pages } = await openPage('买家秀生成');
  await pages.shell.picture('buyer-show-empty');
  await pages.bring('上传商品图', photo('bag-white.jpg'));
  await pages.bring('上传买家参考图', photo('mug-sand.jpg'));
  await pages.fill('商品名称', '红色小羊皮手提包');
  await pages.fill('使用场景', '下班路上和朋友见面');
  // Keeps the task running while its picture is taken. Advancing the service's clock by the same
  // 60,000 ms then completes it without a real minute of waiting. It has to be set before the
  // order.
  service.state.taskMs = 60_000;
  await pages.order('生成 4 张买家秀');
  await pages.says('这份任务正在处理').waitFor();
  await pages.shell.picture('buyer-show-running');
  service.clock.advance(60_000);
  await expect.poll(() => pages.files('buyer_show')).toEqual({ buyer_show: 4 });
  await expect.poll(pages.shownPhotos).toBe(4);

  const comment = pages.page.getByLabel('买家秀评语');
  await expect.poll(() => comment.inputValue()).toMatch(/红色小羊皮手提包/);
  await comment.fill('包包颜色很正');
  await pages.button('一键复制').click();
  await pages.says('评语已复制').waitFor();
  await pages.shell.picture('buyer-show-done');
  await pages.button('保存图片').click();
  await pages.says('已自动保存 4 张图片').waitFor();
  // The automatic save wrote four files, and the button writes four more beside them instead of
  // replacing them.
  expect(pages.files('buyer_show')).toEqual({ buyer_show: 8 });
  // The four photos together are one charge, and the comment is a second one.
  expect(charges().map(({ points }) => points)).toEqual([150, 20]);
  expect(pages.shell.errors).toEqual([]);
  await program.closeWindow();
});

const products = [
  ...['bag-white.jpg', 'mug-white.jpg', 'shoe-white.jpg', 'thermos-white.jpg', 'lamp-white.jpg'],
  ...['kettle-white.jpg', 'candle.jpg', 'bowls.jpg', 'skin-peach.jpg', 'phones-dark.jpg'],
];

test('ten products, one upload broken, stopped and continued: each is paid once and has its own four photos', async () => {
  const { program, pages } = await openPage('买家秀批量');
  await pages.says('点击左侧').waitFor();
  await pages.shell.picture('buyer-batch-empty');
  // Ten large pictures keep a busy machine at work for minutes.
  await pages.page.getByLabel('母图清晰度').selectOption('1K');
  await pages.bring('上传商品图', ...products.map(photo));
  await pages.bring('参考图 1', photo('mug-sand.jpg'));
  // This is the test's own source file, which exists on disk but is no picture.
  await pages.bring('参考图 2', import.meta.filename);
  await pages.says('仅支持 JPG、PNG、WEBP 图片').waitFor();
  await pages.order('开始生成 10 个任务');
  await pages.says('请填写每行商品类型').waitFor();
  // The first field that is missing has the focus.
  await pages.page.keyboard.type('女包');
  expect(await pages.page.getByLabel('商品类型 1', { exact: true }).inputValue()).toBe('女包');
  await pages.fill('批量商品类型', '家居用品');
  await pages.button('填入空白商品类型').click();
  await pages.says('请填写每行商品类型').waitFor({ state: 'hidden' });
  await pages.shell.picture('buyer-batch-filled');

  // The shoe's upload is refused, up to nine times, until the faults are cleared after the stop.
  // Its row therefore fails before anything is paid for it.
  service.faults.order({
    path: 'upload/',
    clientRequestId: 'shoe-white',
    kind: 'refuse',
    status: 422,
    body: {},
    times: 9,
  });
  // Four submissions are charged while their answers are held back, so the stop below meets
  // requests that are paid for but not yet answered.
  service.faults.order({ path: 'generation-v2/submit', kind: 'hold-reply', times: 4 });
  await pages.order('开始生成 10 个任务');
  await pages.says('提交中').waitFor();
  await pages.shell.picture('buyer-batch-sending');
  await expect.poll(() => charges().length).toBe(4);
  await pages.button('停止后续任务').click();
  service.faults.release();
  await pages.says('已停止后续任务，未提交的行可继续生成').waitFor();
  await pages.shell.picture('buyer-batch-stopped');
  // Releasing the answers has not let a fifth submission through.
  expect(charges()).toHaveLength(4);
  service.faults.clear();

  // Of ten rows four are submitted and one has failed at its upload, which leaves 10 - 4 - 1 = 5.
  // They bring the batch to 4 + 5 = 9 done and 1 failed, and the retry adds the shoe.
  await pages.order('开始生成 5 个任务');
  await pages.says('生成中').waitFor();
  await pages.shell.picture('buyer-batch-running');
  await pages.says('完成 9 / 10 · 失败 1').waitFor();
  await pages.says('本批已处理完成').waitFor();
  await pages.order('重试生成失败');
  await pages.says('完成 10 / 10').waitFor();
  await pages.says('本批已处理完成').waitFor();
  await pages.shell.picture('buyer-batch-done');
  await pages.page.setViewportSize({ width: 1100, height: 720 });
  await pages.shell.picture('buyer-batch-small');
  await expect.poll(pages.shownPhotos).toBe(40);
  await pages.shell.picture('buyer-batch-results');

  expect(charges()).toHaveLength(10);
  // Read before the save button is pressed below, since that adds four more files to a product's
  // folder.
  const folders = Object.entries(pages.files('buyer_show_batch'));
  // Without its first three characters a folder's name is that of the product's file, so the rest
  // "candle" becomes "candle.jpg". Both lists are sorted because the order of reading does not
  // matter.
  expect(folders.map(([folder]) => `${folder.slice(3)}.jpg`).sort()).toEqual(products.toSorted());
  // The set folds equal counts together, so one product with 3 or 8 photos would show as a second
  // member.
  expect(new Set(folders.map(([, count]) => count))).toEqual(new Set([4]));
  await pages.button('保存图片').last().click();
  await pages.says('已自动保存 4 张图片').waitFor();
  await program.closeWindow();
});

test('on the cross-border side nothing speaks of comments, and none is paid for', async () => {
  const { program, pages } = await openPage('买家秀生成', '跨境电商');
  await pages.bring('上传商品图', photo('mug-white.jpg'));
  await pages.fill('商品类目', '马克杯');
  await pages.order('生成 4 张买家秀');
  await pages.says('已保存 4 张买家秀').waitFor();
  expect(pages.files('buyer_show', 'cross_border')).toEqual({ buyer_show: 4 });
  await expect.poll(pages.shownPhotos).toBe(4);
  await pages.shell.picture('buyer-show-cross');
  expect(await pages.page.getByRole('main').textContent()).not.toContain('评语');
  expect(charges()).toHaveLength(1);
  await program.closeWindow();
});

test('what goes wrong is said beside its cause, and a failed comment costs no photo', async () => {
  const { program, pages } = await openPage('买家秀生成');
  await pages.page.setViewportSize({ width: 1100, height: 720 });
  // The helper for uploads takes paths only; here the file is made in memory.
  await pages.page.getByLabel('上传商品图').setInputFiles({
    name: '说明.pdf',
    mimeType: 'application/pdf',
    buffer: Buffer.from('%PDF'),
  });
  await pages.says('仅支持 JPG、PNG、WEBP 图片').waitFor();
  await pages.order('生成 4 张买家秀');
  await pages.says('请上传商品图').waitFor();
  await pages.bring('上传商品图', photo('mug-white.jpg'));
  await pages.fill('商品名称', '手作陶瓷咖啡杯');

  await pages.page.getByLabel('母图清晰度').selectOption('1K');
  // The ratio is picked while 1K still allows it, and the step to 4K then makes it invalid. The
  // fault thus comes from changing the other field.
  await pages.page.getByLabel('单张比例').selectOption('1:3');
  await pages.page.getByLabel('母图清晰度').selectOption('4K');
  await pages.says('当前档位不支持此比例').waitFor();
  expect(await pages.button('生成 4 张买家秀').isDisabled()).toBe(true);
  await pages.shell.picture('buyer-show-faults');
  await pages.page.getByLabel('单张比例').selectOption('3:4');

  const payer = service.state.account(1001);
  const { image: points } = payer;
  // The account is the service's live record, so emptying it takes effect with the next order. The
  // old balance is put back afterwards, or the later orders would be refused too.
  payer.image = 0;
  await pages.order('生成 4 张买家秀');
  await pages.says('点数不足').waitFor();
  await pages.shell.picture('buyer-show-refused');
  payer.image = points;

  service.faults.order({ path: 'v2/submit', kind: 'refuse', status: 409, body: { error_code: 'QUOTE_CHANGED' } });
  await pages.order('生成 4 张买家秀');
  await pages.button('继续生成').waitFor();
  await pages.says('继续原请求').waitFor();
  // The button now orders something new.
  await pages.fill('商品名称', '陶瓷咖啡杯');
  await pages.says('继续原请求').waitFor({ state: 'hidden' });
  // The refused order is still kept as unsubmitted, although the button no longer continues it. It
  // is dropped here before the next order.
  await pages.button('取消未提交请求').click();
  await pages.says('已取消未提交的生成请求').waitFor();

  // Only the comment's request fails. The photo request completes with a picture of 1215 by 1620,
  // which has the chosen shape (1215 / 1620 = 3 / 4) and whose size the page must quote.
  service.faults.order({ path: 'content/generate', kind: 'refuse', status: 404, body: {} });
  service.faults.order({
    path: 'v2/submit',
    kind: 'outcome',
    outcome: 'complete',
    size: { width: 1215, height: 1620 },
  });
  await pages.order('生成 4 张买家秀');
  await pages.says('文案接口暂未上线，请联系管理员').waitFor();
  await pages.says(/^已保存 4 张买家秀；母图实际 1215×1620，已完整四切/).waitFor();
  // One charge in all: neither the order without points nor the one with the changed quote was
  // paid for, and the failed comment cost nothing.
  expect([pages.files('buyer_show'), charges().length]).toEqual([{ buyer_show: 4 }, 1]);
  await expect.poll(pages.shownPhotos).toBe(4);
  await pages.shell.picture('buyer-show-small');
  await program.closeWindow();
});
