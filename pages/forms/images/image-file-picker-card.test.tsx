import { createRoot, type Root } from 'react-dom/client';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { ImageFilePickerCard } from './image-file-picker-card.tsx';

let root: Root;
let box: HTMLElement;
beforeEach(() => {
  box = document.body.appendChild(document.createElement('div'));
  box.style.width = '316px';
  root = createRoot(box);
});
afterEach(() => {
  root.unmount();
  box.remove();
});

const picture = new File(['x'], '连衣裙正面.png', { type: 'image/png' });
const text = new File(['x'], 'a.txt', { type: 'text/plain' });

test('hands over the chosen pictures in order and can be emptied', async () => {
  const select = vi.fn();
  root.render(<ImageFilePickerCard title="参考图" note="选填" onFilesSelected={select} />);
  const chooser = page.getByLabelText('参考图');
  await expect.element(page.getByText('选填')).toBeVisible();
  expect((chooser.element() as HTMLInputElement).multiple).toBe(true);
  await userEvent.upload(chooser, [picture, text]);
  expect(select).toHaveBeenLastCalledWith([picture]);

  root.render(<ImageFilePickerCard title="参考图" note="选填" files={[picture]} onFilesSelected={select} />);
  await expect.element(page.getByText('已选择 1 个')).toBeVisible();
  const opened = vi.fn();
  chooser.element().addEventListener('click', opened);
  await page.getByRole('button', { name: '删除' }).click();
  expect(select).toHaveBeenLastCalledWith([]);
  expect(opened).not.toHaveBeenCalled();
});
