/*
 * Keeps the settings of a batch as drafts, separately by business mode and kind of batch. Reading
 * checks what was saved and falls back to a default where a value is missing or no longer offered,
 * so an empty draft gives usable settings as well. The output folder is the exception to the
 * separation, as it can be written for both kinds at once.
 */
import type { BusinessMode } from '../../core/base/business-mode.ts';
import { imageModelRatioOptions } from '../../core/contracts/image-models/catalogue.ts';
import { batchVideoModelId } from '../../core/contracts/video/capability/omni-models.ts';
import { initialOutputDir } from '../../core/tasks/output-folders.ts';
import { readBatchDraft, writeBatchDraft } from '../../forms/batch-drafts.ts';
import { selectableImageModelFromDraft } from '../../forms/prompts/model-choices.ts';
import type { BatchTaskType, MatchMode } from './batch-lines.ts';
import { batchVideoDurationOptions, batchVideoRatioOptions, mostScripts } from './video-lines.ts';

/** Both pages for batches keep their results and settings together. */
export const pageId = 'batch';
/** A sheet always has so many pages. */
export const detailCount = 9;

export interface BatchSettings {
  outputDir: string;
  imageModel: string;
  /** These two are for the newer road. */
  imageRatio: string;
  imageResolution: string;
  matchMode: MatchMode;
  videoRatio: string;
  videoDuration: string;
  videoResolution: string;
  videoTaskCount: number;
  /** More than are shown, once the seller has lowered their number. */
  videoScripts: readonly string[];
}

/**
 * Only strings can match: a saved number 6 is treated like an unknown value.
 */
const oneOf = (value: unknown, allowed: readonly string[], otherwise: string): string =>
  typeof value === 'string' && allowed.includes(value) ? value : otherwise;

/** As they were left for this kind of batch, with what is no longer offered put right. */
export function readBatchSettings(businessMode: BusinessMode, taskType: BatchTaskType): BatchSettings {
  const saved = readBatchDraft(businessMode, taskType);
  const { outputDir, videoDuration, videoTaskCount, videoScripts } = saved;
  // The ratios offered for one model at 1K are the measure here, whichever model and resolution
  // the draft holds.
  const sheetRatios = imageModelRatioOptions('image_gpt_2_5', '1K').map(({ value }) => value);
  const durations = batchVideoDurationOptions.map(({ value }) => value);
  // Missing, unreadable or zero counts become 3. A negative one passes here and is raised to 1
  // below; 2.6 becomes 3.
  const count = Math.round(Number(videoTaskCount)) || 3;
  // The lists for resolutions leave out the default, which comes back as the fallback anyway. A
  // draft without a duration gets 6, but one with a duration that isn't offered gets 10.
  return {
    outputDir: (typeof outputDir === 'string' && outputDir.trim()) || initialOutputDir(pageId, businessMode),
    imageModel: selectableImageModelFromDraft(saved.imageModel),
    imageRatio: oneOf(saved.imageRatio, sheetRatios, '1:1'),
    imageResolution: oneOf(saved.imageResolution, ['2K', '4K'], '1K'),
    matchMode: saved.matchMode === 'exact' ? 'exact' : 'normal',
    videoRatio: oneOf(saved.videoRatio, batchVideoRatioOptions, '9:16'),
    videoDuration: oneOf(videoDuration, durations, videoDuration === undefined ? '6' : '10'),
    videoResolution: oneOf(saved.videoResolution, ['1080P'], '720P'),
    videoTaskCount: Math.min(Math.max(count, 1), mostScripts),
    videoScripts: Array.isArray(videoScripts) ? videoScripts.map((script) => String(script ?? '')) : [],
  };
}

export function writeBatchSettings(businessMode: BusinessMode, taskType: BatchTaskType, settings: BatchSettings): void {
  writeBatchDraft(businessMode, taskType, { ...settings, detailCount, videoModel: batchVideoModelId() });
}

/** For both kinds of batch. */
export function writeBatchFolder(businessMode: BusinessMode, outputDir: string): void {
  for (const taskType of ['detail', 'video']) {
    // The raw draft is read and only its folder replaced, so the other fields of each kind survive
    // unchanged.
    writeBatchDraft(businessMode, taskType, { ...readBatchDraft(businessMode, taskType), outputDir });
  }
}
