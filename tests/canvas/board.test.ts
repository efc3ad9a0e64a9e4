/*
 * Works one canvas with mouse and keyboard and compares the board with what the service has
 * stored. The service, the program and the canvas are shared by all tests, so moved cards, new
 * names and added cards stay for the tests that follow, and the order of the tests matters.
 * Expected values are therefore often read at the start of a test. Changes reach the service after
 * the gesture, which is why most of them are polled for. Held replies open the gap in which a card
 * shows before the service has answered.
 */
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { type Service, startService } from '../../service/service.ts';
import { launchProgram, type RunningProgram } from '../program/launch.ts';
import { CanvasPage } from './canvas-page.ts';
import { putShoeCanvas } from './canvas-rows.ts';

let service: Service;
let program: RunningProgram;
let canvas: CanvasPage;

beforeAll(async () => {
  service = await startService();
  // The canvas has to be in the service before the program opens it by its title.
  putShoeCanvas(service);
  program = await launchProgram({ service });
  canvas = new CanvasPage(program);
  await canvas.open('春季帆布鞋上新');
});

afterAll(async () => {
  await program.closeWindow();
  await service.stop();
});

// Sets the zoom back, as some tests enlarge the board. At the reset zoom a pixel on the screen is
// one unit on the board, which the sizes expected below depend on.
beforeEach(() => canvas.page.getByRole('button', { name: '重置' }).click());

/** As the service holds it. */
const stored = () => {
  // This is the service's own row and no copy, so a test can also write to it.
  const [row] = service.state.records.canvases ?? [];
  if (!row) throw new Error('The service has no canvas');
  return row;
};
const storedCard = (id: string) => stored().nodes.find((node) => node.id === id);

/**
 * Both arguments are in screen pixels, and `by` is a distance from the start, not a target. The
 * stop halfway gives the page a movement before the pointer reaches its end.
 */
async function drag(from: { x: number; y: number }, by: { x: number; y: number }): Promise<void> {
  const { mouse } = canvas.page;
  await mouse.move(from.x, from.y);
  await mouse.down();
  await mouse.move(from.x + by.x / 2, from.y + by.y / 2);
  await mouse.move(from.x + by.x, from.y + by.y);
  await mouse.up();
}

test('a card is dragged alone, at every zoom, and the service knows its place', async () => {
  await canvas.page.getByRole('button', { name: '放大' }).click();
  const { x, y } = await canvas.placeOf('商品原图');
  await drag({ x: x + 100, y: y + 60 }, { x: 36, y: -24 });
  // One press enlarges to 120%, so 36 by -24 pixels on the screen are 30 by -20 on the board.
  await expect.poll(() => storedCard('photo')?.position).toEqual({ x: 142, y: 374 });
  expect(storedCard('mint')?.position).toEqual({ x: 430, y: 156 });
});

test('a card that shows a picture keeps its shape when it grows', async () => {
  await canvas.card('主图 琥珀').click({ position: { x: 60, y: 60 } });
  const { x, y, width, height } = await canvas.placeOf('主图 琥珀');
  // The pointer goes 60 to the right but only 10 down. The width leads and the height follows it,
  // so the card ends as a square of 300.
  await drag({ x: x + width, y: y + height }, { x: 60, y: 10 });
  await expect.poll(() => storedCard('amber')?.size).toEqual({ width: 300, height: 300 });
});

/** The card that the service still makes. */
const unnamed = () => canvas.page.locator('[data-canvas-node-shell-id^=optimistic]');

/** The copy shows, and the service's answer to it is on its way until `arrive`. */
async function copyUnderWay(title: string): Promise<{ arrive: () => Promise<void> }> {
  // Ordered before the copy is asked for, or the reply could get through first.
  service.faults.order({ path: 'nodes/duplicate', kind: 'hold-reply' });
  await canvas.select(title);
  await canvas.tool('复制节点').click();
  await unnamed().waitFor();
  return {
    async arrive() {
      service.faults.release();
      // The provisional element disappears once the card has the service's id. After that, the
      // test's next key or movement meets the final card.
      await unnamed().waitFor({ state: 'detached' });
    },
  };
}

