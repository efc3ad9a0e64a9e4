/*
 * Runs the batch page in a real browser against an imitated service and saving host. The tests add
 * photos through the upload field and press the buttons a seller would, then check the rows, the
 * labels and the save buttons. open() and add() do the common setup, and order() goes on to start
 * a run.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import type { ApiClient } from '../../core/api/client/create-client.ts';
import { beginAccountScope } from '../../core/base/account-scope.ts';
import { ApiRequestError } from '../../core/base/request-errors.ts';
import { imageService, taskReply } from '../../core/tasks/image-requests/image-service.fixture.ts';
import { rememberOutputDir } from '../../core/tasks/output-folders.ts';
import { noFolder, savingHost } from '../../core/tasks/saving/saving-host.fixture.ts';
import { Layer } from '../../ui/index.ts';
import { render } from '../../ui/render.fixture.ts';
import { pressElsewhere } from '../../ui/second-click.fixture.ts';
import { BuyerShowBatchPage } from './buyer-show-batch-page.tsx';

// Runs before each test, by which time the session declared below has its value. The returned
// function is the cleanup that takes the stubbed globals away.
beforeEach(() => {
  vi.stubGlobal('pelorin', savingHost());
  beginAccountScope(session);
  rememberOutputDir('buyer_show_batch', 'domestic', 'D:\\买家秀');
  return () => vi.unstubAllGlobals();
});

/**
 * With server_proxy as the preferred mode, photos go through uploadViaServer, which answers at
 * once with a fixed address.
 */
const uploads = {
  fetchUploadConfig: async () => ({ preferred_mode: 'server_proxy' }),
  uploadViaServer: async () => ({ url: 'https://up.example/p.png' }),
};

const session = { access_token: 't', actor_user_id: 7 };
/**
 * A locator searches anew whenever it is used, so this one follows rows that come and go. The
 * tests count one name field for each row.
 */
const rows = page.getByRole('textbox', { name: /商品名称/ });

function open(service: object = {}): void {
  // Functions given by a test come last and so replace those of the image service.
  const apiClient = { ...imageService().api, ...service } as unknown as ApiClient;
  const inputs = { businessMode: 'domestic', apiClient, session } as const;
  render(
    <Layer>
      <BuyerShowBatchPage title="买家秀批量" {...inputs} />
    </Layer>,
  );
}

async function add(...names: string[]): Promise<void> {
  const canvas = new OffscreenCanvas(8, 8);
  // Chromium refuses to convert an OffscreenCanvas that has no context yet, so one is made though
  // nothing is drawn.
  canvas.getContext('2d');
  const picture = await canvas.convertToBlob();
  const photos = names.map((name) => new File([picture], `${name}.png`, { type: 'image/png' }));
  await page.getByLabelText('上传商品图').upload(photos);
  // Compares with the total number of rows, so the list has to be empty before add() is called.
  await expect.poll(() => rows.elements().length).toBe(names.length);
}

test('清空列表 asks only where something was written for photos that are still to be ordered', async () => {
  open();
  const clear = page.getByRole('button', { name: '清空列表' });
  // These names still come from the file names and no type or scene is set, so nothing counts as
  // written and clearing needs no question.
  await add('杯子', '帽子');
  await clear.click();
  await expect.poll(() => rows.elements()).toEqual([]);

  await add('杯子', '帽子');
  await rows.last().fill('渔夫帽');
  await clear.click();
  const question = page.getByRole('dialog', { name: '清空列表？' });
  await question.getByRole('button', { name: '取消' }).click();
  await expect.element(rows.last()).toHaveValue('渔夫帽');
  await clear.click();
  await question.getByRole('button', { name: '清空', exact: true }).click();
  await expect.poll(() => rows.elements()).toEqual([]);
});

test('quick clicks take no row in which something is written, but the one that they began with', async () => {
  open();
  await add('杯子', '帽子', '鞋子', '台灯');
  await rows.nth(1).fill('渔夫帽');
  const remove = page.getByRole('button', { name: '移除此行' }).first();
  const names = () => rows.elements().map((field) => (field as HTMLInputElement).value);
  // The first click removes 杯子 and brings 渔夫帽 under the pointer; as that name was written by hand,
  // the remaining clicks must spare it.
  await remove.tripleClick();
  await expect.poll(names).toEqual(['渔夫帽', '鞋子', '台灯']);
  // Ends the series of clicks, so that the next one counts as a fresh start.
  pressElsewhere();
  // This series begins on 渔夫帽, which may therefore go although it is written; the second click
  // takes the untouched 鞋子.
  await remove.dblClick();
  await expect.poll(names).toEqual(['台灯']);
});

