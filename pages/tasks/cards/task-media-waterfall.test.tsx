/*
 * Runs the result wall in a real browser and follows tasks from the store to their cards and back.
 * Each test writes records with store, draws the page with show, presses what a seller would
 * press, and then looks at the card, the store or the calls to the host. The host is a stubbed
 * bridge shared by the tests, and the account is begun anew before each one. Where a test needs
 * pictures that are there at once, it puts them into sessionStorage under the task and account,
 * before the record is stored or patched.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { beginAccountScope } from '../../core/base/account-scope.ts';
import type { StoredGenerationTask } from '../../core/base/stored-generation-task.ts';
import { rememberOutputDir } from '../../core/tasks/output-folders.ts';
import { savingHost } from '../../core/tasks/saving/saving-host.fixture.ts';
import { legacySliceSpec } from '../../core/tasks/slicing/slice-spec.ts';
import { storedTask } from '../../core/tasks/store/stored-task.fixture.ts';
import {
  closeGenerationTask,
  droppedGenerationTasks,
  loadGenerationTasks,
  patchGenerationTask,
  upsertGenerationTask,
} from '../../core/tasks/store/task-store.ts';
import { Layer } from '../../ui/index.ts';
import { render } from '../../ui/render.fixture.ts';
import { pressElsewhere } from '../../ui/second-click.fixture.ts';
import { TaskMediaWaterfall } from './task-media-waterfall.tsx';

/** Real pictures that the page can show. */
const picture = (colour: string): string => {
  // A data address needs no network, and different colours give different addresses, so a test can
  // tell which picture is shown.
  const canvas = Object.assign(document.createElement('canvas'), { width: 4, height: 4 });
  const context = canvas.getContext('2d');
  if (context) context.fillStyle = colour;
  context?.fillRect(0, 0, 4, 4);
  return canvas.toDataURL();
};

/**
 * By default selectDirectory answers '', as when no folder is chosen, which ends saving a task
 * whose save has failed. A test that wants such a save to go through gives a folder for one call.
 */
const bridge = {
  selectDirectory: vi.fn(async (_folder?: string) => ''),
  openPath: vi.fn(async (_path: string) => undefined),
  showMediaContextMenu: vi.fn(async () => undefined),
  ...savingHost(),
};

beforeEach(() => {
  // The cache keys in these tests end in actor-7, which fits this account. With another one the
  // cards wouldn't find their pictures.
  beginAccountScope({ actor_user_id: 7 });
  vi.stubGlobal('pelorin', bridge);
});
afterEach(() => {
  vi.unstubAllGlobals();
  // The bridge lives as long as the module, so without this the expectations about calls would
  // also count those of earlier tests.
  vi.clearAllMocks();
});

/**
 * Asking the service is refused, so a picture that gets saved here comes from the record or from
 * the slicing of the host.
 */
const service = { queryTask: () => Promise.reject(new Error('The service can not be asked.')) };

/**
 * Every record is task-1 unless a test gives another id, so storing twice without an id would
 * concern the same task.
 */
const store = (changes: Partial<StoredGenerationTask>) =>
  upsertGenerationTask(storedTask({ id: 'task-1', ...changes }));

/**
 * The handlers come last and may replace the page and everything else above. Calling it again
 * draws the wall with new handlers, which the test of a locked page relies on.
 */
function show(handlers = {}) {
  render(
    <Layer>
      <TaskMediaWaterfall apiClient={service} businessMode="domestic" page="multi_image" {...handlers} />
    </Layer>,
  );
}

const card = (text: string) => page.getByRole('listitem').filter({ hasText: text });

