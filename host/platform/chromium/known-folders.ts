/*
 * Derives folder paths from the home folder and the platform's conventions, without looking
 * whether they exist.
 */
import os from 'node:os';
import path from 'node:path';
import type { Platform } from '../platform.ts';

type FolderName = Parameters<Platform['folder']>[0];

/** Where the user's system keeps things; with a `home`, everything lies in there instead. */
export function knownFolders(name: string, home?: string): Record<FolderName, string> {
  const root = home ?? os.homedir();
  // A given home also bypasses the environment variables, which could lead out of it: for the name
  // 'x' and the home '/tmp/h', userData is '/tmp/h/app-data/x'.
  const appData = home ? path.join(home, 'app-data') : systemAppData(root);
  const userData = path.join(appData, name);
  return {
    appData,
    userData,
    sessionData: userData,
    pictures: path.join(root, 'Pictures'),
    documents: path.join(root, 'Documents'),
    downloads: path.join(root, 'Downloads'),
  };
}

function systemAppData(home: string): string {
  if (process.platform === 'win32') return process.env.APPDATA ?? path.join(home, 'AppData/Roaming');
  if (process.platform === 'darwin') return path.join(home, 'Library/Application Support');
  return process.env.XDG_CONFIG_HOME ?? path.join(home, '.config');
}
