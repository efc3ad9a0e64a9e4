/*
 * Walks through the sections of the guide and saves a picture for each, taken from a running
 * program or drawn as a placeholder. The scenes share one window and one account, so the first
 * must sign in and make images before the others can show anything. Afterwards the window is
 * closed and the canvas covers are taken in a program of their own, with the same service, which
 * is stopped last.
 */
import { mkdirSync } from 'node:fs';
import path from 'node:path';
import sharp from 'sharp';
import { manualSections } from '../../pages/shell/guide/manual-sections.ts';
import { startService } from '../../service/service.ts';
import { launchProgram } from '../../tests/program/launch.ts';
import { takeCanvasCovers } from './take-canvas-covers.mjs';

const resources = path.resolve('resources/pages');
// Twice the smallest window, so that small text stays sharp.
const picture = { width: 1100, height: 720, scale: 2 };
/** By then a page has read what it shows. */
const settled = 2000;

const service = await startService({ samples: 'service/samples' });
// Done before the launch, so the templates are there when the program first asks for them.
saveTemplates({
  白底台灯主图: '台灯居中，暖光点亮，浅色桌面，保留灯罩弧线和材质。',
  运动鞋四角度: '侧面、前侧、俯视和鞋底各一张，薄荷绿纸背景，投影清晰。',
  保温杯上新: '磨砂杯身竖直摆放，左侧柔光，右上留出标题位置。',
});
const { page, launchAgain, closeWindow } = await launchProgram({ service, entry: 'dist/host/chromium.js' });
const screen = await page.context().newCDPSession(page);
/**
 * Sets the size of the page itself, whatever the real window has. Screenshots come out at twice
 * these numbers.
 */
const setWindow = (width, height) =>
  screen.send('Emulation.setDeviceMetricsOverride', { width, height, deviceScaleFactor: picture.scale, mobile: false });

/** What the sections show, in the order of the guide. The first one signs in. */
const scenes = {
  'manual/samples/main_result_1.png': signInWindow,
  // The page of that name is no longer offered; this one makes four images too.
  'manual/screenshots/03_product_main.png': () => pageOf('图片生成'),
  'manual/screenshots/05_white_factory.png': () => pageAfter(makeWhiteBackgrounds),
  'manual/samples/poster_result.png': () => pageAfter(makeFilm),
  'manual/screenshots/06_batch_task.png': () => pageAfter(bringProducts),
  'manual/screenshots/07_template_library.png': () => pageOf('模板库'),
  'manual/screenshots/08_history_results.png': () => pageOf('历史记录'),
};

// The scenes run in the order of `manualSections`, one at a time, since each starts from what the
// last one left. A section without a scene gets a placeholder, as does one whose page is closed.
for (const { title, image } of manualSections) {
  const taken = await scenes[image]?.();
  if (!taken) console.log(`${title}: a placeholder, until its page can be opened`);
  await save(image, taken ?? (await placeholder(title)));
}
await closeWindow();
await takeCanvasCovers(service);
await service.stop();

/** As the account has saved them on another computer. */
function saveTemplates(prompts) {
  // The time comes from the clock of the service, in line with its other records.
  const updatedAt = service.clock.iso();
  for (const [name, prompt] of Object.entries(prompts)) {
    const fields = { client_template_id: name, business_mode: 'domestic', group: 'main', workspace: '四图生成', name };
    const payload = { prompt_主图综合提示词: prompt };
    const row = { id: name, accountId: 1001, revision: 1, updatedAt, deleted: false };
    service.state.records.templates.push({ ...row, fields: { ...fields, payload, asset_scope: [] } });
  }
}

async function signInWindow() {
  await setWindow(600, 740);
  await page.getByLabel('账号').fill('13800138000');
  // Taken with the account filled in and the password still empty. Only then does it sign in, on
  // which all later scenes depend.
  const taken = await page.screenshot({ animations: 'disabled' });
  await enter();
  return taken;
}

