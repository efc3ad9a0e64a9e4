/*
 * Checks the arithmetic of the editor without drawing anything: trimming a span, dragging a crop,
 * putting a retake among clips and shrinking an export size. Most cases push far past a limit, so
 * that the expected numbers show where each rule stops.
 */
import { expect, test } from 'vitest';
import { type CropHandle, draggedCrop } from './crop-frame.ts';
import { type EditorTrack, replaceByRetake } from './editor-tracks.ts';
import { fitWithinEdge } from './export-sizes.ts';
import { draggedSpan, type TrimHandle } from './trim-span.ts';

/**
 * With the span at 30 to 60, a start dragged by 90 stops at 60 - 10 = 50, and an end at 30 + 50 =
 * 80. The whole span keeps its length of 30 and stops at 70 to 100.
 */
const limits = { lengthUs: 100, minimumUs: 10, maximumUs: 50 };
test.each<[string, TrimHandle, number, [number, number]]>([
  ['the start stops before the end', 'start', 90, [50, 60]],
  ['the start goes no further from the end than the longest span', 'start', -90, [10, 60]],
  ['the end stops at the longest span', 'end', 90, [30, 80]],
  ['the end stops after the start', 'end', -90, [30, 40]],
  ['the span stays in the film', 'span', 90, [70, 100]],
])('%s', (_, handle, by, [sourceInUs, sourceOutUs]) => {
  expect(draggedSpan(handle, { sourceInUs: 30, sourceOutUs: 60 }, by, limits)).toMatchObject({
    sourceInUs,
    sourceOutUs,
  });
});

/**
 * Quarters and halves are exact in binary, so toEqual can compare without rounding.
 */
const frame = { x: 0.25, y: 0.25, width: 0.5, height: 0.5 };
test.each<[CropHandle, number, number, Partial<typeof frame>]>([
  ['body', 1, -1, { ...frame, x: 0.5, y: 0 }],
  ['se', 1, 1, { ...frame, width: 0.75, height: 0.75 }],
  ['nw', -1, -1, { x: 0, y: 0, width: 0.75, height: 0.75 }],
  ['e', -1, 1, { ...frame, width: 0.02 }],
])('the crop dragged at %s stays in the picture and can be held', (handle, dx, dy, expected) => {
  expect(draggedCrop(handle, frame, dx, dy)).toEqual(expected);
});

test('a retake stands in the place of what it covers', () => {
  const clip = (id: string, sourceInUs: number, sourceOutUs: number) => ({ id, name: id, sourceInUs, sourceOutUs });
  const tracks: EditorTrack[] = [
    { id: 'film', type: 'video', clips: [clip('whole', 20, 40), clip('cut', 0, 60), clip('other', 60, 90)] },
    { id: 'sound', type: 'audio', clips: [clip('music', 0, 60)] },
  ];
  // The clip from 20 to 40 is covered exactly and leaves no rest, 0 to 60 falls into three, and 60
  // to 90 lies outside. A retake counts its own source from 0.
  const [film, sound] = replaceByRetake(tracks, { startUs: 20, endUs: 40 });
  const spans = film?.clips.map(({ name, sourceInUs, sourceOutUs }) => `${name} ${sourceInUs}-${sourceOutUs}`);
  expect(spans).toEqual(['whole（重拍） 0-20', 'cut 0-20', 'cut（重拍） 0-20', 'cut 40-60', 'other 60-90']);
  // toBe, not toEqual: the audio track must come back as the same object.
  expect(sound).toBe(tracks[1]);
});

test('a smaller film keeps its shape, in even numbers', () => {
  expect(fitWithinEdge({ width: 1080, height: 1920 }, 1280)).toEqual({ width: 720, height: 1280 });
  // 1080 × 854 / 1920 is 480.375, which becomes the even 480.
  expect(fitWithinEdge({ width: 1080, height: 1920 }, 854)).toEqual({ width: 480, height: 854 });
  expect(fitWithinEdge({ width: 333, height: 500 }, 1280)).toEqual({ width: 333, height: 500 });
});
