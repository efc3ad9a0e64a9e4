import path from 'node:path';
import { pathToFileURL } from 'node:url';
import { expect, it, vi } from 'vitest';
import description from '../../package.json' with { type: 'json' };

const root = path.join(import.meta.dirname, '../..');
const startPage = pathToFileURL(path.join(root, 'dist/pages/index.html')).href;

/** Starts the built program anew, packaged or as developers start it. */
async function start({ isPackaged = true } = {}) {
  vi.resetModules();
  const electron = await import('./electron-stand-in.ts');
  vi.doMock('electron', () => electron);
  electron.app.isPackaged = isPackaged;
  await import(path.join(root, description.main));
  const window = await electron.getReady();
  return { ...electron, window, page: window.webContents };
}

it.each([false, true])(
  'opens its start page, and answers it through the preload script (packaged: %s)',
  async (isPackaged) => {
    const { app, page } = await start({ isPackaged });
    expect(page.getURL()).toBe(startPage);
    expect(await page.pelorin?.getDefaultOutputRoot()).toBe(path.join(app.getPath('pictures'), 'Pelorin'));
  },
);
