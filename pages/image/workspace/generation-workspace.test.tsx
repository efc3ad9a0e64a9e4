/*
 * Runs the four-picture page in a real browser against a faked service and a faked host. One drawn
 * picture serves as the uploaded photo and as the result, whose four tiles the page has to cut and
 * save. `beforeEach` renews the account, folder, host and list of sent requests; a test then
 * stores tasks or holds back the answer if it needs to, and calls `show` after that. Success is
 * read from two places: what was sent to the service and what the host was asked to save.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import type { ApiClient } from '../../core/api/client/create-client.ts';
import { beginAccountScope } from '../../core/base/account-scope.ts';
import type { Fields } from '../../core/base/read-first.ts';
import { Refusal } from '../../core/base/refusal.ts';
import { rememberOutputDir } from '../../core/tasks/output-folders.ts';
import { savingHost } from '../../core/tasks/saving/saving-host.fixture.ts';
import { storedTask } from '../../core/tasks/store/stored-task.fixture.ts';
import { loadGenerationTasks, upsertGenerationTask } from '../../core/tasks/store/task-store.ts';
import { Layer } from '../../ui/index.ts';
import { render } from '../../ui/render.fixture.ts';
import { pressElsewhere } from '../../ui/second-click.fixture.ts';
import { GenerationWorkspace } from './generation-workspace.tsx';

const session = { access_token: 't', actor_user_id: 7 };
const colours = ['red', 'green', 'blue', 'gold'];

/** Four tiles in one picture, as the service draws them. */
async function motherPicture(): Promise<Blob> {
  const canvas = new OffscreenCanvas(64, 64);
  const context = canvas.getContext('2d');
  for (const [index, colour] of colours.entries()) {
    if (context) context.fillStyle = colour;
    // Tiles go row by row: index 0 at the top left, 1 at the top right, 2 and 3 below them, each
    // 32 by 32.
    context?.fillRect((index % 2) * 32, index < 2 ? 0 : 32, 32, 32);
  }
  return canvas.convertToBlob();
}

let host: ReturnType<typeof savingHost>;
/**
 * Bodies that reached the service, in order. Its length is how the tests tell one order from two.
 */
let sent: Fields[];
/** The service answers a request once this is over. */
let thinking: Promise<void>;

beforeEach(async () => {
  beginAccountScope(session);
  rememberOutputDir('product', 'domestic', 'D:\\主图');
  host = savingHost();
  sent = [];
  thinking = Promise.resolve();
  // Drawn anew for each test, and returned for any download whatever the address, so the addresses
  // in the fake answers needn't exist.
  const bytes = new Uint8Array(await (await motherPicture()).arrayBuffer());
  const downloadBinary = async () => ({ ok: true, status: 200, bytes, contentType: 'image/png' });
  vi.stubGlobal('pelorin', { ...host, downloadBinary });
  // Vitest runs a function returned from `beforeEach` as the cleanup after the test.
  return () => vi.unstubAllGlobals();
});

/**
 * Stored tasks and `thinking` have to be set up before this where a test needs them, because the
 * page may act on them as soon as it is mounted.
 */
function show() {
  const apiClient = {
    fetchFeaturePermissions: async () => ({}),
    quoteGeneration: async () => ({}),
    fetchUploadConfig: async () => ({ preferred_mode: 'server_proxy' }),
    async uploadViaServer(_address: string, file: File) {
      // The file name steers the upload: 场景 is refused, 模特 gets a bare path instead of a full
      // address, and anything else gets a usable one.
      if (file.name.includes('场景')) throw new Refusal('素材文件过大');
      return { url: file.name.includes('模特') ? '/up/m.png' : 'https://up.example/p.png' };
    },
    async submitGeneration(body: Fields, onBody?: (body: Fields) => void) {
      // Awaited before the request is counted, so if the page's callback fails, nothing appears as
      // sent.
      await onBody?.(body);
      // Counted before the wait below, so a test can see that a request has arrived while its
      // answer is still held back.
      sent.push(body);
      await thinking;
      return { task_id: 'task-1' };
    },
    // Finished at the first question, so no test has to wait through a running state.
    queryTask: async () => ({ status: 'completed', result_urls: ['https://media.example/mother.png'] }),
  };
  const props = { title: '四图生成', businessMode: 'domestic', session } as const;
  render(
    <Layer>
      <GenerationWorkspace {...props} apiClient={apiClient as unknown as ApiClient} />
    </Layer>,
  );
}

/**
 * One number for each call to save: `[4]` means a single call with four pictures, not four calls.
 */
const savedTiles = () => host.saveGeneratedImages.mock.calls.map(([{ images = [] }]) => images.length);

