/*
 * Checks two limits of the page search, the length of the title and the time spent on looking up
 * addresses. The hidden page does nothing except answer evaluate, with whatever the test hands it.
 */
import { runInNewContext } from 'node:vm';
import { afterEach, expect, test, vi } from 'vitest';
import type { HiddenPage } from '../platform/platform.ts';
import { findPageVideo } from './find-page-video.ts';

afterEach(() => vi.useRealTimers());

const platformShowing = (evaluate: HiddenPage['evaluate']) => ({
  openHiddenPage: async () => ({ load: async () => {}, onResponse: async () => {}, close: async () => {}, evaluate }),
});
const publicAddress = [{ address: '93.184.216.34', family: 4 }];

test('an endless title is cut by the script that reads it, and again here, for the page can bend the script', async () => {
  const title = 'x'.repeat(5_000);
  let script = '';
  const platform = platformShowing(async (asked) => {
    script = asked;
    return { title, videos: ['https://cdn.example/a.mp4'] };
  });
  const video = await findPageVideo('https://share.example/1', platform, async () => publicAddress);
  expect(video).toEqual({ address: 'https://cdn.example/a.mp4', title: title.slice(0, 1_000) });
  // Run against a bare document without an og:title, the captured script falls back to
  // document.title and must cut it by itself.
  const document = { title, querySelector: () => null, querySelectorAll: () => [] };
  expect(runInNewContext(script, { document })).toEqual({ title: title.slice(0, 1_000), videos: [] });
});

test('the videos that a page names are looked up no longer than the search lasts', async () => {
  // Just the clock is faked; the real timers behind the search's own limits keep working.
  vi.useFakeTimers({ toFake: ['Date'] });
  const videos = Array.from({ length: 1_000 }, (_, index) => `https://${index}.example/a.mp4`);
  let lookUps = 0;
  const lookup = async (name: string) => {
    if (name === 'share.example') return publicAddress;
    lookUps++;
    // Each look-up costs one second of the faked clock and ends in a private address, which is
    // refused.
    vi.setSystemTime(Date.now() + 1_000);
    return [{ address: '10.0.0.1', family: 4 }];
  };
  const platform = platformShowing(async () => ({ title: '', videos }));
  expect(await findPageVideo('https://share.example/1', platform, lookup)).toBeUndefined();
  // The search lasts 45,000 ms at 1,000 ms a look-up, so the 46th address is no longer tried.
  expect(lookUps).toBe(45);
});
