/*
 * Plays the dialog through in a browser, with a stubbed `pelorin` global in place of the asset
 * library. `open` sets up the stub, renders the dialog and goes on to the library view. A read
 * that a click starts then stays pending until the test calls `answer`, so a test can look at the
 * dialog, or close it, while the file is still on its way.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from '../../ui/render.fixture.ts';
import { ImageSourcePickerDialog } from './image-source-picker-dialog.tsx';

const onFile = vi.fn();
/**
 * Closing takes the dialog off the page, as its owner would. `clearAllMocks` forgets the calls but
 * keeps this behaviour.
 */
const onClose = vi.fn(() => render(null));
/**
 * Settles the read started last, so it must not be called before a picture has been clicked.
 */
let answer: (mimeType: string) => void;

function open(names: string[]) {
  const items = names.map((name) => {
    // An older index knows no type.
    const known = name.endsWith('.webp') && { mimeType: 'image/webp' };
    return { id: name, name, kind: name.endsWith('.mp4') ? 'video' : 'image', ...known };
  });
  const readLocalAssetFile = (id: string) =>
    new Promise((resolve) => {
      answer = (mimeType) => resolve({ ok: true, id, name: id, mimeType, bytes: Uint8Array.of(1) });
    });
  vi.stubGlobal('pelorin', { listLocalAssets: async () => ({ ok: true, items, root: '' }), readLocalAssetFile });
  const accepted = new Set(['image/png']);
  render(<ImageSourcePickerDialog acceptedTypes={accepted} onComputer={vi.fn()} onFile={onFile} onClose={onClose} />);
  return page.getByRole('button', { name: '从本地资产库选择' }).click();
}

beforeEach(() => {
  vi.clearAllMocks();
});
afterEach(() => {
  vi.unstubAllGlobals();
});

test('all images of the library are there, and one comes as a file when its type fits', async () => {
  await open(['鞋.png', '动图.gif', '网图.webp', '片.mp4']);
  await expect.element(page.getByText('3 张图片')).toBeVisible();
  for (const [name, type] of [
    ['动图.gif', 'image/gif'],
    ['网图.webp', 'image/webp'],
  ] as const) {
    await page.getByRole('button', { name: `选择 ${name}` }).click();
    // While one picture is being read the others cannot be chosen. The refusal below must free
    // them again, or the next click would find a disabled button.
    await expect.element(page.getByRole('button', { name: '选择 鞋.png' })).toBeDisabled();
    answer(type);
    await expect.element(page.getByRole('alert')).toHaveTextContent('该图片格式不受支持');
  }

  await page.getByRole('button', { name: '选择 鞋.png' }).click();
  answer('image/png');
  await expect.poll(() => onClose).toHaveBeenCalledOnce();
  expect(onFile.mock.lastCall?.[0]).toMatchObject({ name: '鞋.png', type: 'image/png' });
});

test('what arrives after closing is dropped', async () => {
  await open(['鞋.png']);
  await page.getByRole('button', { name: '选择 鞋.png' }).click();
  await userEvent.keyboard('{Escape}');
  expect(onClose).toHaveBeenCalledOnce();
  answer('image/png');
  // Gives a late `onFile` the time to happen; without the wait the check would pass too early.
  await new Promise((resolve) => setTimeout(resolve, 20));
  expect(onFile).not.toHaveBeenCalled();
});

test('a library without images says so', async () => {
  await open(['片.mp4']);
  await expect.element(page.getByText('资产库里还没有图片')).toBeVisible();
});
