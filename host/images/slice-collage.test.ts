/*
 * Runs `sliceGeneratedImage` end to end on small images that sharp draws in memory. Each test
 * works in a temporary folder of its own, which serves as platform folder and as parent of the
 * cache. Most collages pass through the `slice` helper, which stores them as a file and asks for
 * two rows and two columns; the tiles are then read back from disk and compared by size, format
 * and centre pixel. Refusals are checked as answers with `ok: false`, not as exceptions. The last
 * test covers `cacheGeneratedAsset`, which caches a result without cutting it.
 */
import { randomBytes } from 'node:crypto';
import { mkdtemp, readdir, readFile, rm, writeFile } from 'node:fs/promises';
import type { ServerResponse } from 'node:http';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { pathToFileURL } from 'node:url';
import sharp, { type Sharp } from 'sharp';
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { fetchPublicHttpAsset } from '../download/fetch-public-asset.ts';
import { startPublicServer } from '../download/public-server.fixture.ts';
import { localPreviewUrl } from '../links/local-preview.ts';
import { cacheGeneratedAsset } from './result-cache.ts';
import { sliceGeneratedImage } from './slice-collage.ts';

let root: string;
let cacheRoot: string;
beforeEach(async () => {
  root = await mkdtemp(path.join(tmpdir(), 'slice-'));
  // The cache folder is only named here, not made: the code under test has to create it, and one
  // test puts a file in its place.
  cacheRoot = path.join(root, 'cache');
});
// The cache folders of a refused collage may still be on their way.
afterEach(() => rm(root, { recursive: true, maxRetries: 10 }));

/**
 * Stores the collage under a name without an extension, so its format has to be told from the
 * bytes. `request` is spread last and can therefore replace any default, even the url.
 */
async function slice(collage: Sharp | Buffer, request: object = {}) {
  const file = path.join(root, 'collage');
  await writeFile(file, Buffer.isBuffer(collage) ? collage : await collage.toBuffer());
  const tools = { platform: { folder: () => root }, cacheRoot };
  return sliceGeneratedImage({ url: localPreviewUrl(file), rows: 2, cols: 2, ...request }, tools);
}

/** Four fields: red, green, blue, and black at a third of its strength. */
async function fourColours() {
  const [size, half] = [40, 20];
  const field = (background: string) => ({
    create: { width: half, height: half, channels: 4 as const, background },
  });
  // The canvas is fully transparent, so the fourth field keeps its own alpha: hex 55 is 85 of 255,
  // a third.
  const image = sharp({ create: { width: size, height: size, channels: 4, background: '#0000' } });
  return sharp(
    await image
      .composite([
        { input: field('#f00'), left: 0, top: 0 },
        { input: field('#0f0'), left: half, top: 0 },
        { input: field('#00f'), left: 0, top: half },
        { input: field('#00000055'), left: half, top: half },
      ])
      .png()
      .toBuffer(),
  );
}

/** Windows removes no file that is open, and the library keeps open what it has read by name. */
const factsOf = async (file: string) => sharp(await readFile(file)).metadata();

const centreOf = async (file: string) => {
  const { data, info } = await sharp(await readFile(file))
    .ensureAlpha()
    .raw()
    .toBuffer({ resolveWithObject: true });
  // The offset of the middle pixel in bytes, four to a pixel. In a tile of 20 by 20 that is (10 *
  // 20 + 10) * 4 = 840. `ensureAlpha` makes the factor 4 hold for JPEG as well.
  const at = (Math.floor(info.height / 2) * info.width + Math.floor(info.width / 2)) * 4;
  return [...data.subarray(at, at + 4)];
};
/**
 * Gives one matcher for each channel, to be placed inside `toEqual`. A difference of up to 4 is
 * allowed because JPEG and colour conversion don't return exact values.
 */
const near = (colour: number[]) =>
  colour.map((value) => expect.toSatisfy((actual: number) => Math.abs(actual - value) <= 4));

// The last column is the expected fourth tile. JPEG has no alpha, so black at 85 of 255 is laid on
// white beforehand: 255 - 85 = 170 in each colour channel.
test.each<[string, (image: Sharp) => Sharp, number[]]>([
  ['PNG', (image) => image.png(), [0, 0, 0, 85]],
  ['WebP', (image) => image.webp({ lossless: true }), [0, 0, 0, 85]],
  ['JPEG', (image) => image.flatten({ background: '#fff' }).jpeg({ quality: 100 }), [170, 170, 170, 255]],
])('cuts a %s collage into PNG tiles with their colours', async (_name, encode, last) => {
  const reply = await slice(encode(await fourColours()));
  expect(reply).toMatchObject({
    ok: true,
    sourceSize: { width: 40, height: 40 },
    sourcePath: '',
    sourcePreviewUrl: '',
  });
  expect(reply.previewUrls).toEqual(reply.paths.map(localPreviewUrl));
  const colours = await Promise.all(reply.paths.map(centreOf));
  expect(colours).toEqual([[255, 0, 0, 255], [0, 255, 0, 255], [0, 0, 255, 255], last].map(near));
  const sizes = await Promise.all(reply.paths.map(factsOf));
  expect(sizes.map(({ width, height, format }) => [width, height, format])).toEqual(Array(4).fill([20, 20, 'png']));
});

