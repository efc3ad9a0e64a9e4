/*
 * Asks the service for the version of the app and for the feature permissions, over the shared
 * `send`.
 */
import { recordOrEmpty } from '../../base/reply-readers.ts';
import { withUpdateSha256 } from '../../base/update-digest.ts';
import { query } from './path.ts';
import { refusable, type Send, whole } from './send.ts';

export const applicationMethods = (send: Send) => ({
  checkAppVersion: async (currentVersion: string) => {
    // Name and platform are fixed; only the version comes from the caller.
    const reply = await send.get(
      `/client/app/version${query({ appName: 'dwen', platform: 'windows', currentVersion })}`,
    );
    return withUpdateSha256(recordOrEmpty(reply));
  },
  fetchFeaturePermissions: () => send.get('/client/feature-permissions', { ...whole, ...refusable }),
});