test('a card follows its task from the first step to the picture', async () => {
  show();
  await expect.element(page.getByText('暂无任务')).toBeVisible();

  store({ status: '生成中', taskId: 'abc123456', selectedClientModel: 'image_gpt' });
  // The card is found by the code it shows, which keeps the last six characters of the id:
  // abc123456 becomes 123456. It remains the same card when the status changes.
  const running = card('任务尾号 123456');
  await expect.element(running.getByRole('progressbar')).toBeVisible();
  // Count, model and cost stand in one paragraph, so their texts run together. Until points are
  // charged, the cost is a sentence and not a number.
  await expect.element(running).toHaveTextContent('1 张Ombrix3.0最终扣点以服务端确认为准');
  // A running task can't be closed. The button comes once the task is finished, and is pressed
  // below.
  await expect.element(running.getByRole('button', { name: '关闭任务卡片' })).not.toBeInTheDocument();

  // Stored records keep no pictures inside their own address, so the page's cache stands for the saved file.
  sessionStorage.setItem('plrn.result.images.task-1:account:actor-7', JSON.stringify([picture('red')]));
  patchGenerationTask('task-1', { status: '已完成', chargedPoints: '0.5' });
  await expect.element(running.getByRole('button', { name: '图片生成结果' })).toBeVisible();
  await expect.element(running).toHaveTextContent('0.5');

  await running.getByRole('button', { name: '关闭任务卡片' }).click();
  await expect.element(page.getByText('暂无任务')).toBeVisible();
  expect(loadGenerationTasks()).toEqual([]);
});

test('a card that still stands there after the weekend is closed like any other: nobody remembers its pictures', async () => {
  for (const title of ['杯', '壶']) {
    store({ id: title, title, status: '已完成', createdAt: new Date().toISOString() });
  }
  show();
  await expect.element(card('壶')).toBeVisible();
  // The records age after the page has drawn them, so the cards still stand there. The pattern
  // takes four digits that follow a key ending in At, which lowers the year in createdAt and
  // updatedAt by one and leaves ids and titles as they are.
  for (const [key, text] of Object.entries(localStorage)) {
    localStorage.setItem(
      key,
      text.replaceAll(/(?<=At":")\d{4}/g, (year: string) => String(Number(year) - 1)),
    );
  }
  await card('杯').getByRole('button', { name: '关闭任务卡片' }).click();
  await expect.element(page.getByText('暂无任务')).toBeVisible();
  // Both cards go, but for different reasons: 杯 was closed by hand, so just 壶 counts as dropped.
  expect(droppedGenerationTasks().map(({ id }) => id)).toEqual(['壶']);
});

test('what is still being made, or only waits to be saved, keeps its card beside thirty newer ones, also once it is there', async () => {
  // Minutes count up towards now: 1 lies 59 minutes back and 34 lies 26 minutes back. The two open
  // tasks are therefore the oldest of all.
  const at = (minute: number) => {
    const createdAt = new Date(Date.now() - (60 - minute) * 60_000).toISOString();
    return { createdAt, updatedAt: createdAt };
  };
  const resultImages = ['https://img.example/1.png'];
  store({
    ...at(1),
    id: 'unsaved',
    title: '杯',
    taskId: 't1',
    generationRoute: 'v2',
    status: '保存失败',
    resultImages,
  });
  store({ ...at(2), id: 'running', title: '壶', taskId: 't2', generationRoute: 'v2', status: '生成中' });
  // Minutes 3 to 34 make 32 settled tasks, 34 records with the two open ones. The 32 cards
  // expected below are thirty settled ones and those two.
  for (let minute = 3; minute < 35; minute++) store({ ...at(minute), id: `settled-${minute}`, status: '已完成' });
  show();
  const cards = () => page.getByRole('listitem').elements().length;
  await expect.element(card('杯')).toBeVisible();
  await expect.element(card('壶')).toBeVisible();
  expect(cards()).toBe(32);

  patchGenerationTask('running', { status: '已完成' });
  // The save of 杯 has failed, so pressing asks for a folder first. Without this answer nothing
  // would be saved.
  bridge.selectDirectory.mockResolvedValueOnce('E:\\other');
  await card('杯').getByRole('button', { name: '重新保存' }).click();
  await expect.element(card('杯')).toHaveTextContent('已自动保存 1 个结果');
  await expect.element(card('壶')).toHaveTextContent('生成完成');
  // Now both are settled and older than the rest, and yet their cards stay while the page is open.
  expect(cards()).toBe(32);
});

test('a double click closes one card, and not the next that comes to its place', async () => {
  for (const id of ['first', 'second', 'third']) store({ id, status: '已完成' });
  show();
  const left = () => loadGenerationTasks().length;
  // After the first click the next card moves up under the pointer, and the second click lands
  // there. Two tasks must be left, not one.
  await page.getByRole('button', { name: '关闭任务卡片' }).first().dblClick();
  await expect.element(page.getByRole('listitem').nth(1)).toBeVisible();
  expect(left()).toBe(2);
  // A click of its own is heard again, so it is the double click that is held back and not the
  // button.
  await page.getByRole('button', { name: '关闭任务卡片' }).first().click();
  expect(left()).toBe(1);
});

