/*
 * Checks the public host test on names, IPv4 and bracketed IPv6 hosts, mostly at the borders of
 * reserved ranges.
 */
import { expect, test } from 'vitest';
import { isPublicHostName } from './public-host-name.ts';

// 100.63 and 100.128 lie just outside the range 100.64 to 100.127. "10.example.com" and
// "mylocal.com" only look like a private address and a local name.
test.each([
  'cdn.example.com',
  'CDN.example.com.',
  '8.8.8.8',
  '100.63.0.1',
  '100.128.0.1',
  '172.32.0.1',
  '192.169.0.1',
  '223.1.1.1',
  '10.example.com',
  'mylocal.com',
  '[2606:4700::1111]',
])('%s is public', (host) => {
  expect(isPublicHostName(host)).toBe(true);
});

// "[20::1]" fails because the first group must have four hex digits.
test.each([
  'nas',
  'localhost',
  'localhost.',
  'printer.local',
  'db.internal',
  '0.1.2.3',
  '10.0.0.1',
  '100.64.0.1',
  '100.127.0.1',
  '127.0.0.1',
  '169.254.169.254',
  '172.16.0.1',
  '172.31.0.1',
  '192.0.2.1',
  '192.168.1.1',
  '198.19.0.1',
  '198.51.100.7',
  '203.0.113.7',
  '224.0.0.1',
  '[::1]',
  '[fd00::1]',
  '[2001:db8::1]',
  '[::ffff:7f00:1]',
  '[20::1]',
])('%s is not public', (host) => {
  expect(isPublicHostName(host)).toBe(false);
});
