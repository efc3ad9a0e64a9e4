import { setTimeout as pause } from 'node:timers/promises';
import { fieldsOf, listOf, trimmedText } from '../bridge/read-arguments.ts';
import type { Lookup } from '../download/resolve-public-url.ts';
import { assertPublicHttpUrl } from '../download/resolve-public-url.ts';
import type { HiddenPage, Platform } from '../platform/platform.ts';

const localWatermarkBrowserLoadTimeoutMs = 8_000;
const localWatermarkDebuggerTimeoutMs = 2_000;
const localWatermarkSnapshotTimeoutMs = 2_000;
const localWatermarkBrowserTimeoutMs = 45_000;
const localWatermarkResolverHardTimeoutMs = 50_000;
const localWatermarkCleanupTimeoutMs = 1_500;
const lookPauseMs = 500;
const longestTitle = 1_000;

/** The Chromium that shows the page: known to the packaged program; the installed browser is at least as new as this one. */
const browserVersion = process.versions.chrome ?? '140.0.0.0';
export const localWatermarkBrowserUserAgent = `Mozilla/5.0 (Windows NT 10.0; Win64; x64) AppleWebKit/537.36 Chrome/${browserVersion} Safari/537.36`;

interface PageVideo {
  address: string;
  title: string;
}

/** What the page's player loads, and what the page says about itself. */
const snapshot = `(() => {
  const players = [...document.querySelectorAll('video, video source')];
  const named = [...document.querySelectorAll('meta[property^="og:video"]')];
  const title = document.querySelector('meta[property="og:title"]')?.content || document.title;
  return { title: title.slice(0, ${longestTitle}), videos: [...players.map((one) => one.currentSrc || one.src), ...named.map((one) => one.content)] };
})()`;

/**
 * Opens a share page out of sight and waits for its player to load a plain video file. The page has no bridge, and its
 * storage goes with it. Only addresses of the public internet come back.
 */
export async function findPageVideo(
  link: string,
  platform: Pick<Platform, 'openHiddenPage'>,
  lookup?: Lookup,
): Promise<PageVideo | undefined> {
  // The page may ask for anything in the seller's name, so what is not public is never opened.
  const { href } = await assertPublicHttpUrl(link, lookup);
  const page = await platform.openHiddenPage(localWatermarkBrowserUserAgent);
  try {
    return await within(localWatermarkResolverHardTimeoutMs, search(page, href, lookup));
  } finally {
    await within(localWatermarkCleanupTimeoutMs, page.close());
  }
}

async function search(page: HiddenPage, link: string, lookup: Lookup | undefined): Promise<PageVideo | undefined> {
  const hardEnd = Date.now() + localWatermarkResolverHardTimeoutMs;
  const loaded = new Set<string>();
  // Without it the page itself still tells what its player shows.
  await within(
    localWatermarkDebuggerTimeoutMs,
    page.onResponse(({ url, status, mimeType }) => {
      if (status >= 200 && status < 300 && isFilmType(mimeType)) loaded.add(url);
    }),
  );
  await within(localWatermarkBrowserLoadTimeoutMs, page.load(link));
  const end = Math.min(hardEnd, Date.now() + localWatermarkBrowserTimeoutMs);
  const refused = new Set<string>();
  while (Date.now() < end) {
    const seen = fieldsOf(await within(localWatermarkSnapshotTimeoutMs, page.evaluate(snapshot)));
    const addresses = [...listOf(seen.videos).map(trimmedText), ...loaded].filter(isWebAddress);
    for (const address of addresses.filter((one) => !refused.has(one))) {
      if (Date.now() >= end) return undefined;
      const isPublic = await assertPublicHttpUrl(address, lookup).then(
        () => true,
        () => false,
      );
      // The page can bend the script that has cut its title.
      if (isPublic) return { address, title: trimmedText(seen.title).slice(0, longestTitle) };
      refused.add(address);
    }
    await pause(lookPauseMs);
  }
  return undefined;
}

/** Playlists and the pieces that they name are no file that could be saved. */
const isFilmType = (type: string) => /^video\/(?:mp4|webm|quicktime|x-matroska)/.test(type);
const isWebAddress = (address: string) => /^https?:\/\//i.test(address);

/** Nothing when it takes longer, or fails: the search goes on without it. */
async function within<Result>(limitMs: number, work: Promise<Result>): Promise<Result | undefined> {
  const ended = new AbortController();
  try {
    return await Promise.race([
      work.catch(() => undefined),
      pause(limitMs, undefined, { signal: ended.signal }).catch(() => undefined),
    ]);
  } finally {
    ended.abort();
  }
}
