/*
 * Gives tests an `upload` whose promise stays open under the file's name until `arrive` or `fail`
 * settles it.
 */
import type { CanvasUpload } from '../../pages/canvas/media/canvas-upload.ts';
import { until } from '../program/until.ts';

interface Arrival {
  arrive: (uploaded: CanvasUpload) => void;
  fail: (reason: Error) => void;
}

/** Files on their way that arrive, or fail, when the test says so. */
export function uploadsOnCall() {
  const underWay = new Map<string, Arrival>();
  async function end(name: string, how: (arrival: Arrival) => void): Promise<void> {
    // Waits for the upload to begin, so a test may call this before the page has asked for the
    // file.
    how((await until(() => underWay.get(name))) as Arrival);
  }
  return {
    upload: (_client: unknown, { name }: File) =>
      new Promise<CanvasUpload>((arrive, fail) => {
        // The name is the key: a second file of the same name takes the place of the first, so
        // give each its own.
        underWay.set(name, { arrive, fail });
      }),
    arrive: (name: string) => end(name, ({ arrive }) => arrive({ url: `https://cdn.example/${name}`, assetId: name })),
    fail: (name: string) => end(name, ({ fail }) => fail(new Error('上传中断'))),
  };
}

export const fileNamed = (name: string) =>
  new File(['x'], name, { type: name.endsWith('.mp4') ? 'video/mp4' : 'image/png' });
