import { readFileSync } from 'node:fs';
import path from 'node:path';
import type { ChromiumOptions } from './chromium-platform.ts';
import { parentDesk } from './parent-desk.ts';

/**
 * What developers and tests set from outside:
 * - PLRN_HEADLESS=1 shows no window.
 * - PLRN_BROWSER_FLAGS, a JSON list, goes to the browser.
 * - PLRN_HOME takes the place of the user's own folders.
 * - A process that starts this one with a message channel answers its dialogs.
 */
export function developmentOptions(appFolder: string): ChromiumOptions {
  const { version } = JSON.parse(readFileSync(path.join(appFolder, 'package.json'), 'utf8'));
  const { env } = process;
  return {
    name: 'Pelorin',
    version,
    appFolder,
    resourcesFolder: path.join(appFolder, 'resources'),
    home: env.PLRN_HOME,
    headless: env.PLRN_HEADLESS === '1',
    browserFlags: JSON.parse(env.PLRN_BROWSER_FLAGS || '[]'),
    desk: process.send && parentDesk(process),
  };
}
