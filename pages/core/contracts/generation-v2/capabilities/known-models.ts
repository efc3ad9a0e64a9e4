/*
 * Holds the expected side of the capability check: the values, field schemas, choices and
 * workspaces that a model's entry is compared with in model-contract.ts. The image contract comes
 * from a function because its tiers and pixel sizes depend on one flag, while the video contract
 * is a constant. Both start from the same paths and media flags. The parts are compared with
 * different strictness, so where a value stands decides whether the service may add to it.
 */
import type { Fields } from '../../../base/read-first.ts';
import { gpt25Ratios, gpt25ResolutionAspectRatioSizes, resolutionTiers } from '../../image-models/pixel-sizes.ts';
import { h3Durations, h3Ratios, h3Resolutions } from '../choices.ts';
import { GENERATION_V2_QUERY_PATH_TEMPLATE, GENERATION_V2_QUOTE_PATH, GENERATION_V2_SUBMIT_PATH } from '../paths.ts';
import { referenceSchema, type Schema, text } from '../schemas/shapes.ts';

/** What this program knows how to ask of a model; the service must offer exactly that. */
export interface ModelContract {
  /** Values that the model's entry must hold; it may hold more. */
  entry: Fields;
  /**
   * The keys must match exactly. They also give the expected `optional_fields`, which is every
   * name but `prompt`, so a field added here changes two checks.
   */
  fieldSchema: Readonly<Record<string, Schema>>;
  enumOptions: Readonly<Record<string, readonly unknown[]>>;
  /** From a workflow to its workspace. */
  workspaces: Readonly<Record<string, string>>;
}

/**
 * Spread into both the entry and its `limits`, so a document that states these flags in one of the
 * two places is refused.
 */
const mediaInputs = (image: boolean, video: boolean, audio: boolean) => ({
  supports_image_input: image,
  supports_video_input: video,
  supports_audio_input: audio,
});

const commonEntry = {
  submit_path: GENERATION_V2_SUBMIT_PATH,
  quote_path: GENERATION_V2_QUOTE_PATH,
  query_path_template: GENERATION_V2_QUERY_PATH_TEMPLATE,
  required_fields: ['prompt'],
};

/**
 * With false, `resolution` offers just 1K and `aspectRatio` just the pixel sizes of that tier;
 * with true, both cover all of `resolutionTiers`. The flag must therefore describe the same
 * document that the result is compared with.
 */
export function imageModelContract(highResolution: boolean): ModelContract {
  const tiers = highResolution ? resolutionTiers : (['1K'] as const);
  // The null is itself expected: values are compared with `===`, so an entry that leaves
  // `max_reference_images` out gives undefined and fails.
  const referenceLimit = { max_reference_images: null, reference_limit_source: 'upstream_not_documented' };
  return {
    entry: {
      ...commonEntry,
      ...mediaInputs(true, false, false),
      ...referenceLimit,
      category: 'image_generation',
      resolutions: tiers,
      default_aspect_ratio: '1:1',
      default_output_count: 1,
      limits: {
        ...mediaInputs(true, false, false),
        ...referenceLimit,
        output_count: { single: 1, multi_image_max: 10, ecommerce_set_max: 12 },
      },
    },
    fieldSchema: {
      prompt: text,
      aspect_ratio: { type: 'enum', default: '1:1' },
      aspectRatio: { type: 'enum', default: '1024x1024' },
      resolution: { type: 'enum', default: '1K' },
      output_count: { type: 'integer', default: 1, minimum: 1, maximum: 12 },
      image_refs: referenceSchema(['reference_image']),
    },
    enumOptions: {
      aspect_ratio: gpt25Ratios,
      aspectRatio: tiers.flatMap((tier) => Object.values(gpt25ResolutionAspectRatioSizes[tier])),
      resolution: tiers,
    },
    workspaces: {
      poster: 'poster',
      multi_image: 'multi_image',
      product_main: 'product_main',
      product_main_fast: 'product_main',
      hot_clone_fast: 'hot_clone_fast',
      hot_clone_image: 'poster',
      detail: 'detail',
      white_bg: 'white_bg',
      sku_image: 'image',
      ecommerce_set: 'multi_image',
      buyer_show: 'buyer_show',
    },
  };
}

/**
 * The range of 4 to 15 seconds stands here twice, in `limits` and in the `duration` field, and a
 * third time as the list `h3Durations`. The three have to change together, or the contract
 * contradicts itself.
 */
export const videoModelContract: ModelContract = {
  entry: {
    ...commonEntry,
    ...mediaInputs(true, true, true),
    category: 'video_generation',
    workspace: 'video',
    limits: {
      ...mediaInputs(true, true, true),
      max_first_frame: 1,
      max_last_frame: 1,
      max_reference_images: 9,
      max_reference_videos: 3,
      max_reference_audios: 3,
      max_video_count: 3,
      max_audio_count: 3,
      duration_seconds: { min: 4, max: 15, integer: true },
      points_per_second: '1.00',
      mutually_exclusive_groups: [
        ['first_frame', 'last_frame'],
        ['reference_image', 'reference_video', 'reference_audio'],
      ],
    },
  },
  fieldSchema: {
    prompt: text,
    duration: { type: 'integer', default: 5, minimum: 4, maximum: 15 },
    resolution: { type: 'enum', default: '2K' },
    ratio: { type: 'enum', default: 'adaptive' },
    output_count: { type: 'integer', default: 1, enum: [1] },
    image_refs: referenceSchema(['first_frame', 'last_frame', 'reference_image']),
    video_refs: referenceSchema(['reference_video']),
    audio_refs: referenceSchema(['reference_audio']),
  },
  enumOptions: {
    duration: h3Durations,
    resolution: h3Resolutions,
    ratio: h3Ratios,
  },
  workspaces: { video: 'video' },
};
