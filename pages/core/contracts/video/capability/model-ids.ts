/*
 * Finds the id of a model entry and tells whether that model is retired. All checks on whole
 * entries go through the same id lookup, so a new spelling of the id field needs adding in one
 * place only.
 */
import type { Fields } from '../../../base/read-first.ts';
import { firstNonEmpty } from './read-record.ts';

export function capabilityModelId(capability: unknown): string {
  // The first non-empty field ends the search before trimming: a field of mere spaces gives ''
  // even when a later one is filled. A numeric id becomes text.
  return String(firstNonEmpty(capability, ['model_id', 'modelId', 'model', 'id']) ?? '').trim();
}

/** The record with its id under `model`, whatever name the service used; null without an id. */
export function withCapabilityModel(capability: Fields): (Fields & { model: string }) | null {
  // `model` is spread last so that it replaces what the service wrote there, as 'a' from `modelId`
  // replaces 'b'.
  const model = capabilityModelId(capability);
  return model ? { ...capability, model } : null;
}

/** Models that are no longer offered. Their past tasks can still be queried. */
const hiddenVideoModelIds: ReadonlySet<string> = new Set([
  'video_grok_imagine',
  'veo3.1-fast',
  'veo3.1-pro',
  'veo3.1',
  'video_sora2',
  'video_seedance_2_0_mini_480p',
  'video_seedance_2_0_mini_720p',
  'video_seedance_2_0_fast_480p',
  'video_seedance_2_0_fast_720p',
  'video_seedance_2_0_full_480p',
  'video_seedance_2_0_full_720p',
  'video_jimeng_2_0_fast_480p',
  'video_jimeng_2_0_fast_720p',
  'video_jimeng_2_0_480p',
  'video_jimeng_2_0_720p',
  'doubao-seedance-2-0-fast-260128',
  'video_seedance_2_0_fast',
  'seedance_2_0_fast',
  'video_seedance_2_fast',
  'seedance_2_fast',
  'doubao-seedance-2-0-260128',
  'video_seedance_2_0',
  'seedance_2_0',
  'video_seedance_2',
  'seedance_2',
  'video_jimeng_2_720p',
  'jimeng_2_720',
  'jimeng_2',
  'video_jimeng_3_0_720p',
  'video_jimeng_3_720p',
  'video_jimeng_i2v',
  'video_jimeng_i2v_camera',
  'video_replace_face',
  'video_replace_product',
  'jimeng_3_0_720p',
  'jimeng_3_720p',
]);

export function isHiddenVideoModelId(value: unknown): boolean {
  // The value is lowercased before the lookup, so entries of the set must be written in lower case
  // to be found.
  return hiddenVideoModelIds.has(
    String(value ?? '')
      .trim()
      .toLowerCase(),
  );
}

export function isHiddenVideoCapability(capability: unknown): boolean {
  return isHiddenVideoModelId(capabilityModelId(capability));
}
