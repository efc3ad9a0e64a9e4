import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { render } from '../../ui/render.fixture.ts';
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
  deleteCanvas: async () => ({}),
};

function List() {
  return <CanvasListPage title="创作画布" list={useCanvasList(client)} onOpen={() => {}} />;
}

test('canvases that could not be read are asked for again, and odd ones stand beside the others', async () => {
  render(<List />);
  await expect.element(page.getByRole('alert')).toBeVisible();
  isOnline = true;
  await page.getByRole('button', { name: '重新加载' }).click();
  await expect.element(page.getByRole('button', { name: '打开画布：春季上新' })).toBeVisible();
  await expect.element(page.getByRole('button', { name: '打开画布：未命名画布' })).toBeVisible();
});
