import { expect, test } from 'vitest';
import { isPrivateOrLocalIp } from './public-address.ts';

test.each([
  '',
  '127.0.0.1',
  '10.255.0.1',
  '100.64.0.1',
  '169.254.1.1',
  '172.31.255.255',
  '192.0.0.8',
  '198.19.255.255',
  '203.0.113.7',
  '224.0.0.1',
  '255.255.255.255',
  '1.2.3',
  '300.1.1.1',
  '::1',
  '[::FFFF:7f00:1]',
  '::ffff:8.8.8.8',
  'fe80::1',
  'fc00::1',
  '2001::1',
  '2001:db8::1',
  '2001:2f::',
  '2002:808:808::',
  '4000::1',
])('%j is not public', (address) => {
  expect(isPrivateOrLocalIp(address)).toBe(true);
});

test.each([
  '8.8.8.8',
  '100.128.0.1',
  '172.32.0.1',
  '192.0.1.1',
  '223.255.255.255',
  '2400:cb00::1',
  '2001:30::1',
  'cdn.example',
])('%j is public', (address) => {
  expect(isPrivateOrLocalIp(address)).toBe(false);
});
