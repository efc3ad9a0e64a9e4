/*
 * Gives a development run its own data, session and cache folders, and merely warns when that
 * fails.
 */
import { mkdirSync } from 'node:fs';
import path from 'node:path';
import type { Platform } from '../platform/platform.ts';

/** Keeps the data of a development edition apart from the installed program's. */
export function configureDevUserData(
  platform: Pick<Platform, 'folder' | 'useDataFolders'>,
  profile: string | undefined,
): void {
  try {
    // The profile `a-1` becomes a suffix; `A/1` or none at all falls back to the plain name.
    // Without slashes and dots a profile can't lead out of the data folder.
    const name = /^[a-z0-9-]{1,48}$/.test(profile ?? '') ? `Pelorin-dev-${profile}` : 'Pelorin-dev';
    const userData = path.join(platform.folder('appData'), name);
    const session = path.join(userData, 'session');
    const cache = path.join(userData, 'cache');
    mkdirSync(session, { recursive: true });
    mkdirSync(cache, { recursive: true });
    platform.useDataFolders(userData, session, cache);
  } catch (error) {
    console.warn('[plrn-dev] failed to configure isolated userData', error);
  }
}
