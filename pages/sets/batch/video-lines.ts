import { digest } from '../../core/base/digest.ts';
import {
  videoDurationOptionsForModel,
  videoModelLabel,
  videoRatioOptionsForModel,
} from '../../core/base/video-options.ts';
import { batchVideoModelId } from '../../core/contracts/video/capability/omni-models.ts';
import { type BatchLine, twoDigits } from './batch-lines.ts';

const model = batchVideoModelId();

export const batchVideoModelLabel = videoModelLabel(model);
export const batchVideoModelOptions = [{ value: model, label: batchVideoModelLabel }];
export const batchVideoDurationOptions = videoDurationOptionsForModel(model);
export const batchVideoRatioOptions = videoRatioOptionsForModel(model);
export const mostScripts = 10;

/** Pixels asked of the service. */
export function batchVideoSize(resolution: string, ratio: string): string {
  const [long, short] = resolution === '1080P' ? [1920, 1080] : [1280, 720];
  return ratio === '16:9' ? `${long}x${short}` : `${short}x${long}`;
}

/** A place for one script; they count from 0. */
export const scriptName = (index: number): string => `视频任务 ${twoDigits(index + 1)}`;

/** Tells in the record of a film which script it was made after. */
export const scriptMark = (script: string): string => digest(script.trim());

/** The places that the seller sees. Those beyond keep their scripts. */
export const shownScripts = (scripts: readonly string[], count: number): string[] =>
  Array.from({ length: count }, (_, index) => scripts[index] ?? '');

/** The scripts once one is written at that place, which may lie beyond the last. */
export const withScript = (scripts: readonly string[], place: number, script: string): string[] =>
  shownScripts(scripts, Math.max(scripts.length, place + 1)).with(place, script);

/**
 * One film for each written script. It keeps the picture that it was ordered with. The others begin with those that none was
 * ordered with, and then take all in turn.
 */
export function videoLines(
  scripts: readonly string[],
  pictures: readonly File[],
  orderedPictures: ReadonlyMap<string, File>,
): BatchLine[] {
  const films = scripts
    .map((script, index) => ({ script: script.trim(), name: scriptName(index) }))
    .filter(({ script }) => script !== '');
  const newFilms = films.filter(({ name }) => !orderedPictures.has(name));
  const ordered = [...orderedPictures.values()];
  const unused = pictures.filter((picture) => !ordered.includes(picture));
  return films.flatMap((film) => {
    const place = newFilms.indexOf(film);
    const next = unused[place] ?? pictures[(place - unused.length) % pictures.length];
    const file = orderedPictures.get(film.name) ?? next;
    return file ? { ...film, file, ruleText: '视频脚本文案', sceneFiles: [], modelFiles: [] } : [];
  });
}