test('a copy is named and written for while the service still makes it, and runs once with that text', async () => {
  const { keyboard } = canvas.page;
  const copy = await copyUnderWay('主图 薄荷绿');
  await canvas.card('主图 薄荷绿 副本').getByText('主图 薄荷绿 副本').dblclick();
  await keyboard.type('主图 白');
  await keyboard.press('Enter');
  const instruction = canvas.page.getByPlaceholder('请输入您的指令').last();
  // The copy brings its original's instruction along; selecting it lets the typing replace it.
  await instruction.selectText();
  await keyboard.type('白瓷砖背景，左');
  await copy.arrive();
  // Removes the 左 typed before the answer came, and 右侧柔光 follows in its place. This works only if
  // focus and caret survive the change of the card's id.
  await keyboard.press('Backspace');
  await keyboard.type('右侧柔光');
  expect(await instruction.inputValue()).toBe('白瓷砖背景，右侧柔光');

  await canvas.run('主图 白');
  // Counts from the start of the file, so no earlier test may generate anything.
  await expect.poll(() => service.state.records.charges.length).toBe(1);
  expect(stored().nodes.at(-1)).toMatchObject({ title: '主图 白', editor_state: { message: '白瓷砖背景，右侧柔光' } });
});

test('a copy that the service has just made stays at the pointer, and keeps the shape of its picture', async () => {
  const { mouse } = canvas.page;
  const title = '主图 琥珀 副本';
  const copy = await copyUnderWay('主图 琥珀');
  const { x, y } = await canvas.placeOf(title);
  await mouse.move(x + 100, y + 100);
  await mouse.down();
  await mouse.move(x + 120, y + 120);
  // The answer arrives in the middle of the drag, with the mouse button still down.
  await copy.arrive();
  await mouse.move(x + 90, y + 260);
  await mouse.up();
  const moved = await canvas.placeOf(title);
  // The card was gripped at 100, 100 and let go at 90, 260, so it has moved by -10 and 160. The
  // movement before the answer must be neither lost nor counted twice.
  expect(moved).toMatchObject({ x: x - 10, y: y + 160 });

  await drag({ x: moved.x + moved.width, y: moved.y + moved.height }, { x: 60, y: 10 });
  const side = moved.width + 60;
  await expect.poll(() => stored().nodes.at(-1)).toMatchObject({ title, size: { width: side, height: side } });
});

test('a line joins the card under the pointer, and is gone after a double click on it', async () => {
  const before = stored().edges.length;
  const from = await canvas.placeOf('商品原图');
  const to = await canvas.placeOf('海报 蓝');
  // Lines start at the middle of a card's right edge.
  const port = { x: from.x + from.width, y: from.y + from.height / 2 };
  await drag(port, { x: to.x + 60 - port.x, y: to.y + 50 - port.y });
  await expect.poll(() => stored().edges.at(-1)).toMatchObject({ source_node_id: 'photo', target_node_id: 'blue' });

  const line = canvas.page.locator(`[data-edge-id="${stored().edges.at(-1)?.id}"] path`).first();
  // The event goes straight to the path, so the test need not hit a thin curve with the pointer.
  await line.dispatchEvent('dblclick');
  await expect.poll(() => stored().edges.length).toBe(before);
});

test('a line dropped on the empty board asks for a new card and joins it', async () => {
  const { x, y, width, height } = await canvas.placeOf('卖点文案');
  // Let go 420 pixels below the port, where no card lies, so the menu opens.
  await drag({ x: x + width, y: y + height / 2 }, { x: 20, y: 420 });
  await canvas.page.getByRole('menuitem', { name: '文本' }).click();
  await expect.poll(() => stored().nodes.at(-1)?.title).toBe('文本节点');
  await expect.poll(() => stored().edges.at(-1)?.target_node_id).toBe(stored().nodes.at(-1)?.id);
});

test('the keyboard selects a card and writes at once where an instruction is asked for', async () => {
  const { page } = canvas;
  await canvas.unselect();
  await canvas.card('海报 蓝').press('Enter');
  await page.getByRole('button', { name: '直接生成图片' }).press('Enter');
  await page.keyboard.type('蓝纸背景吧');
  // Takes the surplus 吧 off the text. Were the focus still on the card, the key would act on the
  // board, so the card is checked for as well.
  await page.keyboard.press('Backspace');
  expect(await page.getByPlaceholder('图片生成').inputValue()).toBe('蓝纸背景');
  expect(storedCard('blue')).toBeDefined();
});

