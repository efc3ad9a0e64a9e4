/*
 * Compares whole command lines, so that a change in the order of filters, labels or options shows
 * up. The helpers build tracks from spans in seconds and join the arguments with spaces. The cases
 * go from one untouched span through split, joined and mixed streams to layered video and the two
 * refusals.
 */
import { expect, test } from 'vitest';
import { buildExportArgs, type ExportProject, type ExportTrack } from './export-arguments.ts';

const output = { width: 720, height: 1280, fps: 29.97 };
/**
 * Takes seconds and gives microseconds: `span(0, 1, 3.5)` runs from 1000000 to 3500000.
 */
const span = (inputIndex: number, from: number, to: number) => ({
  inputIndex,
  sourceInUs: from * 1_000_000,
  sourceOutUs: to * 1_000_000,
});
const film = (...segments: ExportTrack['segments']): ExportTrack => ({ type: 'video', segments });
const sound = (...segments: ExportTrack['segments']): ExportTrack => ({ type: 'audio', segments });
/**
 * Joining hides where one argument ends and the next begins; only text and order are compared.
 */
const argumentsOf = (project: Partial<ExportProject>, options = {}) =>
  buildExportArgs({ tracks: [], output, ...project }, { outputPath: 'clip.mp4', ...options }).join(' ');

// No scale, pad or fps filter and no `-r` may appear here, although the output names a size and a
// rate.
test('one span is cut out as it is', () => {
  expect(argumentsOf({ tracks: [film(span(0, 1, 3.5))] })).toBe(
    '-i input-0.mp4 -filter_complex ' +
      '[0:v:0]trim=start=1.000000:end=3.500000,setpts=PTS-STARTPTS,format=yuv420p[v0_0];[v0_0]null[vt0] ' +
      '-map [vt0] -shortest -movflags +faststart clip.mp4',
  );
});

test('each span of one film reads a copy of its own, and only of streams that are used', () => {
  // The fractions show the rounding: 300.6 becomes 301 and 10.4 becomes 10.
  const crop = { x: 10.4, y: 0, width: 300.6, height: 200 };
  // The empty film is left out but keeps its number 1, so the sound labels below start at `a2`.
  const tracks = [
    film({ ...span(0, 0, 1), crop, playbackRate: 1.5 }, span(0, 2, 3)),
    film(),
    sound(span(0, 0, 1), span(1, 0, 1)),
    sound(span(0, 1, 2)),
  ];
  const fitted =
    'scale=720:1280:force_original_aspect_ratio=decrease,pad=720:1280:(ow-iw)/2:(oh-ih)/2:color=black,setsar=1,fps=29.97';
  // Input 0 is read twice for picture and, across two tracks, twice for sound, so both streams are
  // split. The sound of input 1 is read once and is used directly.
  const graph = [
    '[0:v:0]split=2[vin0_0][vin0_1]',
    '[0:a:0]asplit=2[ain0_0][ain0_1]',
    `[vin0_0]trim=start=0.000000:end=1.000000,setpts=PTS-STARTPTS,crop=301:200:10:0,setpts=PTS/1.5,${fitted},format=yuv420p[v0_0]`,
    `[vin0_1]trim=start=2.000000:end=3.000000,setpts=PTS-STARTPTS,${fitted},format=yuv420p[v0_1]`,
    '[v0_0][v0_1]concat=n=2:v=1:a=0[vt0]',
    '[ain0_0]atrim=start=0.000000:end=1.000000,asetpts=PTS-STARTPTS[a2_0]',
    '[1:a:0]atrim=start=0.000000:end=1.000000,asetpts=PTS-STARTPTS[a2_1]',
    '[a2_0][a2_1]concat=n=2:v=0:a=1[at2]',
    '[ain0_1]atrim=start=1.000000:end=2.000000,asetpts=PTS-STARTPTS[a3_0]',
    '[a3_0]anull[at3]',
    '[at2][at3]amix=inputs=2:duration=longest:dropout_transition=0[amerged]',
  ];
  expect(argumentsOf({ tracks }, { durationSeconds: 2 })).toBe(
    `-i input-0.mp4 -i input-1.mp4 -filter_complex ${graph.join(';')} -map [vt0] ` +
      '-map [amerged] -c:a aac -b:a 192k -ar 48000 -r 29.97 -shortest -t 2 -movflags +faststart clip.mp4',
  );
  // Without sound there is no `-shortest` either; `-an` takes its place.
  const silent = argumentsOf({ tracks }, { includeAudio: false });
  expect(silent).not.toMatch(/atrim|asplit|shortest/);
  expect(silent).toContain(' -an ');
});

test('several video tracks need a ground to lie on, and sound alone is no film', () => {
  const tracks = [film(span(0, 0, 1)), film(span(1, 0, 1)), film(span(2, 0, 1))];
  expect(() => argumentsOf({ tracks })).toThrow('不使用背景合成时只能导出单个视频轨');
  // Three tracks need two overlays, the second lying on the result of the first.
  expect(argumentsOf({ tracks }, { compositeOnBackground: true })).toContain(
    '[vt0][vt1]overlay=0:0:format=auto[vcomposite1];[vcomposite1][vt2]overlay=0:0:format=auto[vcomposite2] -map [vcomposite2]',
  );
  expect(() => argumentsOf({ tracks: [sound(span(0, 0, 1))] })).toThrow('视频项目没有可导出的视频片段');
});
