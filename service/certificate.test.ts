/*
 * Runs an HTTPS server on loopback with a freshly made certificate and calls it under several
 * names, to see which of them a client accepts that trusts this certificate. Afterwards it checks
 * the signature.
 */
import { X509Certificate } from 'node:crypto';
import { mkdtempSync, rmSync } from 'node:fs';
import { createServer, get } from 'node:https';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterEach, expect, test, vi } from 'vitest';
import { makeCertificate } from './certificate.ts';

/**
 * Made once for the module but removed after each test, so a further test would need a folder of
 * its own.
 */
const folder = mkdtempSync(path.join(tmpdir(), 'certificate-'));
afterEach(() => {
  vi.unstubAllEnvs();
  rmSync(folder, { recursive: true });
});

test('whoever trusts the certificate reaches its hosts and no others, and no program of the system makes it', async () => {
  vi.stubEnv('PATH', '');
  const hosts = ['api.one.example', 'a-much-longer-name-for-the-storage.two.example', 'media.three.example'];
  const { key, cert } = makeCertificate(folder, hosts);
  const server = createServer({ key, cert }, (_request, reply) => reply.end()).listen(0, '127.0.0.1');
  await new Promise((ready) => server.once('listening', ready));
  const { port } = server.address() as AddressInfo;
  const reach = (servername: string) =>
    new Promise((resolve) => {
      // The connection goes to loopback, and servername is only the name that the certificate is
      // checked against, so the invented hosts need no DNS. Without a shared agent each name gets
      // its own connection.
      const request = get({ host: '127.0.0.1', port, servername, ca: cert, agent: false });
      request.on('response', ({ statusCode }) => resolve(statusCode));
      // Resolves with the code instead of rejecting, so that one refusal doesn't hide the other
      // answers.
      request.on('error', (error: NodeJS.ErrnoException) => resolve(error.code));
    });
  const refused = 'ERR_TLS_CERT_ALTNAME_INVALID';
  expect(await Promise.all([...hosts, 'other.example'].map(reach))).toEqual([200, 200, 200, refused]);
  server.close();
  const made = new X509Certificate(cert);
  // It verifies with its own public key, so it is signed by itself.
  expect(made.verify(made.publicKey)).toBe(true);
});