test('results are looked at one by one, and the focus comes back', async () => {
  const images = [picture('red'), picture('blue')];
  sessionStorage.setItem('plrn.result.images.task-1:account:actor-7', JSON.stringify(images));
  store({ status: '已完成' });
  const onRestore = vi.fn();
  show({ onRestore });

  const look = card('生成完成').getByRole('button', { name: '查看' });
  await look.click();
  // The page gets the task together with the pictures, and the dialog opens at the same press.
  expect(onRestore).toHaveBeenCalledWith(expect.objectContaining({ id: 'task-1' }), images);
  await expect.element(page.getByRole('dialog', { name: '生成结果预览' })).toHaveTextContent('图片生成 · 1 / 2');
  await page.getByRole('button', { name: '下一张' }).click();
  await expect.element(page.getByRole('img', { name: '图片生成 第 2 张' })).toHaveAttribute('src', images[1]);
  await userEvent.keyboard('{Escape}');
  // The dialog took the focus. Whoever works by keyboard goes on at the button that opened it.
  await expect.element(look).toHaveFocus();
});

test('what was written for a task is copied whole from its card, which only begins it, and opens nothing', async () => {
  const prompt = '镜头一：清晨的厨房，保温杯放在窗台上，热气慢慢升起来\n镜头二：人物拿起杯子微笑';
  // The prompt of the order has two lines. The card shows it on one, and the copy must still have
  // the line break.
  const regenerateRequest = { submitMethod: 'generation-v2', payload: { prompt } } as const;
  store({ status: '已完成', details: { photo: '保温杯.jpg' }, regenerateRequest });
  const onRestore = vi.fn();
  show({ onRestore });
  const words = page.getByText('镜头一');
  await expect.element(words).toBeVisible();
  // Less than 20 pixels is room for a single line, so the text is cut on the card and the
  // selection below has to hold more than can be seen.
  expect(words.element().getBoundingClientRect().height).toBeLessThan(20);
  // The drag covers 58 pixels at the beginning of the words and still has to select the whole
  // prompt.
  await userEvent.dragAndDrop(words, words, { sourcePosition: { x: 2, y: 8 }, targetPosition: { x: 60, y: 8 } });
  expect(String(getSelection())).toBe(prompt);
  expect(onRestore).not.toHaveBeenCalled();
  await expect.element(page.getByRole('dialog')).not.toBeInTheDocument();
});

test('a press on a picture in passing opens it; making it anew takes a pointer that rests there', async () => {
  sessionStorage.setItem('plrn.result.images.task-1:account:actor-7', JSON.stringify([picture('red')]));
  store({ status: '已完成' });
  const onRegenerate = vi.fn();
  show({ onRegenerate });
  const again = page.getByRole('button', { name: '重新生成' });
  // The pointer may still rest where the test before has left it, and a card under it would show
  // its buttons already.
  await userEvent.hover(document.documentElement, { position: { x: 1000, y: 600 } });
  // However slow this machine is, the pointer hasn't rested there yet.
  const tools = (await again.findElement()).parentElement as HTMLElement;
  // Holds the appearing of the buttons back for ten minutes, so the click surely comes before they
  // are there. The forced click skips the wait for a button that is ready, and has to open the
  // picture instead.
  tools.style.transitionDelay = '600s';
  await again.click({ force: true });
  await expect.element(page.getByRole('dialog', { name: '生成结果预览' })).toBeVisible();
  tools.style.transitionDelay = '';
  await userEvent.keyboard('{Escape}');
  await expect.element(page.getByRole('dialog')).not.toBeInTheDocument();
  expect(onRegenerate).not.toHaveBeenCalled();
  pressElsewhere();
  await page.getByRole('listitem').hover();
  await again.hover();
  await again.click();
  expect(onRegenerate).toHaveBeenCalledOnce();
});

