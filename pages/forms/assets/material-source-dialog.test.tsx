/*
 * Drives MaterialSourceDialog by its buttons, with a stubbed desktop bridge that lists the given
 * names as images. Each test opens the library first, ticks photos, and then looks at which are
 * pressed and which callbacks were called. Since onAssets is passed, entries are handed over as
 * they are and no file is read.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { Layer } from '../../ui/index.ts';
import { render } from '../../ui/render.fixture.ts';
import { MaterialSourceDialog } from './material-source-dialog.tsx';

const photo = (name: string) => page.getByRole('button', { name: `选择 ${name}` });
const pressed = () =>
  page
    .getByRole('button', { pressed: true })
    .elements()
    .map((element) => element.getAttribute('aria-label'));

/**
 * Every name serves as id and as label. The reading function is stubbed although it isn't called,
 * because the dialog refuses to open the library without it.
 */
async function open(names: string[], refusalOf = (_count: number) => '') {
  const items = () => names.map((name) => ({ id: name, name, kind: 'image' }));
  vi.stubGlobal('pelorin', {
    listLocalAssets: async () => ({ ok: true, items: items(), root: '' }),
    readLocalAssetFile: vi.fn(),
  });
  const told = { onComputer: vi.fn(), onFiles: vi.fn(), onAssets: vi.fn(), onClose: vi.fn() };
  render(
    <Layer>
      <MaterialSourceDialog {...told} refusalOf={refusalOf} accept="image/png" multiple />
    </Layer>,
  );
  await openLibrary();
  return told;
}
const openLibrary = () => page.getByRole('button', { name: '从本地资产库选择' }).click();

afterEach(() => {
  vi.unstubAllGlobals();
});

test('ticked photos stay ticked on the way back and can be unticked there', async () => {
  const { onAssets } = await open(['鞋', '包', '帽']);
  for (const name of ['帽', '鞋', '包']) await photo(name).click();
  await page.getByRole('button', { name: '返回来源选择' }).click();
  await openLibrary();
  await photo('鞋').click();
  // Pressed buttons come in the order of the wall, while onAssets gets the order of ticking: 帽, 鞋,
  // 包 without 鞋 leaves 帽, 包.
  await expect.poll(pressed).toEqual(['选择 包', '选择 帽']);
  await page.getByRole('button', { name: '添加 2 个' }).click();
  expect(onAssets.mock.calls.map(([assets]) => assets.map(({ id }: { id: string }) => id))).toEqual([['帽', '包']]);
});

test('ticked photos are not lost by a slip of the hand, nor to the photos of the computer', async () => {
  const { onClose, onComputer } = await open(['鞋', '包']);
  for (const name of ['鞋', '包']) await photo(name).click();
  await userEvent.keyboard('{Escape}');
  await page.getByRole('button', { name: '继续选择' }).click();
  await expect.poll(pressed).toEqual(['选择 鞋', '选择 包']);

  await page.getByRole('button', { name: '返回来源选择' }).click();
  await page.getByRole('button', { name: '从电脑上传' }).click();
  await expect.element(page.getByText(/勾选的 2 张图片/)).toBeVisible();
  // Choosing the computer also asks first while ticks are unsaved, so neither callback may have
  // run before the seller confirms.
  expect([onClose, onComputer].map(({ mock }) => mock.calls.length)).toEqual([0, 0]);
  await page.getByRole('button', { name: '仍然关闭' }).click();
  expect([onClose, onComputer].map(({ mock }) => mock.calls.length)).toEqual([1, 1]);
});

test('where there is no room for all that are ticked, they stay ticked, and the dialog says so until they fit', async () => {
  // Four ticks are refused, three still are after 鞋 is unticked, and two fit once 伞 is gone too.
  const { onAssets, onClose } = await open(['鞋', '包', '帽', '伞'], (count) => (count > 2 ? '最多添加 2 张' : ''));
  for (const name of ['鞋', '包', '帽', '伞']) await photo(name).click();
  await page.getByRole('button', { name: '添加 4 个' }).click();
  const refusal = page.getByText('最多添加 2 张');
  await expect.element(refusal).toBeVisible();
  await photo('鞋').click();
  await expect.element(refusal).toBeVisible();
  expect([pressed(), onAssets.mock.calls, onClose.mock.calls]).toEqual([['选择 包', '选择 帽', '选择 伞'], [], []]);
  await photo('伞').click();
  await expect.element(refusal).not.toBeInTheDocument();
  await page.getByRole('button', { name: '添加 2 个' }).click();
  expect([onAssets.mock.calls.length, onClose.mock.calls.length]).toEqual([1, 1]);
});
