import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from '../../ui/render.fixture.ts';
import { doubleClickOnto, pressElsewhere } from '../../ui/second-click.fixture.ts';
import { CanvasListPage } from './canvas-list.tsx';
import { useCanvasList } from './use-canvas-list.ts';

let isOnline = false;
const client = {
  listCanvases: async () => {
    if (!isOnline) throw new Error('网络连接失败');
    const odd = { id: '2', title: { text: '夏季上新' }, node_count: [{}], updated_at: {}, cover_preview_url: 5 };
    return { items: [odd, null, { id: '1', title: '春季上新' }] };
  },
  createCanvas: async () => ({}),
  duplicateCanvas: async () => ({}),
  deleteCanvas: vi.fn(async () => ({})),
};

const onOpen = vi.fn();

function List() {
  return <CanvasListPage title="创作画布" list={useCanvasList(client)} onOpen={onOpen} />;
}

test('canvases that could not be read are asked for again, and odd ones stand beside the others', async () => {
  render(<List />);
  await expect.element(page.getByRole('alert')).toBeVisible();
  isOnline = true;
  await page.getByRole('button', { name: '重新加载' }).click();
  await expect.element(page.getByRole('button', { name: '打开画布：春季上新' })).toBeVisible();
  await expect.element(page.getByRole('button', { name: '打开画布：未命名画布' })).toBeVisible();
});

test('the second click on 删除 does nothing to the canvas that has moved under the resting hand', async () => {
  isOnline = true;
  render(<List />);
  const remove = page.getByRole('button', { name: '删除' });
  await expect.poll(() => remove.elements().length).toBe(2);
  /** The buttons of a card come to a hand that has rested there. */
  async function press(): Promise<void> {
    await remove.first().hover();
    await remove.first().click();
  }
  await press();
  await expect.poll(() => remove.elements().length).toBe(1);
  await press();
  expect(client.deleteCanvas.mock.calls).toEqual([['2']]);
  doubleClickOnto(page.getByRole('button', { name: '打开画布：春季上新' }).element());
  expect(onOpen).not.toHaveBeenCalled();
  await userEvent.hover(page.getByRole('heading', { name: '我的创作' }));
  pressElsewhere();
  await press();
  await expect.element(remove).not.toBeInTheDocument();
});
