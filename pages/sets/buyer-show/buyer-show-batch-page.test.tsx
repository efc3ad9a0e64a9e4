import { expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import type { ApiClient } from '../../core/api/client/create-client.ts';
import { beginAccountScope } from '../../core/base/account-scope.ts';
import { imageService } from '../../core/tasks/image-requests/image-service.fixture.ts';
import { savingHost } from '../../core/tasks/saving/saving-host.fixture.ts';
import { Layer } from '../../ui/index.ts';
import { render } from '../../ui/render.fixture.ts';
import { BuyerShowBatchPage } from './buyer-show-batch-page.tsx';

test('清空列表 asks only where something was written for photos that are still to be ordered', async () => {
  vi.stubGlobal('pelorin', savingHost());
  const session = { access_token: 't', actor_user_id: 7 };
  beginAccountScope(session);
  const inputs = { businessMode: 'domestic', apiClient: imageService().api as unknown as ApiClient, session } as const;
  render(
    <Layer>
      <BuyerShowBatchPage title="买家秀批量" {...inputs} />
    </Layer>,
  );
  const rows = page.getByRole('textbox', { name: /商品名称/ });
  const add = async () => {
    const photos = ['杯子.png', '帽子.png'].map((name) => new File(['photo'], name, { type: 'image/png' }));
    await page.getByLabelText('上传商品图').upload(photos);
    await expect.poll(() => rows.elements().length).toBe(2);
  };
  const clear = page.getByRole('button', { name: '清空列表' });
  await add();
  await clear.click();
  await expect.poll(() => rows.elements()).toEqual([]);

  await add();
  await rows.last().fill('渔夫帽');
  await clear.click();
  const question = page.getByRole('dialog', { name: '清空列表？' });
  await question.getByRole('button', { name: '取消' }).click();
  await expect.element(rows.last()).toHaveValue('渔夫帽');
  await clear.click();
  await question.getByRole('button', { name: '清空', exact: true }).click();
  await expect.poll(() => rows.elements()).toEqual([]);
  vi.unstubAllGlobals();
});