test('a double click on 重新生成 orders once, and presses nothing else while the page is locked', async () => {
  sessionStorage.setItem('plrn.result.images.task-1:account:actor-7', JSON.stringify([picture('red')]));
  store({ status: '已完成' });
  // The first click locks the page from within the handler, so the second click of the same double
  // one meets the locked button.
  const onRegenerate = vi.fn(() => show({ onRegenerate, isRegenerateLocked: true }));
  show({ onRegenerate });
  const again = page.getByRole('button', { name: '重新生成' });
  await page.getByRole('listitem').hover();
  await again.hover();
  await again.dblClick();
  await expect.element(again).toBeDisabled();
  expect(onRegenerate).toHaveBeenCalledOnce();
  // A disabled button must not let the second click through to the picture beneath it, which would
  // open the dialog.
  await expect.element(page.getByRole('dialog')).not.toBeInTheDocument();
});

test('what fails again is tried once more by a hand that rests, though its card is a new one; what comes there later isn’t', async () => {
  const first = page.getByRole('listitem').first();
  const ordered: unknown[] = [];
  // A higher place is a second newer, and the newest card stands first. So 红裙 1 comes before 蓝裤 0.
  const order = (thing: string, place: number) =>
    store({
      id: `${thing}-${place}`,
      title: `${thing} ${place}`,
      status: '生成失败',
      createdAt: new Date(Date.now() + place * 1000).toISOString(),
      details: { orderedThing: thing },
    });
  // Does what a page does when an order fails again: the old card goes and a new one for the same
  // thing takes its place. After the first press ordered has one entry, so the next is 红裙 2.
  const onRegenerate = ({ id, details: { orderedThing = '' } = {} }: StoredGenerationTask) => {
    ordered.push(orderedThing);
    closeGenerationTask(id);
    order(orderedThing, ordered.length + 1);
  };
  order('蓝裤', 0);
  order('红裙', 1);
  show({ onRegenerate });
  for (const [minute, shown] of ['红裙 1', '红裙 2', '红裙 3', '蓝裤 0'].entries()) {
    await expect.element(first).toHaveTextContent(shown);
    // Clicks are made by hand so that place and time are known. All have the same coordinates, as
    // from a hand that doesn't move.
    const click = new PointerEvent('click', { bubbles: true, detail: 1, clientX: 9, clientY: 9 });
    // The time of an event is read-only and has to be defined over. The clicks lie a minute apart,
    // so none is the second half of a double click.
    Object.defineProperty(click, 'timeStamp', { value: (minute + 1) * 60_000 });
    first.getByRole('button', { name: '重新生成' }).element().dispatchEvent(click);
    // The third press has brought 红裙 4. Closing it lets 蓝裤 0 move up under the resting hand, and
    // the fourth click there must order nothing.
    if (shown === '红裙 3') closeGenerationTask('红裙-4');
  }
  expect(ordered).toEqual(['红裙', '红裙', '红裙']);
});

test('a task without pictures is taken up by the page, and nothing opens', async () => {
  store({ status: '生成失败', message: '内容安全审核未通过，请调整素材或描述后重试' });
  const onRestore = vi.fn();
  show({ onRestore });
  await expect.element(card('内容安全审核未通过')).toBeVisible();
  await page.getByRole('button', { name: '查看' }).click();
  // There are no pictures to look at, but the page can still take up what was ordered.
  expect(onRestore).toHaveBeenCalledOnce();
  await expect.element(page.getByRole('dialog')).not.toBeInTheDocument();
});

