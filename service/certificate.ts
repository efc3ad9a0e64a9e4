import { execFileSync } from 'node:child_process';
import { createHash, X509Certificate } from 'node:crypto';
import { readFileSync } from 'node:fs';
import path from 'node:path';

export interface Certificate {
  key: string;
  cert: string;
  file: string;
  /** Base64 SHA-256 of the public key: the browser is told to accept exactly this one. */
  fingerprint: string;
}

/** A certificate of its own for each start, so that no key ever lies in the repository. */
export function makeCertificate(folder: string, hosts: string[]): Certificate {
  const keyFile = path.join(folder, 'key.pem');
  const file = path.join(folder, 'certificate.pem');
  const names = hosts.map((host) => `DNS:${host}`).join(',');
  try {
    execFileSync(
      'openssl',
      [
        ...['req', '-x509', '-newkey', 'ec', '-pkeyopt', 'ec_paramgen_curve:prime256v1', '-nodes', '-days', '3650'],
        ...['-subj', '/CN=Pelorin stand-in', '-addext', `subjectAltName=${names}`, '-keyout', keyFile, '-out', file],
      ],
      { stdio: 'pipe' },
    );
  } catch (cause) {
    throw new Error('The stand-in of the cloud service needs openssl to make its certificate; please install it.', {
      cause,
    });
  }
  const cert = readFileSync(file, 'utf8');
  const publicKey = new X509Certificate(cert).publicKey.export({ type: 'spki', format: 'der' });
  return {
    key: readFileSync(keyFile, 'utf8'),
    cert,
    file,
    fingerprint: createHash('sha256').update(publicKey).digest('base64'),
  };
}
