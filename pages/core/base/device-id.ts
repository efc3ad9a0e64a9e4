import { installationKeys } from './storage-keys.ts';

/** Names this installation to the service, which allows an account one device at a time. Made once, then kept. */
export function getDeviceId(): string {
  const known = localStorage.getItem(installationKeys.deviceId);
  if (known) return known;
  const id = `plrn-${randomId()}`;
  localStorage.setItem(installationKeys.deviceId, id);
  return id;
}

/** Pages of a development server at a plain http address have no `randomUUID`. */
function randomId(): string {
  if ('randomUUID' in crypto) return crypto.randomUUID();
  const [random = 0] = (crypto as Crypto).getRandomValues(new Uint32Array(1));
  return `${Date.now()}-${random.toString(16)}`;
}
