/*
 * Checks in a browser that an editor in an inactive layer does not take the space key from a
 * button in front of it.
 */
import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { Button, Layer } from '../../ui/index.ts';
import { render } from '../../ui/render.fixture.ts';
import { VideoEditor } from './video-editor.tsx';

test('a film that is being cut on a page behind leaves the keys to the page that shows', async () => {
  const pressed = vi.fn();
  render(
    <>
      <Layer active={false}>
        <VideoEditor durationUs={5_000_000} frameUrls={[]} onClose={() => {}} onExported={() => {}} />
      </Layer>
      <Button onClick={pressed}>返回工作台</Button>
    </>,
  );
  const button = page.getByRole('button', { name: '返回工作台' });
  await expect.element(button).toBeVisible();
  (button.element() as HTMLElement).focus();
  // In an active layer the editor would use this key to play or pause and cancel its default, so
  // the button would not be pressed.
  await userEvent.keyboard(' ');
  expect(pressed).toHaveBeenCalledOnce();
});
