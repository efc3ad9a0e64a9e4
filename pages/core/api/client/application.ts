import { recordOrEmpty, recordText } from '../../base/reply-readers.ts';
import { query } from './path.ts';
import { type Send, whole } from './send.ts';

export const applicationMethods = (send: Send) => ({
  checkAppVersion: async (currentVersion: string) => {
    const reply = await send.get(
      `/client/app/version${query({ appName: 'dwen', platform: 'windows', currentVersion })}`,
    );
    return { ...recordOrEmpty(reply), sha256: checksum(recordText(reply, ['sha256'])) };
  },
  fetchFeaturePermissions: () => send.get('/client/feature-permissions', whole),
});

/** In lower case; '' for anything but a whole SHA-256, so that no update is checked against half of one. */
function checksum(text: string): string {
  return /^[\da-f]{64}$/i.test(text) ? text.toLowerCase() : '';
}
