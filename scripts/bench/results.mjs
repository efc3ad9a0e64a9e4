/*
 * Measures the host's work on pictures by calling its functions directly, without starting the
 * program. The functions that cut and save are handed a folder to write to, while the collage and
 * the asset index stay in one temporary root for all runs. Each bare version does similar work
 * with the image library or the file system alone. The picture and the asset entry are made by
 * helpers that are exported as well.
 */
import { link, mkdtemp, readFile, rm, rmdir, unlink, writeFile } from 'node:fs/promises';
import { availableParallelism, tmpdir } from 'node:os';
import path from 'node:path';
import { pathToFileURL } from 'node:url';
import sharp from 'sharp';
import { exactGridCells } from '../../bridge/collage-geometry.ts';
import { openAssetLibrary } from '../../host/assets/asset-library.ts';
import { filterLocalAssets, localAssetToRenderer } from '../../host/assets/list-assets.ts';
import { saveGeneratedImages } from '../../host/images/save-generated-images.ts';
import { sliceGeneratedImage } from '../../host/images/slice-collage.ts';
import { localPreviewUrl } from '../../host/links/local-preview.ts';

/** Cutting, saving and listing the pictures that the seller has paid for. */
export async function prepare() {
  const root = await mkdtemp(path.join(tmpdir(), 'bench-'));
  // Whichever folder the host asks for, it gets the temporary root, so nothing touches the user's
  // own folders.
  const platform = { folder: () => root };

  const collage = path.join(root, 'collage.png');
  await writeFile(collage, await photo(4096));
  // The grid and the machine are fixed first. The function that comes back takes the folder of a
  // run and uses it as the cache.
  const slice = (rows, cols, machine) => async (cacheRoot) => {
    const request = { url: localPreviewUrl(collage), rows, cols };
    const reply = await sliceGeneratedImage(request, { platform, cacheRoot, machine });
    // A failed cut comes back as a reply and not as an exception, and would otherwise count as a
    // very quick run.
    if (!reply.ok) throw new Error(reply.error);
  };
  // Only the platform's name is pretended. The number of processors is that of this computer, and
  // the worker must have been built into dist.
  const windows = {
    platform: 'win32',
    processors: availableParallelism(),
    workerFile: pathToFileURL('dist/host/slice-worker.js'),
  };
  const sliceBare = (rows, cols) => async (folder) => {
    const bytes = await readFile(collage);
    // 4096 does not divide evenly by 3, so the edges of the cells are left to the shared geometry.
    const cells = exactGridCells({ rows, cols }, { width: 4096, height: 4096 });
    const cut = ({ x, y, width, height }, index) =>
      sharp(bytes)
        .extract({ left: x, top: y, width, height })
        .png()
        .toFile(path.join(folder, `${index}.png`));
    await Promise.all(cells.map(cut));
  };

  const picture = (await photo(1024)).toString('base64');
  // The 50 entries are one and the same string, so the list takes up little more memory than a
  // single picture.
  const results = Array(50).fill(`data:image/png;base64,${picture}`);
  const save = async (outputDir) => {
    const { savedCount } = await saveGeneratedImages(platform, { images: results, outputDir });
    // Without this check, a run that dropped results would look faster than one that saved them
    // all.
    if (savedCount !== results.length) throw new Error('not all results were saved');
  };
  /** The least that never replaces a file and shows none half-written: a folder apart, and a link under the name. */
  const saveBare = (folder) =>
    Promise.all(
      results.map(async (_, index) => {
        // Each result has a new folder of its own, so those written at the same time cannot meet
        // under the name "result".
        const apart = await mkdtemp(path.join(folder, '.part-'));
        const written = path.join(apart, 'result');
        await writeFile(written, Buffer.from(picture, 'base64'));
        // Linking fails if the name is taken, where renaming would replace the file. The name
        // appears only after the contents are complete.
        await link(written, path.join(folder, `${index}.png`));
        // This removes the first name only; the file lives on under the second. It has to come
        // before rmdir, which accepts only an empty folder.
        await unlink(written);
        await rmdir(apart);
      }),
    );

  const library = openAssetLibrary(root);
  // The 5,000 entries are pushed into the index's own list and written once at the end, not once
  // for each entry.
  await library.index.change(async (entries, write) => {
    for (let index = 0; index < 5000; index++) entries.push(asset(root, index));
    await write();
  });
  // Writes the entries as they are. That is enough to make the next listing one that follows a
  // change.
  const saveAnew = () => library.index.change((_entries, write) => write());
  const list = async () => filterLocalAssets(await library.index.read(), {}).map(localAssetToRenderer);
  const listBare = async () => JSON.parse(await readFile(path.join(root, 'asset-index.json'), 'utf8'));

  return {
    measurements: [
      { name: '4096x4096 PNG into 4 tiles', own: slice(2, 2), bare: sliceBare(2, 2) },
      { name: '3x3 collage into 9 tiles', own: slice(3, 3), bare: sliceBare(3, 3) },
      { name: '4 tiles, cut as under Windows', own: slice(2, 2, windows), bare: sliceBare(2, 2) },
      { name: '9 tiles, cut as under Windows', own: slice(3, 3, windows), bare: sliceBare(3, 3) },
      { name: '50 results saved at once', own: save, bare: saveBare },
      { name: '5,000 assets listed after a change', before: saveAnew, own: list, bare: listBare },
      { name: 'listed once more', own: list, bare: listBare },
    ],
    cleanUp: () => rm(root, { recursive: true }),
  };
}

/** As hard to pack as a photo: a soft gradient with grain. */
export async function photo(size) {
  // The memory comes uncleared, which does no harm because the loop sets all three bytes of every
  // pixel.
  const pixels = Buffer.allocUnsafe(size * size * 3);
  let grain = 1;
  for (let at = 0; at < pixels.length; at += 3) {
    // A fixed start gives the same grain each time, and the mask keeps the number within 31 bits
    // and never negative. The first value is 1103527590; shifted right by 20 it is 1052, whose
    // lowest three bits give a noise of 4.
    grain = (grain * 1_103_515_245 + 12_345) & 0x7fffffff;
    // y keeps a fraction, which the shifts below cut off.
    const [x, y, noise] = [(at / 3) % size, at / 3 / size, (grain >> 20) & 7];
    // At 4096 px, x >> 4 runs from 0 to 255. With noise added the sum can pass 255, and the buffer
    // then keeps its lowest byte.
    pixels[at] = (x >> 4) + noise;
    pixels[at + 1] = (y >> 4) + noise;
    pixels[at + 2] = ((x + y) >> 5) + noise;
  }
  return sharp(pixels, { raw: { width: size, height: size, channels: 3 } })
    .png()
    .toBuffer();
}

/** An entry of the asset library. */
export function asset(root, index) {
  // The entry only names this path. No file is created there.
  const filePath = path.join(root, '商品图', `产品图 ${index}_0123456789ab.png`);
  // Each entry is 7,919 seconds later than the one before, so no two share a time and the order is
  // known.
  const time = new Date(1.7e12 + index * 7_919_000).toISOString();
  return {
    id: `asset_0123456789abcdef_${index}`,
    type: 'image_product',
    kind: 'image',
    name: `产品图 ${index}`,
    originalFileName: `产品图 ${index}.png`,
    filePath,
    thumbnailPath: filePath,
    mimeType: 'image/png',
    size: 1_234_567,
    hash: String(index).padStart(64, '0'),
    tags: ['红色', '新品'],
    source: 'imported',
    createdAt: time,
    updatedAt: time,
    lastUsedAt: time,
    favorite: index % 10 === 0,
    usageCount: 1,
    metadata: {},
  };
}
