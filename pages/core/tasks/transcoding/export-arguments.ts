/*
 * Turns an edited project into the argument list for FFmpeg. `buildExportArgs` drops empty and
 * unwanted tracks, has `splitStreams` hand out a source label for each segment, and chains the
 * filters per segment, then per track, then across tracks. The labels in square brackets tie these
 * stages together: what one filter writes, exactly one later filter or `-map` reads. `inputName`
 * and `inputCount` are shared with the caller, which must write its files under the same names.
 */
import { plainNumber } from './transcoder.ts';
import { VideoExportError } from './video-export-error.ts';

/** In pixels of the source. */
export interface PixelCrop {
  /**
   * All four values may have fractions; they are rounded when the filter is written.
   */
  x: number;
  y: number;
  width: number;
  height: number;
}

/** A span of a film, in microseconds. */
export interface ExportSegment {
  /** Which of the given films it comes from. */
  inputIndex: number;
  sourceInUs: number;
  sourceOutUs: number;
  /** Crop and speed are for pictures only. */
  crop?: PixelCrop | undefined;
  /**
   * At 2 the timestamps are halved, so the segment lasts half as long. Left out, it counts as 1.
   */
  playbackRate?: number | undefined;
}

export interface ExportTrack {
  type: 'video' | 'audio';
  segments: readonly ExportSegment[];
}

export interface ExportProject {
  tracks: readonly ExportTrack[];
  output: { width: number; height: number; fps: number; backgroundColor?: string };
}

export interface ArgumentOptions {
  outputPath?: string;
  includeAudio?: boolean;
  /** Lays several video tracks over each other, the last on top. */
  compositeOnBackground?: boolean;
  durationSeconds?: number;
}

export const inputName = (index: number) => `input-${index}.mp4`;

/**
 * Counts up to the highest number used, gaps included: segments from films 0 and 2 give 3. A
 * project without segments gives 1.
 */
export const inputCount = ({ tracks }: ExportProject) =>
  Math.max(0, ...tracks.flatMap(({ segments }) => segments.map(({ inputIndex }) => inputIndex))) + 1;

/**
 * 1500000 becomes `1.500000`.
 */
const seconds = (microseconds: number) => (microseconds / 1_000_000).toFixed(6);

/** The film comes out as it went in: nothing has to be scaled. */
function isUntouched({ tracks }: ExportProject): boolean {
  // Sound tracks and empty tracks do not count, and neither does a changed speed. A crop does,
  // since it changes the size of the picture.
  const [track, ...others] = tracks.filter(({ type, segments }) => type === 'video' && segments.length > 0);
  return others.length === 0 && track?.segments.length === 1 && !track.segments[0]?.crop;
}

function pictureFilters({ sourceInUs, sourceOutUs, crop, playbackRate = 1 }: ExportSegment, project: ExportProject) {
  const { width, height, fps, backgroundColor = 'black' } = project.output;
  // Trimming keeps the timestamps of the source. They are set back to zero, or a span cut at 2
  // seconds would start 2 seconds late.
  const filters = [`trim=start=${seconds(sourceInUs)}:end=${seconds(sourceOutUs)}`, 'setpts=PTS-STARTPTS'];
  // FFmpeg wants width and height before the position.
  if (crop) filters.push(`crop=${[crop.width, crop.height, crop.x, crop.y].map(Math.round).join(':')}`);
  if (playbackRate !== 1) filters.push(`setpts=PTS/${plainNumber(playbackRate)}`);
  // Joined parts must agree in size and pixel shape. Each is fitted into the output frame, keeps
  // its proportions and gets bars in the background colour.
  if (!isUntouched(project)) {
    filters.push(
      `scale=${width}:${height}:force_original_aspect_ratio=decrease`,
      `pad=${width}:${height}:(ow-iw)/2:(oh-ih)/2:color=${backgroundColor}`,
      'setsar=1',
      `fps=${plainNumber(fps)}`,
    );
  }
  return [...filters, 'format=yuv420p'].join(',');
}

const soundFilters = ({ sourceInUs, sourceOutUs }: ExportSegment) =>
  `atrim=start=${seconds(sourceInUs)}:end=${seconds(sourceOutUs)},asetpts=PTS-STARTPTS`;

