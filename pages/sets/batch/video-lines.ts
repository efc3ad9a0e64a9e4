import {
  videoDurationOptionsForModel,
  videoModelLabel,
  videoRatioOptionsForModel,
} from '../../core/base/video-options.ts';
import { batchVideoModelId } from '../../core/contracts/video/capability/omni-models.ts';

const model = batchVideoModelId();

export const batchVideoModelOptions = [{ value: model, label: videoModelLabel(model) }];
export const batchVideoDurationOptions = videoDurationOptionsForModel(model);
export const batchVideoRatioOptions = videoRatioOptionsForModel(model);

/** Pixels asked of the service. */
export function batchVideoSize(resolution: string, ratio: string): string {
  const [long, short] = resolution === '1080P' ? [1920, 1080] : [1280, 720];
  return ratio === '16:9' ? `${long}x${short}` : `${short}x${long}`;
}
