import { createPageObject } from '../../../../bridge/page-object.ts';
import type { BridgeSettings } from '../host-messages.ts';
import { connectToHost } from './host-link.ts';

/** Gives the document `window.pelorin`, before any script of its own runs. Sub-frames get none. */
export function installBridge({ title, server, platform, accelerators }: BridgeSettings): void {
  if (window !== window.top) return;
  // The browser names the window after its document.
  addEventListener('DOMContentLoaded', () => {
    document.title = title;
  });
  const { link, press } = connectToHost(`${server}messages/`);
  Object.defineProperty(window, 'pelorin', { value: createPageObject(link, platform), enumerable: true });

  addEventListener(
    'keydown',
    (event) => {
      const key = acceleratorOf(event);
      if (!accelerators.includes(key)) return;
      event.preventDefault();
      press(key);
    },
    true,
  );
}

function acceleratorOf({ ctrlKey, metaKey, altKey, shiftKey, key }: KeyboardEvent): string {
  const modifiers = [(ctrlKey || metaKey) && 'CmdOrCtrl', altKey && 'Alt', shiftKey && 'Shift'];
  return [...modifiers.filter(Boolean), key.toUpperCase()].join('+');
}
