/*
 * Holds the fixed table of image models, video models and video actions that a canvas can offer.
 * Entries describe the same thing in different forms, and a reader must cope with each:
 * resolutions stand on the model or inside its workflows, and a duration is a range, a list of
 * values or taken from the reference video. An action that is not available carries the reason to
 * show. The helpers above the table build the pixel sizes that the workflows of one image model
 * share.
 */
import type { CanvasModelRoutes } from '../../pages/canvas/settings/model-routes.ts';

/**
 * The side is the longer edge, or both edges of a square. For 1024 this gives 1024x1024, 768x1024
 * and 1024x576; a side divisible by 16 keeps the results whole.
 */
const sizes = (side: number) => ({
  '1:1': `${side}x${side}`,
  '3:4': `${(side * 3) / 4}x${side}`,
  '16:9': `${side}x${(side * 9) / 16}`,
});
/**
 * The order matters: one workflow below offers both tiers, the other takes only the first with
 * slice(0, 1), which is 1K. Both refer to the same objects, so a change to a tier shows in both.
 */
const tiers = [
  { resolution: '1K', available: true, aspect_ratio_sizes: sizes(1024) },
  { resolution: '2K', available: true, aspect_ratio_sizes: sizes(2048) },
];

/** One of each kind that a card must know how to handle. */
export const canvasModelRoutes: CanvasModelRoutes = {
  image: {
    models: [
      {
        key: 'image_ombrix2_5',
        enabled: true,
        display_name: 'Ombrix2.5',
        charge_rule: '1 点/张',
        resolutions: ['1K', '2K'],
        aspect_ratios: ['1:1', '3:4', '16:9'],
        limits: { max_generate_count: 4, max_reference_images: 6 },
      },
      {
        key: 'image_gpt_2_5',
        enabled: true,
        display_name: 'Ombrix3.5',
        charge_rule: '1 点/张',
        request_fields: ['quality'],
        workflows: [
          { id: 'poster', available: true, resolution_options: tiers },
          { id: 'multi_image', available: true, resolution_options: tiers.slice(0, 1) },
        ],
        limits: { max_generate_count: 4, max_reference_images: 9, quality_options: ['standard', 'high'] },
      },
    ],
  },
  video: {
    models: [
      {
        key: 'video_google_omni',
        enabled: true,
        display_name: 'OMNI',
        points_per_second: 0.3,
        request_fields: ['generate_audio'],
        resolutions: ['720p', '1080p'],
        aspect_ratios: ['9:16', '16:9'],
        limits: { max_reference_images: 3, duration_seconds: { min: 4, max: 15 } },
      },
      {
        key: 'video_minimax_h3',
        enabled: true,
        display_name: 'MiniMax H3',
        points_per_second: 0.3,
        resolutions: ['1080p'],
        aspect_ratios: ['1:1', '9:16', '16:9'],
        limits: { max_reference_images: 1, duration_seconds: [5, 10] },
      },
      {
        key: 'video_motion_transfer',
        enabled: true,
        display_name: '动作迁移',
        points_per_second: 0.3,
        duration_source: 'reference_video',
        required_fields: ['image_url', 'video_url'],
        field_schema: {
          image_url: { type: 'string' },
          video_url: { type: 'string' },
          resolution: { type: 'string', default: '720p' },
          keep_original_sound: { type: 'boolean', default: true },
          'params.mode': { type: 'string', default: 'standard' },
        },
        enum_options: { resolution: ['720p', '1080p'], 'params.mode': ['standard', 'professional'] },
        limits: { max_reference_images: 1, max_reference_videos: 1, duration_seconds: { min: 1, max: 30 } },
      },
    ],
  },
  derivatives: {
    actions: {
      video_keyframe_grid: { available: true },
      video_shot_clips: { available: true },
      video_trim: { available: true },
      video_crop: { available: false, reason: '画面裁剪维护中，请稍后再试' },
      video_frame_capture: { available: true },
      video_audio_separate: { available: true },
      video_script_breakdown: { available: true },
      video_concat: { available: true },
    },
  },
};
