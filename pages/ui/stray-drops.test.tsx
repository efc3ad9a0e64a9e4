/*
 * Drops made-up files and text on a small page and reads from each event whether the window's
 * listener has refused it.
 */
import { expect, test } from 'vitest';
import { refuseStrayDrops } from './index.ts';

test('files fall only on controls that take them; dragged text is left alone', () => {
  document.body.innerHTML = '<p>页面</p><input type="file"><input type="file" disabled id="full">';
  refuseStrayDrops();
  const isRefused = (selector: string, item: File | string) => {
    const dataTransfer = new DataTransfer();
    if (typeof item === 'string') dataTransfer.items.add(item, 'text/plain');
    else dataTransfer.items.add(item);
    const drop = new DragEvent('drop', { bubbles: true, cancelable: true, dataTransfer });
    // `dispatchEvent` gives false once a listener has called `preventDefault` on a cancelable
    // event, so the negation means refused.
    return !document.querySelector(selector)?.dispatchEvent(drop);
  };
  const file = new File(['x'], 'cup.png');
  expect(isRefused('p', file)).toBe(true);
  expect(isRefused('#full', file)).toBe(true);
  expect(isRefused('input', file)).toBe(false);
  expect(isRefused('p', '文字')).toBe(false);
});
