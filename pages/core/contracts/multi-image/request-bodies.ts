/*
 * Turns one set of multi-image form input into the request body that a given image model takes.
 * The 2.0 and 3.0 bodies share a wide base that repeats prompt, addresses and ratio under several
 * names and adds a `params` block. The 2.1, 2.5 and 3.1 bodies come from one strict builder, and
 * the 3.5 body is handed to the V2 builder for a quote. The wide bodies adjust a bad count
 * silently, while the strict ones and the 3.5 one throw a `Refusal` when the chosen ratio or tier
 * does not fit the model. Nothing is sent from here, and the input object is left unchanged.
 */
import type { BusinessMode } from '../../base/business-mode.ts';
import { serverBusinessMode } from '../../base/business-mode.ts';
import { isHttpUrl } from '../../base/http-url.ts';
import type { Fields } from '../../base/read-first.ts';
import { Refusal } from '../../base/refusal.ts';
import { buildGenerationV2Body, type GenerationV2Body } from '../generation-v2/request/canonical-body.ts';
import {
  type ImageModelOption,
  ombrix21ImageModelOption,
  ombrix25ImageModelOption,
  ombrix31ImageModelOption,
} from '../image-models/catalogue.ts';
import { validateImageModelSelection } from '../image-models/selection.ts';
import { refuseUnless } from '../refuse-unless.ts';
import { isWholeNumber } from '../whole-number.ts';
import { gptSizeForTierAndRatio } from './pixel-sizes.ts';

/** A reference image as the prompt names it. */
export interface MultiImageReference {
  id?: string;
  placeholder?: string;
  url?: string;
  fileName?: string;
  role?: string;
  label?: string;
  insertedToken?: string;
  /**
   * In the 3.5 body this wins over `image_id`, and either of them replaces the address.
   */
  asset_id?: string;
  image_id?: string;
}

export interface MultiImageRequestInput {
  businessMode: BusinessMode;
  /** Read by `multiImageRequestForFamily` only. */
  modelFamily?: string;
  /**
   * The 2.0 body sends it unchecked, the 3.0 body ignores it, and the other bodies validate it
   * against their model.
   */
  sizeTier: string;
  /**
   * Besides a ratio such as "3:4" this may be "auto", which the 3.0 body handles separately.
   */
  aspectRatio: string;
  /**
   * Clamped for 2.0, refused outside 1 to 10 for 2.1, 2.5 and 3.1, and ignored by 3.0 and 3.5,
   * which ask for one image.
   */
  outputCount: number;
  /** The prompt of the 2.0, 3.0 and 3.5 models. */
  userRequirements?: string;
  /** The prompt of the 2.1, 2.5 and 3.1 models. */
  prompt?: string;
  /** The uploaded reference images, in their order. */
  urls: readonly string[];
  imageRefs?: readonly MultiImageReference[];
  outputFormat?: string;
  clientRequestId: string;
}

/** A whole number from 1 to 10, whatever is given. */
export function clampImageCount(count: unknown): number {
  // `|| 1` catches both zero and NaN, so "abc" gives 1. Rounding comes before the limits: 2.5
  // gives 3, 0.4 rounds to 0 and is raised to 1, and 25 gives 10.
  return Math.min(Math.max(Math.round(Number(count) || 1), 1), 10);
}

/**
 * Uploaded addresses come first, then those found only in the references. The set keeps the first
 * of any duplicates, and the filter also drops references that have no address.
 */
export function multiImageReferenceUrls({ urls, imageRefs = [] }: MultiImageRequestInput): string[] {
  return [...new Set([...urls, ...imageRefs.map(({ url }) => url)].filter(isHttpUrl))];
}

