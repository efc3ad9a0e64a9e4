/*
 * Describes a motion transfer model in the service's own field names, for tests to parse as it is
 * or to copy with single fields changed.
 */
import { motionTransferContract } from '../../core/contracts/video/motion-transfer/capability.ts';

/**
 * The range is the same for each numeric field; only the default differs.
 */
const number = (value: number) => ({ type: 'number', default: value, minimum: 0, maximum: 30, step: 0.1 });

/** As the service describes it. */
export const motionCapability = {
  ...{ model_id: 'video_runninghub_motion_transfer', enabled: true, available: true, ...motionTransferContract },
  ...{ points_per_second: '1.00', reference_images_free: true },
  limits: { start_time_strict_increasing: true, max_reference_images: 7 },
  field_schema: {
    resolution: { type: 'string', enum: ['480P', '720P'], default: '720P' },
    quality_mode: { type: 'string', enum: ['fast', 'quality'], default: 'fast' },
    frame_rate: number(24),
    jitter_strength: number(0.3),
    pose_strength: number(1),
    reference_images: { type: 'array', maxItems: 7 },
  },
};
