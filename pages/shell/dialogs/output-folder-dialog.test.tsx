/*
 * Checks what the dialog for the save folder stores on its ways out, with a host object put on
 * window in place of the desktop program's. The remembered root is read back after each way, and
 * onClose is a mock that counts the closings.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { rememberedDefaultOutputRoot } from '../../core/tasks/output-folders.ts';
import { render } from '../../ui/render.fixture.ts';
import { doubleClickOnto, pressElsewhere } from '../../ui/second-click.fixture.ts';
import { DefaultOutputSetupDialog } from './output-folder-dialog.tsx';

const closed = vi.fn();

/**
 * The host has to be there before the drawing, since the dialog asks it for a folder as soon as it
 * is mounted.
 */
function show(host: { getDefaultOutputRoot: () => Promise<string>; selectDirectory?: () => Promise<string> }) {
  Object.assign(window, { pelorin: host });
  render(<DefaultOutputSetupDialog onClose={closed} />);
}
const folder = page.getByLabelText('当前默认路径');

beforeEach(() => {
  closed.mockClear();
});
afterEach(() => {
  Object.assign(window, { pelorin: undefined });
});

test('closing takes the proposed folder, but not the second click on 登录', async () => {
  show({ getDefaultOutputRoot: async () => 'D:\\图片\\Pelorin' });
  await expect.element(folder).toHaveValue('D:\\图片\\Pelorin');
  // Both buttons must ignore a double click whose first half fell on something else.
  // pressElsewhere ends that state, and the single click after it counts.
  for (const name of ['使用当前路径', '关闭']) doubleClickOnto(page.getByRole('button', { name }).element());
  expect(closed).not.toHaveBeenCalled();
  pressElsewhere();
  await page.getByRole('button', { name: '关闭' }).click();
  expect(closed).toHaveBeenCalledOnce();
  expect(rememberedDefaultOutputRoot()).toBe('D:\\图片\\Pelorin');
});

test('without a proposal the seller chooses, or is asked again next time', async () => {
  // The first choice is given up and returns an empty path, the second returns a folder.
  const selectDirectory = vi.fn().mockResolvedValueOnce('').mockResolvedValueOnce('E:\\results');
  show({ getDefaultOutputRoot: () => Promise.reject(new Error('no folder')), selectDirectory });
  await expect.element(folder).toHaveValue('无法读取默认目录，请选择保存路径。');
  await expect.element(page.getByRole('button', { name: '使用当前路径' })).toBeDisabled();
  await page.getByRole('button', { name: '关闭' }).click();
  expect(rememberedDefaultOutputRoot()).toBe('');

  // The mock doesn't take the dialog away, so the test goes on with the same one.
  closed.mockClear();
  const choose = page.getByRole('button', { name: '选择保存路径' });
  await choose.click();
  // Waits until the first choice is over; checked sooner, an open dialog would prove nothing.
  await expect.element(choose).not.toHaveAttribute('aria-busy');
  expect(closed).not.toHaveBeenCalled();
  await choose.click();
  await expect.poll(() => closed).toHaveBeenCalledOnce();
  expect(rememberedDefaultOutputRoot()).toBe('E:\\results');
});