// sharp converts the green to P3 before it attaches the profile, so the stored numbers are no
// longer 0, 200, 0. Dropping the profile without converting back to sRGB would change the colour
// of the tiles.
test('a collage with a colour profile looks the same in tiles without one', async () => {
  const green = sharp({ create: { width: 8, height: 8, channels: 3, background: '#00c800' } });
  const reply = await slice(green.withIccProfile('p3').png());
  const [tile = ''] = reply.paths;
  expect(await centreOf(tile)).toEqual(near([0, 200, 0, 255]));
  expect((await factsOf(tile)).icc).toBeUndefined();
});

test('a turned collage is cut as it is stored, but a buyer show is refused', async () => {
  // Orientation 6 tells a viewer to turn the picture by a quarter. The stored 40 by 20 must be
  // reported, not the 20 by 40 that a viewer shows.
  const turned = () =>
    sharp({ create: { width: 40, height: 20, channels: 3, background: '#fff' } })
      .withMetadata({ orientation: 6 })
      .jpeg();
  expect(await slice(turned(), { tileRatio: '2:1' })).toMatchObject({
    ok: true,
    sourceSize: { width: 40, height: 20 },
  });
  expect(await slice(turned(), { baseName: 'buyer_show_source' })).toEqual({
    ok: false,
    sourcePath: '',
    sourcePreviewUrl: '',
    paths: [],
    previewUrls: [],
    error: 'RESULT_IMAGE_REQUIRES_ORIENTATION_NORMALIZATION',
  });
});

// The sheet of 40 by 80 has cells of 20 by 40. A missing ratio counts as 1:1 and gives 20 by 20;
// 3:4 gives a height of 20 * 4 / 3 = 26.67, rounded to 27; an empty ratio leaves the cell whole.
test.each([
  [undefined, [20, 20]],
  ['3:4', [20, 27]],
  ['', [20, 40]],
])('tiles of the ratio %j', async (tileRatio, size) => {
  const sheet = sharp({ create: { width: 40, height: 80, channels: 3, background: '#fff' } }).png();
  const reply = await slice(sheet, { tileRatio });
  const sizes = await Promise.all(reply.paths.map(factsOf));
  expect(sizes.map(({ width, height }) => [width, height])).toEqual(Array(4).fill(size));
});

test('a buyer show keeps every pixel, as JPEG on white', async () => {
  // An edge of 41 can't be halved evenly, so the cells are 20 and 21 wide or high and together
  // cover the whole sheet. The ratio 3:4 is passed along to show that a buyer show ignores it.
  const odd = sharp({ create: { width: 41, height: 41, channels: 4, background: '#0000' } }).png();
  const reply = await slice(odd, { baseName: 'buyer_show_source', outputFormat: 'jpeg', tileRatio: '3:4' });
  const sizes = await Promise.all(reply.paths.map(factsOf));
  expect(sizes.map(({ width, height, format }) => [width, height, format])).toEqual([
    [20, 20, 'jpeg'],
    [21, 20, 'jpeg'],
    [20, 21, 'jpeg'],
    [21, 21, 'jpeg'],
  ]);
  expect(await centreOf(reply.paths[0] ?? '')).toEqual([255, 255, 255, 255]);
  // One pixel of width can't fill two columns, so `planTiles` throws before a tile is written.
  const tiny = sharp({ create: { width: 1, height: 9, channels: 3, background: '#000' } }).png();
  expect((await slice(tiny, { baseName: 'buyer_show_source' })).error).toBe('母图尺寸不足，无法完整四切，请保留原母图');
});

test('names tiles in order and keeps the collage when asked', async () => {
  const collage = await (await fourColours()).png().toBuffer();
  // Three of the four cells are asked for, so the last one is left out. The slash in the name must
  // become an underscore, or it would open a further folder.
  const reply = await slice(collage, { baseName: 'a/b', displayOutputCount: 3, cacheSource: true });
  // Fourteen digits of time and a UUID, taken from the source's name. The tiles must carry the
  // same stamp, which ties them to their collage.
  const stamp = /^a_b_\d{14}_[0-9a-f-]{36}_/.exec(path.basename(reply.sourcePath))?.[0];
  expect(reply.paths).toEqual(
    ['01.png', '02.png', '03.png'].map((end) => path.join(cacheRoot, 'preview', stamp + end)),
  );
  expect(reply.sourcePath).toBe(path.join(cacheRoot, 'source', `${stamp}source.png`));
  expect(await readFile(reply.sourcePath)).toEqual(collage);
  expect(reply.timings).toMatchObject({ cache_source: true, write_ms: expect.any(Number) });
});