function inputModeParams({ urls, imageRefs = [] }: MultiImageRequestInput): Fields {
  // The mode depends on the raw lists and not on the filtered addresses, so a reference known only
  // by an id still makes this an image-to-image request.
  if (urls.length === 0 && imageRefs.length === 0) {
    return { generation_mode: 'text_to_image', input_mode: 'text_to_image' };
  }
  // Two uploads without references give both counts as 2 and an empty placeholder list. Once
  // references exist, their own number is the reference count.
  return {
    generation_mode: 'image_to_image',
    input_mode: 'image_to_image',
    input_image_count: urls.length,
    reference_image_count: imageRefs.length || urls.length,
    reference_placeholders: imageRefs.map(({ label, placeholder }) => label || placeholder).filter(Boolean),
  };
}

/**
 * Reads `userRequirements` only, so a caller that fills just `prompt` gets an empty prompt here.
 * `urls` goes out as given, while the other address lists are filtered and free of duplicates.
 * `image_url` is undefined when no usable address is left.
 */
function baseBody(input: MultiImageRequestInput, workspace = 'multi_image'): Fields {
  const { aspectRatio, urls, imageRefs } = input;
  const prompt = (input.userRequirements ?? '').trim();
  const addresses = multiImageReferenceUrls(input);
  return {
    workspace,
    business_mode: input.businessMode,
    output_count: clampImageCount(input.outputCount),
    client_request_id: input.clientRequestId,
    prompt,
    prompt_text: prompt,
    user_requirements: prompt,
    urls,
    image_urls: addresses,
    images: addresses,
    reference_image_urls: addresses,
    image_url: addresses[0],
    image_refs: imageRefs,
    ratio: aspectRatio,
    aspect_ratio: aspectRatio,
    aspectRatio,
    format: input.outputFormat || 'JPEG',
  };
}

/** Ombrix3.0: always one image, and always of the 1K size, whichever tier was chosen. */
export function multiImageGptPosterRequest(input: MultiImageRequestInput): Fields {
  const { aspectRatio } = input;
  // "auto" is no ratio and would give an empty size, so the bare tier is sent instead. "3:4" gives
  // 768x1024 and "2:1" gives 1024x512; a ratio steeper than 3:1 gives ''.
  const size = aspectRatio === 'auto' ? '1K' : gptSizeForTierAndRatio('1K', aspectRatio);
  // The outer workspace and task type say poster, while the client, source and original fields in
  // `params` keep recording that the task came from the multi-image page.
  return {
    ...baseBody({ ...input, outputCount: 1 }, 'poster'),
    model: 'image_gpt',
    size,
    resolution: size,
    params: {
      task_type: 'poster',
      mode: 'poster',
      client_workspace: 'multi_image',
      source_workspace: 'multi_image',
      original_task_type: 'multi_image',
      original_mode: 'multi_image',
      ...inputModeParams(input),
      model_family: 'gpt',
      selected_model: 'image_gpt',
      selected_client_model: 'image_gpt',
      aspect_ratio: aspectRatio,
      ratio: aspectRatio,
      output_format: input.outputFormat || 'JPEG',
      client_result_flow: 'direct_multi_output',
      output_resolution: size,
      resolved_size: size,
      submit_size: size,
    },
  };
}

/** Ombrix2.0. */
export function multiImageNanoRequest(input: MultiImageRequestInput): Fields {
  // Size and ratio travel separately here: `size` holds the tier text, never pixels, so "auto"
  // needs no special case.
  const { aspectRatio, sizeTier } = input;
  return {
    ...baseBody(input),
    model: 'image_nanoBanana2',
    size: sizeTier,
    resolution: sizeTier,
    params: {
      task_type: 'multi_image',
      mode: 'multi_image',
      ...inputModeParams(input),
      model_family: 'nano',
      selected_model: 'image_nanoBanana2',
      selected_client_model: 'image_nanoBanana2',
      size_tier: sizeTier,
      aspect_ratio: aspectRatio,
      ratio: aspectRatio,
      output_format: input.outputFormat || 'JPEG',
      client_result_flow: 'direct_multi_output',
      output_resolution: sizeTier,
    },
  };
}