/** Signs in and makes four images, so that the pages have something to show. */
async function enter() {
  await page.getByPlaceholder('密码').fill('pelorin');
  await page.keyboard.press('Enter');
  await page.getByRole('button', { name: '使用当前路径' }).click();
  await openEntry('图片生成');
  await page.getByRole('textbox', { name: '提示词' }).fill('薄荷绿的纸背景，左侧柔光，投影清晰，保留商品细节。');
  await page.getByRole('button', { name: '立即生成图片' }).click();
  // nth counts from 0, so this waits for the fourth finished image.
  await page.getByText('生成完成').nth(3).waitFor();
}

async function openEntry(entry) {
  // The exact name keeps an entry from matching another that merely contains it.
  await page.getByRole('navigation').getByRole('button', { name: entry, exact: true }).click();
}

async function makeWhiteBackgrounds() {
  await openEntry('白底图');
  const photos = ['kettle', 'bag-blush', 'stool'].map((name) => `service/samples/${name}.jpg`);
  await page.getByLabel('批量上传商品图').setInputFiles(photos);
  await page.getByRole('button', { name: '开始生成' }).click();
  // Three photos were given, so the third finished row means that all are done.
  await page.getByRole('main').getByRole('listitem').filter({ hasText: '生成完成' }).nth(2).waitFor();
}

async function makeFilm() {
  await openEntry('视频生成');
  await page.getByLabel('添加参考图').setInputFiles('service/samples/thermos.jpg');
  await page
    .getByRole('textbox', { name: '提示词', exact: true })
    .fill('镜头从正面缓缓升起，停在俯拍位置，杯身有柔和高光。');
  await page.getByRole('button', { name: '立即生成视频' }).click();
  // One film is one row, so no nth is needed.
  await page.getByRole('main').getByRole('listitem').filter({ hasText: '生成完成' }).waitFor();
}

/** No entry leads to batches, only a link. */
async function bringProducts() {
  // Goes on in the session of the earlier scenes, so it needs no sign-in of its own.
  await launchAgain('plrn://navigate?page=batch');
  const photos = ['thermos-white', 'shoe-white', 'lamp-white'].map((name) => `service/samples/${name}.jpg`);
  await page.getByLabel('上传多少个商品就创建多少条线路').setInputFiles(photos);
}

function pageOf(entry) {
  return pageAfter(() => openEntry(entry));
}

/** Undefined while the page can't be used yet. */
async function pageAfter(open) {
  // The size is set only after the page is open, as the sign-in scene leaves the window at 600 by
  // 740. The pause then covers both the reading and the new layout.
  await open();
  await setWindow(picture.width, picture.height);
  await page.waitForTimeout(settled);
  // Only visible text counts, because a page that is open but hidden may hold the same words.
  const isClosed = await page.getByText('该功能待开放').filter({ visible: true }).count();
  return isClosed ? undefined : page.screenshot({ animations: 'disabled' });
}

/**
 * Drawn at 1100 by 720, the size of a page picture before scaling, with the title just above the
 * middle and the note below it.
 */
function placeholder(title) {
  const text = (y, size, words) =>
    `<text x="50%" y="${y}" font-size="${size}" text-anchor="middle" font-family="Microsoft YaHei, Noto Sans CJK SC">${words}</text>`;
  return Buffer.from(
    `<svg xmlns="http://www.w3.org/2000/svg" width="1100" height="720" fill="#696969">
      <rect width="100%" height="100%" fill="#f6f6f6"/>
      ${text('49%', 20, title)} ${text('54%', 14, '画面待补充')}
    </svg>`,
  );
}

/** Few colours are enough for a picture of the program, and make it a fifth as large. */
async function save(image, taken) {
  const file = path.join(resources, image);
  mkdirSync(path.dirname(file), { recursive: true });
  // An SVG is drawn at 72 dpi by default, so 144 gives the placeholder 2200 by 1440 pixels, just
  // the size wanted, and its text stays sharp. The sign-in picture has 1200 by 1480 and is fitted
  // in whole: it shrinks to about 1168 by 1440, with some 516 pixels of grey on either side.
  await sharp(taken, { density: 144 })
    .resize(picture.width * picture.scale, picture.height * picture.scale, { fit: 'contain', background: '#efefef' })
    .png({ palette: true, effort: 10 })
    .toFile(file);
}
