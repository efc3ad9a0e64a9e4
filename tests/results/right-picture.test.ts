/*
 * Orders pictures on several pages of the program, kills it after the first result is saved, and
 * checks in the next run that each card, row or folder has the picture made from its own photos
 * and prompt. `orderAndRestart` gives each test its own service and program, so the tests can run
 * concurrently; they share only the product photos, which they just read. What a saved file shows
 * is told by `findOrigins` from its pixels, so a mix-up can't hide behind a right name. Each test
 * ends with `close`, which stops both.
 */
import { copyFileSync, existsSync, mkdirSync, mkdtempSync, readdirSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import type { Locator } from 'playwright';
import { afterAll, expect, test } from 'vitest';
import { localPreviewPath } from '../../host/links/local-preview.ts';
import { publicTaskCode } from '../../pages/core/tasks/public-texts.ts';
import { type Service, startService } from '../../service/service.ts';
import { ImagePage } from '../images/image-page.ts';
import { OutfitPage } from '../outfit/outfit-page.ts';
import { launchProgram, type RunningProgram } from '../program/launch.ts';
import { until } from '../program/until.ts';
import { BatchPage, saveTemplates } from '../sets/batch-page.ts';
import { SetDesigner } from '../sets/set-designer.ts';
import { findOrigins, type Origin } from './origins.ts';

const samples = path.join(import.meta.dirname, '../../service/samples');
const root = mkdtempSync(path.join(tmpdir(), 'products-'));
afterAll(() => rmSync(root, { recursive: true }));

/** Each product has a folder of its own, and its photo there is called as all others are. */
function photoOf(product: string, sample: string): string {
  const file = path.join(root, product, '1.jpg');
  // Not recursive, so a product asked for twice throws here instead of overwriting the first
  // photo.
  mkdirSync(path.dirname(file));
  copyFileSync(path.join(samples, `${sample}.jpg`), file);
  return file;
}
/**
 * The order of the entries matters: `names` and `photos` both follow it, and the tests upload by
 * one and expect by the other.
 */
const products = {
  红鞋: photoOf('红鞋', 'shoe-amber'),
  蓝鞋: photoOf('蓝鞋', 'shoe-blue'),
  粉包: photoOf('粉包', 'bag-blush'),
};
const names = Object.keys(products);
const photos = Object.values(products);
/**
 * Kept out of `products`, so that loops over the garments don't meet it; `originOf` adds it, as
 * the outfits are made from it too.
 */
const model = photoOf('模特', 'lamp-tall');

/** Where the seller keeps what is made. */
const picturesOf = ({ home }: RunningProgram) => path.join(home, 'Pictures');

/** What lies there; unfinished pictures are in hidden folders. */
function filesIn(folder: string): string[] {
  // `until` asks for this folder while nothing may have been saved yet.
  if (!existsSync(folder)) return [];
  const entries = readdirSync(folder, { withFileTypes: true }).filter(({ name }) => !name.startsWith('.'));
  return entries.flatMap((entry) => {
    const file = path.join(folder, entry.name);
    return entry.isDirectory() ? filesIn(file) : file;
  });
}

interface Shop<Page> {
  service: Service;
  program: RunningProgram;
  page: Page;
}

const hour = 3_600_000;

/**
 * Orders so many pictures. What was sent last comes back first, and once that is saved, the program dies. In the next one
 * the page is open again, and the others come.
 */
async function orderAndRestart<Page>(
  open: (program: RunningProgram) => Promise<Page>,
  requests: number,
  order: (shop: Shop<Page>) => Promise<void>,
) {
  const service = await startService();
  saveTemplates(service, '影棚');
  // The later an order is sent, the shorter its delay. With three requests, `skip` 0, 1 and 2 get
  // 3, 2 and 1 hours.
  for (let skip = 0; skip < requests; skip += 1) {
    const delayMs = hour * (requests - skip);
    service.faults.order({ path: '/submit', kind: 'outcome', outcome: 'complete', delayMs, skip });
  }
  const first = await launchProgram({ service });
  await order({ service, program: first, page: await open(first) });
  // All orders must be in before the clock moves, so that the hour that passes next is over for
  // the last one only.
  await until(() => service.state.records.charges.length === requests);
  service.clock.advance(hour);
  // The crash has to wait for a file on disk: a result that is due at the service may not have
  // been saved yet.
  await until(() => filesIn(picturesOf(first)).length > 0);
  await first.crash();
  // The other results fall due while no program runs. With three requests, four hours have now
  // passed against a longest delay of three.
  service.clock.advance(hour * requests);
  // The same home folder, so this run finds what the first one left behind.
  const program = await launchProgram({ service, home: first.home });
  return {
    program,
    page: await open(program),
    // A function, because `findOrigins` takes stock of the pictures at the moment it is called.
    // After a further order it has to be called again, or the new picture is unknown to it.
    originOf: () => findOrigins(service, { ...products, 模特: model }),
    async close() {
      await program.crash();
      await service.stop();
    },
  };
}

async function opened<Page extends { open(title?: string): Promise<void> }>(page: Page, title?: string): Promise<Page> {
  await page.open(title);
  return page;
}

/** What each card says and the file that it shows, with the order that this was made for. */
async function readCards(cards: Locator, originOf: (file: string) => Promise<Origin>) {
  const read = async (card: Locator) => {
    const file = await fileShownBy(card.locator('img').first());
    return { text: (await card.textContent()) ?? '', file, ...(await originOf(file)) };
  };
  const all = await Promise.all((await cards.all()).map(read));
  // Ties the words of a card to its picture: the task is found from the pixels, and its code has
  // to stand in the text.
  for (const { text, task } of all) expect(text).toContain(publicTaskCode(task.id));
  return all;
}

const fileShownBy = async (image: Locator) => localPreviewPath((await image.getAttribute('src')) ?? '');

const models = ['Ombrix3.5', 'Ombrix3.0'];

test.concurrent.for(models)('批量换装 with %s: 重新生成 makes what its card shows', async (name, { expect }) => {
  const open = (program: RunningProgram) => opened(new OutfitPage(program));
  const shop = await orderAndRestart(open, 3, async ({ page: outfit }) => {
    for (const [label, files] of [
      ['本地批量添加衣服', photos],
      ['本地批量添加模特', [model]],
    ] as const) {
      await outfit.page.getByLabel(label).setInputFiles(files);
      await outfit.page.getByText('素材已保存在本地').waitFor();
      await outfit.untilFree();
    }
    await outfit.page.getByRole('textbox', { name: '统一张数' }).fill('1');
    await outfit.chooseModel(name);
    await outfit.submit().click();
  });
  const done = shop.page.cards('生成完成');
  await expect.poll(() => done.count()).toBe(3);
  const cards = await readCards(done, await shop.originOf());
  // The model's photo comes before the garment's in each order. The cards follow the order of the
  // garments although the results came back in reverse.
  expect(cards.map(({ photos: sent }) => sent)).toEqual(names.map((garment) => ['模特', garment]));
  for (const { file, task } of cards) expect(path.basename(file)).toContain(task.clientRequestId);

  // Index 1 is the card of 蓝鞋, with a neighbour on both sides, so a repeat that took the wrong
  // card would show.
  await done.nth(1).hover();
  const again = done.nth(1).getByRole('button', { name: '重新生成' });
  // It takes no click before the pointer has rested there.
  await again.hover();
  await again.click();
  await expect.poll(() => done.count()).toBe(4);
  // The card of the new picture stands first, and `originOf` is asked for anew, as the earlier one
  // doesn't know this picture.
  const [newest] = await readCards(done, await shop.originOf());
  expect(newest?.photos).toEqual(cards[1]?.photos);
  await shop.close();
});

test.concurrent.for(models)('姿势参考生图 with %s: a name in the folder is one product', async (name, { expect }) => {
  const open = (program: RunningProgram) => opened(new OutfitPage(program), '姿势参考生图');
  const shop = await orderAndRestart(open, 6, async ({ page: outfit }) => {
    const { page } = outfit;
    await page.getByLabel('上传模特图').setInputFiles(model);
    await page.getByText('替换模特图').waitFor();
    await outfit.untilFree();
    await page.getByLabel('上传服装图').setInputFiles(photos);
    // The three garments have the same file name, so their fields can be told apart only by place.
    // Two pictures for each make the six requests.
    for (const place of photos.keys()) await outfit.count('1.jpg').nth(place).fill('2');
    await page.getByLabel('提示词').fill('自然光摄影');
    await page.getByRole('button', { name: '绑定姿势库' }).click();
    await page.getByLabel('绑定姿势分类').selectOption({ label: '站姿' });
    await page.getByRole('button', { name: '绑定站姿' }).click();
    await outfit.chooseModel(name);
    await outfit.submit().click();
  });
  const done = shop.page.cards('生成完成');
  await expect.poll(() => done.count()).toBe(6);
  const cards = await readCards(done, await shop.originOf());
  // A second `1.jpg` is called `1-2` and a third `1-3`, while `_01` and `_02` count the pictures
  // of one garment. The pattern skips the first photo, which is the model's.
  expect(cards.map(({ file, photos: [, garment] }) => [path.basename(file), garment])).toEqual([
    ['1_01.png', '红鞋'],
    ['1_02.png', '红鞋'],
    ['1-2_01.png', '蓝鞋'],
    ['1-2_02.png', '蓝鞋'],
    ['1-3_01.png', '粉包'],
    ['1-3_02.png', '粉包'],
  ]);
  // For `1-2_01.png` the card has to say ` 1-2.jpg`. The blank in front keeps a longer name with
  // the same ending from passing.
  for (const { text, file } of cards) expect(text).toContain(` ${path.basename(file).split('_')[0]}.jpg`);
  await shop.close();
});

test.concurrent.for(models)(
  '图片生成 with %s: each product comes into the folder chosen for it',
  async (name, { expect }) => {
    const open = (program: RunningProgram) => opened(new ImagePage(program));
    const shop = await orderAndRestart(open, 3, async ({ service, program, page: images }) => {
      for (const [place, [product, photo]] of Object.entries(products).entries()) {
        const folder = path.join(picturesOf(program), product);
        program.seller.willAnswer(folder);
        await images.page.getByRole('button', { name: '选择图片保存位置' }).click();
        await images.page.getByText(folder).waitFor();
        await images.page.locator('input[type=file]').first().setInputFiles(photo);
        await images.fill({ model: name, count: 1, prompt: `${product}放在晨光里` });
        await images.generate();
        // Waits until this order has arrived before its photo is removed and the next folder is
        // chosen. It also keeps the orders in sequence, on which the delays are counted.
        await until(() => service.state.records.charges.length === place + 1);
        await images.page.getByRole('button', { name: '删除商品图1' }).click();
      }
    });
    const done = shop.page.cards('生成完成');
    await expect.poll(() => done.count()).toBe(3);
    const cards = await readCards(done, await shop.originOf());
    // This page lists the newest order first: 粉包, 蓝鞋, 红鞋.
    expect(cards.map(({ photos: sent }) => sent)).toEqual(names.map((product) => [product]).reverse());
    for (const { text, file, photos: sent, prompt } of cards) {
      expect(path.basename(path.dirname(file))).toBe(sent[0]);
      expect(prompt).toContain(`${sent[0]}放在晨光里`);
      expect(text).toContain(`${sent[0]}放在晨光里`);
    }
    await shop.close();
  },
);

test.concurrent.for(['Ombrix3.5', 'Ombrix2.1'])(
  '商品套图 with %s: each row shows its image, made from the photos it names',
  async (name, { expect }) => {
    const open = (program: RunningProgram) => opened(new SetDesigner(program));
    // The second row names photo 3 before photo 2, and no row names all three, so sending the
    // photos simply as uploaded would not pass.
    const rows = [
      '第一屏，@图片3 粉包',
      '第二屏，@图片3 粉包，@图片2 蓝鞋',
      '第三屏，@图片2 蓝鞋',
      '第四屏，@图片1 红鞋',
    ];
    const shop = await orderAndRestart(open, rows.length, async ({ page: sets }) => {
      await sets.page.locator('input[type=file]:visible').first().setInputFiles(photos);
      await sets.button('替换@图片3').waitFor();
      await sets.choose('模型', name);
      for (const [place, text] of rows.entries()) await sets.prompt(place + 1).fill(text);
      await sets.order();
    });
    await expect.poll(shop.page.pictures).toBe(rows.length);
    const originOf = await shop.originOf();
    for (const [place, text] of rows.entries()) {
      const file = await fileShownBy(shop.page.button(`第 ${place + 1} 张生成结果`).locator('img'));
      const { prompt, photos: sent } = await originOf(file);
      expect([path.basename(file), prompt.slice(0, 3)]).toEqual([`${place + 1}.png`, text.slice(0, 3)]);
      const named = [...prompt.matchAll(/@图片(\d) ([^，]+)/g)];
      expect(named.map(([, number]) => sent[Number(number) - 1])).toEqual(named.map(([, , product]) => product));
      // Without this, a prompt that names no photo would pass, as two empty lists are equal. The
      // second row splits at `@` into three parts, which makes two names.
      expect(named).toHaveLength(text.split('@').length - 1);
    }
    await shop.close();
  },
);

test.concurrent('批量任务: a folder is one product, and its pages are in their order', async ({ expect }) => {
  const open = async (program: RunningProgram) => {
    const batch = new BatchPage(program);
    await batch.signIn();
    return opened(batch);
  };
  const shop = await orderAndRestart(open, 3, async ({ page: batch }) => {
    await batch.uploads().setInputFiles(photos);
    // The template has come from the service.
    await batch.page.getByText('线路 3').waitFor();
    await batch.press('开始批量生成');
  });
  await shop.page.notice().getByText('批量任务已全部完成，共 3 条').waitFor();
  await shop.page.press('知道了');
  const originOf = await shop.originOf();
  const pages = filesIn(picturesOf(shop.program)).map(async (file) => {
    const { photos: sent, tile } = await originOf(file);
    // Tiles count from 1, row by row, so in a grid of three columns the first tile of the second
    // row has to be in a file that ends with `_04.png`.
    expect(file).toMatch(new RegExp(`_0${tile}\\.png$`));
    return `${path.basename(path.dirname(file))} ${sent.join()}`;
  });
  const pagesOf = (folder: string) => Array(9).fill(folder);
  // Nine pages for each of three folders, 27 files in all. A blank sorts before a hyphen, so the
  // expected list is already in sorted order.
  expect((await Promise.all(pages)).sort()).toEqual(['1 红鞋', '1-2 蓝鞋', '1-3 粉包'].flatMap(pagesOf));
  const lines = await shop.page.lines('已保存 9 个结果').allTextContents();
  expect(lines.map((text) => text.split('.')[0])).toEqual(['1', '1-2', '1-3']);
  await shop.close();
});
