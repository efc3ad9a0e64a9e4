import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import type { ApiClient } from '../../core/api/client/create-client.ts';
import { beginAccountScope } from '../../core/base/account-scope.ts';
import { drop } from '../../ui/drop.fixture.ts';
import { Layer } from '../../ui/index.ts';
import { render } from '../../ui/render.fixture.ts';
import { MotionTransfer } from './motion-transfer.tsx';

test('of two films that are dropped together the first is taken, and another one takes its place', async () => {
  beginAccountScope(null);
  const inputs = { title: '动作迁移', businessMode: 'domestic', apiClient: {} as ApiClient, session: null } as const;
  render(
    <Layer active>
      <MotionTransfer {...inputs} active onTaskSettled={() => {}} />
    </Layer>,
  );
  const film = await (await fetch('/service/samples/film.mp4')).blob();
  const files = ['a.mp4', 'b.mp4'].map((name) => new File([film], name, { type: 'video/mp4' }));
  await page.getByLabelText('上传动作视频').upload(files);
  // The length of the film is known a moment later.
  await expect.element(page.getByText('动作视频 0:04')).toBeVisible();
  await expect.element(page.getByText('超出数量，已略过 1 个文件')).toBeVisible();

  const shown = page.getByRole('button', { name: /^动作视频/ });
  await drop(shown.element(), ['kettle.jpg']);
  await expect.element(page.getByText('格式不支持，已略过 1 个文件')).toBeVisible();
  await expect.element(shown).toHaveAccessibleName('动作视频 a.mp4');
  await drop(shown.element(), ['film.mp4']);
  await expect.element(shown).toHaveAccessibleName('动作视频 film.mp4');
  await expect.element(page.getByText('格式不支持，已略过 1 个文件')).not.toBeInTheDocument();
});
