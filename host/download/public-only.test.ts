import { mkdtemp, readdir, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterAll, beforeEach, expect, test } from 'vitest';
import { downloadPublicHttpAssetToFile } from './download-to-file.ts';
import { fetchPublicHttpAsset } from './fetch-public-asset.ts';
import { connections, publicAddress, startPublicServer } from './public-server.fixture.ts';
import type { Lookup } from './resolve-public-url.ts';

const folder = await mkdtemp(path.join(tmpdir(), 'public-'));
const server = await startPublicServer((request, reply) => {
  const target = new URL(request.url ?? '', 'http://a').searchParams.get('to');
  if (target) reply.writeHead(302, { location: target }).end();
  else reply.end('public');
});
afterAll(async () => {
  server.close();
  await rm(folder, { recursive: true });
});
beforeEach(() => {
  connections.length = 0;
});

const closed = [
  ...['0.0.0.0', '10.0.0.1', '100.64.0.1', '127.0.0.1', '169.254.169.254', '172.16.0.1', '192.0.0.1', '192.0.2.1'],
  ...['192.168.1.5', '198.18.0.1', '198.51.100.1', '203.0.113.1', '224.0.0.1', '255.255.255.255'],
  ...['::', '::1', '::ffff:7f00:1', '64:ff9b::7f00:1', 'fe80::1', 'fc00::1', 'ff02::1'],
  ...['2001::1', '2001:2::1', '2001:10::1', '2001:db8::1', '2002:7f00:1::1'],
];

test.each(closed)('never connects to %s: named, behind a redirect, or one of the addresses of a name', async (ip) => {
  const family = ip.includes(':') ? 6 : 4;
  const host = family === 6 ? `[${ip}]` : ip;
  const lookup: Lookup = async (name) => {
    const found = await server.lookup(name);
    return name === 'both.example' ? [...found, { address: ip, family }] : found;
  };
  const { port } = new URL(server.address('/'));
  const addresses = [
    `http://${host}:${port}/`,
    server.address(`/?to=${encodeURIComponent(`http://${host}:${port}/`)}`),
    server.address('/', 'both.example'),
    server.address(`/?to=${encodeURIComponent(server.address('/', 'both.example'))}`),
  ];
  for (const address of addresses) {
    await expect(fetchPublicHttpAsset(address, { lookup })).rejects.toThrow('不支持本机或内网链接');
    const file = path.join(folder, 'file');
    await expect(downloadPublicHttpAssetToFile(address, file, { lookup })).rejects.toThrow('不支持本机或内网链接');
  }
  expect(connections).toEqual(Array(4).fill(publicAddress)); // those that redirect
  expect(await readdir(folder)).toEqual([]);
});

test('connects to the address that was checked, though the name leads elsewhere a moment later', async () => {
  const answers = [publicAddress, '127.0.0.1'];
  const lookup: Lookup = async () => [{ address: answers.shift() ?? '127.0.0.1', family: 4 }];
  const { bytes } = await fetchPublicHttpAsset(server.address('/'), { lookup });
  expect(bytes.toString()).toBe('public');
  expect(connections).toEqual([publicAddress]);
});