export function multiImageRequestForFamily(input: MultiImageRequestInput): Fields {
  // This must stay ahead of the general check below, which would also refuse this family but with
  // the less specific message. A missing family passes here and is refused there.
  refuseUnless(input.modelFamily !== 'gpt25', 'Ombrix3.5 仅允许在服务端能力和报价确认后使用 V2 提交');
  if (input.modelFamily === 'gpt') return multiImageGptPosterRequest(input);
  refuseUnless(input.modelFamily === 'nano', '请选择支持的图片模型');
  return multiImageNanoRequest(input);
}

/** Ombrix3.5: one image on the newer road. */
export function multiImageGpt25QuoteRequest(input: MultiImageRequestInput): GenerationV2Body {
  const { businessMode, aspectRatio, sizeTier, urls, imageRefs = [] } = input;
  const selection = validateImageModelSelection('image_gpt_2_5', { ratio: aspectRatio, resolution: sizeTier });
  if (!selection.ok) throw new Refusal(selection.error);
  // References replace the plain uploads entirely when there is at least one; the two lists are
  // not merged.
  const references = imageRefs.length > 0 ? imageRefs : urls.map((url): MultiImageReference => ({ url }));
  const body = {
    model: 'image_gpt_2_5',
    business_mode: serverBusinessMode(businessMode),
    workspace: 'poster',
    client_request_id: input.clientRequestId,
    prompt: (input.userRequirements ?? '').trim(),
    output_count: 1,
    aspect_ratio: selection.ratio,
    aspectRatio: selection.aspectRatio,
    resolution: selection.resolution,
    image_refs: references.map(({ asset_id, image_id, url = '' }) => {
      // `||` lets an empty `asset_id` fall through to `image_id`. Only when both are empty does
      // the address go out, as '' if that is missing too.
      const asset = asset_id || image_id;
      return { role: 'reference_image', ...(asset ? { asset_id: asset } : { url }) };
    }),
  };
  return buildGenerationV2Body(body, 'quote');
}

/** The 2.1, 2.5 and 3.1 models take these nine fields and nothing else. */
function brandRequest({ id, label }: ImageModelOption, input: MultiImageRequestInput): Fields {
  const { outputCount, urls } = input;
  // Checks run in a fixed order, so the customer sees the first failure only: ratio and tier, then
  // prompt, then count, then addresses.
  const selection = validateImageModelSelection(id, { ratio: input.aspectRatio, resolution: input.sizeTier });
  if (!selection.ok) throw new Refusal(selection.error);
  const prompt = (input.prompt ?? '').trim();
  refuseUnless(prompt !== '', `${label} 需要填写提示词`);
  // Unlike the wide bodies, nothing is clamped: 0, 11 or 2.5 ends in a refusal.
  refuseUnless(isWholeNumber(outputCount, 1, 10), `${label} 每次只支持生成 1–10 张图片`);
  refuseUnless(
    urls.every((url) => /^https:\/\/[^/?#]/i.test(url)),
    `${label} 参考图需要 HTTPS 链接`,
  );
  // `size` and `aspectRatio` take the values that the validation returned, not the raw input.
  // `imageRefs` is not read, so pictures must be in `urls` to be sent.
  return {
    model: id,
    business_mode: input.businessMode,
    workspace: 'multi_image',
    output_count: outputCount,
    client_request_id: input.clientRequestId,
    prompt,
    urls,
    size: selection.resolution,
    aspectRatio: selection.ratio,
  };
}

/**
 * The three builders from here on differ only in the model option, which supplies the id to
 * validate against and the label that opens the refusal texts.
 */
export const ombrix21MultiImageRequest = (input: MultiImageRequestInput) =>
  brandRequest(ombrix21ImageModelOption, input);

export const multiImageOmbrix25Request = (input: MultiImageRequestInput) =>
  brandRequest(ombrix25ImageModelOption, input);

export const ombrix31MultiImageRequest = (input: MultiImageRequestInput) =>
  brandRequest(ombrix31ImageModelOption, input);
