import type {} from '@vitest/browser-playwright';
import { expect, test, vi } from 'vitest';
import { cdp, page, server } from 'vitest/browser';
import { render } from '../../ui/render.fixture.ts';
import { PictureDropTarget } from './picture-drop-target.tsx';

/** As the mouse brings them from a folder of the computer. */
async function drop(target: Element, names: readonly string[]): Promise<void> {
  const files = names.map((name) => `${server.config.root}/service/samples/${name}`);
  const [place, frame] = [target, window.frameElement].map((element) => element?.getBoundingClientRect());
  const at = { x: (frame?.x ?? 0) + (place?.x ?? 0) + 9, y: (frame?.y ?? 0) + (place?.y ?? 0) + 9 };
  const data = { items: [], files, dragOperationsMask: 1 };
  for (const type of ['dragEnter', 'dragOver', 'drop'] as const) {
    await cdp().send('Input.dispatchDragEvent', { type, ...at, data });
  }
}

test('of several photos that are dropped together on a field for one, the first is taken', async () => {
  const take = vi.fn();
  render(<PictureDropTarget title="商品图" multiple={false} onFiles={take} />);
  const field = page.getByLabelText('商品图');
  await expect.element(field).toBeVisible();
  const input = field.element() as HTMLInputElement;
  await drop(input, ['kettle.jpg', 'bowls.jpg']);
  await expect.element(page.getByText('超出数量，已略过 1 个文件')).toBeVisible();
  expect(take).toHaveBeenCalledExactlyOnceWith([expect.objectContaining({ name: 'kettle.jpg' })]);
  // The file dialog still offers one.
  document.addEventListener('click', (event) => event.preventDefault(), { once: true });
  input.click();
  expect(input.multiple).toBe(false);
});
