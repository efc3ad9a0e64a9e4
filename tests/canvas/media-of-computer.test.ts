/*
 * Runs the canvas workspace against real host code and real files in a temporary desktop folder,
 * without a page. Before each test the host operations are put on a stubbed window, through which
 * the workspace reads, imports and saves files. The tests then place saved media on cards or
 * download them, and check the cards, the messages and the folders on disk. The service is shared,
 * but desktop, computer and canvas are new each time.
 */
import { readdir, readFile, rename, writeFile } from 'node:fs/promises';
import path from 'node:path';
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { assetOperations } from '../../bridge/assets.ts';
import type { Operation } from '../../bridge/operation.ts';
import { registerAssets } from '../../host/assets/register-assets.ts';
import { createBridgeServer } from '../../host/bridge/serve.ts';
import { TestDesktop, TestPage } from '../../host/desktop.fixture.ts';
import { saveGeneratedImages } from '../../host/images/save-generated-images.ts';
import { localPreviewUrl } from '../../host/links/local-preview.ts';
import type { CanvasWorkspace } from '../../pages/canvas/workspace/workspace.ts';
import { memoryStorage } from '../../pages/core/tasks/store/memory-storage.fixture.ts';
import type { LibraryAsset } from '../../pages/forms/assets/library-asset.ts';
import { importAssetsToLibrary } from '../../pages/forms/assets/library-bridge.ts';
import { type Service, startService } from '../../service/service.ts';
import { until } from '../program/until.ts';
import { type CanvasComputer, canvasComputer, cardOf, generate, noticeOf } from './canvas-computer.ts';

let service: Service;
let computer: CanvasComputer;
let canvas: CanvasWorkspace;
let root: string;
/**
 * The folder is worked out at the call and not here, because root is only set before each test.
 */
const selectDirectory = vi.fn(async () => path.join(root, 'other'));

beforeAll(async () => {
  service = await startService();
});
afterAll(() => service.stop());

/** The canvas on the real host, whose files are real. */
beforeEach(async () => {
  service.faults.clear();
  const desktop = new TestDesktop();
  root = desktop.root;
  const isTrusted = () => true;
  const { serve } = createBridgeServer(desktop, isTrusted);
  registerAssets({ platform: desktop, serve, isTrusted });
  // Turns a bridge operation into the function a page would call: the request goes through the
  // registered host handler, as if a page had sent it.
  const ask = (operation: Operation) => (request: unknown) =>
    desktop.call(operation, [request], new TestPage().request());
  computer = await canvasComputer(service, () => path.join(root, 'canvas'));
  canvas = await computer.open();
  vi.stubGlobal('localStorage', memoryStorage());
  const pelorin = {
    importLocalAssets: ask(assetOperations.importLocalAssets),
    readLocalAssetFile: ask(assetOperations.readLocalAssetFile),
    readSavedMediaFile: ask(assetOperations.readSavedMediaFile),
    saveGeneratedImages: (request: unknown) => saveGeneratedImages(desktop, request),
    selectDirectory,
  };
  vi.stubGlobal('window', { pelorin });
});
afterEach(() => void vi.unstubAllGlobals());

/** A result that was saved, as 历史 lists it. */
async function savedResult(name: string, kind: 'image' | 'video' = 'image'): Promise<LibraryAsset> {
  const file = path.join(root, name);
  // The file has the real bytes of a sample, so it can be read, placed and saved like a result the
  // program made.
  await writeFile(file, await readFile(`service/samples/${kind === 'video' ? 'film.mp4' : 'shoe-white.jpg'}`));
  const url = localPreviewUrl(file);
  return { id: name, name, kind, url, previewUrl: url } as LibraryAsset;
}

const cards = () => canvas.document.getState().nodes;
const comeBack = '文件不存在，可能已被移动或删除，可到「历史记录」页面重新保存';

