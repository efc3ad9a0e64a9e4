/*
 * Cuts a sample film inside the real page with the built trimming module and inspects the
 * resulting file, once in the full program and once in a copy that lacks the transcoder. Both
 * tests need a finished build in dist, from which the module is loaded by its file name.
 */
import { cpSync, mkdtempSync, readdirSync, readFileSync, rmSync } from 'node:fs';
import path from 'node:path';
import type { JSHandle } from 'playwright';
import { expect, test } from 'vitest';
import { launchProgram, type RunningProgram } from '../program/launch.ts';

const root = path.join(import.meta.dirname, '../..');
/** 4 s of 25 frames each, with sound. */
const film = readFileSync(path.join(root, 'service/samples/film.mp4')).toString('base64');
/**
 * The file name carries a changing part after trim-video-, so it is looked up in the build instead
 * of being written out.
 */
const module = readdirSync(path.join(root, 'dist/pages/assets')).find((name) => /^trim-video-.*\.js$/.test(name));

type Cutter = JSHandle<typeof import('../../pages/core/tasks/transcoding/trim-video.ts')>;

/** As the pages load it when they need it. */
const cutterOf = ({ page }: RunningProgram): Promise<Cutter> =>
  page.evaluateHandle(`import(new URL('assets/${module}', document.baseURI).href)`);

interface Clip {
  seconds: number;
  /** The kinds of its streams. */
  streams: string[];
  failure: string;
}

/**
 * Runs in the page, so the film travels there as base64 text and the findings come back as plain
 * values. An error is returned as text, which lets a test check its name as well as its message.
 * An abortAfterMs of 0 means no signal at all.
 */
const cut = (cutter: Cutter, startSeconds: number, endSeconds: number, abortAfterMs = 0): Promise<Clip> =>
  cutter.evaluate(
    async ({ trimMp4 }, { bytes, abortAfter, ...span }) => {
      const source = new File([Uint8Array.from(atob(bytes), (character) => character.charCodeAt(0))], 'film.mp4');
      const signal = abortAfter ? AbortSignal.timeout(abortAfter) : undefined;
      try {
        const clip = await trimMp4(source, { ...span, signal });
        const video = document.createElement('video');
        video.src = URL.createObjectURL(clip);
        await new Promise((resolve) => video.addEventListener('loadedmetadata', resolve));
        // Gives one character per byte, so the binary file can be searched as text. In MP4 the
        // stream kind stands eight bytes after the hdlr mark, and the s flag lets those bytes
        // include line breaks.
        const text = new TextDecoder('latin1').decode(await clip.arrayBuffer());
        return { seconds: video.duration, streams: text.match(/(?<=hdlr.{8})(?:vide|soun)/gs) ?? [], failure: '' };
      } catch (error) {
        return { seconds: 0, streams: [], failure: `${(error as Error).name}: ${(error as Error).message}` };
      }
    },
    { bytes: film, abortAfter: abortAfterMs, startSeconds, endSeconds },
  );

test('a clip is as long as it was asked for and has its sound, also after a cancelled cut', async () => {
  const program = await launchProgram();
  const cutter = await cutterOf(program);
  const { seconds, streams } = await cut(cutter, 1, 2.6);
  // From 1 to 2.6 is 1.6 s, and 0.04 s is the length of one frame at 25 frames a second.
  expect(Math.abs(seconds - 1.6)).toBeLessThanOrEqual(0.04);
  expect(streams.sort()).toEqual(['soun', 'vide']);
  expect((await cut(cutter, 0, 4, 150)).failure).toContain('TimeoutError');
  // Uses the same cutter as the cancelled cut, which must not have left it unusable.
  expect((await cut(cutter, 0, 0.4)).streams).toHaveLength(2);
  await program.closeWindow();
});

test('a program without the transcoder works, and says why it cuts no films', async () => {
  const smaller = mkdtempSync(path.join(root, 'dist/without-ffmpeg-'));
  // Returning false for a folder leaves out all that is in it, so the whole ffmpeg folder is
  // missing from the copy.
  const isKept = (file: string) => path.basename(file) !== 'ffmpeg';
  for (const part of ['package.json', 'public', 'resources', 'dist/host', 'dist/pages']) {
    cpSync(path.join(root, part), path.join(smaller, part), { recursive: true, filter: isKept });
  }
  const program = await launchProgram({ entry: path.join(smaller, 'dist/host/chromium.js') });
  expect((await cut(await cutterOf(program), 0, 1)).failure).toBe('VideoExportError: 本地视频处理组件读取失败');
  await program.closeWindow();
  rmSync(smaller, { recursive: true });
});
