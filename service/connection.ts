import type { Certificate } from './certificate.ts';

export interface ServiceConnection {
  /** Flags by which the pages' browser reaches the service under its real names, and nothing else outside. */
  browserFlags: string[];
  /** Environment for the Node side, to be used together with the preload `route-connections`. */
  environment: { PLRN_ROUTES: string; NODE_EXTRA_CA_CERTS: string };
}

export function connectionTo(hosts: string[], port: number, certificate: Certificate): ServiceConnection {
  const here = `127.0.0.1:${port}`;
  const rules = [...hosts.map((host) => `MAP ${host} ${here}`), 'MAP * ~NOTFOUND', 'EXCLUDE 127.0.0.1'];
  return {
    browserFlags: [
      // A proxy would be asked for those names.
      '--no-proxy-server',
      `--host-resolver-rules=${rules.join(', ')}`,
      `--ignore-certificate-errors-spki-list=${certificate.fingerprint}`,
      // The browser treats loopback as a network of its own that pages may not enter.
      `--ip-address-space-overrides=${here}=public`,
    ],
    environment: {
      PLRN_ROUTES: JSON.stringify(Object.fromEntries(hosts.map((host) => [`${host}:443`, here]))),
      NODE_EXTRA_CA_CERTS: certificate.file,
    },
  };
}