test('a product photo becomes four main pictures in the folder of the page', async () => {
  show();
  const submit = page.getByRole('button', { name: /^开始生成/ });
  // Pressed with an empty form first, to see the refusal; the same button is pressed again below
  // once the photos are there.
  await submit.click();
  await expect.element(page.getByText('请先上传商品图')).toBeVisible();

  const photo = new File([await motherPicture()], '杯子.png', { type: 'image/png' });
  await userEvent.upload(page.getByLabelText('商品图', { exact: true }).first(), photo);
  // The same bytes under another name, since only the name decides that this upload is refused.
  const scene = new File([photo], '场景.png', { type: 'image/png' });
  await userEvent.upload(page.getByLabelText('场景图', { exact: true }).first(), scene);
  pressElsewhere();
  await submit.click();
  // What isn't needed doesn't hold the rest back.
  await expect.element(page.getByText('场景图上传失败，已跳过')).toBeVisible();
  await expect.poll(savedTiles).toEqual([4]);
  expect(host.saveGeneratedImages.mock.calls[0]?.[0]).toMatchObject({
    outputDir: 'D:\\主图',
    baseName: 'domestic_product',
  });
  // An array is matched at its full length, so this also proves that exactly one request was sent.
  // The scene that failed to upload leaves an empty list, not a missing key.
  expect(sent).toMatchObject([{ workspace: 'product', params: { slice_rows: 2, reference_roles: { scene: [] } } }]);
  await expect.element(page.getByText('已自动保存 4 张图片')).toBeVisible();
});

test('nothing is ordered without a photo that the service has and gives no usable address for', async () => {
  show();
  const photo = new File([await motherPicture()], '杯子.png', { type: 'image/png' });
  await userEvent.upload(page.getByLabelText('商品图', { exact: true }).first(), photo);
  // Its name makes the fake service accept the upload and answer with a path only, unlike the
  // scene above, whose upload itself fails and is skipped.
  const model = new File([photo], '模特.png', { type: 'image/png' });
  await userEvent.upload(page.getByLabelText('模特图', { exact: true }).first(), model);
  pressElsewhere();
  await page.getByRole('button', { name: /^开始生成/ }).click();
  await expect.element(page.getByText('素材上传完成后未返回素材地址，请稍后重试').first()).toBeVisible();
  expect(sent).toEqual([]);
});

test('a task that was left running is taken up, cut as it was ordered, and not sent again', async () => {
  const payload = { client_request_id: 'r', params: { tile_ratio: '3:4' } };
  const regenerateRequest = { submitMethod: 'generation', payload } as const;
  // It already has a task id and counts as still being made, so the page only needs to ask for the
  // result.
  const left = { page: 'product', outputCount: '4', status: '生成中', taskId: 'task-1', regenerateRequest };
  // Stored before the page is shown, as a task left over from an earlier visit would be.
  upsertGenerationTask(storedTask(left));
  show();
  await expect.poll(savedTiles).toEqual([4]);
  await expect.poll(() => loadGenerationTasks()[0]?.status).toBe('已完成');
  // Checked last, after the pictures are saved, so a request sent along the way would be seen.
  expect(sent).toEqual([]);
});

test('two quick presses order one picture, and looking at another card meanwhile leaves the button alive', async () => {
  let answer = () => {};
  thinking = new Promise((go) => {
    answer = go;
  });
  const regenerateRequest = { submitMethod: 'generation', payload: { client_request_id: 'r' } } as const;
  // A finished task that still holds its request, which is what the button for making it again
  // works from.
  upsertGenerationTask(storedTask({ page: 'product', status: '已完成', taskId: 'task-0', regenerateRequest }));
  show();
  const remake = page.getByRole('button', { name: '重新生成' });
  await page.getByRole('listitem').hover();
  // It takes no click before the pointer has rested there.
  await remake.hover();
  await remake.dblClick();
  // The service hasn't answered yet, so the first order is still open when the other card is
  // looked at.
  await expect.poll(() => sent.length).toBe(1);
  await page.getByRole('button', { name: '查看' }).last().click();
  // Let go only now, so the answer arrives after the view has moved to another card.
  answer();
  await expect.element(page.getByRole('button', { name: /^开始生成/ })).toBeEnabled();
  await expect.poll(savedTiles).toEqual([4]);
  // Counted again at the end, since the check above would have passed before a late second request
  // came in.
  expect(sent).toHaveLength(1);
});

test('Escape closes the film about the page', async () => {
  show();
  await page.getByRole('button', { name: '使用教程' }).click();
  const film = page.getByRole('dialog', { name: '使用教程' });
  await expect.element(film).toBeVisible();
  await userEvent.keyboard('{Escape}');
  await expect.element(film).not.toBeInTheDocument();
});
