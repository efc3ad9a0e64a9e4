/*
 * Makes outfit pictures from start to finish and checks counts, charges and saved files, then
 * tests how photos of models are sorted by pose. `openShop` starts a service and a program for
 * each test and returns them with a `close` that ends both, so every test has to call it last.
 * Photos go in first, then the counts and the model, because the start button names the resulting
 * total and is looked up by it.
 */
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import path from 'node:path';
import sharp from 'sharp';
import { expect, test } from 'vitest';
import { startService } from '../../service/service.ts';
import { launchProgram } from '../program/launch.ts';
import { OutfitPage, samplePhotos } from './outfit-page.ts';

async function openShop(title?: string) {
  const service = await startService();
  service.state.taskMs = 500;
  const program = await launchProgram({ service });
  const outfit = new OutfitPage(program);
  await outfit.open(title);
  return {
    service,
    outfit,
    page: outfit.page,
    // The program goes first, so it never runs without its service.
    async close() {
      await program.crash();
      await service.stop();
    },
  };
}

test.each(['Ombrix3.5', 'Ombrix3.0'])('three pieces and four models become ten pictures of %s', async (model) => {
  const { service, outfit, page, close } = await openShop();
  await outfit.add('衣服', ['bag-blush.jpg', 'shoe-amber.jpg', 'lamp-red.jpg']);
  await outfit.add('模特', ['bag-white.jpg', 'shoe-blue.jpg', 'lamp-tall.jpg', 'kettle-tall.jpg']);
  // The counts belong to pieces, not to pairs of piece and model: 4 + 3 + 3 = 10, however many
  // models there are.
  await outfit.count('bag-blush.jpg').fill('4');
  await outfit.count('shoe-amber.jpg').fill('3');
  await outfit.count('lamp-red.jpg').fill('3');
  await outfit.chooseModel(model);
  if (model === 'Ombrix3.0') await page.getByLabel('图片比例').selectOption({ label: '自动' });
  // Finding the button by its full text also checks the total that the page has worked out.
  await page.getByRole('button', { name: '开始生成（10 张）' }).click();
  await expect.poll(() => outfit.cards('生成完成').count()).toBe(10);
  await page.getByRole('button', { name: '所选组合均已完成' }).waitFor();
  expect([service.state.records.charges.length, outfit.files().length]).toEqual([10, 10]);

  await outfit.cards('生成完成').first().hover();
  const remake = page.getByRole('button', { name: '重新生成' }).first();
  // It takes no click before the pointer has rested there.
  await remake.hover();
  await remake.click();
  // Making one picture again adds a file and keeps the earlier one: 10 + 1 = 11.
  await expect.poll(() => outfit.files().length).toBe(11);
  await close();
});

// Three pieces with two pictures each give six cards. Four are charged at once, one is closed
// while it waits, and the last one follows, which makes five.
test.each(['Ombrix3.5', 'Ombrix3.0'])('a card of %s that is closed before its turn costs nothing', async (model) => {
  const { service, outfit, page, close } = await openShop();
  await outfit.add('衣服', ['bag-blush.jpg', 'shoe-amber.jpg', 'lamp-red.jpg']);
  await outfit.add('模特', ['bag-white.jpg', 'shoe-blue.jpg']);
  await page.getByRole('textbox', { name: '统一张数' }).fill('2');
  await outfit.chooseModel(model);
  // Four leave at once, and the others wait for their replies.
  service.faults.order({ path: '/submit', kind: 'hold-reply', times: 4 });
  await page.getByRole('button', { name: '开始生成（6 张）' }).click();
  // Four charges prove that the held requests have arrived, so a card closed from here on is one
  // that still waits.
  await expect.poll(() => service.state.records.charges.length).toBe(4);
  const closing = page.getByRole('button', { name: '关闭任务卡片' });
  // An empty text matches every card. The filter keeps those that can still be closed, and the
  // last of them is furthest from its turn.
  const waiting = outfit.cards('').filter({ has: closing }).last();
  await waiting.hover();
  await waiting.locator(closing).click();
  // Released only after the card is closed; otherwise its request could leave first.
  service.faults.release();
  await expect.poll(() => outfit.cards('生成完成').count()).toBe(5);
  // The closed picture isn't forgotten: its combination is offered again as the one that is left.
  await page.getByRole('button', { name: '开始生成（1 张）' }).waitFor();
  expect([service.state.records.charges.length, outfit.files().length]).toEqual([5, 5]);
  await close();
});

