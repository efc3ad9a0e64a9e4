/*
 * Opens a material's large view and reads the address of each img, video and audio on the page,
 * first with a file: address, then with an https one.
 */
import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { render } from '../../ui/render.fixture.ts';
import type { MaterialKind } from './material.ts';
import { MaterialThumb } from './material-thumb.tsx';

test.each<MaterialKind>(['image', 'video', 'audio'])('%s: only an address of the web is loaded', async (kind) => {
  const material = { id: 'a', kind, name: '素材' };
  const show = (url: string) => <MaterialThumb material={{ ...material, url }} label="参考" />;
  render(show('file://server/share'));
  await page.getByRole('button').first().click();
  const loaded = () => [...document.querySelectorAll<HTMLMediaElement>('img, video, audio')].map(({ src }) => src);
  // Without this wait the empty list could be met before the dialog is drawn, and would prove
  // nothing.
  await expect.element(page.getByRole('dialog')).toBeVisible();
  expect(loaded()).toEqual([]);
  render(show('https://media.example/a'));
  await expect.poll(loaded).toContain('https://media.example/a');
});
