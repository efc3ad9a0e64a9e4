import { beforeEach, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import type { ApiClient } from '../../core/api/client/create-client.ts';
import { beginAccountScope } from '../../core/base/account-scope.ts';
import { imageService } from '../../core/tasks/image-requests/image-service.fixture.ts';
import { savingHost } from '../../core/tasks/saving/saving-host.fixture.ts';
import { Layer } from '../../ui/index.ts';
import { render } from '../../ui/render.fixture.ts';
import { BuyerShowBatchPage } from './buyer-show-batch-page.tsx';

beforeEach(() => {
  vi.stubGlobal('pelorin', savingHost());
  beginAccountScope(session);
  return () => vi.unstubAllGlobals();
});

const session = { access_token: 't', actor_user_id: 7 };
const rows = page.getByRole('textbox', { name: /商品名称/ });

function open(): void {
  const inputs = { businessMode: 'domestic', apiClient: imageService().api as unknown as ApiClient, session } as const;
  render(
    <Layer>
      <BuyerShowBatchPage title="买家秀批量" {...inputs} />
    </Layer>,
  );
}

async function add(...names: string[]): Promise<void> {
  const photos = names.map((name) => new File(['photo'], `${name}.png`, { type: 'image/png' }));
  await page.getByLabelText('上传商品图').upload(photos);
  await expect.poll(() => rows.elements().length).toBe(names.length);
}

test('清空列表 asks only where something was written for photos that are still to be ordered', async () => {
  open();
  const clear = page.getByRole('button', { name: '清空列表' });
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

test('the second click of a double click takes no row in which something is written', async () => {
  open();
  await add('杯子', '帽子', '鞋子', '台灯');
  await rows.nth(1).fill('渔夫帽');
  const remove = page.getByRole('button', { name: '移除此行' }).first();
  const names = () => rows.elements().map((field) => (field as HTMLInputElement).value);
  await remove.dblClick();
  await expect.poll(names).toEqual(['渔夫帽', '鞋子', '台灯']);
  await remove.dblClick();
  await expect.poll(names).toEqual(['台灯']);
});
