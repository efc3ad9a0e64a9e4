import {
  videoDurationOptionsForModel,
  videoModelLabel,
  videoRatioOptionsForModel,
} from '../../core/base/video-options.ts';

/** The one model that makes videos in batches. */
export const batchVideoModelId = 'video_google_omni';

export const batchVideoModelOptions = [{ value: batchVideoModelId, label: videoModelLabel(batchVideoModelId) }];
export const batchVideoDurationOptions = videoDurationOptionsForModel(batchVideoModelId);
export const batchVideoRatioOptions = videoRatioOptionsForModel(batchVideoModelId);

/** Pixels asked of the service. */
export function batchVideoSize(resolution: string, ratio: string): string {
  const [long, short] = resolution === '1080P' ? [1920, 1080] : [1280, 720];
  return ratio === '16:9' ? `${long}x${short}` : `${short}x${long}`;
}
