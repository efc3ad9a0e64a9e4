import type { BusinessMode } from '../../core/base/business-mode.ts';
import {
  type FormParams,
  type FormValues,
  paramValue,
  productPromptModeFromParams,
} from '../../core/base/form-values.ts';
import type { Fields } from '../../core/base/read-first.ts';
import type { SliceSpec } from '../../core/base/stored-generation-task.ts';
import { productMainCollagePrompt } from '../../core/contracts/collage-prompts/product-main.ts';
import { imageModelDisplayName } from '../../core/contracts/image-models/catalogue.ts';
import { refuseUnless } from '../../core/contracts/refuse-unless.ts';
import { nanoRequestSizeForSlice } from '../../core/tasks/slicing/output-sizes.ts';
import { legacySliceSpec } from '../../core/tasks/slicing/slice-spec.ts';
import { brandRatioOptions, defaultResolution } from '../../forms/prompts/model-choices.ts';
import { combinedPromptFromValues, productMainPromptChunksFromValues } from '../../forms/prompts/prompt-chunks.ts';

/** The kinds of pictures that the service follows, the most important first. */
export const roles = ['product', 'model', 'scene'] as const;
export type MaterialRole = (typeof roles)[number];

export interface MainPictureRequest {
  clientRequestId: string;
  businessMode: BusinessMode;
  model: string;
  form: FormValues;
  /** Addresses of the uploaded pictures. */
  addresses: Record<MaterialRole, readonly string[]>;
  /** Of all chosen files, also of those that could not be uploaded. */
  fileNames: readonly string[];
}

/** How the mother picture is cut into four. */
export const sliceOf = (params: FormParams): SliceSpec => legacySliceSpec('product', params);

/** Templates may bring sizes that the model doesn't know. Asked before anything is uploaded. */
export function refuseUnknownSize(model: string, params: FormParams): void {
  const ratios = brandRatioOptions[model];
  if (!ratios) return;
  const name = imageModelDisplayName(model);
  refuseUnless(ratios.includes(sliceOf(params).tileRatio), `${name}不支持当前输出比例，请重新选择`);
  refuseUnless(['1K', '2K', '4K'].includes(tierOf(model, params)), `${name}不支持当前清晰度，请重新选择`);
}

const tierOf = (model: string, params: FormParams) => paramValue(params, '分辨率', defaultResolution(model));

/** One mother picture of four main pictures. The brand models get a tier, the 2.0 model the size of the whole grid. */
export function mainPictureRequest(request: MainPictureRequest): Fields {
  const { clientRequestId, businessMode, model, form, addresses, fileNames } = request;
  const { params } = form;
  const slice = sliceOf(params);
  const { rows, cols, tileRatio, displayOutputCount } = slice;
  const isBrand = model in brandRatioOptions;
  const size = isBrand ? tierOf(model, params) : nanoRequestSizeForSlice(slice, tileRatio, '4K');
  const prompt = promptOf(form, tileRatio, businessMode);
  return {
    model,
    business_mode: businessMode,
    workspace: 'product',
    output_count: 1,
    client_request_id: clientRequestId,
    prompt,
    user_requirements: prompt,
    urls: roles.flatMap((role) => addresses[role]),
    size,
    resolution: size,
    aspectRatio: tileRatio,
    params: {
      ...params,
      display_output_count: displayOutputCount,
      legacy_output_count: displayOutputCount,
      slice_rows: rows,
      slice_cols: cols,
      tile_ratio: tileRatio,
      single_output: false,
      client_result_flow: 'collage_then_client_slice',
      selected_model: model,
      selected_client_model: model,
      product_main_prompt_mode: productPromptModeFromParams(params),
      resolution: size,
      output_resolution: size,
      selected_files: fileNames,
      reference_priority: roles,
      reference_roles: addresses,
    },
  };
}

function promptOf(form: FormValues, outputRatio: string, businessMode: BusinessMode): string {
  const { params } = form;
  return productMainCollagePrompt({
    productHint: paramValue(params, '商品名称', paramValue(params, '商品类型')),
    sellingPoints: paramValue(params, '核心卖点'),
    outputRatio,
    businessMode,
    platform: paramValue(params, '目标平台'),
    promptMode: productPromptModeFromParams(params),
    manualPrompts: manualPromptsOf(form),
  });
}

function manualPromptsOf({ prompt, params }: FormValues): string[] {
  const mode = productPromptModeFromParams(params);
  if (mode === 'combined') return [combinedPromptFromValues(prompt, params)].filter(Boolean);
  const schemes = productMainPromptChunksFromValues(prompt, params);
  // Every tile takes the prompt of its place, so empty ones go out too.
  return mode === 'separate' ? Array.from({ length: 4 }, (_, index) => schemes[index] ?? '') : schemes;
}
