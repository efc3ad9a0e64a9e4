/*
 * Drives the upload box in a browser through a parent that holds the files, from choosing a batch
 * through taking one out to deleting the rest. The parent hands each change to a spy and back to
 * the box, so both the reported lists and the text on screen can be checked.
 */
import { useState } from 'react';
import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from '../../ui/render.fixture.ts';
import { UploadBox } from './upload-box.tsx';

const select = vi.fn();

function Batch() {
  const [files, setFiles] = useState<File[]>([]);
  const change = (chosen: File[]) => {
    select(chosen);
    setFiles(chosen);
  };
  return <UploadBox label="批量上传商品图" multiple note="支持多选" files={files} onFilesSelected={change} />;
}

test('pictures of a batch are counted, taken out one by one, and deleted together', async () => {
  render(<Batch />);
  const files = ['正面.png', '侧面.png', '背面.png'].map((name) => new File(['x'], name, { type: 'image/png' }));
  const chooser = page.getByLabelText('批量上传商品图');
  // The PDF is counted as skipped and is missing from the list that the callback gets.
  await userEvent.upload(chooser, [...files, new File(['x'], '报价单.pdf', { type: 'application/pdf' })]);
  await expect.element(page.getByText('已选择 3 个文件')).toBeVisible();
  await expect.element(page.getByText('已略过 1 个文件')).toBeVisible();
  expect(select).toHaveBeenLastCalledWith(files);

  // The buttons count from 1, so 图片2 is files[1].
  await page.getByRole('button', { name: '删除图片2' }).click();
  expect(select).toHaveBeenLastCalledWith([files[0], files[2]]);
  // Without exact, the name would also match the buttons that take out single pictures.
  await page.getByRole('button', { name: '删除', exact: true }).click();
  await expect.element(page.getByText('支持多选')).toBeVisible();
});
