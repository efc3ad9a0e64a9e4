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
  service.state.taskMs = 5_000;
  await pages.button('生成 4 张买家秀').click();
  await pages.says('这份任务正在处理').waitFor();
  await pages.shell.picture('buyer-show-running');
  await expect.poll(() => pages.files('buyer_show')).toEqual({ buyer_show: 4 });
  await expect.poll(pages.shownPhotos).toBe(4);

  const comment = pages.page.getByLabel('买家秀评语');
  await expect.poll(() => comment.inputValue()).toMatch(/红色小羊皮手提包/);
  await comment.fill('包包颜色很正');
  await pages.button('一键复制').click();
  await pages.says('评语已复制').waitFor();
  await pages.shell.picture('buyer-show-done');
  expect(charges().map(({ points }) => points)).toEqual([150, 20]);
  expect(pages.shell.errors).toEqual([]);
  await program.closeWindow();
});
