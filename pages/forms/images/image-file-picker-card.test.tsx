/*
 * Checks the picture card in a browser: a mixed choice of files is cut down to pictures, and the
 * remove button empties the choice without reopening the file chooser.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { box, render } from '../../ui/render.fixture.ts';
import { ImageFilePickerCard } from './image-file-picker-card.tsx';

beforeEach(() => {
  box.style.width = '316px';
});

const picture = new File(['x'], '连衣裙正面.png', { type: 'image/png' });
const text = new File(['x'], 'a.txt', { type: 'text/plain' });

test('hands over the chosen pictures in order and can be emptied', async () => {
  const select = vi.fn();
  render(<ImageFilePickerCard title="参考图" note="选填" onFilesSelected={select} />);
  const chooser = page.getByLabelText('参考图');
  await expect.element(page.getByText('选填')).toBeVisible();
  expect((chooser.element() as HTMLInputElement).multiple).toBe(true);
  // The card allows several files because its title contains 参考. Of the two chosen, takeFiles
  // keeps the PNG and counts the text file as left out.
  await userEvent.upload(chooser, [picture, text]);
  expect(select).toHaveBeenLastCalledWith([picture]);

  render(<ImageFilePickerCard title="参考图" note="选填" files={[picture]} onFilesSelected={select} />);
  await expect.element(page.getByText('已选择 1 个')).toBeVisible();
  const opened = vi.fn();
  // The remove button stands beside the drop target, not inside it, so pressing it must not reach
  // the file input.
  chooser.element().addEventListener('click', opened);
  await page.getByRole('button', { name: '删除' }).click();
  expect(select).toHaveBeenLastCalledWith([]);
  expect(opened).not.toHaveBeenCalled();
});
