/*
 * Reduces the pictures of a set, and the mentions of them, to records with fixed field names. Both
 * lists pass through the same filter for plain objects without forbidden keys; whatever fails is
 * left out without an error. Mentions are then matched to the cleaned pictures by token, so the
 * pictures have to be read first.
 */
import { isHttpUrl } from '../../base/http-url.ts';
import { type Fields, readFirstText } from '../../base/read-first.ts';
import { isAssetImageToken } from '../image-token.ts';
import { forbiddenRequestKeys, holdsAnyKey } from '../request-rules/forbidden-keys.ts';
import { isPlainRequestObject } from '../walk-request.ts';
import { isLocalOrDataPath } from '../web-address.ts';

/** An uploaded picture, which the prompts of the set name by its token. */
export interface EcommerceSetAsset {
  token: string;
  asset_id?: string;
  image_id?: string;
  url: string;
  role: string;
  preview_url: string;
}

export interface EcommerceSetMention extends EcommerceSetAsset {
  label: string;
}

/**
 * `token` is taken off the forbidden keys because here it holds the picture's name in the prompts;
 * with it on the list, every picture would be dropped.
 */
const forbiddenKeys = [...forbiddenRequestKeys].filter((key) => key !== 'token');

/** Pictures that aren't uploaded yet, or that name anything on this machine, are left out. */
export function ecommerceSetAssets(list: unknown): EcommerceSetAsset[] {
  return cleanRecords(list).flatMap((element) => setAsset(element) ?? []);
}

function setAsset(element: Fields): EcommerceSetAsset | undefined {
  const read = (...keys: string[]) => readFirstText(element, keys);
  const token = read('token');
  const assetId = read('asset_id', 'assetId', 'id');
  const imageId = read('image_id', 'imageId');
  const url = read('url', 'asset_url', 'assetUrl');
  // Without a preview the picture itself serves as one. A preview that is given but isn't a web
  // address still rules the picture out below.
  const previewUrl = read('preview_url', 'previewUrl', 'thumbnail_url', 'thumbnailUrl') || url;
  const role = read('role');
  // One of the two ids is enough, but neither may be a local path, even when the other is fine.
  const isUploaded =
    (assetId || imageId) && ![assetId, imageId].some(isLocalOrDataPath) && isHttpUrl(url) && isHttpUrl(previewUrl);
  if (!isAssetImageToken(token) || !isUploaded || !role) return undefined;
  return {
    token,
    ...(assetId && { asset_id: assetId }),
    ...(imageId && { image_id: imageId }),
    url,
    role,
    preview_url: previewUrl,
  };
}

/** The pictures that the notes name, as far as they are among the assets. */
export function ecommerceSetMentions(list: unknown, assets: readonly EcommerceSetAsset[]): EcommerceSetMention[] {
  return cleanRecords(list).flatMap((element) => {
    // Takes the first asset with this token. Repeated mentions each give an entry of their own.
    const asset = assets.find(({ token }) => token === readFirstText(element, ['token']));
    if (!asset) return [];
    const { token, ...fields } = asset;
    return { token, label: readFirstText(element, ['label']) || token.slice(1), ...fields };
  });
}

/**
 * Drops the whole element when it holds a forbidden key, instead of removing just that key.
 */
function cleanRecords(list: unknown): Fields[] {
  if (!Array.isArray(list)) return [];
  return list.filter(isPlainRequestObject).filter((element) => !holdsAnyKey(element, forbiddenKeys));
}
