/*
 * Checks the way from a task's address to a Blob: which addresses resolve, which requests carry
 * the sign-in, which replies are refused and under which type a file is shown. The page's window
 * and its fetch are replaced by stubs, so no request leaves.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { fetchMedia, resolveMediaAddress, safeMediaType } from './media.ts';

// The stubs are globals, and one left behind would decide the way of loading in the next test.
afterEach(() => vi.unstubAllGlobals());

// The last two addresses begin like the service's own, but there its name is part of a longer
// host, or the user name before the @. Comparing whole origins tells them apart where comparing
// beginnings would not.
test.each([
  ['/files/a.mp4', 'https://api.pelorin.example/files/a.mp4', true],
  [' https://api.pelorin.example/a.mp3 ', 'https://api.pelorin.example/a.mp3', true],
  ['http://api.pelorin.example/a.mp3', 'http://api.pelorin.example/a.mp3', false],
  ['//elsewhere.example/a.mp4', 'https://elsewhere.example/a.mp4', false],
  ['https://api.pelorin.example.elsewhere.example/a', 'https://api.pelorin.example.elsewhere.example/a', false],
  ['https://api.pelorin.example@elsewhere.example/a', 'https://api.pelorin.example@elsewhere.example/a', false],
])('%s is fetched from %s, with the sign-in: %s', async (address, url, hasSignIn) => {
  const downloadBinary = vi.fn(async () => ({ ok: true, bytes: new Uint8Array(3), contentType: 'video/mp4' }));
  vi.stubGlobal('window', { pelorin: { downloadBinary } });
  expect((await fetchMedia(resolveMediaAddress(address) ?? '', 'secret')).size).toBe(3);
  const headers = hasSignIn ? { Authorization: 'Bearer secret' } : {};
  expect(downloadBinary).toHaveBeenCalledWith(expect.objectContaining({ url, headers }));
});

test.each(['Text/HTML; charset=utf-8', 'application/json'])(
  '%s that comes in place of a film is none',
  async (contentType) => {
    const load = () => fetchMedia('https://storage.example/a.mp4', undefined);
    vi.stubGlobal('fetch', async () => new Response('<html>', { headers: { 'Content-Type': contentType } }));
    // The first round loads through the desktop bridge; the empty object has no downloadBinary, so
    // the second goes through fetch. Both report success, so the content type alone causes the
    // refusal.
    for (const pelorin of [{ downloadBinary: async () => ({ ok: true, bytes: new Uint8Array(3), contentType }) }, {}]) {
      vi.stubGlobal('window', { pelorin });
      await expect(load()).rejects.toThrow();
    }
  },
);

test.each(['', 'a.mp4', 'data:video/mp4,x', 'FILE:///etc/passwd', 'ftp://a.example/a'])(
  '%j is no address',
  (address) => {
    expect(resolveMediaAddress(address)).toBeUndefined();
  },
);

// Case and parameters are dropped before the comparison. SVG is an image too, but it isn't among
// the listed kinds and so ends as plain bytes.
test.each([
  ['Video/MP4; codecs=vp9', 'video/mp4'],
  ['image/png', 'image/png'],
  ['text/vtt', 'text/plain;charset=utf-8'],
  ['image/svg+xml', 'application/octet-stream'],
  ['text/html', 'application/octet-stream'],
  ['', 'application/octet-stream'],
])('what comes as %j is shown as %j', (contentType, type) => {
  expect(safeMediaType(contentType)).toBe(type);
});
