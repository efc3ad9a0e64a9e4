/*
 * Builds a copy of the program in a temporary folder, first without the depth model, and asks it
 * for a depth map through the function it offers to the page. The first call has to fail; then the
 * model file is written and the same running program has to succeed. Starting the program again in
 * between would defeat the test, as it is about recovering from the failure.
 */
import { copyFileSync, cpSync, mkdirSync, mkdtempSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import sharp from 'sharp';
import { afterAll, expect, test } from 'vitest';
import { tinyDepthModel } from '../../host/pose/tiny-model.fixture.ts';
import { startService } from '../../service/service.ts';
import { launchProgram } from '../program/launch.ts';
import { PosePage } from './pose-page.ts';

const root = path.join(import.meta.dirname, '../..');
/** The program in a folder of its own, since the model isn't part of the repository. */
const installed = mkdtempSync(path.join(tmpdir(), 'pelorin-'));
// Removing the folder takes away the link to `node_modules` but leaves the modules themselves.
afterAll(() => rmSync(installed, { recursive: true }));

test('the program makes a depth map, also after the thread of its model has ended', async () => {
  const resources = path.join(installed, 'resources/pose');
  mkdirSync(resources, { recursive: true });
  cpSync(path.join(root, 'dist'), path.join(installed, 'dist'), { recursive: true });
  cpSync(path.join(root, 'resources/pose/ort'), path.join(resources, 'ort'), { recursive: true });
  copyFileSync(path.join(root, 'package.json'), path.join(installed, 'package.json'));
  symlinkSync(path.join(root, 'node_modules'), path.join(installed, 'node_modules'));

  const service = await startService();
  const program = await launchProgram({ service, entry: path.join(installed, 'dist/host/chromium.js') });
  await new PosePage(program).open();
  const depthMap = () =>
    program.page.evaluate(async () => {
      const [inputWidth, inputHeight] = [518, 14];
      // `at` counts bytes, three to a pixel, so `at / 3` modulo 518 is the column. Byte 776 gives
      // 258.67 and is black, byte 777 gives 259 and is white: left half black, right half white.
      const rgb = new Uint8Array(3 * inputWidth * inputHeight).map((_, at) => ((at / 3) % inputWidth < 259 ? 0 : 255));
      const bytes = Uint8Array.of(0x89, 0x50, 0x4e, 0x47, 0x0d, 0x0a, 0x1a, 0x0a);
      const { pelorin } = window as unknown as {
        pelorin: { posePrepareDepth(image: object): Promise<{ pngBytes: Uint8Array }> };
      };
      const image = { bytes, width: 1000, height: 20, inputWidth, inputHeight, rgb };
      // Gives plain numbers on success and the error's text on failure, so the caller can check
      // either.
      return pelorin.posePrepareDepth(image).then(
        ({ pngBytes }) => [...pngBytes],
        (error) => String(error),
      );
    });

  expect(await depthMap()).toContain('SESSION_CALLBACK_FAILED');
  writeFileSync(path.join(resources, 'depth_small_quant.onnx'), tinyDepthModel());
  const { data, info } = await sharp(Uint8Array.from((await depthMap()) as number[]))
    .raw()
    .toBuffer({ resolveWithObject: true });
  // Pixel 517 is the last of the first row; with three channels its first byte is at 1551. Dark on
  // the left and bright on the right shows that the map follows the input.
  expect([info.width, info.height, data[0], data[info.channels * 517]]).toEqual([518, 14, 0, 255]);
  await program.closeWindow();
  await service.stop();
});
