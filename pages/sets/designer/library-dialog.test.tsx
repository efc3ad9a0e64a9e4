/*
 * Runs the library dialog in a browser against a stubbed host and the real task store. The helper
 * open puts one library file and two stored results in place and renders the dialog; the tests
 * then tick pictures by name, store more results meanwhile, and look at the materials that reach
 * the designer's state. Addresses of uploads tell which reader of the host delivered the bytes.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import type { StoredGenerationTask } from '../../core/base/stored-generation-task.ts';
import { upsertGenerationTask } from '../../core/tasks/store/task-store.ts';
import { Layer } from '../../ui/index.ts';
import { render } from '../../ui/render.fixture.ts';
import { designerPage } from './designer.fixture.ts';
import { LibraryDialog } from './library-dialog.tsx';

// The host is a global, so a stub left in place would reach into the next test.
afterEach(() => {
  vi.unstubAllGlobals();
});

/**
 * A second call with the same id updates the stored task, which is how a test lets a set grow
 * while the dialog is open.
 */
const storeResult = (id: string, resultImages: string[], more: Partial<StoredGenerationTask> = {}) =>
  upsertGenerationTask({ id, title: id, businessMode: 'domestic', workspace: '图片生成', resultImages, ...more });

/** The dialog above a page without photos. The files of the host are named after where they were read. */
function open() {
  const read = (place: string) => async (wish: unknown) => {
    const name = `${place} ${typeof wish === 'string' ? wish : (wish as { url: string }).url}`;
    return { ok: true, id: '', name, mimeType: 'image/png', bytes: Uint8Array.of(1) };
  };
  const library = [{ id: '鞋', name: '鞋', kind: 'image', filePath: 'D:\\library\\鞋.png', hash: '鞋' }];
  vi.stubGlobal('pelorin', {
    listLocalAssets: async () => ({ ok: true, items: library, root: 'D:\\library' }),
    readLocalAssetFile: read('library'),
    readSavedMediaFile: read('folder'),
    readPublicMediaFile: read('service'),
  });
  const work = designerPage().open();
  const onClose = vi.fn();
  storeResult('主图', ['plrn-local://preview/1']);
  storeResult('白底', ['https://media.example/2.png']);
  render(
    <Layer>
      <LibraryDialog work={work} onClose={onClose} />
    </Layer>,
  );
  return { work, onClose };
}
const entry = (name: string) => page.getByRole('button', { name: new RegExp(`^${name}`) });

// Three pictures from three places are ticked, then a result arrives and is ticked and unticked,
// so the count must be back at 3. The order of the clicks becomes the order of the materials: the
// first is the product, the other two are references.
test('all pictures of 资产库 are offered and are read from where they lie, also while new ones are made', async () => {
  const { work, onClose } = open();
  for (const name of ['主图-1', '鞋', '白底-1']) await entry(name).click();
  storeResult('新图', ['https://media.example/3.png']);
  await entry('新图-1').click();
  await entry('新图-1').click();
  await expect.element(page.getByText('已选择 3 张 · 当前素材 0/5 张')).toBeVisible();
  await page.getByRole('button', { name: '添加所选 3 张' }).click();
  await expect.poll(() => onClose.mock.calls).toHaveLength(1);
  expect(work.view.getState().materials.map(({ id, role, url }) => [id, role, url])).toEqual([
    ['library-主图-0', 'product', 'https://up.example/folder plrn-local://preview/1'],
    ['library-鞋', 'reference', 'https://up.example/library 鞋'],
    ['library-白底-0', 'reference', 'https://up.example/service https://media.example/2.png'],
  ]);
});

// The search hides the ticked picture but must not untick it, so Escape has to ask about it before
// the dialog may close.
test('ticked pictures are not lost by a slip of the hand', async () => {
  const { onClose } = open();
  await entry('主图-1').click();
  await page.getByLabelText('搜索资产库图片').fill('鞋');
  await expect.element(entry('主图-1')).not.toBeInTheDocument();
  await userEvent.keyboard('{Escape}');
  await expect.element(page.getByText('勾选的 1 张图片还没有添加')).toBeVisible();
  expect(onClose).not.toHaveBeenCalled();
});

// The ticked picture moves from the first to the second place of its task when the earlier image
// arrives. A tick bound to the place would then add the wrong picture, so the test compares the
// address that was uploaded.
test('a picture of a set stays ticked while those before it are still being made', async () => {
  const { work, onClose } = open();
  const [first, second] = ['https://media.example/first.png', 'https://media.example/second.png'];
  const ofSet = { generationBatchId: '套图' };
  storeResult('套图', [second], ofSet);
  storeResult('套图 2', [second], ofSet);
  await entry('套图').click();
  storeResult('套图', [first, second], ofSet);
  storeResult('套图 1', [first], ofSet);
  // By now four stored pictures share two addresses, and the wall must show each address once.
  await expect.poll(() => entry('套图').elements()).toHaveLength(2);
  await page.getByRole('button', { name: '添加所选 1 张' }).click();
  await expect.poll(() => onClose.mock.calls).toHaveLength(1);
  expect(work.view.getState().materials.map(({ url }) => url)).toEqual([`https://up.example/service ${second}`]);
});

test('pictures of a set can be told apart: the end of their names shows whole', async () => {
  open();
  const title = '详情页套图 · 第 10/12 张';
  storeResult('十', ['https://media.example/10.png'], { title });
  const name = entry(title).getByTitle(`${title}-1`);
  await expect.element(name).toBeVisible();
  const [start, end] = [...name.element().children].map((part) => part as HTMLElement);
  expect([start?.textContent, end?.textContent]).toEqual(['详情页套图', ' · 第 10/12 张-1']);
  // Text that is wider than its box has been cut off. Only the start of the name may be.
  const isCut = (part: HTMLElement | undefined) => part && part.scrollWidth > part.clientWidth;
  expect([isCut(start), isCut(end)]).toEqual([true, false]);
});
