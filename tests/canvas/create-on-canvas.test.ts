/*
 * Drives the canvas page of the running program the way a seller does, and compares what the page
 * shows with what the service has recorded. The tests cover making and saving results, texts
 * changed in two places, keyboard shortcuts and edits made during an upload. All of them share one
 * service whose records are not reset: the first test expects the exact list of charges and so has
 * to run first, while the last counts from the number it finds.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import { pressElsewhere } from '../../pages/ui/second-click.fixture.ts';
import { type Service, startService } from '../../service/service.ts';
import { launchProgram } from '../program/launch.ts';
import { until } from '../program/until.ts';
import { CanvasPage } from './canvas-page.ts';

let service: Service;

beforeAll(async () => {
  service = await startService();
  service.state.taskMs = 500;
});
afterAll(() => service.stop());

test('a photo and a text become a picture and a film, paid for once, kept, and still there after a restart', async () => {
  const program = await launchProgram({ service });
  const canvas = new CanvasPage(program);
  const { page, shell } = canvas;
  await canvas.enter();
  await canvas.create('春季上新');

  await canvas.addMedia('图片', '商品原图', 'shoe-white.jpg');
  await canvas.addText('卖点文案', '米白鞋底，复古红鞋面');
  await canvas.addMedia('图片', '主图');
  await canvas.addMedia('视频', '短视频');
  await page.getByRole('button', { name: '整理视图' }).click();
  // Both sources are joined to both targets, which makes four links.
  for (const source of ['商品原图', '卖点文案']) {
    for (const target of ['主图', '短视频']) await canvas.join(source, target);
  }

  for (const [title, media] of [
    ['主图', 'img'],
    ['短视频', 'video'],
  ] as const) {
    await canvas.run(title);
    await canvas.card(title).locator(media).first().waitFor();
  }
  // This is the service's own array and not a copy, so the check after the restart also sees
  // charges made later.
  const { charges } = service.state.records;
  expect(charges.map(({ wallet, points }) => [wallet, points])).toEqual([
    ['image', 100],
    ['video', 120],
  ]);
  await page.getByRole('banner').getByText('1285.5').waitFor();

  for (const title of ['主图', '短视频']) {
    await canvas.select(title);
    await canvas.tool('下载产出').click();
    await page.getByText('已保存 1 项到本地输出目录').waitFor();
    await canvas.tool('保存到资产库').click();
    await page.getByText('已存入资产库，共 1 项').waitFor();
  }
  // The part from the underscore to the dot is cut out before comparing, so that a name like
  // 主图_x.png is read as 主图.png.
  expect(
    canvas
      .files()
      .map((name) => name.replace(/_.*\./, '.'))
      .sort(),
  ).toEqual(['主图.png', '短视频.mp4'].sort());
  const library = await page.evaluate(() => window.pelorin?.listLocalAssets?.());
  expect(library?.items.map(({ name }) => name).sort()).toEqual(['主图', '短视频'].sort());

  await canvas.leave();
  await page.getByText('4 个节点').waitFor();
  await canvas.openFromList('春季上新');
  await canvas.card('短视频').waitFor();
  // Kept to compare with the cards after the restart, which must be the same in content and order.
  const before = await canvas.cards();
  expect(before.map(({ title }) => title)).toEqual(['商品原图', '卖点文案', '主图', '短视频']);
  expect(shell.errors).toEqual([]);
  await program.closeWindow();

  const later = new CanvasPage(await launchProgram({ service, home: program.home }));
  await later.open('春季上新');
  await later.card('主图').locator('img').first().waitFor();
  expect(await later.cards()).toEqual(before);
  expect(charges).toHaveLength(2);
});

test('a text that is being typed stays when it was changed elsewhere, and does not take the place of the other', async () => {
  const canvas = new CanvasPage(await launchProgram({ service }));
  const { page } = canvas;
  await canvas.enter();
  await canvas.create('两台电脑');
  await canvas.addText('文案', '第一版');
  const text = canvas.card('文案').getByLabel('节点正文');
  await text.fill('第二版，写到一半');

  const row = service.state.records.canvases?.find(({ title }) => title === '两台电脑');
  const [card] = row?.nodes ?? [];
  if (!row || !card) throw new Error('The canvas was not kept');
  // Writes straight into the service's record, as another computer's change would end up there.
  // The revision has to rise with it, as that is what tells the page its copy is outdated.
  Object.assign(card, { title: '卖点', current_payload: { markdown: '别处写的' } });
  row.revision += 1;
  await page.mouse.wheel(0, -100);
  await page.getByText('画布已在别处更新，已为你刷新').waitFor();
  // The card is found under its new title, so the change from elsewhere was taken over, and only
  // the text being typed was left alone.
  const renamed = canvas.card('卖点').getByLabel('节点正文');
  expect(await renamed.inputValue()).toBe('第二版，写到一半');
  await renamed.press('Escape');
  await page.getByText('这段文字已在别处更新').waitFor();
  // Neither text replaces the other: the service keeps the one from elsewhere and the field keeps
  // the draft.
  expect([card.current_payload?.markdown, await renamed.inputValue()]).toEqual(['别处写的', '第二版，写到一半']);

  await canvas.leave();
  await canvas.openFromList('两台电脑');
  await expect.poll(() => renamed.inputValue()).toBe('第二版，写到一半');
});

test('keys that delete and undo act on the canvas only where it can be seen', async () => {
  const canvas = new CanvasPage(await launchProgram({ service }));
  const { page, shell } = canvas;
  await canvas.enter();
  await canvas.create('快捷键');
  await canvas.addText('文案', '薄荷绿背景');
  await canvas.addMedia('图片', '主图');
  await page.getByRole('button', { name: '整理视图' }).click();
  await canvas.join('文案', '主图');
  await canvas.select('主图');
  const press = async () => {
    for (const key of ['Delete', 'Backspace', 'Control+z']) await page.keyboard.press(key);
  };
  // Counts cards and links in the service's record and not on the page, so a deletion that was
  // only hidden from view would not pass for one that never happened.
  const kept = () => {
    const row = service.state.records.canvases?.find(({ title }) => title === '快捷键');
    return [row?.nodes.length, row?.edges.length];
  };

  await page.getByRole('button', { name: '充值中心' }).click();
  await shell.heading().waitFor();
  // Without focus in the page the keys would go nowhere, and the check that nothing was deleted
  // would prove nothing.
  await shell.untilPageHasFocus();
  await press();
  await shell.navigation().getByRole('button', { name: '创作画布', exact: true }).click();
  await canvas.card('主图').waitFor();
  expect(kept()).toEqual([2, 1]);

  await canvas.select('主图');
  await page.keyboard.press('Delete');
  // The link goes with the card it led to, which leaves one card and no links.
  await expect.poll(kept).toEqual([1, 0]);
});

test('while his own photo is on its way, the seller still decides what is paid for', async () => {
  const canvas = new CanvasPage(await launchProgram({ service }));
  const { page } = canvas;
  const { charges, tasks, canvases } = service.state.records;
  const charged = charges.length;
  const says = (text: string) => page.getByRole('alert').getByText(text).waitFor();
  async function run(): Promise<void> {
    await page.evaluate(pressElsewhere);
    await canvas.tool('运行').click();
  }
  /** What is done once the photo lies with the service and the program doesn't know yet. */
  async function runAnd(work: () => Promise<unknown>): Promise<void> {
    // The service has the photo but its reply is held. The list is empty once the request has
    // arrived, so the work falls between the end of the upload and the moment the program learns
    // of it.
    service.faults.order({ path: 'upload/complete', kind: 'hold-reply' });
    await run();
    await until(() => service.faults.list().length === 0);
    await work();
    service.faults.release();
  }
  await canvas.enter();
  await canvas.create('自己的照片');
  for (const title of ['主图', '海报']) await canvas.addMedia('图片', title);
  await page.getByRole('button', { name: '整理视图' }).click();

  await canvas.instruct('主图', '薄荷绿纸背景', 'shoe-white.jpg');
  await runAnd(() => page.getByRole('button', { name: '移除shoe-white.jpg' }).click());
  await says('使用的素材、文字或连线刚有改动，尚未生成，请确认后再生成');
  expect(charges).toHaveLength(charged);
  await run();
  await canvas.card('主图').locator('img').first().waitFor();
  // The photo was removed before the second run, so the task that is paid for must not carry it.
  expect(tasks.at(-1)?.body.references).toEqual([]);

  await canvas.instruct('海报', '换成晨光', 'shoe-white.jpg');
  service.faults.order({ path: '/edges', method: 'POST', kind: 'drop-reply' });
  await run();
  await says('参考图关联失败，尚未生成');
  await run();
  await canvas.card('海报').locator('img').first().waitFor();
  // The link may have been made although its reply was lost, yet the second run sends exactly one
  // reference. The two charges are one for 主图 and one for 海报.
  expect([charges.length - charged, tasks.at(-1)?.body.references]).toEqual([2, [expect.any(String)]]);

  await canvas.leave();
  await canvas.create('多余的卡片');
  await canvas.addMedia('图片', '多余');
  await canvas.instruct('多余', '换成晚霞', 'shoe-white.jpg');
  // Undo is pressed until the card is out of sight while its upload is still held; the release
  // must then not lead to a paid run.
  await runAnd(async () => {
    await canvas.unselect();
    while (await canvas.card('多余').isVisible()) await page.keyboard.press('Control+z');
  });
  await canvas.addText('文案', '薄荷绿背景');
  expect([charges.length - charged, canvases?.at(-1)?.nodes.map(({ title }) => title)]).toEqual([2, ['多余', '文案']]);
});
