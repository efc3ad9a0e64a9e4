/*
 * Compares the address checks side by side, so that a change to their shared parser shows which of
 * them it moves. The table runs one value through six checks and writes the outcome as a row of
 * marks; the later tests cover what a single mark can't show: the returned text, the thrown
 * message and the test for local paths.
 */
import { expect, test } from 'vitest';
import {
  assetUrl,
  httpsMediaUrl,
  isCleanHttpAddress,
  isLocalMaterial,
  isLocalOrDataPath,
  isPublicHttpUrl,
  isReceiptResultUrl,
  isStrictHttpsAddress,
  safeHttpsUrl,
} from './web-address.ts';

/**
 * Puts the checks on one footing: some return a boolean, some the address or undefined, and
 * assetUrl throws.
 */
function accepts(check: () => unknown): boolean {
  try {
    return Boolean(check());
  } catch {
    return false;
  }
}

// Columns: receipt result, uploaded picture, video material, public material, asset of the v2 route, media address.
test.each([
  ['https://cdn.example.com/a.png', '111111'],
  ['http://cdn.example.com/a.png', '--111-'],
  ['HTTPS://cdn.example.com/a.png', '111111'],
  ['https://cdn.example.com/a.png#part', '-11111'],
  ['https:cdn.example.com/a.png', '11111-'],
  ['https://cdn.example.com\\a.png', '1---1-'],
  ['https://cdn.example.com/a b.png', '1-----'],
  [' https://cdn.example.com/a.png', '1----1'],
  ['https://cdn.example.com/a\u0001.png', '1111-1'],
  ['https://seller@cdn.example.com/a.png', '------'],
  ['https://:secret@cdn.example.com/a.png', '------'],
  ['http://192.168.1.5/a.png', '--1-1-'],
  ['https://localhost/a.png', '111-11'],
  ['https://', '------'],
  ['ftp://cdn.example.com/a.png', '------'],
  ['/a.png', '------'],
  ['', '------'],
  [['https://cdn.example.com/a.png'], '------'],
  [null, '------'],
])('%j passes %s', (value, expected) => {
  // The order here is the order of the columns: in '--111-' the third to fifth checks accept.
  const checks = [
    isReceiptResultUrl,
    isStrictHttpsAddress,
    isCleanHttpAddress,
    isPublicHttpUrl,
    assetUrl,
    httpsMediaUrl,
  ];
  expect(checks.map((check) => (accepts(() => check(value)) ? '1' : '-')).join('')).toBe(expected);
});

test('one reading keeps the address as written, one puts it into normal form', () => {
  // The leading ideographic space is trimmed as well. Only the normal form lowers the host, drops
  // the default port 443 and percent-encodes the path.
  expect(httpsMediaUrl('　HTTPS://CDN.example.com:443/图 ')).toBe('HTTPS://CDN.example.com:443/图');
  expect(safeHttpsUrl('　HTTPS://CDN.example.com:443/图 ')).toBe('https://cdn.example.com/%E5%9B%BE');
  expect(assetUrl('HTTPS://CDN.example.com:443/图')).toBe('HTTPS://CDN.example.com:443/图');
});

test('an unusable asset is told apart from one that shows credentials', () => {
  // Blanks are looked for before the address is parsed, hence the two different texts.
  expect(() => assetUrl('https://a.example/ b')).toThrow(/^素材必须为已上传的有效 HTTP\/HTTPS 地址$/);
  expect(() => assetUrl('https://me:pw@a.example/b')).toThrow(/^素材必须为已上传的无凭据 HTTP\/HTTPS 地址$/);
});

test.each([
  ['FILE:///c:/a.png', true, true],
  ['data:image/png;base64,AA', true, true],
  ['D:/a.png', true, true],
  ['d:\\a.png', true, true],
  ['\\\\nas\\a.png', true, true],
  ['blob:https://a.example/1', false, true],
  ['/home/a.png', false, true],
  [' file:///a.png', false, true],
  ['https://a.example/a.png', false, false],
  ['asset_1', false, false],
])('%j lies on this machine: %s, needs an upload: %s', (text, path, material) => {
  expect([isLocalOrDataPath(text), isLocalMaterial(text)]).toEqual([path, material]);
});
