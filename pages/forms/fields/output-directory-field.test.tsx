import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { beginAccountScope } from '../../core/base/account-scope.ts';
import type { BusinessMode } from '../../core/base/business-mode.ts';
import { rememberDefaultOutputRoot, rememberedOutputDir, rememberOutputDir } from '../../core/tasks/output-folders.ts';
import { render } from '../../ui/render.fixture.ts';
import { OutputDirectoryField } from './output-directory-field.tsx';

let answerRoot: ((folder: string) => void) | undefined;
let answerChooser: (folder: string) => void;
/**
 * Every call puts its own resolver into answerChooser, so only the dialog opened last can be
 * answered.
 */
const selectDirectory = vi.fn((_current?: string) => new Promise<string>((resolve) => (answerChooser = resolve)));

beforeEach(() => {
  // Cleared so that askedForRoot waits for the question of this test and doesn't pick up a
  // resolver left by the one before.
  answerRoot = undefined;
  selectDirectory.mockClear();
  beginAccountScope({ actor_user_id: 7 });
  const getDefaultOutputRoot = () => new Promise<string>((resolve) => (answerRoot = resolve));
  vi.stubGlobal('pelorin', { selectDirectory, getDefaultOutputRoot });
});
afterEach(() => {
  vi.unstubAllGlobals();
});

const field = (tool: string, businessMode: BusinessMode = 'domestic') => (
  <OutputDirectoryField page={tool} businessMode={businessMode} />
);
/** A dropped answer leaves nothing to wait for. */
const settled = () => new Promise((resolve) => setTimeout(resolve, 20));
const folder = page.getByLabelText('输出目录');
/**
 * The field asks in an effect, some time after render, hence the poll.
 */
const askedForRoot = async () => {
  await expect.poll(() => answerRoot).toBeDefined();
  return answerRoot as (folder: string) => void;
};

test('without any folder it shows one below the system folder and remembers none', async () => {
  render(field('detail', 'crossBorder'));
  await expect.element(folder).toHaveAttribute('name', 'param_output_dir_输出目录');
  (await askedForRoot())('D:\\Pictures\\Pelorin');
  await expect.element(folder).toHaveValue('D:\\Pictures\\Pelorin\\cross_border\\detail');
  expect(rememberedOutputDir('detail', 'crossBorder')).toBe('');
});

// Each case breaks another condition that the field checks before it takes the root: the account,
// the place, and whether something was typed.
test.each([
  ['the account changed', () => beginAccountScope({ actor_user_id: 8 })],
  ['the field moved on', () => render(field('white'))],
  ['the seller has picked one', () => folder.fill('E:\\mine')],
])('a late system folder is dropped when %s', async (_what, change) => {
  render(field('detail'));
  await expect.element(folder).toHaveValue('');
  // Held apart from answerRoot, because the field asks again after moving to another page and the
  // new resolver takes its place.
  const answerFirst = await askedForRoot();
  await change();
  await settled();
  // Read after the change, since the cases differ: the field is still empty in the first two and
  // holds E:\mine in the third.
  const before = (folder.element() as HTMLInputElement).value;
  answerFirst('D:\\Pictures');
  await settled();
  await expect.element(folder).toHaveValue(before);
});

test('a chosen folder is remembered for its page, and only there', async () => {
  rememberDefaultOutputRoot('D:\\out');
  render(field('detail'));
  await page.getByText('选择').click();
  expect(selectDirectory).toHaveBeenLastCalledWith('D:\\out\\domestic\\detail');
  answerChooser('D:\\mine');
  await expect.element(folder).toHaveValue('D:\\mine');
  expect(rememberedOutputDir('detail', 'domestic')).toBe('D:\\mine');

  // This dialog is still open when the page changes below, so its answer, D:\late, must neither
  // show nor be remembered for the new page.
  await page.getByText('选择').click();
  render(field('product'));
  await expect.element(folder).toHaveValue('D:\\out\\domestic\\product');
  answerChooser('D:\\late');
  await settled();
  await expect.element(folder).toHaveValue('D:\\out\\domestic\\product');
  expect(rememberedOutputDir('product', 'domestic')).toBe('');
});

test('a folder that is typed is chosen once the field is left', async () => {
  rememberDefaultOutputRoot('D:\\out');
  render(field('detail'));
  // Filling fires the change but doesn't leave the field, so nothing is remembered until the blur.
  await folder.fill('E:\\mi');
  expect(rememberedOutputDir('detail', 'domestic')).toBe('');
  await folder.fill('E:\\mine');
  (folder.element() as HTMLInputElement).blur();
  expect(rememberedOutputDir('detail', 'domestic')).toBe('E:\\mine');
});

test('a page that holds the folder hears of each one, and whether it was picked', async () => {
  rememberOutputDir('white', 'domestic', 'D:\\white');
  const report = vi.fn();
  render(<OutputDirectoryField page="white" businessMode="domestic" value={'F:\\task'} onValueChange={report} />);
  await expect.element(folder).toHaveValue('F:\\task');
  // Even a remembered folder is reported with false when the field brings it up by itself.
  await expect.poll(() => report.mock.calls).toEqual([['D:\\white', false]]);
  await folder.fill('G:');
  expect(report).toHaveBeenLastCalledWith('G:', false);
  // The new root is announced by an event, and the field then reports the folder below it in place
  // of D:\white.
  rememberDefaultOutputRoot('E:\\new');
  expect(report).toHaveBeenLastCalledWith('E:\\new\\domestic\\white', false);
  // The reports never change the value prop here, so the field keeps showing what its page holds.
  await expect.element(folder).toHaveValue('F:\\task');
});