/** A stream can be read once. What feeds several segments is split first, into as many copies as are read. */
function splitStreams(tracks: readonly ExportTrack[]) {
  const splits: string[] = [];
  const copies = new Map<string, string[]>();
  const kinds = { video: ['v', 'split'], audio: ['a', 'asplit'] } as const;
  const streamOf = (type: ExportTrack['type'], index: number) => `[${index}:${kinds[type][0]}:0]`;
  for (const { type, segments } of tracks) {
    for (const { inputIndex } of segments) {
      const stream = streamOf(type, inputIndex);
      const known = copies.get(stream) ?? [];
      // The copies are numbered in order of reading: the second read of film 0's picture is
      // `[vin0_1]`.
      copies.set(stream, [...known, `[${kinds[type][0]}in${inputIndex}_${known.length}]`]);
    }
  }
  for (const [stream, labels] of copies) {
    const filter = stream.includes(':v:') ? 'split' : 'asplit';
    if (labels.length > 1) splits.push(`${stream}${filter}=${labels.length}${labels.join('')}`);
    else copies.set(stream, [stream]);
  }
  // Each call uses up one copy, so it must be made once per segment and for the same tracks that
  // were counted above.
  const take = (type: ExportTrack['type'], index: number) => copies.get(streamOf(type, index))?.shift() ?? '';
  return { splits, take };
}

/** What the transcoder is told to make of the project. Fails when there is no film in it. */
export function buildExportArgs(project: ExportProject, options: ArgumentOptions = {}): string[] {
  const { outputPath = 'export.mp4', includeAudio = true, compositeOnBackground, durationSeconds = 0 } = options;
  // Numbers are given before filtering, so a label keeps the track's place in the project even
  // when earlier tracks drop out.
  const tracks = project.tracks
    .map((track, number) => ({ ...track, number }))
    .filter(({ type, segments }) => segments.length > 0 && (type === 'video' || includeAudio));
  const { splits: graph, take } = splitStreams(tracks);
  const labels = { video: [] as string[], audio: [] as string[] };

  for (const { type, number, segments } of tracks) {
    const isVideo = type === 'video';
    const kind = isVideo ? 'v' : 'a';
    const parts = segments.map((segment, index) => {
      const label = `[${kind}${number}_${index}]`;
      const filters = isVideo ? pictureFilters(segment, project) : soundFilters(segment);
      graph.push(`${take(type, segment.inputIndex)}${filters}${label}`);
      return label;
    });
    const joined = `concat=n=${parts.length}:v=${isVideo ? 1 : 0}:a=${isVideo ? 0 : 1}`;
    // A single part has nothing to join; the empty filter only passes it on under the track's
    // label.
    const whole = isVideo ? 'null' : 'anull';
    const label = `[${kind}t${number}]`;
    graph.push(`${parts.join('')}${parts.length > 1 ? joined : whole}${label}`);
    labels[type].push(label);
  }

  const [ground, ...layers] = labels.video;
  if (!ground) throw new VideoExportError('NO_VIDEO', '视频项目没有可导出的视频片段');
  if (layers.length > 0 && !compositeOnBackground) {
    throw new VideoExportError('MULTI_TRACK', '不使用背景合成时只能导出单个视频轨');
  }
  // With one track the ground itself is mapped. With more, each layer is laid on the result so
  // far, so the last track ends on top.
  const picture = layers.reduce((below, layer, index) => {
    const label = `[vcomposite${index + 1}]`;
    graph.push(`${below}${layer}overlay=0:0:format=auto${label}`);
    return label;
  }, ground);

  // One sound track is mapped as it is, several are mixed first, and without any the sound options
  // are left out.
  let [sound] = labels.audio;
  if (labels.audio.length > 1) {
    sound = '[amerged]';
    const inputs = `amix=inputs=${labels.audio.length}:duration=longest:dropout_transition=0`;
    graph.push(`${labels.audio.join('')}${inputs}${sound}`);
  }
  // The order of the `-i` options decides the number by which the graph addresses a film, so they
  // must run from 0 without gaps. The output path comes last because the options before it apply
  // to it.
  return [
    ...Array.from({ length: inputCount(project) }, (_, index) => ['-i', inputName(index)]).flat(),
    ...['-filter_complex', graph.join(';'), '-map', picture],
    ...(sound ? ['-map', sound, '-c:a', 'aac', '-b:a', '192k', '-ar', '48000'] : []),
    ...(isUntouched(project) ? [] : ['-r', plainNumber(project.output.fps)]),
    includeAudio ? '-shortest' : '-an',
    ...(durationSeconds > 0 ? ['-t', plainNumber(durationSeconds)] : []),
    ...['-movflags', '+faststart', outputPath],
  ];
}
