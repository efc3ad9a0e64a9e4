/*
 * Walks through the presenter page as one seller would, from a written text through a voice to a
 * film, and then looks in the service's records for what was really sent. Each step feeds the
 * next: the corrected text has to reach the film, and so does the last picture that was brought.
 * The second test stays with the product photo and checks that a removed one isn't sent along.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { type Service, startService } from '../../service/service.ts';
import { launchProgram } from '../program/launch.ts';
import { PresenterPage } from './presenter-page.ts';

let service: Service;
beforeEach(async () => {
  service = await startService();
  service.state.taskMs = 500;
});
afterEach(() => service.stop());

test('from the first word to a saved video', async () => {
  const program = await launchProgram({ service });
  const presenter = new PresenterPage(program);
  const { page, shell } = presenter;
  await presenter.open();
  await shell.picture('presenter-text-empty');

  await page.getByText('帮我写文案').click();
  await page.getByLabel('商品名称').fill('便携榨汁杯');
  await page.getByLabel('核心卖点').fill('三百克，一次打十五杯');
  await presenter.press('生成文案');
  await presenter.notice('已生成 1 条文案，本次消耗 0.2 点。').waitFor();
  const field = page.getByRole('textbox', { name: '文案内容' });
  // Changes the text by hand after it was generated; the film's request is later compared with
  // exactly this string.
  const corrected = `只要¥89！${await field.inputValue()}`;
  await field.fill(corrected);
  await shell.picture('presenter-text');
  await presenter.press('下一步：配音');

  await presenter.press('试听 御姐音色');
  const clip = page.locator('aside audio');
  // A position past zero shows that the sample really plays, not just that a player is there.
  await expect.poll(() => clip.evaluate((player: HTMLAudioElement) => player.currentTime)).toBeGreaterThan(0);
  await presenter.press('生成音频');
  await expect.poll(() => presenter.playable('audio')).toHaveLength(1);
  await page.getByRole('checkbox', { name: '音频 1' }).check();
  await shell.picture('presenter-voice');
  await presenter.press('下一步：合成视频');

  await presenter.addPortrait();
  await presenter.notice('数字人图片已就绪，可进行质检。').waitFor();
  // Takes the place of the portrait that was just added, which is why its notice names the file.
  await presenter.bring('drop', '已上传的数字人', 'kettle.jpg');
  await presenter.notice('数字人图片已就绪：kettle.jpg').waitFor();
  await presenter.press('图片质检');
  await page.getByText('图片可用', { exact: true }).waitFor();
  await page.getByRole('checkbox', { name: /我确认/ }).check();
  await presenter.press('生成视频');
  await presenter.notice('已提交 1 个视频合成任务。').waitFor();
  await expect.poll(() => presenter.playable('video')).toHaveLength(1);
  await shell.picture('presenter-video');
  await presenter.press('下载合成视频');
  await expect.poll(() => presenter.downloads()).toEqual([expect.stringMatching(/^digital-human-dhv_.+\.mp4$/)]);
  // Listens before the press, since the new page could open before a later wait begins.
  const opened = page.context().waitForEvent('page');
  await presenter.press('打开封面');
  const cover = (await opened).locator('img');
  // The width stays 0 until the image has been loaded and decoded, so a broken cover would never
  // pass.
  await expect.poll(() => cover.evaluate((image: HTMLImageElement) => image.naturalWidth)).toBeGreaterThan(0);

  const { tasks, uploads } = service.state.records;
  const film = tasks.find(({ route }) => route === 'presenter-video');
  expect(film?.body.script_text).toBe(corrected);
  // The dropped picture was uploaded last, so the film has to use that one and not the first
  // portrait.
  expect(film?.body.avatar_image_url).toContain(uploads.at(-1)?.path);
  const charged = service.state.records.charges.map(({ points }) => points);
  // One charge each for the text, the audio and the film; listening to the sample and checking the
  // picture may add none.
  expect(charged).toHaveLength(3);
  expect(shell.errors).toEqual([]);
  await program.closeWindow();
});

test('a product photo gives way to another one, and can be taken away', async () => {
  const program = await launchProgram({ service });
  const presenter = new PresenterPage(program);
  const { page } = presenter;
  await presenter.open();
  await page.getByText('帮我写文案').click();
  await page.getByLabel('上传商品图').setInputFiles(presenter.photo('kettle.jpg'));
  await presenter.notice('商品图已就绪：kettle.jpg').waitFor();
  await presenter.bring('paste', '已上传的商品', 'shoe-blue.jpg');
  await presenter.notice('商品图已就绪：shoe-blue.jpg').waitFor();
  await presenter.press('移除商品图');
  await presenter.notice('上传商品图（可选）').waitFor();
  // The pattern names no file, so a leftover notice of either photo would be counted.
  expect(await presenter.notice(/商品图已就绪/).count()).toBe(0);
  await page.getByLabel('商品名称').fill('40码女鞋');
  await page.getByLabel('核心卖点').fill('软底');
  await presenter.press('生成文案');
  await presenter.notice(/已生成 1 条文案/).waitFor();
  // Would also hold if no task were recorded, so the notice of the finished text has to be awaited
  // first.
  expect(service.state.records.tasks[0]?.body.product_image_url).toBeUndefined();
  await program.closeWindow();
});
