/*
 * Assembles a body in stages: classifyRequest reads the request, shapeTexts rewrites its texts,
 * and then shared fields and those of the kind are merged. Capability driven videos leave after
 * the first stage, with the page's texts unshaped and a complete body of their own. Both paths end
 * in stripForbiddenRequestKeys.
 */
import type { Fields } from '../../../base/read-first.ts';
import { stripForbiddenRequestKeys } from '../../../contracts/request-rules/forbidden-keys.ts';
import { firstGiven } from '../request-fields.ts';
import type { LegacySubmission } from '../submission.ts';
import { classifyRequest, type GeneralRequest, isBuyerShowCollage, isProductMainCollage } from './classify.ts';
import { gptImageFields, multiImageFields, otherImageFields, skuImageFields } from './image-bodies.ts';
import { sentParameters, withPosterOrigin } from './parameters.ts';
import { shapeTexts } from './prompt.ts';
import { describedVideoBody, pictureVideoBody, videoFields } from './video-bodies.ts';

/** Videos, and the images of all models without a strict body of their own. */
export function generalSubmission(source: Fields): LegacySubmission {
  const request = classifyRequest(source);
  if (request.isCapabilityDriven) {
    // Only the literal true selects the body of pictures; the text 'true' leads to
    // describedVideoBody.
    const body = source.client_no_video_input_spec === true ? pictureVideoBody(request) : describedVideoBody(request);
    return { route: 'submit', body: stripForbiddenRequestKeys(body) };
  }
  const shaped = { ...request, ...shapeTexts(request) };
  // Fields of the kind come last and win. An SKU image, for example, replaces the shared workspace
  // with 'image' and the shared params with its own.
  return {
    route: 'submit',
    body: stripForbiddenRequestKeys({ ...sharedFields(shaped), ...fieldsOfKind(shaped) }),
  };
}

function sharedFields(request: GeneralRequest): Fields {
  const { source, imageRefs, isPosterVariant } = request;
  const workspace = isPosterVariant ? 'poster' : request.workspace;
  // A collage is one image however many tiles it has, so a count of 6 still goes out as 1.
  const isCollage = isProductMainCollage(request) || isBuyerShowCollage(request);
  // The origin is added after sentParameters, which may return an empty object; the other way
  // round it could be lost.
  const parameters = isPosterVariant ? withPosterOrigin(sentParameters(request)) : sentParameters(request);
  return {
    business_mode: request.businessMode,
    workspace: workspace || undefined,
    output_count: isCollage ? 1 : request.count,
    client_request_id: source.client_request_id,
    prompt: request.prompt || undefined,
    prompt_text: firstGiven(source.prompt_text),
    image_refs: imageRefs.length > 0 && workspace !== 'multi_image' ? imageRefs : undefined,
    user_requirements: request.requirements || undefined,
    model: request.model || undefined,
    params: Object.keys(parameters).length > 0 ? parameters : undefined,
  };
}

function fieldsOfKind(request: GeneralRequest): Fields {
  // The order matters: the task type stands above the workspace, and a poster variant must slip
  // past the multi_image test to reach gptImageFields.
  if (request.taskType === 'sku_image') return skuImageFields(request);
  if (request.workspace === 'multi_image' && !request.isPosterVariant) return multiImageFields(request);
  if (request.isVideo) return videoFields(request);
  return request.isGpt ? gptImageFields(request) : otherImageFields(request);
}
