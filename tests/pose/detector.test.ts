/*
 * Starts the detector in a worker inside the program's page, hands it one picture and checks what
 * it finds. The library and the picture are read here and passed in as text, while the runtime and
 * the model are loaded through the program's own `plrn-pose:` scheme, so the test fails if the
 * program doesn't serve them.
 */
import { readFileSync } from 'node:fs';
import path from 'node:path';
import { expect, test } from 'vitest';
import { launchProgram } from '../program/launch.ts';

const library = path.join(import.meta.dirname, '../../node_modules/@mediapipe/tasks-vision/vision_bundle.cjs');
const figure = path.join(import.meta.dirname, 'figure.png');

test('a worker of the page finds the person in a picture with the detector that the program brings', async () => {
  const { page, closeWindow } = await launchProgram();
  const found = await page.evaluate(
    async ([code, picture]) => {
      // The bundle is CommonJS and expects an `exports` object, which a worker doesn't have, so
      // one is declared in front of it.
      const worker = `var exports = {}; ${code}
        onmessage = async ({ data }) => {
          try {
            const files = 'plrn-pose://runtime/';
            const paths = { wasmLoaderPath: files + 'vision_wasm_internal.js', wasmBinaryPath: files + 'vision_wasm_internal.wasm' };
            const detector = await exports.PoseLandmarker.createFromOptions(paths, {
              baseOptions: { modelAssetPath: files + 'pose_landmarker_full.task', delegate: 'CPU' },
              runningMode: 'IMAGE',
            });
            postMessage(detector.detect(data).landmarks.map(({ length }) => length));
          } catch (error) {
            postMessage(String(error));
          }
        };`;
      const bytes = Uint8Array.from(atob(picture as string), (letter) => letter.charCodeAt(0));
      const image = await createImageBitmap(new Blob([bytes]));
      const thread = new Worker(URL.createObjectURL(new Blob([worker])));
      return new Promise((resolve) => {
        thread.onmessage = ({ data }) => resolve(data);
        thread.onerror = ({ message }) => resolve(message);
        // The bitmap is transferred, not copied; the page can't use it afterwards.
        thread.postMessage(image, [image]);
      });
    },
    [readFileSync(library, 'utf8'), readFileSync(figure, 'base64')],
  );
  // One entry per person, holding the number of landmarks: one person with 33. A failure arrives
  // as a string and shows up in the message of this comparison.
  expect(found).toEqual([33]);
  await closeWindow();
});
