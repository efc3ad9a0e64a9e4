import type {} from '@vitest/browser-playwright';
import { cdp, server } from 'vitest/browser';

/** Drops samples on an element, as the mouse brings them from a folder of the computer. */
export async function drop(target: Element, names: readonly string[]): Promise<void> {
  const files = names.map((name) => `${server.config.root}/service/samples/${name}`);
  const [place, frame] = [target, window.frameElement].map((element) => element?.getBoundingClientRect());
  const at = { x: (frame?.x ?? 0) + (place?.x ?? 0) + 9, y: (frame?.y ?? 0) + (place?.y ?? 0) + 9 };
  const data = { items: [], files, dragOperationsMask: 1 };
  let hasDropped = false;
  const note = () => {
    hasDropped = true;
  };
  window.addEventListener('drop', note, { capture: true, once: true });
  // Where a picture appears under the mouse in that moment, nothing is dropped. A locked form takes nothing at all.
  for (let tries = 0; tries < 3 && !hasDropped; tries += 1) {
    for (const type of ['dragEnter', 'dragOver', 'drop'] as const) {
      await cdp().send('Input.dispatchDragEvent', { type, ...at, data });
    }
  }
  window.removeEventListener('drop', note, { capture: true });
}
