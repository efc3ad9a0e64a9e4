import { useState } from 'react';
import { expect, onTestFinished, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from '../../ui/render.fixture.ts';
import { assetOf } from '../outfit-page.fixture.ts';
import type { OutfitSettings } from '../outfit-task.ts';
import { withAllQuantities, withQuantity } from './allocation.ts';
import { OutfitFields } from './outfit-fields.tsx';
import { firstOutfitForm, type OutfitForm } from './outfit-form.ts';
import type { OutfitWorkspace } from './outfit-workspace.ts';

const garments = ['风衣', '衬衫'].map((name) => ({ id: name, assetId: name, name, asset: assetOf(name) }));

function Fields({ pieces = garments }) {
  const first = { ...firstOutfitForm, garments: pieces, quantities: { 风衣: 4, 衬衫: 2 } };
  const [form, setForm] = useState<OutfitForm>(first);
  // Has just the members that these tests reach, hence the cast.
  const work = {
    capabilityOf: () => ({ resolutionOptions: [] }),
    setAllQuantities: (count: number) => setForm((now) => withAllQuantities(now, count)),
    setQuantity: (id: string, count: number) => setForm((now) => withQuantity(now, id, count)),
    // Ignores the files and puts in both garments, which makes the empty drop field give way to
    // the rows.
    addFiles: () => setForm({ ...form, garments }),
    changeSettings: (changes: Partial<OutfitSettings>) =>
      setForm((now) => ({ ...now, settings: { ...now.settings, ...changes } })),
  } as unknown as OutfitWorkspace;
  return <OutfitFields work={work} form={form} isLocked={false} isBlocked={false} message="" />;
}

// The pieces start with 4 and 2. A valid 3 replaces both; 150 is above 100, so the field empties
// and both get back what they had on focus.
test.each([
  ['3', '3', ['3', '3']],
  ['150', '', ['4', '2']],
])('%s for all pieces leaves "%s" there, and counts of %j', async (keys, left, counts) => {
  render(<Fields />);
  const field = page.getByRole('textbox', { name: '统一张数' });
  await userEvent.click(field);
  await userEvent.keyboard(`${keys}{Tab}`);
  const fields = page.getByRole('textbox', { name: /的生成数量/ }).elements() as HTMLInputElement[];
  expect(fields.map(({ value }) => value)).toEqual(counts);
  expect((field.element() as HTMLInputElement).value).toBe(left);
});

test.each(['添加衣服图片', '本地批量添加衣服'])(
  'how many files %s left out still stands there once the pieces have taken the place of the empty field',
  async (field) => {
    render(<Fields pieces={[]} />);
    // Two pictures and one document, so exactly one file is left out.
    const files = ['风衣.png', '衬衫.png', '报价单.pdf'].map((name) => new File(['x'], name));
    await userEvent.upload(page.getByLabelText(field), files);
    await expect.element(page.getByText('衬衫', { exact: true })).toBeVisible();
    await expect.element(page.getByText('已略过 1 个文件')).toBeVisible();
  },
);

test('wishes that are too long say so below the text that is left', async () => {
  render(<Fields />);
  const wishes = page.getByLabelText('换装补充要求');
  // The window ends right below the field.
  await page.viewport(1100, 200);
  // Puts the window back even if the test fails, as later tests share it.
  onTestFinished(() => page.viewport(1100, 720));
  wishes.element().scrollIntoView({ block: 'end' });
  // 4999 characters and 11 more exceed the limit of 5000, so the notice must appear, and in full
  // view.
  await wishes.fill(`${'长'.repeat(4999)}图片里不要出现任何文字`);
  await expect.element(page.getByText('已写满 5000 字，更多内容不会保留')).toBeInViewport({ ratio: 1 });
  // One character below the limit, the notice has to go again.
  await wishes.fill('长'.repeat(4999));
  await expect.element(page.getByText('已写满')).not.toBeInTheDocument();
});
