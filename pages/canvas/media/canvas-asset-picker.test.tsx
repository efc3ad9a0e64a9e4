/*
 * Renders the picker in a browser page and follows two paths through it: choosing a listed asset
 * and importing files. The host is a stubbed global, so each test decides what the host answers.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { beginAccountScope } from '../../core/base/account-scope.ts';
import { upsertGenerationTask } from '../../core/tasks/store/task-store.ts';
import { render } from '../../ui/render.fixture.ts';
import { CanvasAssetPicker } from './canvas-asset-picker.tsx';

afterEach(() => void vi.unstubAllGlobals());

test('what 资产库 shows can be chosen for a card, also a result that is no file of the library', async () => {
  beginAccountScope({ actor_user_id: 7 });
  // The library itself is empty, so the button pressed below can only come from the task that is
  // added next.
  vi.stubGlobal('pelorin', { listLocalAssets: async () => ({ ok: true, items: [], root: 'D:\\library' }) });
  const address = 'plrn-local://preview/RDpcMQ';
  upsertGenerationTask({
    id: '主图',
    title: '主图',
    businessMode: 'domestic',
    workspace: '图片生成',
    resultImages: [address],
  });
  const onPick = vi.fn();
  render(<CanvasAssetPicker kind="image" onPick={onPick} onUploadLocal={() => {}} onClose={() => {}} />);
  // The title of the task and the number of its result make the name. This press only selects the
  // tile; without it the button pressed next would still be disabled.
  await page.getByRole('button', { name: '主图-1' }).click();
  await page.getByRole('button', { name: '使用这个素材' }).click();
  expect(onPick).toHaveBeenCalledWith(expect.objectContaining({ url: address }));
});

test('files that are added for a picture may also be films: the host says what they are', async () => {
  const importLocalAssets = vi.fn(async () => ({ ok: true, canceled: false, items: [], errors: [], root: '' }));
  vi.stubGlobal('pelorin', { importLocalAssets });
  render(<CanvasAssetPicker kind="image" onPick={() => {}} onUploadLocal={() => {}} onClose={() => {}} />);
  await page.getByRole('button', { name: '上传文件' }).click();
  expect(importLocalAssets).toHaveBeenCalledWith(expect.objectContaining({ type: '' }));
});
