/*
 * Runs real cuts in a browser on one sample film: a span up to its end, spans that are refused,
 * and sources without a picture. The transcoder is loaded once beforehand and shared, so a failed
 * cut must leave it usable for the next.
 */
import { beforeAll, expect, test } from 'vitest';
import { ensureFfmpeg } from './transcoder.ts';
import { trimMp4 } from './trim-video.ts';

/** 4 s with sound. */
let film: File;

beforeAll(async () => {
  film = new File([await (await fetch('/service/samples/film.mp4')).blob()], 'film.mp4', { type: 'video/mp4' });
  await ensureFfmpeg('/node_modules/@ffmpeg/core/dist/esm');
});

async function lengthOf(clip: File): Promise<number> {
  const video = document.createElement('video');
  video.src = URL.createObjectURL(clip);
  await new Promise((resolve) => video.addEventListener('loadedmetadata', resolve));
  return video.duration;
}

test('a clip ends where the film does, and a second cut is refused meanwhile', async () => {
  const span = { startSeconds: 2.5, endSeconds: 4.05 };
  // Not awaited on purpose: `trimMp4` marks the transcoder as busy before its first pause, so the
  // second call meets a running job.
  const cut = trimMp4(film, span);
  await expect(trimMp4(film, span)).rejects.toThrow('已有视频正在导出，请完成后再裁剪');
  const clip = await cut;
  expect(clip).toMatchObject({ name: 'clip-2.5-4.05.mp4', type: 'video/mp4' });
  // The end of 4.05 lies within the tolerance of 0.05 s and is cut back to 4, and 4 - 2.5 leaves
  // 1.5 s.
  expect(Math.abs((await lengthOf(clip)) - 1.5)).toBeLessThan(0.05);
});

test.each([
  ['裁剪范围须在视频内，且片段不超过 300 秒', 0, 300.001],
  ['裁剪范围须在视频内，且片段不超过 300 秒', Number.NaN, 2],
  ['裁剪范围超出视频', 2, 4.1],
  ['裁剪范围超出视频', 4.01, 4.04],
])('%s: %d to %d', async (message, startSeconds, endSeconds) => {
  await expect(trimMp4(film, { startSeconds, endSeconds })).rejects.toThrow(message);
});

test('what holds no film is refused, and the next cut works', async () => {
  const span = { startSeconds: 0, endSeconds: 0.2 };
  await expect(trimMp4(new File([], 'empty.mp4'), span)).rejects.toThrow('100 MiB');
  await expect(trimMp4(new File(['words'], 'text.mp4'), span)).rejects.toMatchObject({ name: 'VideoExportError' });
  expect((await trimMp4(film, span)).size).toBeGreaterThan(0);
});
