/*
 * Describes three video models and sets their prices per second. Prices are whole hundredths of a
 * point; the first two descriptions divide the same constants by 100 for the figure that a client
 * reads. The order code takes both from here, the prices for charging and the field schemas for
 * its checks, so a changed enum or limit also changes which requests are accepted.
 */
import { motionTransferContract } from '../pages/core/contracts/video/motion-transfer/capability.ts';
import type { Hundredths } from './records.ts';

const open = { enabled: true, available: true };
/**
 * The batch check reads this enum through the schema of omniModel, so a ratio added here is
 * accepted there too.
 */
const ratios = { type: 'string', enum: ['9:16', '16:9'], default: '9:16' };

/** In hundredths of a point for each second. */
export const omniPrice: Hundredths = 50;
/**
 * As points_per_second this becomes 0.6, and the longest video of 12 seconds costs 60 * 12 = 720
 * hundredths.
 */
export const tierPrice: Hundredths = 60;
/**
 * Has to agree with the text '1.00' in motionModel, which is written by hand and doesn't follow a
 * change made here.
 */
export const motionPrice: Hundredths = 100;

export const omniModel = {
  model_id: 'video_google_omni',
  display_name: 'OMNI',
  category: 'video_generation',
  ...open,
  points_per_second: omniPrice / 100,
  supports_image_input: true,
  supports_video_input: true,
  max_image_count: 1,
  max_video_count: 1,
  required_fields: ['prompt', 'duration', 'aspect_ratio', 'resolution'],
  field_schema: {
    prompt: { type: 'string' },
    duration: { type: 'integer', enum: [4, 6, 8, 10], default: 10 },
    aspect_ratio: ratios,
    resolution: { type: 'string', enum: ['720p', '1080p'], default: '720p' },
  },
};

/**
 * The duration limits belong to the range: checkTierBody accepts 4 and 12 themselves and refuses 3
 * and 13.
 */
export const tierModel = {
  model_id: 'video_swift_fast_720p',
  display_name: '极速版 720P',
  category: 'video_generation',
  ...open,
  tier: 'fast',
  resolution: '720p',
  points_per_second: tierPrice / 100,
  supports_image_input: true,
  supports_video_input: false,
  required_fields: ['prompt', 'duration', 'aspect_ratio'],
  field_schema: {
    prompt: { type: 'string' },
    duration: { type: 'integer', minimum: 4, maximum: 12, default: 5 },
    aspect_ratio: { type: 'string', enum: ['9:16', '16:9', '1:1', '3:4', '4:3'], default: '9:16' },
    resolution: { type: 'string', enum: ['720p'], default: '720p' },
    image_urls: { type: 'array', maxItems: 4 },
  },
};

/** Its list entry says the same: only what the options add makes it usable. */
export const motionModel = {
  model_id: 'video_runninghub_motion_transfer',
  display_name: '动作迁移',
  ...open,
  ...motionTransferContract,
  points_per_second: '1.00',
  reference_images_free: true,
  limits: { start_time_strict_increasing: true, max_reference_images: 7 },
  field_schema: {
    resolution: { type: 'string', enum: ['480P', '720P'], default: '720P' },
    quality_mode: { type: 'string', enum: ['fast', 'quality'], default: 'fast' },
    frame_rate: { type: 'integer', default: 24, minimum: 16, maximum: 30, step: 1 },
    jitter_strength: { type: 'number', default: 0.3, minimum: 0, maximum: 1, step: 0.1 },
    pose_strength: { type: 'number', default: 1, minimum: 0, maximum: 2, step: 0.1 },
    reference_images: { type: 'array', maxItems: 7 },
  },
};