test.each(['Ombrix3.5', 'Ombrix3.0'])(
  'two pieces and poses of the library become ten pictures of %s',
  async (model) => {
    // Another page of the same build, opened by its title. Its pictures go into the folder
    // `pose_generation`, so `files` has to be told.
    const { service, outfit, page, close } = await openShop('姿势参考生图');
    await page.getByLabel('上传模特图').setInputFiles(samplePhotos(['bag-white.jpg']));
    await page.getByText('替换模特图').waitFor();
    await outfit.untilFree();
    await page.getByLabel('上传服装图').setInputFiles(samplePhotos(['shoe-amber.jpg', 'lamp-red.jpg']));
    await outfit.count('shoe-amber.jpg').fill('5');
    await outfit.count('lamp-red.jpg').fill('5');
    await page.getByLabel('提示词').fill('自然光摄影');
    await page.getByRole('button', { name: '绑定姿势库' }).click();
    await page.getByLabel('绑定姿势分类').selectOption({ label: '站姿' });
    await page.getByRole('button', { name: '绑定站姿' }).click();
    await outfit.chooseModel(model);
    await page.getByRole('button', { name: '开始生成 · 10 张' }).click();
    await expect.poll(() => outfit.files('pose_generation').length).toBe(10);
    expect(service.state.records.charges).toHaveLength(10);
    // Names are made of the piece and a number that starts anew for each piece, here from 01 to
    // 05.
    expect(outfit.files('pose_generation')).toEqual(expect.arrayContaining(['shoe-amber_05.png', 'lamp-red_01.png']));
    await close();
  },
);

test('models who stand alike come into one group; two people in a photo have no pose', async () => {
  const { outfit, page, close } = await openShop();
  const folder = await mkdtemp(path.join(tmpdir(), 'figures-'));
  const figure = path.join(import.meta.dirname, 'figure.png');
  const { width = 0, height = 0 } = await sharp(figure).metadata();
  // `smaller` is the same figure at 80 percent of its height, so its pose is equal but its size
  // isn't. `two` shows the figure twice, side by side.
  const [smaller, two] = ['smaller.png', 'two.png'].map((name) => path.join(folder, name)) as [string, string];
  // Twice as wide as the figure, so that both copies fit without overlapping.
  const white = { create: { width: 2 * width, height, channels: 3 as const, background: '#ffffff' } };
  await sharp(figure)
    .resize({ height: Math.round(height * 0.8) })
    .toFile(smaller);
  await sharp(white)
    .composite([
      { input: figure, left: 0, top: 0 },
      { input: figure, left: width, top: 0 },
    ])
    .toFile(two);

  await outfit.add('衣服', ['bag-blush.jpg']);
  await page.getByLabel('本地批量添加模特').setInputFiles([figure, smaller, two]);
  await page.getByText('素材已保存在本地').waitFor();
  await page.getByText('优先避开重复姿势').click();
  // Groups are read only after a new allocation has finished. With one piece and one picture it
  // always reports one.
  const allocate = async () => {
    await page.getByRole('button', { name: '重新分配' }).click();
    await page.getByText('已分配1张').waitFor();
  };
  await allocate();
  await page.getByText('姿势组校正').click();
  const groupOf = (name: string) => page.getByRole('textbox', { name }).inputValue();
  // On a busy machine a photo runs out of time, and counts as nobody until it is added anew.
  for (const photo of [figure, smaller, figure, smaller]) {
    const name = path.basename(photo);
    // A photo that already has a group is left alone. Both photos come up twice in the list, so
    // each can be added anew two times at most.
    if (await groupOf(name)) continue;
    await page.getByRole('button', { name: `移除模特 ${name}` }).click();
    await page.getByLabel('本地批量添加模特').setInputFiles(photo);
    await page.getByText('素材已保存在本地').waitFor();
    await allocate();
  }
  await page.getByText('2 张已识别，1 张未识别').waitFor({ state: 'attached' });
  // Equal poses share a group despite their sizes, while the photo of two people stays without
  // one.
  expect(await Promise.all(['figure.png', 'smaller.png', 'two.png'].map(groupOf))).toEqual(['姿势 1', '姿势 1', '']);

  const field = page.getByRole('textbox', { name: 'two.png' });
  // Typed key by key, as a seller would. A field that trimmed its text after each key would lose
  // the space before the 1.
  await field.pressSequentially('姿势 1');
  expect(await field.inputValue()).toBe('姿势 1');
  await rm(folder, { recursive: true });
  await close();
});
