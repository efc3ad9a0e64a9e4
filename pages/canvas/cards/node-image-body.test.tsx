/*
 * Checks that a picture which fails to decode leaves a message and a way to replace it, not an
 * empty card.
 */
import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { render } from '../../ui/render.fixture.ts';
import { NodeImageBody } from './node-image-body.tsx';

test('a picture that the window cannot draw says so, above the buttons that replace it', async () => {
  // Four bytes hold no picture, so the load ends in the error handler.
  const address = URL.createObjectURL(new Blob(['II*\0'], { type: 'image/tiff' }));
  render(<NodeImageBody address={address} onDimensions={() => {}} onUpload={() => {}} onPickAsset={() => {}} />);
  await expect.element(page.getByText('图片无法显示')).toBeVisible();
  await expect.element(page.getByRole('button', { name: '从本地上传' })).toBeVisible();
});
