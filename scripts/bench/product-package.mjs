/*
 * Measures how long the package page takes to show small pictures of 100 large photos. A single
 * JPEG is made here and handed to the browser once, through a file input added for this purpose.
 * From it window.newPhotos builds a full set of files inside the page, both for the page's own
 * upload and for the bare loop. That helper must exist before either of them runs.
 */
import sharp from 'sharp';
import { startService } from '../../service/service.ts';
import { PackagePage } from '../../tests/package/package-page.ts';
import { launchProgram } from '../../tests/program/launch.ts';

const count = 100;
/** Grain makes a photo of 12 megapixels 5 MB large. */
const photo = { create: { width: 4000, height: 3000, channels: 3, noise: { type: 'gaussian', mean: 128, sigma: 12 } } };

/** A folder of photos dropped on the package page, until each has its small picture. Bare is the browser making them. */
export async function prepare() {
  // Encoded once, before the program is started, so making the photo is no part of a run.
  const buffer = await sharp(photo).jpeg({ quality: 80 }).toBuffer();
  const service = await startService({ samples: 'service/samples' });
  const program = await launchProgram({ service, entry: 'dist/host/chromium.js' });
  const packages = new PackagePage(program);
  const { page } = packages;
  await packages.open();
  await page.evaluate(() => {
    document.body.append(Object.assign(document.createElement('input'), { id: 'bare', type: 'file' }));
  });
  // The bytes cross into the browser here only. Later runs build their files from this one without
  // another transfer.
  await page.locator('#bare').setInputFiles({ name: 'IMG.jpg', mimeType: 'image/jpeg', buffer });
  await page.evaluate((all) => {
    const [one] = document.querySelector('#bare').files;
    // Each call returns new File objects named 0.jpg to 99.jpg, all with the same contents.
    window.newPhotos = () =>
      Array.from({ length: all }, (_, index) => new File([one], `${index}.jpg`, { type: one.type }));
  }, count);

  const clear = async () => {
    const button = page.getByRole('button', { name: '清空列表' });
    // The button is clicked only if it shows, so a run that begins with nothing to clear does not
    // wait for it.
    if (await button.isVisible()) await button.click();
  };
  const showAll = async () => {
    await page.getByLabel('批量上传商品图').evaluate((input) => {
      // A file input takes only a FileList, and a DataTransfer is the way for a script to build
      // one.
      const dropped = new DataTransfer();
      for (const file of window.newPhotos()) dropped.items.add(file);
      input.files = dropped.files;
      // Setting the files by script fires no event, so the change is announced by hand. It bubbles
      // for listeners further up in the document.
      input.dispatchEvent(new Event('change', { bubbles: true }));
    });
    const hasAll = (all) => document.querySelectorAll('li img[src^="blob:"]').length === all;
    // Looking every 20 ms keeps the error of the measured time to about that much.
    await page.waitForFunction(hasAll, count, { polling: 20 });
  };
  const reduceAll = () =>
    page.evaluate(async () => {
      for (const file of window.newPhotos()) {
        // 104 by 78 keeps the 4:3 shape of 4000 by 3000, so nothing is stretched.
        const small = await createImageBitmap(file, { resizeWidth: 104, resizeHeight: 78, resizeQuality: 'high' });
        const canvas = new OffscreenCanvas(small.width, small.height);
        canvas.getContext('2d').drawImage(small, 0, 0);
        URL.createObjectURL(await canvas.convertToBlob({ type: 'image/webp' }));
      }
    });
  return {
    measurements: [{ name: `${count} photos of 5 MB until all show`, before: clear, own: showAll, bare: reduceAll }],
    async cleanUp() {
      await program.closeWindow();
      await service.stop();
    },
  };
}
