/*
 * Calls the program's bridge from its page with pictures that lie in the test service, and
 * compares the answers with the files under the home folder. Both tests use the same service and
 * program, so the service has to start first to be handed to the launch. What the first test saves
 * still lies in the folder when the second one runs, which is why that one saves under a number of
 * its own.
 */
import { readFile, rename, writeFile } from 'node:fs/promises';
import path from 'node:path';
import sharp from 'sharp';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { smallPreviewAddress } from '../../bridge/small-previews.ts';
import type {} from '../../pages/core/base/desktop.ts';
import { mediaHost, type Service, startService } from '../../service/service.ts';
import { launchProgram, type RunningProgram } from '../program/launch.ts';

let service: Service;
let program: RunningProgram;
beforeAll(async () => {
  service = await startService();
  program = await launchProgram({ service });
});
afterAll(() => service.stop());

it('cuts a result of the service, shows its tiles, saves them and keeps it in the library', async () => {
  // Twice as wide as high, so one row of two columns gives tiles of 100 x 100.
  const collage = await sharp({ create: { width: 200, height: 100, channels: 3, background: '#2a6' } })
    .png()
    .toBuffer();
  await writeFile(service.state.mediaFile('collage.png'), collage);

  const { cut, shown, saved, imported, fetched } = await program.page.evaluate(async (url) => {
    const { sliceGeneratedImage, saveGeneratedImages, importLocalAssets, downloadBinary } = window.pelorin ?? {};
    const sliced = await sliceGeneratedImage?.({ url, rows: 1, cols: 2 });
    const picture = new Image();
    picture.src = sliced?.previewUrls[1] ?? '';
    // Rejects if the address brings no picture, so the sizes returned below belong to a tile that
    // was really loaded.
    await picture.decode();
    return {
      cut: sliced,
      shown: [picture.naturalWidth, picture.naturalHeight],
      saved: await saveGeneratedImages?.({ images: [...(sliced?.previewUrls ?? []), url], imageNumbers: [1, 2, 3] }),
      imported: await importLocalAssets?.({ urls: [{ url, kind: 'image', name: '拼图' }] }),
      fetched: (await downloadBinary?.({ url }))?.bytes.length,
    };
  }, `https://${mediaHost}/collage.png`);

  expect(cut).toMatchObject({ ok: true, sourceSize: { width: 200, height: 100 } });
  expect(shown).toEqual([100, 100]);
  const folder = path.join(program.home, 'Pictures/Pelorin');
  expect(saved?.savedPaths).toEqual(['1.png', '2.png', '3.png'].map((name) => path.join(folder, name)));
  // Numbers 1 and 2 went to the tiles and 3 to the whole collage, which has to arrive byte for
  // byte, not encoded anew.
  expect(await readFile(path.join(folder, '3.png'))).toEqual(collage);
  expect(imported).toMatchObject({ ok: true, items: [{ originalFileName: '拼图.png', source: 'generated' }] });
  expect(fetched).toBe(collage.length);
});

it('shows a picture that has got the name of one that was moved away, and not that one from the memory', async () => {
  const { page } = program;
  /** Saves a picture of that width, and gives the sizes that are then shown, small and whole. */
  const saveAndShow = async (width: number) => {
    // So many pixels that there is a small copy.
    const noise = { type: 'gaussian', mean: 128, sigma: 40 } as const;
    const picture = sharp({ create: { width, height: 400, channels: 3, noise, background: '#fff' } });
    await picture.png().toFile(service.state.mediaFile(`${width}.png`));
    const [file = '', address = ''] = await page.evaluate(async (url) => {
      const saved = await window.pelorin?.saveGeneratedImages?.({ images: [url], imageNumbers: [7] });
      const paths = saved?.savedPaths ?? [];
      return [...paths, ...((await window.pelorin?.fileUrls?.(paths)) ?? [])];
    }, `https://${mediaHost}/${width}.png`);
    const shown = await page.evaluate(
      (addresses) =>
        Promise.all(
          addresses.map(async (src) => {
            // The images stay in the document, so those of the first round are still held there
            // when the second round loads its own.
            const image = document.body.appendChild(new Image());
            image.src = src;
            await image.decode();
            return `${image.naturalWidth} x ${image.naturalHeight}`;
          }),
        ),
      [smallPreviewAddress(address), address],
    );
    return { file, shown };
  };
  const first = await saveAndShow(600);
  await rename(first.file, `${first.file}.moved`);
  // Both rounds must report the same path, as moving the first file away frees its name. The small
  // copy is 480 wide in both and keeps the proportions: 600 x 400 becomes 480 x 320, and 800 x 400
  // becomes 480 x 240. A stale picture would therefore show by its height.
  expect([first, await saveAndShow(800)]).toEqual([
    { file: first.file, shown: ['480 x 320', '600 x 400'] },
    { file: first.file, shown: ['480 x 240', '800 x 400'] },
  ]);
});
