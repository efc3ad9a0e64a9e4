import type { Fields } from '../../core/base/read-first.ts';

/** What the service offers a card for generating. Lists and limits can be missing. */
export interface CanvasModelRoute {
  /** The `logical_model_key` of a card. */
  key: string;
  /** Only true counts. */
  enabled?: unknown;
  display_name?: string;
  points_per_second?: number | string | null;
  charge_rule?: string | null;
  request_fields?: readonly string[];
  required_fields?: readonly string[];
  /** A video model that has it describes its settings itself. */
  field_schema?: Record<string, { type?: string; default?: unknown }> | null;
  enum_options?: Record<string, readonly unknown[]> | null;
  limits?: Fields | null;
  resolutions?: readonly unknown[];
  sizes?: readonly unknown[];
  aspect_ratios?: readonly unknown[];
  workflows?: readonly CanvasWorkflow[];
  /** "reference_video": the result is as long as the connected video. */
  duration_source?: string | null;
}

/** "poster" makes one picture, "multi_image" several. */
interface CanvasWorkflow {
  id: string;
  available?: unknown;
  resolution_options?: readonly {
    resolution: string;
    available?: unknown;
    aspect_ratio_sizes?: Record<string, unknown>;
  }[];
}

export interface CanvasModelRoutes {
  image?: { models?: readonly CanvasModelRoute[] };
  video?: { models?: readonly CanvasModelRoute[] };
  derivatives?: { actions?: Record<string, { available?: unknown; reason?: string }> };
}

/** What the composer edits. */
export interface CanvasGenerationForm {
  model: string;
  prompt: string;
  prompt_text: string;
  ratio: string;
  resolution: string;
  format: string;
  count: number;
  /** Ids of the reference images and connected cards that the seller chose. */
  image_refs: readonly unknown[];
  /** Everything else, `duration_seconds`, `generate_audio` and `quality` among it. */
  params: Fields;
}