test('a failed save asks for a folder first, and then has its files', async () => {
  // The page keeps its own one, below which the task has another.
  rememberOutputDir('multi_image', 'domestic', 'D:\\');
  const address = 'https://img.example/1.png';
  const task = { taskId: 't1', generationRoute: 'v2', resultImages: [address] } as const;
  store({ ...task, status: '保存失败', message: '磁盘空间不足' });
  show();
  // Its actions stand there without a pointer over the card.
  const resave = page.getByRole('button', { name: '重新保存' });
  await expect.element(resave).toBeVisible();
  await resave.click();
  // The dialog begins at the folder of the task, D:\out, and not at the remembered D:\. It answers
  // '' this time, so nothing is saved and the card waits for the next press.
  await expect.poll(() => bridge.selectDirectory).toHaveBeenCalledWith('D:\\out');
  expect(bridge.saveGeneratedImages).not.toHaveBeenCalled();

  bridge.selectDirectory.mockResolvedValueOnce('E:\\other');
  await resave.click();
  await expect.element(page.getByText('已自动保存 1 个结果')).toBeVisible();
  // This is the task's first real save, so the files have the name of the task itself and not that
  // of a copy, and onlyOnce is asked for.
  expect(bridge.saveGeneratedImages).toHaveBeenCalledWith(
    expect.objectContaining({ images: [address], outputDir: 'E:\\other', baseName: 'task-1', onlyOnce: true }),
  );
  const details = { 已保存路径: 'E:\\other\\task-1_0.png' };
  // The record takes over the new folder and the path that was written.
  expect(loadGenerationTasks()[0]).toMatchObject({ status: '已完成', outputDir: 'E:\\other', details });
});

test('a tile that is gone from this computer is cut anew', async () => {
  const [gone, collage] = ['plrn-local://preview/old', 'https://img.example/collage.png'];
  const tiles = ['plrn-local://preview/new'];
  const sliceGeneratedImage = vi.fn(async () => ({ ok: true, previewUrls: tiles }));
  // The host refuses the old tile alone. The first source fails with it, and the original collage
  // comes next.
  const host = savingHost((image) => (image === gone ? '资源读取失败或格式不支持' : ''));
  vi.stubGlobal('pelorin', { ...bridge, ...host, sliceGeneratedImage });
  const saveAs = { subDirs: ['风衣'], slice: legacySliceSpec('detail', {}) };
  store({ status: '已完成', resultImages: [gone], generationOriginalResultImages: [collage], saveAs });
  show();
  await page.getByRole('button', { name: '重新保存' }).click();
  await expect.element(page.getByText('已自动保存 1 个结果')).toBeVisible();
  expect(sliceGeneratedImage).toHaveBeenCalledWith(expect.objectContaining({ url: collage, rows: 3, cols: 3 }));
  // The task was finished already, so its files are copies named resave_ and the id. The hyphen in
  // task-1 is allowed in a name and stays.
  const files = { images: tiles, subDirs: ['风衣'], baseName: 'resave_task-1' };
  expect(host.saveGeneratedImages).toHaveBeenLastCalledWith(expect.objectContaining(files));
});

test('a picture that was never cut is cut at the press, and stays unsaved when that fails', async () => {
  const collage = 'https://img.example/collage.png';
  const tiles = [1, 2, 3, 4].map((number) => `plrn-local://preview/${number}`);
  // Slicing is refused once and the download is refused as well, so the first press has no way to
  // the tiles.
  const sliceGeneratedImage = vi.fn().mockResolvedValueOnce({ ok: false });
  const downloadBinary = vi.fn(async () => ({ ok: false, status: 503 }));
  const selectDirectory = async () => 'D:\\out';
  vi.stubGlobal('pelorin', { ...bridge, selectDirectory, sliceGeneratedImage, downloadBinary });
  const params = { slice_rows: 2, slice_cols: 2, display_output_count: 4, tile_ratio: '3:4' };
  const regenerateRequest = { submitMethod: 'generation-v2', payload: { workspace: 'product_main', params } } as const;
  // The result and the original are the same address: what the card shows is still the whole
  // collage, which mustn't be saved in place of its four tiles.
  const images = { resultImages: [collage], generationOriginalResultImages: [collage] };
  store({ status: '保存失败', taskId: 'v2_1', generationRoute: 'v2', regenerateRequest, ...images });
  show();
  const resave = page.getByRole('button', { name: '重新保存' });
  await resave.click();
  await expect.element(page.getByText('结果下载失败，请稍后重试')).toBeVisible();
  expect(bridge.saveGeneratedImages).not.toHaveBeenCalled();
  // The record still has its picture and its status, so the same button can try again.
  expect(loadGenerationTasks()[0]).toMatchObject({ status: '保存失败', resultImages: [collage] });

  sliceGeneratedImage.mockResolvedValueOnce({ ok: true, previewUrls: tiles });
  await resave.click();
  await expect.element(page.getByText('已自动保存 4 个结果')).toBeVisible();
  // Two rows and two columns give the four tiles that are saved, as the stored order asked for.
  expect(sliceGeneratedImage).toHaveBeenCalledWith(expect.objectContaining({ rows: 2, cols: 2, tileRatio: '3:4' }));
  expect(bridge.saveGeneratedImages).toHaveBeenCalledWith(expect.objectContaining({ images: tiles }));
  expect(loadGenerationTasks()[0]).toMatchObject({ status: '已完成' });
});