test('Escape ends what the pointer is doing', async () => {
  const before = stored().edges.length;
  const from = await canvas.placeOf('卖点文案');
  const to = await canvas.placeOf('海报 蓝');
  const { mouse, keyboard } = canvas.page;
  await mouse.move(from.x + from.width, from.y + from.height / 2);
  await mouse.down();
  await mouse.move(to.x + 60, to.y + 60, { steps: 3 });
  // Pressed while the button is down over the poster. Letting go afterwards would otherwise join
  // the two cards.
  await keyboard.press('Escape');
  await mouse.up();
  expect(await canvas.page.getByRole('menu').count()).toBe(0);

  // The next drag would wait for an earlier request, and so tells that there was none.
  await drag({ x: to.x + 20, y: to.y + 20 }, { x: 0, y: 40 });
  await expect.poll(() => storedCard('blue')?.position).toEqual({ x: 1128, y: 172 });
  expect(stored().edges).toHaveLength(before);
});

test('a rectangle selects the cards that it touches, and all of them become a group', async () => {
  const amber = await canvas.placeOf('主图 琥珀');
  const film = await canvas.placeOf('上脚短视频');
  // The rectangle runs from 30 left to 30 right of the first card's left edge, and from 20 above
  // its bottom to 20 below the second card's top. It touches both and encloses neither.
  const from = { x: amber.x - 30, y: amber.y + amber.height - 20 };
  await drag(from, { x: 60, y: film.y + 20 - from.y });
  await canvas.page.getByRole('button', { name: '设为分组' }).click();
  await expect.poll(() => stored().groups.map(({ node_ids }) => node_ids)).toEqual([['amber', 'film']]);
});

test('a double click on a name changes it, also where the tools of the card appear over it', async () => {
  const { page } = canvas;
  const { x, y } = await canvas.placeOf('卖点文案');
  // Brings the card's top edge to 126 pixels from the top of the window, gripping it by the name
  // above it.
  await drag({ x: x + 8, y: y - 16 }, { x: 0, y: 126 - y });
  await canvas.unselect();
  const box = await canvas.card('卖点文案').getByText('卖点文案').boundingBox();
  if (!box) throw new Error('The name does not show');
  await page.mouse.dblclick(box.x + 10, box.y + box.height / 2, { delay: 20 });
  // The press waits for the title field, so the test fails here if the double click has not opened
  // it.
  await page.getByLabel('节点标题').press('Escape');
});

test('keys pressed while a name is typed leave the cards alone', async () => {
  const count = stored().nodes.length;
  await canvas.card('海报 蓝').getByText('海报 蓝').dblclick();
  await canvas.page.keyboard.press('Backspace');
  await canvas.page.keyboard.type('海报 深蓝');
  await canvas.page.keyboard.press('Enter');
  await expect.poll(() => storedCard('blue')?.title).toBe('海报 深蓝');
  expect(stored().nodes).toHaveLength(count);
});

test('a canvas that could not be read is asked for again, and shows as it was left', async () => {
  const { page } = canvas;
  await page.getByRole('button', { name: '放大' }).click();
  await canvas.leave();
  service.faults.order({ path: 'canvas/canvas-', method: 'GET', kind: 'refuse', status: 500, body: {}, times: 2 });
  await canvas.openFromList('春季帆布鞋上新');
  await page.getByRole('button', { name: '重新加载' }).click();
  await canvas.card('商品原图').waitFor();
  // One enlargement was made before leaving, and the zoom outlives both the leaving and the failed
  // reading.
  await page.getByText('120%').waitFor();
});

test('the board stays where it is when a card outside of the window takes the focus', async () => {
  for (let step = 0; step < 4; step += 1) await canvas.page.getByRole('button', { name: '放大' }).click();
  const before = await canvas.placeOf('商品原图');
  // Found by a part of its name, since an earlier test has renamed the blue poster.
  const poster = canvas.page.getByRole('article', { name: '海报' });
  // A browser scrolls a focused element into view, which would shift the board under the cards.
  await poster.getByRole('button', { name: '从本地上传' }).first().focus();
  expect(await canvas.placeOf('商品原图')).toEqual(before);
});

