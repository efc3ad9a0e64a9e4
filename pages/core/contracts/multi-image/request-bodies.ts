import type { BusinessMode } from '../../base/business-mode.ts';
import { serverBusinessMode } from '../../base/business-mode.ts';
import type { Fields } from '../../base/read-first.ts';
import { isWebAddress } from '../../base/result-addresses.ts';
import { buildGenerationV2Body, type GenerationV2Body } from '../generation-v2/request/canonical-body.ts';
import { isWholeNumber } from '../generation-v2/request/fields.ts';
import { ombrix21ImageModelOption, ombrix25ImageModelOption, ratiosByModel } from '../image-models/catalogue.ts';
import { resolutionTiers } from '../image-models/pixel-sizes.ts';
import { validateImageModelSelection } from '../image-models/selection.ts';
import { refuseUnless } from '../refuse-unless.ts';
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
  asset_id?: string;
  image_id?: string;
}

export interface MultiImageRequestInput {
  businessMode: BusinessMode;
  /** Read by `multiImageRequestForFamily` only. */
  modelFamily?: string;
  sizeTier: string;
  aspectRatio: string;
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

export const ombrix21ModelId = ombrix21ImageModelOption.id;
export const ombrix25ModelId = ombrix25ImageModelOption.id;
export const ombrix25ModelOption = ombrix25ImageModelOption;
export const ombrix25ResolutionOptions = resolutionTiers.map((tier) => ({ value: tier, label: tier }));
export const ombrix25RatioChoices = ratiosByModel[ombrix25ModelId];

/** A whole number from 1 to 10, whatever is given. */
export function clampImageCount(count: unknown): number {
  return Math.min(Math.max(Math.round(Number(count) || 1), 1), 10);
}

export function multiImageReferenceUrls({ urls, imageRefs = [] }: MultiImageRequestInput): string[] {
  return [...new Set([...urls, ...imageRefs.map(({ url }) => url)].filter(isWebAddress))];
}

export type Ombrix25Selection =
  | { ok: true; model: typeof ombrix25ModelId; ratio: string; resolution: string }
  | { ok: false; error: string };

export function validateOmbrix25Selection(ratio: string, tier: string): Ombrix25Selection {
  if (!ombrix25ResolutionOptions.some(({ value }) => value === tier)) {
    return { ok: false, error: '当前模型不支持所选分辨率，请重新选择' };
  }
  if (!ombrix25RatioChoices.includes(ratio)) return { ok: false, error: '当前分辨率不支持所选图片比例，请重新选择' };
  return { ok: true, model: ombrix25ModelId, ratio, resolution: tier };
}

function inputModeParams({ urls, imageRefs = [] }: MultiImageRequestInput): Fields {
  if (urls.length === 0 && imageRefs.length === 0) {
    return { generation_mode: 'text_to_image', input_mode: 'text_to_image' };
  }
  return {
    generation_mode: 'image_to_image',
    input_mode: 'image_to_image',
    input_image_count: urls.length,
    reference_image_count: imageRefs.length || urls.length,
    reference_placeholders: imageRefs.map(({ label, placeholder }) => label || placeholder).filter(Boolean),
  };
}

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
  const size = aspectRatio === 'auto' ? '1K' : gptSizeForTierAndRatio('1K', aspectRatio);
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
  refuseUnless(input.modelFamily !== 'gpt25', 'Ombrix3.5 仅允许在服务端能力和报价确认后使用 V2 提交');
  if (input.modelFamily === 'gpt') return multiImageGptPosterRequest(input);
  refuseUnless(input.modelFamily === 'nano', '请选择支持的图片模型');
  return multiImageNanoRequest(input);
}

/** Ombrix3.5: one image on the newer route. */
export function multiImageGpt25QuoteRequest(input: MultiImageRequestInput): GenerationV2Body {
  const { businessMode, aspectRatio, sizeTier, urls, imageRefs = [] } = input;
  const selection = validateImageModelSelection('image_gpt_2_5', { ratio: aspectRatio, resolution: sizeTier });
  if (!selection.ok) throw new Error(selection.error);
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
      const asset = asset_id || image_id;
      return { role: 'reference_image', ...(asset ? { asset_id: asset } : { url }) };
    }),
  };
  return buildGenerationV2Body(body, 'quote');
}

/** The body of the 2.1, 2.5 and 3.1 models: these nine fields and nothing else. */
function brandBody(model: string, input: MultiImageRequestInput): Fields {
  return {
    model,
    business_mode: input.businessMode,
    workspace: 'multi_image',
    output_count: input.outputCount,
    client_request_id: input.clientRequestId,
    prompt: (input.prompt ?? '').trim(),
    urls: input.urls,
    size: input.sizeTier,
    aspectRatio: input.aspectRatio,
  };
}

function checkedBrandBody(model: string, label: string, input: MultiImageRequestInput): Fields {
  refuseUnless((input.prompt ?? '').trim() !== '', `${label} 需要填写提示词`);
  refuseUnless(isWholeNumber(input.outputCount, 1, 10), `${label} 每次只支持生成 1–10 张图片`);
  const areSecure = input.urls.every((url) => /^https:\/\/[^/?#]/i.test(url));
  refuseUnless(areSecure, `${label} 参考图需要 HTTPS 链接`);
  return brandBody(model, input);
}

export function multiImageOmbrix25Request(input: MultiImageRequestInput): Fields {
  const selection = validateOmbrix25Selection(input.aspectRatio, input.sizeTier);
  if (!selection.ok) throw new Error(selection.error);
  return checkedBrandBody(ombrix25ModelId, 'Ombrix2.5', input);
}

export function ombrix21MultiImageRequest(input: MultiImageRequestInput): Fields {
  const choice = { ratio: input.aspectRatio, resolution: input.sizeTier };
  const selection = validateImageModelSelection(ombrix21ModelId, choice);
  if (!selection.ok) throw new Error(selection.error);
  return checkedBrandBody(ombrix21ModelId, 'Ombrix2.1', input);
}

/** The caller has checked ratio, tier and prompt. */
export const ombrix31MultiImageRequest = (input: MultiImageRequestInput): Fields => brandBody('image_ombrix3_1', input);
