/*
 * Closes the pose library while two chosen pictures are being uploaded and checks that the second
 * one never leaves. The first upload hangs on a promise that the test settles by hand, so the
 * dialog goes away at a known moment: after the first upload has begun and before the second one
 * could.
 */
import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import type { ApiClient } from '../../core/api/client/create-client.ts';
import { beginAccountScope } from '../../core/base/account-scope.ts';
import { render } from '../../ui/render.fixture.ts';
import { PoseLibraryBindDialog } from './pose-library-dialog.tsx';

test('pictures of poses that still wait when the library is closed stay on the computer', async () => {
  beginAccountScope({ access_token: 't', actor_user_id: 7 });
  let finishFirst = () => {};
  const first = new Promise<void>((resolve) => {
    finishFirst = resolve;
  });
  const uploadPoseAsset = vi.fn(async (kind: string, { size }: File) => {
    await first;
    return { assetId: 'a', kind, size };
  });
  const noPoses = async () => ({ items: [] });
  const apiClient = { uploadPoseAsset, listPoseAssets: noPoses, listPoseUploadedReferences: noPoses };
  render(
    <PoseLibraryBindDialog
      apiClient={apiClient as unknown as ApiClient}
      currentFamily="all"
      currentSource="custom"
      onBind={() => undefined}
      onClose={() => undefined}
    />,
  );
  await expect.element(page.getByRole('button', { name: '上传自定义姿势' })).toBeEnabled();
  const canvas = new OffscreenCanvas(1, 1);
  canvas.getContext('2d');
  const pixel = await canvas.convertToBlob();
  const pictures = ['一', '二'].map((name) => new File([pixel], `${name}.png`, { type: 'image/png' }));
  await userEvent.upload(page.getByLabelText('上传自定义姿势图片'), pictures);
  // One call, although two pictures were chosen: the second one waits until the first has been
  // answered.
  await expect.poll(() => uploadPoseAsset.mock.calls.length).toBe(1);
  render(null);
  await expect.element(page.getByRole('dialog')).not.toBeInTheDocument();
  finishFirst();
  // One turn of the timer lets what follows the first upload run. Without it the count would be
  // read before a second upload had its chance.
  await new Promise((resolve) => setTimeout(resolve));
  expect(uploadPoseAsset).toHaveBeenCalledOnce();
});
