/*
 * Sends a copy event from different elements and checks whether the handler cancels it.
 */
import { expect, test } from 'vitest';
import { blockCopyOutsideEditable } from './protected-text.ts';

const elements: [markup: string, canBeCopied: boolean][] = [
  ['<p>名称</p>', false],
  ['<button>名称</button>', false],
  ['<input type="checkbox">', true],
  ['<select></select>', true],
  ['<div contenteditable="true"><b>名称</b></div>', true],
  ['<p data-copyable><b>提示词</b></p>', true],
];
test.each(elements)('only what the user writes can be copied: %s', (markup, canBeCopied) => {
  document.body.innerHTML = markup;
  // It must bubble to reach the listener on the body, and be cancelable, or `defaultPrevented`
  // would stay false.
  const copy = new ClipboardEvent('copy', { bubbles: true, cancelable: true });
  document.body.addEventListener('copy', blockCopyOutsideEditable, { once: true });
  // Starts at the inner `b` where there is one, so that marks on an ancestor are tested too.
  (document.querySelector('b') ?? document.body.firstElementChild)?.dispatchEvent(copy);
  expect(copy.defaultPrevented).toBe(!canBeCopied);
});
