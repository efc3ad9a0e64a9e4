/*
 * Builds the body of a request for help with writing, from a request already stripped of forbidden
 * keys and the material lists passed beside it. Ideas given under older names are gathered into
 * one list, and the four material lists into one `assets` list. Each element is rebuilt from known
 * fields, so unknown ones do not get through. Optional parts are left out when empty and not sent
 * as blanks.
 */
import { requestFlag } from '../../base/flags.ts';
import { isHttpUrl } from '../../base/http-url.ts';
import { type Fields, readFirstText } from '../../base/read-first.ts';
import { recordOrEmpty, scalarText } from '../../base/reply-readers.ts';
import { isPlainRequestObject, withoutKeys } from '../walk-request.ts';
import { isLocalOrDataPath } from '../web-address.ts';
import { forbiddenRequestKeys, holdsAnyKey } from './forbidden-keys.ts';
import { scriptRefForbiddenKeys } from './script-references.ts';

/** Uploaded material about which texts are written. Elements that name anything else are left out. */
export function helpWriteAssets(list: unknown): Fields[] {
  // Anything but a list counts as no material, so callers may pass fields that were never set.
  return Array.isArray(list)
    ? list.filter(isPlainRequestObject).flatMap<Fields>((element) => asset(element) ?? [])
    : [];
}

function asset(element: Fields): Fields | undefined {
  const read = (...keys: string[]) => readFirstText(element, keys);
  const role = read('role');
  const ids = {
    asset_id: read('asset_id', 'assetId'),
    image_id: read('image_id', 'imageId'),
    video_id: read('video_id', 'videoId'),
    audio_id: read('audio_id', 'audioId'),
  };
  const address = read('asset_url', 'assetUrl');
  // One forbidden key, a missing role or a local or data path drops the whole element, not just
  // the field. An `asset_id` holding a web address is refused too, since addresses belong in
  // `asset_url`.
  if (
    holdsAnyKey(element, forbiddenRequestKeys) ||
    holdsAnyKey(element, scriptRefForbiddenKeys) ||
    !role ||
    [...Object.values(ids), address].some(isLocalOrDataPath) ||
    /^https?:/i.test(ids.asset_id)
  ) {
    return undefined;
  }
  // An address that is not http is blanked here, so it vanishes from the result. The element still
  // survives if one of its ids is filled.
  const names = filledTexts({ ...ids, asset_url: isHttpUrl(address) ? address : '' });
  if (Object.keys(names).length === 0) return undefined;
  // The first spelling that is not null wins. `Number.isFinite` converts nothing, so the text "12"
  // is left out while the number 0 is kept.
  const duration = element.duration_seconds ?? element.durationSeconds ?? element.duration;
  return {
    role,
    ...filledTexts({ placeholder: read('placeholder') }),
    ...names,
    ...filledTexts({
      asset_type: read('asset_type', 'assetType', 'type', 'kind'),
      display_name: read('display_name', 'displayName', 'fileName', 'file_name'),
      mime_type: read('mime_type', 'mimeType'),
    }),
    ...(Number.isFinite(duration) && { duration_seconds: duration }),
  };
}

function filledTexts(texts: Record<string, string>): Fields {
  return Object.fromEntries(Object.entries(texts).filter(([, text]) => text !== ''));
}

/** The ideas as a list; a request with a single text has one. */
function textIdeasList(textRequirement: unknown, text: unknown, textIdeas: unknown): string[] {
  // A list wins even when it is empty, so [] yields no ideas although `text` may be filled.
  // Without a list, `text_requirement` comes before `text`, and blank entries are dropped.
  const ideas = Array.isArray(textIdeas) ? textIdeas : [scalarText(textRequirement) || text];
  return ideas.map(scalarText).filter(Boolean);
}

interface HelpWriteMaterial {
  assets?: unknown;
  imageRefs?: unknown;
  videoRefs?: unknown;
  audioRefs?: unknown;
}

/** The request has lost its forbidden keys and its lists of material, which are handed over beside it. */
export function buildHelpWriteBody(request: Fields, material: HelpWriteMaterial): Fields {
  // Kept for the two flags below, which fall back to it, because `options` itself is removed from
  // the body.
  const options = recordOrEmpty(request.options);
  const ideas = textIdeasList(request.text_requirement, request.text, request.text_ideas);
  const { assets, imageRefs, videoRefs, audioRefs } = material;
  // The order is fixed: general assets, images, videos, audio. An element present in two lists
  // appears twice.
  const usable = [assets, imageRefs, videoRefs, audioRefs].flatMap(helpWriteAssets);
  // The old fields are removed first and the cleaned values added after, so `need_video_breakdown`
  // and `need_audio_analysis` appear only when true. `??` falls back to the options only on null
  // or undefined, so an explicit false in the request is not overruled.
  return {
    ...withoutKeys(request, [
      'text_requirement',
      'text_ideas',
      'text',
      'options',
      'need_video_breakdown',
      'need_audio_analysis',
    ]),
    ...(ideas.length > 0 && { text_ideas: ideas }),
    ...(usable.length > 0 && { assets: usable }),
    ...(requestFlag(request.need_video_breakdown ?? options.analyze_reference_video, false) && {
      need_video_breakdown: true,
    }),
    ...(requestFlag(request.need_audio_analysis ?? options.analyze_audio, false) && { need_audio_analysis: true }),
  };
}
