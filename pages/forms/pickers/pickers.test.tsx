/*
 * Checks the choosers of the forms by what they put on the page: the limit on buyer show pictures,
 * the models each page lists, and the boxes ticked at first when a template is saved.
 */
import type { ReactNode } from 'react';
import { flushSync } from 'react-dom';
import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { box, render } from '../../ui/render.fixture.ts';
import { MaterialUploadPanel } from './material-upload-panel.tsx';
import { ImageModelSelector, VideoModelSelector } from './model-pickers.tsx';
import { TemplateAssetSaveOptions } from './template-asset-save-options.tsx';

/**
 * React may render later than it is asked to; flushSync makes it finish first, so the tests can
 * read the box right away.
 */
const show = (content: ReactNode) => flushSync(() => render(content));

test('one product picture is enough for a buyer show', async () => {
  const change = vi.fn();
  const uploads = { reference: [], product: [], scene: [], model: [] };
  show(<MaterialUploadPanel page="buyer_show" uploads={uploads} onFilesChange={change} />);
  const files = ['a.png', 'b.png'].map((name) => new File([name], name, { type: 'image/png' }));
  // Two files go in because the card accepts several for this title. The cut to one happens in the
  // panel, before onFilesChange is called.
  await userEvent.upload(page.getByLabelText('买家秀参考图'), files);
  expect(change.mock.calls).toEqual([['reference', files.slice(0, 1)]]);
});

// The second column holds the labels without Ombrix, in the order shown. A page without a selector
// has no buttons, which join to an empty text.
test.each([
  ['product', '2.0 2.1 2.5'],
  ['detail', '2.0 3.0 3.5'],
  ['poster', '2.0 3.0 2.1 2.5 3.5'],
  ['white', ''],
])('the models of %s', (name, models) => {
  // Given to every page, yet it shows up only where 3.5 is listed, so product must ignore it.
  const capability = { available: false, message: '暂未开放' };
  show(<ImageModelSelector page={name} value="image_gpt" onChange={() => {}} gpt25Capability={capability} />);
  const buttons = [...box.querySelectorAll('button')];
  expect(buttons.map((button) => button.querySelector('b')?.textContent?.replace('Ombrix', '')).join(' ')).toBe(models);
  // The text of a button is its label followed by its note, here the message of the capability.
  expect(buttons.filter(({ disabled }) => disabled).map(({ textContent }) => textContent)).toEqual(
    models.includes('3.5') ? ['Ombrix3.5暂未开放'] : [],
  );
});

test('of the video models only OMNI is open, and only to films', async () => {
  const change = vi.fn();
  const choose = (name: string) => show(<VideoModelSelector page={name} value="video_google_omni" onChange={change} />);
  choose('poster');
  expect(box.textContent).toBe('');
  choose('video');
  expect([...box.querySelectorAll('button')].map(({ textContent }) => textContent)).toEqual(['OMNI']);
  // The locator finds the button only while it is marked as chosen, so this checks the mark as
  // well as the click.
  await userEvent.click(page.getByRole('button', { name: 'OMNI', pressed: true }));
  expect(change.mock.calls).toEqual([['video_google_omni']]);
});

test('a template saved without a look at its range keeps scene and model, and is protected', () => {
  show(<TemplateAssetSaveOptions />);
  // Reads the ticked boxes as name and value pairs, the form in which ticked boxes are submitted;
  // a box that isn't ticked sends nothing.
  const ticked = [...box.querySelectorAll<HTMLInputElement>('input:checked')];
  expect(ticked.map(({ name, value }) => `${name}=${value}`)).toEqual([
    'template_asset_1=场景图',
    'template_asset_2=模特图',
    'template_protected=on',
  ]);
});