test('a task that changes hands meanwhile is left alone', async () => {
  store({ status: '保存失败', resultImages: ['https://img.example/1.png'] });
  show();
  // The account changes while the folder is being chosen. The folder itself is a good one, so it
  // is the second look at the account that stops the save.
  bridge.selectDirectory.mockImplementationOnce(async () => {
    beginAccountScope({ actor_user_id: 8 });
    return 'E:\\other';
  });
  await page.getByRole('button', { name: '重新保存' }).click();
  await expect.poll(() => bridge.selectDirectory).toHaveBeenCalled();
  expect(bridge.saveGeneratedImages).not.toHaveBeenCalled();
});

test('a picture that can not be loaded says so, and its menu is the host’s', async () => {
  // This address is complete in itself but holds no picture that the browser can show, so loading
  // fails without any network.
  sessionStorage.setItem('plrn.result.images.task-1:account:actor-7', JSON.stringify(['data:image/png;base64,AA']));
  store({ status: '已完成' });
  show();
  await expect.element(page.getByText('图片加载失败')).toBeVisible();

  const good = picture('green');
  sessionStorage.setItem('plrn.result.images.task-2:account:actor-7', JSON.stringify([good]));
  store({ id: 'task-2', title: '保温杯 1.5L', status: '已完成' });
  await page.getByRole('button', { name: '保温杯 1.5L结果' }).click({ button: 'right' });
  // The host is offered the title as the file name, with its point and space kept.
  expect(bridge.showMediaContextMenu).toHaveBeenCalledWith({ asset: good, suggestedName: '保温杯 1.5L.jpg' });
});

test('a film has no menu, since that of the host saves pictures alone', async () => {
  // The title and the press are like those of the picture before; what differs is the film.
  store({ page: 'video', title: '短片', status: '已完成', resultImages: ['https://img.example/1.mp4'] });
  show({ page: 'video' });
  await page.getByRole('button', { name: '短片结果' }).click({ button: 'right' });
  expect(bridge.showMediaContextMenu).not.toHaveBeenCalled();
});

test.each([
  ['pictures', 'multi_image'],
  ['films', 'motion_transfer'],
])(
  'whoever has moved his %s reads that he can save them again, also when he looks for their folder',
  async (_what, id) => {
    store({ page: id, status: '已完成', resultImages: ['plrn-local://preview/moved'] });
    const saves: (() => void)[] = [];
    // The save stays open until the test ends it through saves, so the order of the answers is in
    // its hands.
    show({ page: id, onResave: () => new Promise<void>((end) => saves.push(end)) });
    const said = page.getByText('找不到文件，可重新保存');
    await expect.element(said).toBeVisible();

    const folder = page.getByRole('button', { name: '打开目录' });
    // The same words stand in place of the picture too. The outcome is the status line that
    // repeats them after a press.
    const outcome = page.getByRole('status').filter({ has: said });
    bridge.openPath.mockRejectedValueOnce(new Error('no such folder'));
    await page.getByRole('listitem').hover();
    await folder.click();
    await expect.element(outcome).toBeVisible();

    // The drive has gone, which takes a while to notice.
    let notice = () => {};
    // Opening the folder neither succeeds nor fails until notice is called, later than the save
    // that was pressed after it.
    const opening = new Promise<undefined>((_open, refuse) => {
      notice = () => refuse(new Error('no such drive'));
    });
    bridge.openPath.mockReturnValueOnce(opening);
    await folder.click();
    await page.getByRole('button', { name: '重新保存' }).click();
    saves[0]?.();
    // The page saved by itself and gave no line, so the words from the first try at the folder are
    // cleared.
    await expect.element(outcome).not.toBeInTheDocument();
    // The refusal comes last but belongs to an older press than the save, so the card must not say
    // again that the files are missing.
    notice();
    await folder.hover();
    await expect.element(outcome).not.toBeInTheDocument();
  },
);