test('saved pictures and films of 历史 come onto the board, and into the folder that 下载 names', async () => {
  const results = [await savedResult('主图_01.jpg'), await savedResult('上脚_01.mp4', 'video')];
  for (const result of results) await canvas.placeHistoryAsset(result);
  expect(cards().map(({ type, current_payload: payload }) => [type, payload?.file_name, payload?.mime_type])).toEqual([
    ['image', '主图_01.jpg', 'image/jpeg'],
    ['video', '上脚_01.mp4', 'video/mp4'],
  ]);
  expect(await canvas.downloadHistoryAssets(results, () => true)).toMatchObject({ failedAssetIds: [] });
  expect(noticeOf(canvas)).toBe('已保存 2 项到本地输出目录');
  expect(await readdir(path.join(root, 'canvas'))).toHaveLength(2);
});

test('whoever has renamed a saved result reads that it is gone, and how it comes back', async () => {
  const result = await savedResult('主图_01.jpg');
  // The asset still carries the address of the old name, so to the program the file is gone
  // although its contents are not.
  await rename(path.join(root, '主图_01.jpg'), path.join(root, '春季主图.jpg'));
  await expect(canvas.placeHistoryAsset(result)).rejects.toThrow(comeBack);
  // Placing rejects, but downloading resolves and reports the failure in its message under the
  // file's name. In neither case is a card left behind.
  const { message } = await canvas.downloadHistoryAssets([result], () => true);
  expect([message, cards()]).toEqual([`主图_01.jpg：${comeBack}`, []]);
});

test('a folder that is gone is asked for once, for all that a press saves', async () => {
  const results = [await savedResult('主图_01.jpg'), await savedResult('主图_02.jpg')];
  // A plain file takes the place of the output folder, so nothing can be saved under that path and
  // another folder has to be asked for.
  await writeFile(path.join(root, 'canvas'), 'no folder');
  expect(await canvas.downloadHistoryAssets(results, () => true)).toMatchObject({ failedAssetIds: [] });
  // Both pictures are saved after a single question; the folder chosen for the first serves the
  // second too.
  expect(selectDirectory).toHaveBeenCalledTimes(1);
  expect(await readdir(path.join(root, 'other'))).toHaveLength(2);
});

test('重试失败项 leaves the card alone that the seller has paid for meanwhile', async () => {
  const result = await savedResult('主图_01.jpg');
  // The card is made but writing the media to it is refused, which leaves an empty card on the
  // board.
  service.faults.order({ path: 'nodes/', method: 'PATCH', kind: 'refuse', status: 500, body: {} });
  await expect(canvas.placeHistoryAsset(result)).rejects.toThrow('素材节点未能保存，请重试');
  const [empty = { id: '' }] = cards();
  await generate(canvas, empty.id);
  service.clock.advance(30_000);
  await until(() => cardOf(canvas, empty.id).status === 'ready');
  const paid = cardOf(canvas, empty.id).current_payload;
  // The card from the first try now holds a paid picture, so the second try must make another
  // card. The list then has the paid picture first and the placed one after it.
  await canvas.placeHistoryAsset(result);
  expect(cards().map(({ current_payload: payload }) => payload?.file_name)).toEqual([paid?.file_name, '主图_01.jpg']);
});

test('a sound of 资产库 comes onto an audio card', async () => {
  const { items } = await importAssetsToLibrary({ files: [{ name: '旁白.mp3', bytes: Buffer.from('ID3') }], type: '' });
  const card = await canvas.addNode('video', { x: 0, y: 0 });
  // The card is made as a video card and becomes an audio card through its editor state; its
  // payload must then say audio too.
  await canvas.patchNode(card?.id ?? '', { editor_state: { media_type: 'audio' } });
  for (const sound of items) await canvas.placeLibraryAsset(card?.id ?? '', sound);
  expect(cards()[0]?.current_payload).toMatchObject({ media_type: 'audio', file_name: '旁白.mp3' });
});
