import { createHash, generateKeyPairSync, sign } from 'node:crypto';
import { writeFileSync } from 'node:fs';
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
  const { privateKey, publicKey } = generateKeyPairSync('ec', {
    namedCurve: 'P-256',
    publicKeyEncoding: { type: 'spki', format: 'der' },
    privateKeyEncoding: { type: 'pkcs8', format: 'pem' },
  });
  const statement = statementOf(publicKey, hosts);
  const signature = sign('sha256', statement, privateKey);
  const certificate = sequence(statement, ecdsaWithSha256, der(0x03, Buffer.of(0), signature));
  const lines = certificate.toString('base64').replace(/.{64}(?=.)/g, '$&\n');
  const cert = `-----BEGIN CERTIFICATE-----\n${lines}\n-----END CERTIFICATE-----\n`;
  const file = path.join(folder, 'certificate.pem');
  writeFileSync(file, cert);
  return { key: privateKey, cert, file, fingerprint: createHash('sha256').update(publicKey).digest('base64') };
}

/** What the signature vouches for: a version 3 certificate that its owner has issued to himself. */
function statementOf(publicKey: Uint8Array, hosts: string[]): Buffer {
  const version = der(0xa0, der(0x02, Buffer.of(2)));
  const serialNumber = der(0x02, Buffer.of(1));
  const name = sequence(der(0x31, sequence(objectId('550403'), der(0x0c, Buffer.from('Pelorin stand-in')))));
  const validity = sequence(...['200101000000Z', '491231235959Z'].map((time) => der(0x17, Buffer.from(time))));
  const hostNames = sequence(...hosts.map((host) => der(0x82, Buffer.from(host))));
  const extensions = der(0xa3, sequence(sequence(objectId('551d11'), der(0x04, hostNames))));
  return sequence(version, serialNumber, ecdsaWithSha256, name, validity, name, publicKey, extensions);
}

/** One value in the encoding of certificates: its kind, its length in as few bytes as possible, and its content. */
function der(kind: number, ...content: Uint8Array[]): Buffer {
  const bytes = Buffer.concat(content);
  const { length } = bytes;
  const size = length < 0x80 ? [length] : length < 0x100 ? [0x81, length] : [0x82, length >> 8, length & 0xff];
  return Buffer.concat([Buffer.of(kind, ...size), bytes]);
}

const sequence = (...content: Uint8Array[]) => der(0x30, ...content);
const objectId = (hex: string) => der(0x06, Buffer.from(hex, 'hex'));
const ecdsaWithSha256 = sequence(objectId('2a8648ce3d040302'));
