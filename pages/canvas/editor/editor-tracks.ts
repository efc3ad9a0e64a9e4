import type { ExportSegment, PixelCrop } from '../../core/tasks/transcoding/export-arguments.ts';

/** All times are microseconds of the source. */
export interface EditorClip {
  id: string;
  name: string;
  poster?: string;
  sourceInUs: number;
  sourceOutUs: number;
  playbackRate?: number;
}

export interface EditorTrack {
  id: string;
  type: 'video' | 'audio';
  clips: readonly EditorClip[];
}

/** Shares of the frame, from 0 to 1. */
export interface CropRect {
  x: number;
  y: number;
  width: number;
  height: number;
}

export interface RetakeRange {
  startUs: number;
  endUs: number;
}

export const second = 1_000_000;
export const wholeFrame: CropRect = { x: 0, y: 0, width: 1, height: 1 };

export const secondsText = (microseconds: number) => (microseconds / second).toFixed(1);

/** When the lower bound exceeds the upper one, the upper one holds. */
export const clamp = (value: number, low: number, high: number) => Math.min(high, Math.max(low, value));

/** How long a clip lasts as it is played. */
export const clipDisplayDuration = ({ sourceInUs, sourceOutUs, playbackRate = 1 }: EditorClip) =>
  Math.round((sourceOutUs - sourceInUs) / playbackRate);

export const trackDuration = ({ clips }: EditorTrack) =>
  clips.reduce((sum, clip) => sum + clipDisplayDuration(clip), 0);

/** The clip gives its place to what `change` makes of it. */
export const changeClip = (
  tracks: readonly EditorTrack[],
  trackId: string,
  clipId: string,
  change: (clip: EditorClip) => readonly EditorClip[],
): EditorTrack[] =>
  tracks.map((track) =>
    track.id === trackId
      ? { ...track, clips: track.clips.flatMap((clip) => (clip.id === clipId ? change(clip) : clip)) }
      : track,
  );

export const splitClip = (clip: EditorClip, atUs: number): EditorClip[] => [
  { ...clip, id: `${clip.id}-a`, sourceOutUs: atUs },
  { ...clip, id: `${clip.id}-b`, sourceInUs: atUs },
];

/** What was taken anew stands in the place of what it covers. */
export function replaceByRetake(tracks: readonly EditorTrack[], { startUs, endUs }: RetakeRange): EditorTrack[] {
  const mark = Date.now().toString(36);
  const retaken = (clip: EditorClip): EditorClip[] => {
    if (clip.sourceInUs >= endUs || clip.sourceOutUs <= startUs) return [clip];
    return [
      ...(clip.sourceInUs < startUs ? [{ ...clip, id: `${clip.id}-pre`, sourceOutUs: startUs }] : []),
      {
        ...clip,
        id: `${clip.id}-retake-${mark}`,
        name: `${clip.name}（重拍）`,
        sourceInUs: 0,
        sourceOutUs: endUs - startUs,
      },
      ...(clip.sourceOutUs > endUs ? [{ ...clip, id: `${clip.id}-post`, sourceInUs: endUs }] : []),
    ];
  };
  return tracks.map((track) => (track.type === 'video' ? { ...track, clips: track.clips.flatMap(retaken) } : track));
}

/** None for the whole frame. */
export const pixelCrop = ({ x, y, width, height }: CropRect, size: { width: number; height: number }) =>
  width < 1 || height < 1
    ? { x: x * size.width, y: y * size.height, width: width * size.width, height: height * size.height }
    : undefined;

/** The clips of the timeline when there are some, else the one span that was kept. */
export function exportSegments(
  tracks: readonly EditorTrack[],
  kept: Pick<EditorClip, 'sourceInUs' | 'sourceOutUs'>,
  crop: PixelCrop | undefined,
): ExportSegment[] {
  const clips = tracks.filter(({ type }) => type === 'video').flatMap((track) => track.clips);
  const spans: readonly Pick<EditorClip, 'sourceInUs' | 'sourceOutUs' | 'playbackRate'>[] =
    clips.length > 0 ? clips : [kept];
  return spans.map(({ sourceInUs, sourceOutUs, playbackRate = 1 }) => ({
    inputIndex: 0,
    sourceInUs,
    sourceOutUs,
    playbackRate,
    crop,
  }));
}
