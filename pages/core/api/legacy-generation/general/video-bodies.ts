/*
 * Builds what a video request sends, in three ways. pictureVideoBody gathers the pictures into one
 * list of addresses, and describedVideoBody passes the page's fields on under their own names.
 * Both are whole bodies and set workspace and request id themselves, whereas videoFields returns
 * additions to be merged into the shared fields.
 */
import { httpUrlList } from '../../../base/http-url.ts';
import type { Fields } from '../../../base/read-first.ts';
import { finiteNumberOr } from '../../../base/reply-readers.ts';
import { stripForbiddenRequestKeys } from '../../../contracts/request-rules/forbidden-keys.ts';
import { withoutKeys } from '../../../contracts/walk-request.ts';
import { firstGiven, givenFields, isGiven } from '../request-fields.ts';
import type { GeneralRequest } from './classify.ts';

/**
 * Read by both bodies for capability driven videos; a frame field that is missing here reaches
 * neither of them.
 */
const frameNames = [
  'last_frame_url',
  'last_frame',
  'lastFrameUrl',
  'first_frame',
  'first_frame_image',
  'first_frame_url',
  'first_frame_asset',
  'first_frame_asset_id',
  'first_frame_image_id',
  'first_frame_id',
  'firstFrame',
  'firstFrameImage',
  'firstFrameUrl',
  'firstFrameAssetId',
  'firstFrameImageId',
  'image_url',
];

/** For models that the service describes and that take pictures alone. */
export function pictureVideoBody(request: GeneralRequest): Fields {
  const { source, imageRefs } = request;
  // Only the values are kept, so first and last frames end up as ordinary pictures in the list.
  const frames = Object.values(givenFields(source, frameNames));
  const material = [source.urls, source.image_urls, source.images, imageRefs.map(({ url }) => url), frames];
  // The Set drops repeats and keeps the first place of each address: a, b, a becomes a, b.
  const addresses = new Set(material.flatMap(httpUrlList));
  // Just a real boolean is sent on. False is kept, while the text 'true' is left out.
  const { watermark } = request.parameters;
  return {
    model_id: request.model,
    business_mode: request.businessMode,
    workspace: 'video',
    output_count: 1,
    client_request_id: source.client_request_id,
    prompt: request.prompt || undefined,
    duration: firstGiven(source.duration),
    aspect_ratio: firstGiven(source.aspect_ratio, source.aspectRatio),
    resolution: firstGiven(source.resolution),
    image_urls: addresses.size > 0 ? [...addresses] : undefined,
    watermark: typeof watermark === 'boolean' ? watermark : undefined,
  };
}

/** For models that the service describes: the page's fields as they are. */
export function describedVideoBody(request: GeneralRequest): Fields {
  const { source, prompt, imageRefs } = request;
  // capability_driven has already chosen this path in classifyRequest and goes no further.
  const parameters = withoutKeys(stripForbiddenRequestKeys(request.parameters), ['capability_driven']);
  // An empty list counts as not given, so urls: [] is not copied into the body.
  const filledList = (name: string) => Array.isArray(source[name]) && source[name].length > 0;
  // The model goes out under the field that the page used, with model_id first if both are given.
  return {
    [isGiven(source.model_id) ? 'model_id' : 'model']: request.model,
    business_mode: request.businessMode,
    workspace: 'video',
    output_count: request.count,
    client_request_id: source.client_request_id,
    prompt: prompt || undefined,
    prompt_text: firstGiven(source.prompt_text, prompt),
    user_requirements: request.requirements || undefined,
    ...givenFields(source, ['urls', 'image_urls', 'images'].filter(filledList)),
    image_refs: imageRefs.length > 0 ? imageRefs : undefined,
    ...givenFields(source, frameNames),
    ...givenFields(source, ['duration', 'aspect_ratio', 'aspectRatio', 'ratio', 'resolution']),
    params: Object.keys(parameters).length > 0 ? parameters : undefined,
  };
}

/** What other video requests add to the fields that all requests have. */
export function videoFields({ source }: GeneralRequest): Fields {
  // The first list given serves as both image_urls and images, so a differing images list beside
  // image_urls is not sent.
  const images = firstGiven(source.image_urls, source.images, source.urls, []);
  // A value that is no list still goes out as images but yields no frames.
  const frames = Array.isArray(images) ? images : [];
  // Frames that the page does not name come from the list: [a, b, c] gives a as first and c as
  // last, while [a] gives a first frame and no last one.
  const firstFrame = firstGiven(source.firstFrameUrl, frames[0]);
  // The raw duration is its own fallback, so a text such as 'auto' passes through, while 0 or an
  // empty text becomes undefined.
  return {
    duration: finiteNumberOr(source.duration, source.duration) || undefined,
    ...givenFields(source, ['aspect_ratio', 'aspectRatio', 'resolution']),
    image_urls: images,
    images,
    ...(isGiven(firstFrame) && { image_url: firstGiven(source.image_url, firstFrame), firstFrameUrl: firstFrame }),
    lastFrameUrl: firstGiven(source.lastFrameUrl, frames.length > 1 ? frames.at(-1) : undefined),
    urls: source.urls,
  };
}
