import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from '../../ui/render.fixture.ts';
import { UploadBox } from './upload-box.tsx';

test('shows how many files were chosen until they are deleted', async () => {
  const select = vi.fn();
  render(<UploadBox label="批量上传商品图" multiple note="支持多选 JPG / PNG / WEBP" onFilesSelected={select} />);

  const files = ['正面.png', '侧面.png', '背面.png'].map((name) => new File(['x'], name, { type: 'image/png' }));
  const chooser = page.getByLabelText('批量上传商品图');
  await userEvent.upload(chooser, files);
  await expect.element(page.getByText('已选择 3 个文件')).toBeVisible();
  await expect.element(page.getByText('正面.png')).toBeVisible();
  expect(select).toHaveBeenLastCalledWith(files);

  await page.getByRole('button', { name: '删除' }).click();
  await expect.element(page.getByText('支持多选 JPG / PNG / WEBP')).toBeVisible();
  expect(select).toHaveBeenLastCalledWith([]);
});