test('a photo that is added while a card with a picture is selected gets a card of its own', async () => {
  const before = storedCard('amber')?.current_payload;
  await canvas.select('主图 琥珀');
  await canvas.insertMedia('本地上传', 'shoe-white.jpg');
  await expect.poll(() => stored().nodes.at(-1)?.current_payload?.file_name).toBe('shoe-white.jpg');
  expect(storedCard('amber')?.current_payload).toEqual(before);
});

test('whoever adds a text card writes in it at once, whatever he wrote in before', async () => {
  const { page } = canvas;
  // Puts the focus into the canvas's name first. If the new card did not take it over, the typed
  // words would end up in the title, which is compared at the end.
  await page.getByLabel('画布名称').click();
  service.faults.order({ path: '/nodes', method: 'POST', kind: 'hold-reply' });
  await canvas.insert('文本');
  await page.keyboard.type('米白鞋底，');
  service.faults.release();
  await unnamed().waitFor({ state: 'detached' });
  await page.keyboard.press('Backspace');
  await page.keyboard.press('Escape');
  await expect.poll(() => stored().nodes.at(-1)?.current_payload?.text).toBe('米白鞋底');
  expect(stored().title).toBe('春季帆布鞋上新');
});

test('a group stays as it is when the board is tidied, also before the service has named it', async () => {
  const { page } = canvas;
  // The distance from one card to the other, which stays the same when both move together.
  const inGroup = () => {
    const [amber, film] = ['amber', 'film'].map((id) => storedCard(id)?.position);
    return [Number(film?.x) - Number(amber?.x), Number(film?.y) - Number(amber?.y)];
  };
  const [before, shape] = [storedCard('amber')?.position, inGroup()];
  await canvas.leave();
  // Written while the canvas is closed, so that the program meets the group on its next reading.
  stored().groups = [{ id: 'both', title: '琥珀', node_ids: ['amber', 'film'] }];
  // The board is tidied while the answer about its groups is still held back.
  service.faults.order({ path: '/groups', method: 'GET', kind: 'hold-reply' });
  await canvas.openFromList('春季帆布鞋上新');
  await page.getByRole('button', { name: '自动整理卡片' }).click();
  // Waits for a real move; comparing earlier would only measure the old places.
  await expect.poll(() => storedCard('amber')?.position).not.toEqual(before);
  service.faults.release();
  expect(inGroup()).toEqual(shape);
  await page.getByRole('button', { name: '还原' }).click();
});

test('the board is tidied right after typing, and the text is kept', async () => {
  const { page } = canvas;
  await canvas.card('卖点文案').getByLabel('节点正文').fill('米白鞋底，防滑');
  await page.getByRole('button', { name: '自动整理卡片' }).click();
  await page.getByText('是否保留此次整理结果？').waitFor();
  // Read without polling: by the time the question shows, the service must already have the text.
  expect(storedCard('text')?.current_payload?.text).toBe('米白鞋底，防滑');
});

test('words that wait for an empty card show at once, and the keys stay those of the board', async () => {
  const { page } = canvas;
  const sources = page.getByRole('region', { name: '添加素材' });
  const words = page.getByPlaceholder('请描述你希望如何调整上游产出');
  // Selecting the card afresh shows what it offers from what was kept, not from the field that was
  // open.
  const comeBack = async () => {
    await canvas.unselect();
    await canvas.select('背包');
  };
  await canvas.leave();
  await canvas.create('秋季上新');
  await canvas.addText('卖点', '蓝色背包');
  await canvas.addMedia('图片', '背包');
  await page.getByRole('button', { name: '整理视图' }).click();
  await canvas.join('卖点', '背包');
  await comeBack();
  await sources.waitFor();
  await canvas.instruct('背包', '红色帆布鞋');
  await comeBack();
  // Read at once, without waiting, so a short appearance of the media choice would be caught.
  expect([await words.inputValue(), await sources.count()]).toEqual(['红色帆布鞋', 0]);

  await words.fill('');
  // Emptying the field must not swap it for the media choice while the seller is still in it.
  expect([await words.isVisible(), await sources.count()]).toEqual([true, 0]);
  await comeBack();
  await canvas.instruct('背包', '放在木桌上');
  await comeBack();
  await words.waitFor();
  // After the card is selected again the focus is not in the field, so the key deletes the card
  // and not its words.
  await page.keyboard.press('Delete');
  await expect.poll(() => canvas.card('背包').count()).toBe(0);
});
