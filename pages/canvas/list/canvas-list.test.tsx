import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { render } from '../../ui/render.fixture.ts';
import { CanvasListPage } from './canvas-list.tsx';
import { useCanvasList } from './use-canvas-list.ts';

let isOnline = false;
const client = {
  listCanvases: async () => {
    if (!isOnline) throw new Error('网络连接失败');
    return { items: [{ id: '1', title: '春季上新' }] };
  },
  createCanvas: async () => ({}),
  duplicateCanvas: async () => ({}),
  deleteCanvas: async () => ({}),
};

function List() {
  return <CanvasListPage title="创作画布" list={useCanvasList(client)} onOpen={() => {}} />;
}

test('canvases that could not be read are asked for again', async () => {
  render(<List />);
  await expect.element(page.getByRole('alert')).toBeVisible();
  isOnline = true;
  await page.getByRole('button', { name: '重新加载' }).click();
  await expect.element(page.getByRole('button', { name: '打开画布：春季上新' })).toBeVisible();
});
