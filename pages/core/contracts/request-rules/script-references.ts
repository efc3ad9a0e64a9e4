/*
 * Reduces references to the few fields that a script request may carry: placeholder, ids and role.
 * Images and videos share one filter and differ only in their allowed roles and in the name of the
 * media id. Entries that fail are left out silently, so the result can be shorter than the input.
 */
import { type Fields, inBothSpellings, readFirstText } from '../../base/read-first.ts';
import { isPlainRequestObject } from '../walk-request.ts';
import { holdsAnyKey } from './forbidden-keys.ts';

/** Addresses, files and routing: scripts are written about uploaded material, named by the service's ids alone. */
export const scriptRefForbiddenKeys = inBothSpellings(
  'url',
  'image_url',
  'video_url',
  'file',
  'file_path',
  'local_path',
  'base64',
  'data',
  'model',
  'model_name',
  'model_key',
  'provider',
  'channel',
  'upstream',
  'upstream_url',
  'upstream_key',
);

const scriptImageRoles = [
  'product_image',
  'model_reference',
  'scene_reference',
  'style_reference',
  'first_frame',
  'action_reference',
  'replace_target',
  'replace_source',
];

const scriptVideoRoles = ['reference_video', 'model_video', 'product_demo_video', 'scene_video', 'competitor_video'];

const assetIdKeys = ['asset_id', 'assetId'];

export function scriptImageRefs(list: unknown): Fields[] {
  return scriptRefs(list, scriptImageRoles, 'image_id', 'imageId');
}

export function scriptVideoRefs(list: unknown): Fields[] {
  return scriptRefs(list, scriptVideoRoles, 'video_id', 'videoId');
}

/**
 * The first of the two media keys is also the name written to the result, so the snake_case
 * spelling must come first.
 */
function scriptRefs(list: unknown, roles: readonly string[], ...mediaIdKeys: [string, string]): Fields[] {
  if (!Array.isArray(list)) return [];
  return list.filter(isPlainRequestObject).flatMap((reference) => {
    const role = readFirstText(reference, ['role']);
    const placeholder = readFirstText(reference, ['placeholder']);
    const assetId = readFirstText(reference, assetIdKeys);
    const mediaId = readFirstText(reference, mediaIdKeys);
    const isUsable =
      !holdsAnyKey(reference, scriptRefForbiddenKeys) &&
      roles.includes(role) &&
      (assetId || mediaId) &&
      ![assetId, mediaId].some((id) => /^(?:https?|file|data):/i.test(id));
    if (!isUsable) return [];
    // An empty text spreads to nothing, so missing ids leave no key behind.
    return {
      ...(placeholder && { placeholder }),
      ...(assetId && { asset_id: assetId }),
      ...(mediaId && { [mediaIdKeys[0]]: mediaId }),
      role,
    };
  });
}