test('the summary of the settings names the style that the photos will have', async () => {
  open();
  await page.getByText('高级设置').click();
  await page.getByLabelText('画面风格').selectOptions('穿搭上身');
  // This click unticks the person. The summary falls back to another style, yet the chosen one is
  // kept and returns with the second click.
  await page.getByLabelText('真人出镜').click();
  await expect.element(page.getByText('自然商品展示 · 中', { exact: true })).toBeInTheDocument();
  await page.getByLabelText('真人出镜').click();
  await expect.element(page.getByText('穿搭上身 · 中 · 真人出镜', { exact: true })).toBeInTheDocument();
});

test('what is still to be sent without a row in the list is called that of the last time', async () => {
  const { api, answers } = imageService();
  // The service turns the submission down because the quote changed, which leaves both requests
  // waiting to be sent on.
  answers.submit = () => Promise.reject(new ApiRequestError(409, { error_code: 'QUOTE_CHANGED' }, ''));
  const service = { ...api, ...uploads };
  open(service);
  await page.getByLabelText('母图清晰度').selectOptions('1K');
  await page.getByLabelText('批量商品类型').fill('家居');
  await add('杯子', '鞋子');
  await page.getByRole('button', { name: '开始生成 2 个任务' }).click();
  const goOn = page.getByRole('button', { name: /^继续生成/ });
  await expect.element(goOn).toHaveTextContent(/^继续生成$/);

  // Taking the page away drops its rows but not the waiting requests, which the next page finds
  // again.
  render(null);
  await expect.element(goOn).not.toBeInTheDocument();
  open(service);
  await add('台灯');
  // The 2 counts the requests of the earlier page; the newly added 台灯 isn't among them.
  await expect.element(goOn).toHaveTextContent(/^继续生成上次的 2 个任务$/);
});

async function order(count: number): Promise<void> {
  await page.getByLabelText('母图清晰度').selectOptions('1K');
  await page.getByLabelText('批量商品类型').fill('家居');
  await add(...Array.from({ length: count }, (_, place) => `杯子${place}`));
  await page.getByRole('button', { name: `开始生成 ${count} 个任务` }).click();
}
const saveButtons = page.getByRole('button', { name: '保存图片' });

test('a press for forty products whose photos can’t be saved leaves each of them a button that saves them', async () => {
  // Replaces the host from beforeEach with one that reports a missing folder, so the finished
  // photos stay unsaved.
  vi.stubGlobal(
    'pelorin',
    savingHost(() => noFolder),
  );
  const { api, answers } = imageService();
  answers.submit = (id) => taskReply(id, 'completed');
  open({ ...api, ...uploads });
  await order(40);
  await expect.poll(() => saveButtons.elements().length).toBe(40);
  await expect.element(saveButtons.last()).toBeEnabled();
});

test('what a stopped batch has never sent stands in its rows, and fills no place among the photos', async () => {
  const { api, answers, sent } = imageService();
  // Will hold the resolver of the promise below, so the test decides when the service answers.
  let goOn = () => {};
  const isStopped = new Promise<void>((resolve) => {
    goOn = resolve;
  });
  // Holds back the replies until the stop has been pressed, so no request can finish early and
  // make room for the next.
  answers.submit = (id) => isStopped.then(() => taskReply(id, 'completed'));
  open({ ...api, ...uploads });
  await order(12);
  // Before the stop all twelve products have a place, including those whose requests haven't left.
  await expect.poll(() => saveButtons.elements().length).toBe(12);
  await page.getByRole('button', { name: '停止后续任务' }).click();
  goOn();
  await expect.poll(() => saveButtons.elements().length).toBe(sent.length);
  // Shows that the stop really held something back; had all twelve been sent, the check above
  // would pass without proving anything.
  expect(sent.length).toBeLessThan(12);
});
