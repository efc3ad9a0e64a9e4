/*
 * Checks that a drop target for a single picture also holds its limit for dropped files, and says
 * how many it left out.
 */
import { expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { drop } from '../../ui/drop.fixture.ts';
import { render } from '../../ui/render.fixture.ts';
import { PictureDropTarget } from './picture-drop-target.tsx';

test('of several photos that are dropped together on a field for one, the first is taken', async () => {
  const take = vi.fn();
  render(<PictureDropTarget title="商品图" multiple={false} onFiles={take} />);
  const field = page.getByLabelText('商品图');
  await expect.element(field).toBeVisible();
  const input = field.element() as HTMLInputElement;
  // With multiple false the room is 1: both names pass as pictures, kettle.jpg is taken and 2 - 1
  // = 1 is reported. Without onNotice the words appear below the target.
  await drop(input, ['kettle.jpg', 'bowls.jpg']);
  await expect.element(page.getByText('超出数量，已略过 1 个文件')).toBeVisible();
  expect(take).toHaveBeenCalledExactlyOnceWith([expect.objectContaining({ name: 'kettle.jpg' })]);
  // The file dialog still offers one.
  document.addEventListener('click', (event) => event.preventDefault(), { once: true });
  input.click();
  expect(input.multiple).toBe(false);
});
