import { beforeEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from '../../ui/render.fixture.ts';
import { doubleClickOnto } from '../../ui/second-click.fixture.ts';
import { CanvasListPage } from './canvas-list.tsx';
import { useCanvasList } from './use-canvas-list.ts';

let isOnline = false;
const client = {
  listCanvases: vi.fn(async () => {
    if (!isOnline) throw new Error('网络连接失败');
    const odd = { id: '2', title: { text: '夏季上新' }, node_count: [{}], updated_at: {}, cover_preview_url: 5 };
    return { items: [odd, null, { id: '1', title: '春季上新' }] };
  }),
  createCanvas: async () => ({}),
  duplicateCanvas: vi.fn(async () => ({})),
  deleteCanvas: vi.fn(async () => ({})),
};

const onOpen = vi.fn();

beforeEach(() => {
  isOnline = false;
  vi.clearAllMocks();
});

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

test('each press of a resting hand deletes a canvas, but not the second click of a double one', async () => {
  isOnline = true;
  render(<List />);
  const remove = page.getByRole('button', { name: '删除' });
  await expect.poll(() => remove.elements().length).toBe(2);
  doubleClickOnto(remove.first().element());
  doubleClickOnto(page.getByRole('button', { name: '打开画布：春季上新' }).element());
  expect([client.deleteCanvas, onOpen].flatMap(({ mock }) => mock.calls)).toEqual([]);
  for (const left of [1, 0]) {
    await new Promise((later) => setTimeout(later, 600)); // or it would be the second click
    // The buttons of a card come to a hand that has rested there.
    await remove.first().hover();
    await remove.first().click();
    await expect.poll(() => remove.elements().length).toBe(left);
  }
  expect(client.deleteCanvas.mock.calls).toEqual([['2'], ['1']]);
});

test('a deleted canvas is away from the press on, and back in its place with the reason once the service refuses', async () => {
  isOnline = true;
  render(<List />);
  const shown = () =>
    page
      .getByRole('button', { name: '打开画布' })
      .elements()
      .map(({ ariaLabel }) => ariaLabel);
  const copy = page.getByRole('button', { name: '复制' }).last();
  await expect.poll(shown).toHaveLength(2);
  const both = shown();
  let refuse = () => {};
  const refused = new Promise<never>((_, reject) => {
    refuse = () => reject(new Error('画布正在生成，暂不能删除'));
  });
  client.deleteCanvas.mockReturnValueOnce(refused);
  const remove = page.getByRole('button', { name: '删除' }).first();
  await remove.hover();
  await remove.click();
  await expect.poll(shown).toEqual(both.slice(1));

  await copy.click();
  await expect.poll(() => client.listCanvases.mock.calls.length).toBe(2);
  await expect.element(copy).toBeEnabled();
  expect(shown()).toEqual(both.slice(1));

  let finish = () => {};
  const copying = new Promise<object>((go) => {
    finish = () => go({});
  });
  client.duplicateCanvas.mockReturnValueOnce(copying);
  await copy.click();
  refuse();
  await expect.poll(shown).toEqual(both);
  finish();
  await expect.element(copy).toBeEnabled();
  await expect.element(page.getByRole('alert')).toHaveTextContent('画布正在生成，暂不能删除');
});

test('a resting hand deletes no canvas that a copy has moved there', async () => {
  const canvases = ['春', '夏', '秋', '冬'].map((title) => ({ id: title, title }));
  client.listCanvases.mockResolvedValueOnce({ items: canvases });
  client.listCanvases.mockResolvedValueOnce({ items: [{ id: '副本', title: '副本' }, ...canvases] });
  let finish = () => {};
  const copying = new Promise<object>((go) => {
    finish = () => go({});
  });
  client.duplicateCanvas.mockReturnValueOnce(copying);
  render(<List />);
  await page.getByRole('button', { name: '复制' }).last().click();
  const remove = page.getByRole('button', { name: '删除' });
  for (const left of [3, 2]) {
    await remove.nth(1).hover();
    await remove.nth(1).click();
    await expect.poll(() => remove.elements().length).toBe(left);
    await new Promise((later) => setTimeout(later, 600)); // or it would be the second click
  }
  finish();
  await expect.poll(() => remove.elements().length).toBe(3);
  await remove.nth(1).hover();
  await remove.nth(1).click();
  expect(client.deleteCanvas.mock.calls).toEqual([['夏'], ['秋']]);
});

test('a press in passing opens the canvas', async () => {
  isOnline = true;
  render(<List />);
  const remove = page.getByRole('button', { name: '删除' }).first();
  await userEvent.hover(page.getByRole('heading', { name: '我的创作' }));
  // However slow this machine is, the pointer hasn't rested there yet.
  const tools = (await remove.findElement()).parentElement as HTMLElement;
  tools.style.transitionDelay = '600s';
  await remove.click({ force: true });
  await expect.poll(() => onOpen.mock.calls.length).toBe(1);
  expect(client.deleteCanvas).not.toHaveBeenCalled();
});