test('a broken collage is an answer, and its copy is still kept', async () => {
  // Noise hardly compresses, so half of the JPEG still holds its header and plenty of pixel data:
  // the file starts like a proper image and then breaks off.
  const noise = sharp(randomBytes(300 * 300 * 3), { raw: { width: 300, height: 300, channels: 3 } });
  const whole = await noise.jpeg().toBuffer();
  const broken = await slice(whole.subarray(0, whole.length / 2), { cacheSource: true });
  expect(broken).toMatchObject({ ok: false, error: 'result image decode failed' });
  expect(await slice(Buffer.from('no picture'))).toMatchObject({ ok: false, error: 'result image decode failed' });
  // Just the first of the two calls asked for a copy, hence one file.
  await expect.poll(() => readdir(path.join(cacheRoot, 'source'))).toHaveLength(1); // written beside the reply
});

test('what a few bytes blow up to is not opened', async () => {
  const drawing = '<svg xmlns="http://www.w3.org/2000/svg" width="40" height="40"/>';
  // After the four characters `<!--` the text `ftypavif` stands at byte 4, where a real AVIF file
  // has its signature. The rest is still an SVG.
  const disguised = `<!--ftypavif-->${drawing}`;
  // 6000 * 5001 is 30,006,000 pixels, yet in a single colour they make a small PNG.
  const sheet = sharp({ create: { width: 6000, height: 5001, channels: 3, background: '#fff' } }).png();
  for (const collage of [Buffer.from(drawing), Buffer.from(disguised), sheet]) {
    expect(await slice(collage)).toMatchObject({ ok: false, error: 'result image decode failed' });
  }
});

test('a cache that cannot be written fails the slice and nothing else', async () => {
  // With a plain file at the path of the cache, `mkdir` can create neither folder below it. Both
  // the copy of the source and the slice itself fail on that, and each writes its own line to the
  // log.
  await writeFile(cacheRoot, 'a file stands in the way');
  expect(await slice(await fourColours(), { cacheSource: true })).toMatchObject({
    ok: false,
    error: expect.stringContaining('ENOTDIR'),
  });
  const log = () => readFile(path.join(root, 'api_debug_2_0_1.log'), 'utf8');
  await expect.poll(log).toContain('"source-cache-error"'); // written beside the reply
  expect(await log()).toContain('"slice-error"');
});

// These urls replace the preview link of the helper. The number 7 isn't a string, so
// `readSliceRequest` turns it into an empty url, which fails to parse like any other text that is
// no address.
test.each([
  ['ftp://a.example/b.png', 'invalid asset url'],
  ['no address', 'Invalid URL'],
  ['http://127.0.0.1/b.png', '不支持本机或内网链接'],
  [7, 'Invalid URL'],
])('refuses the source %j', async (url, error) => {
  expect(await slice(Buffer.from(''), { url })).toMatchObject({ ok: false, error });
});

test('a collage that takes minutes over a slow line is cut all the same', async () => {
  const collage = await (await fourColours()).png().toBuffer();
  let reply: ServerResponse | undefined;
  const { address, lookup, close } = await startPublicServer((_request, response) => {
    reply = response;
    // The first nine bytes go out at once and the rest is held back, so the download has begun but
    // can't finish.
    response.write(collage.subarray(0, 9));
  });
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'performance'] });
  // Registered before the slice starts, so that the real clock returns and the server closes even
  // when an expectation fails.
  onTestFinished(() => {
    vi.useRealTimers();
    reply?.destroy();
    close();
  });
  const cutting = sliceGeneratedImage(
    { url: address('/sheet'), rows: 2, cols: 2 },
    {
      platform: { folder: () => root },
      cacheRoot,
      fetchAsset: (url, limits) => fetchPublicHttpAsset(url, { ...limits, lookup }),
    },
  );
  // The clock may move only once the server has the request; otherwise the ten minutes would pass
  // before the download is under way.
  await expect.poll(() => reply).toBeDefined();
  vi.advanceTimersByTime(10 * 60_000);
  reply?.end(collage.subarray(9));
  expect(await cutting).toMatchObject({ ok: true, paths: Array(4).fill(expect.any(String)) });
});

test('caches a whole result', async () => {
  // A space and a character beyond ASCII are percent-encoded in the file URL and must be decoded
  // again to find the file.
  const file = path.join(root, '图 1.webp');
  await writeFile(file, 'picture');
  const reply = await cacheGeneratedAsset(cacheRoot, { url: pathToFileURL(file).href });
  // The dot after `source` stands for the path separator, which differs between Windows and other
  // systems.
  expect(path.relative(cacheRoot, reply.path)).toMatch(/^source.source_result_\d{17}_[0-9a-f]{6}_01\.webp$/);
  expect(reply).toMatchObject({ ok: true, previewUrl: localPreviewUrl(reply.path) });
  expect(await readFile(reply.path, 'utf8')).toBe('picture');
  expect(await cacheGeneratedAsset(cacheRoot, {})).toEqual({
    ok: false,
    path: '',
    previewUrl: '',
    error: 'missing url',
  });
});
