/*
 * Reads picture references out of loosely shaped requests. One function rebuilds each reference
 * under fixed field names and drops the unusable ones; the other gathers the addresses from the
 * request's lists and from the references into one list.
 */
import { httpUrlList } from '../../base/http-url.ts';
import { type Fields, isRecord, readFirstText } from '../../base/read-first.ts';

/** An uploaded picture that a prompt names by its placeholder. */
export interface InlineImageReference {
  placeholder: string;
  id?: string;
  url?: string;
  fileName?: string;
  label?: string;
  insertedToken?: string;
  asset_id?: string;
  image_id?: string;
  role: string;
}

/**
 * Anything but a list gives an empty result, and elements that are no objects are skipped without
 * an error.
 */
export function normalizeImageRefsForSubmit(list: unknown): InlineImageReference[] {
  return Array.isArray(list) ? list.filter(isRecord).flatMap((element) => inlineReference(element) ?? []) : [];
}

function inlineReference(element: Fields): InlineImageReference | undefined {
  const read = (...keys: string[]) => readFirstText(element, keys);
  // Label and placeholder stand in for each other: an element with only one of them ends up with
  // the same text in both.
  const label = read('label', 'placeholder');
  const placeholder = read('placeholder') || label;
  const [id, url, fileName] = [read('id'), read('url', 'image_url', 'imageUrl'), read('fileName', 'file_name')];
  const [assetId, imageId] = [read('asset_id', 'assetId'), read('image_id', 'imageId')];
  const insertedToken = read('insertedToken', 'inserted_token');
  const role = read('role');
  // Only one identity is needed, sought in this order. An element whose identity is a file: or
  // data: address is dropped, as is one without placeholder or role.
  const identity = assetId || imageId || url;
  if (!placeholder || !role || !identity || /^(?:file|data):/i.test(identity)) return undefined;
  return {
    placeholder,
    ...(id && { id }),
    ...(url && { url }),
    ...(fileName && { fileName }),
    ...(label && { label }),
    ...(insertedToken && { insertedToken }),
    ...(assetId && { asset_id: assetId }),
    ...(imageId && { image_id: imageId }),
    role,
  };
}

/** Every address under which a request names a picture, once, in the order of the fields. */
export function requestReferenceUrls(request: Fields, imageRefs: readonly { url?: string }[]): string[] {
  const lists = [request.urls, request.image_urls, request.images, request.reference_image_urls];
  // Addresses from the references come last, and a duplicate keeps its earliest place.
  return [...new Set([...lists.flatMap(httpUrlList), ...httpUrlList(imageRefs.map(({ url }) => url))])];
}
