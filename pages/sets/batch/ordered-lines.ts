/*
 * Spreads an order into lines and gives each line a key by which equal results are recognised.
 * Films and detail sheets build their keys from different parts, but both begin with the page and
 * the business mode. The output folder is in neither key.
 */
import type { BusinessMode } from '../../core/base/business-mode.ts';
import { isOnNewerRoad } from '../../core/contracts/generation-v2/models.ts';
import { fileSignature } from '../../core/tasks/draft-keys.ts';
import { thingKey } from '../../core/tasks/store/own-things.ts';
import { type BatchLine, detailLines } from './batch-lines.ts';
import { pageId } from './batch-settings.ts';
import type { BatchOrder } from './batch-work.ts';
import { promptChunks, sliceOfLine } from './detail-request.ts';
import { shownScripts, videoLines } from './video-lines.ts';

/** What a press would order. */
export function linesOf({ taskType, settings, materials, templates, orderedPictures }: BatchOrder): BatchLine[] {
  if (taskType === 'detail') return detailLines(materials, settings.matchMode, templates);
  const scripts = shownScripts(settings.videoScripts, settings.videoTaskCount);
  return videoLines(scripts, materials.productFiles, orderedPictures);
}

/** The same for lines that give the seller the same. */
export function thingOfLine(businessMode: BusinessMode, { taskType, settings }: BatchOrder, line: BatchLine): string {
  const { file, script, template } = line;
  if (taskType === 'video') {
    // Duration is part of the film, so the same picture and script at 6 and at 10 give two keys.
    const film = [fileSignature(file), settings.videoDuration];
    return thingKey(pageId, businessMode, film, script, settings.videoRatio);
  }
  const others = [line.sceneFiles, line.modelFiles].map((files) => files.map(fileSignature));
  const sheet = [fileSignature(file), template?.clientTemplateId, others];
  // The ratio is read from where it takes effect for the model. Otherwise a changed field without
  // effect would make the same sheet look new.
  const ratio = isOnNewerRoad(settings.imageModel) ? settings.imageRatio : sliceOfLine(line).tileRatio;
  // The prompt text is in the key beside the template's id, so a template whose prompt was edited
  // gives another key under the same id.
  return thingKey(pageId, businessMode, sheet, promptChunks(line).join('\n'), ratio);
}
