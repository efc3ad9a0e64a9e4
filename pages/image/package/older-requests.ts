/*
 * Turns the options of a package into the paid requests of the older models, without sending them.
 * Main and detail pictures are ordered as one sheet that is cut afterwards, the white picture is a
 * single one, and packs have one request for each size. Each request brings its id, the body, the
 * name of the API method that takes it and how its files are saved. The id is made once and put
 * into both request and body, so that the stored task and the service speak of the same order.
 */
import type { BusinessMode } from '../../core/base/business-mode.ts';
import type { Fields } from '../../core/base/read-first.ts';
import type { SaveAs, SliceSpec } from '../../core/base/stored-generation-task.ts';
import { refuseUnless } from '../../core/contracts/refuse-unless.ts';
import { gptRequestSizeForSlice, whiteFactoryOutputSize } from '../../core/tasks/slicing/output-sizes.ts';
import { legacySliceSpec } from '../../core/tasks/slicing/slice-spec.ts';
import { skuDefaultResolution } from '../sku/sku-choices.ts';
import { buildSkuImageRequest, type SkuImageAddresses } from '../sku/sku-request.ts';
import { detailManualPrompts, effectiveSkuSizes, type PackageOptions, withSentWords } from './package-options.ts';
import { detailPrompt, mainPrompt, productHint, whitePrompt } from './package-prompts.ts';
import type { PackageStep } from './package-steps.ts';

/** A paid request of the older models. */
export interface OlderRequest {
  /**
   * The same value stands in the body as the client's request id.
   */
  id: string;
  model: string;
  /** How its pictures become files. */
  saveAs: SaveAs;
  /**
   * Name of a method of the API client; the sender looks it up by this name, so a new value needs
   * a method there.
   */
  submit: 'submitGeneration' | 'submitDetailGeneration' | 'submitWhiteBgGpt';
  body: Fields;
}

export interface OlderRequestInputs {
  options: PackageOptions;
  businessMode: BusinessMode;
  productName: string;
  addresses: SkuImageAddresses;
  /** Makes the id of a request from its name. */
  newId: (name: string) => string;
}

/** The requests of a step: one, but for the packs, which have one for each size. */
export function olderRequestsOfStep(step: PackageStep, inputs: OlderRequestInputs): OlderRequest[] {
  // What is none of the first three falls through to the packs, so a new step would need its own
  // line here.
  if (step === 'main_images') return [mainRequest(inputs)];
  if (step === 'white_bg') return [whiteRequest(inputs)];
  return step === 'detail_images' ? [detailRequest(inputs)] : skuRequests(inputs);
}

function mainRequest({ options, businessMode, productName, addresses, newId }: OlderRequestInputs): OlderRequest {
  const id = newId('main');
  const model = options.models.main_images;
  const modes = { auto: 'AI智能匹配', combined: '综合填写', separate: '分开控制' };
  const words = withSentWords(options);
  // Used twice: the slice is worked out from these values, and they go into the params of the
  // body. Changing a key here touches both.
  const values = {
    提示词模式: modes[options.mainPromptMode],
    商品名称: productHint(words.mainProductHint, productName),
    核心卖点: words.mainSellingPoints.trim(),
    综合提示词: words.mainCombinedPrompt,
    ...Object.fromEntries(words.mainSchemePrompts.map((prompt, index) => [`主图方案${index + 1}提示词`, prompt])),
    输出比例: options.ratios.main_images,
  };
  // Needs the ratio among the values, so it comes after them. The same slice then decides the
  // request size, the body and the cutting, which must agree or the cuts would miss the tiles.
  const slice = legacySliceSpec('product', values);
  // Only image_gpt gets a size worked out from the slice; other models are asked for 4K.
  const size = model === 'image_gpt' ? gptRequestSizeForSlice(slice, slice.tileRatio) : '4K';
  const prompt = mainPrompt(options, productName, businessMode);
  return {
    id,
    model,
    saveAs: { baseName: `${businessMode}_package_main`, slice },
    submit: 'submitGeneration',
    body: collageBody({ model, businessMode, workspace: 'product', id, slice, size, prompt, values, addresses }),
  };
}

function whiteRequest({ options, businessMode, productName, addresses, newId }: OlderRequestInputs): OlderRequest {
  const id = newId('white');
  const model = options.models.white_bg;
  const urls = [addresses.productImageUrl];
  const shared = { model, business_mode: businessMode, output_count: 1, client_request_id: id, urls };
  // No slice: the picture is saved whole, and its task counts one output.
  const request = { id, model, saveAs: { baseName: `${businessMode}_package_white` } };
  // The two kinds of models have different API methods, and with them another workspace name, size
  // and set of fields. Only this branch sends a prompt; the other names the product type.
  if (model !== 'image_gpt') {
    const size = { size: '2K', resolution: '2K', aspectRatio: '1:1' };
    const body = { ...shared, workspace: 'white_bg', prompt: whitePrompt(options, productName), ...size };
    return { ...request, submit: 'submitGeneration', body };
  }
  const size = { size: whiteFactoryOutputSize, resolution: whiteFactoryOutputSize, quality: 'high' };
  const product = { task_type: 'white_bg', product_type: productHint(options.whiteProductType, productName) };
  // The ratio goes out under both spellings here.
  const body = { ...shared, workspace: 'white', ...product, ...size, aspectRatio: '1:1', aspect_ratio: '1:1' };
  return { ...request, submit: 'submitWhiteBgGpt', body };
}

function detailRequest({ options, businessMode, productName, addresses, newId }: OlderRequestInputs): OlderRequest {
  const id = newId('detail');
  const hint = productHint(withSentWords(options).detailProductHint, productName);
  const values = {
    生成方式: options.detailPromptMode === 'manual' ? '自由填写提示词' : 'AI全自动匹配',
    商品名称: hint,
    商品类型: hint,
    输出比例: options.ratios.detail_images,
    ...Object.fromEntries(
      detailManualPrompts(options).map((prompt, index) => [`详情页方案${index + 1}提示词`, prompt]),
    ),
  };
  const slice = legacySliceSpec('detail', values);
  const size = gptRequestSizeForSlice(slice, slice.tileRatio);
  const prompt = detailPrompt(options, productName, businessMode);
  // Fixed, whatever models the options name for other steps, so the size above is worked out for
  // this model without asking.
  const model = 'image_gpt';
  return {
    id,
    model,
    saveAs: { baseName: `${businessMode}_package_detail`, slice },
    submit: 'submitDetailGeneration',
    body: collageBody({ model, businessMode, workspace: 'detail', id, slice, size, prompt, values, addresses }),
  };
}

/**
 * What the two sheet requests hand over. The size is ready made, because main and detail pictures
 * find theirs in different ways.
 */
interface Collage extends Pick<OlderRequestInputs, 'businessMode' | 'addresses'> {
  model: string;
  workspace: string;
  id: string;
  slice: SliceSpec;
  size: string;
  prompt: string;
  values: Fields;
}

/** One picture with several pages or schemes, which is cut once it is there. */
function collageBody({ model, businessMode, workspace, id, slice, size, prompt, values, addresses }: Collage): Fields {
  // The product photo is the only picture sent, and the same list names it again as the product
  // among the reference roles.
  const urls = [addresses.productImageUrl];
  return {
    model,
    business_mode: businessMode,
    workspace,
    output_count: 1,
    client_request_id: id,
    urls,
    size,
    resolution: size,
    aspectRatio: slice.tileRatio,
    ...(model === 'image_gpt' && { quality: 'high' }),
    prompt,
    user_requirements: prompt,
    params: {
      ...values,
      display_output_count: slice.displayOutputCount,
      legacy_output_count: slice.displayOutputCount,
      slice_rows: slice.rows,
      slice_cols: slice.cols,
      tile_ratio: slice.tileRatio,
      single_output: false,
      client_result_flow: 'collage_then_client_slice',
      selected_model: model,
      selected_client_model: model,
      output_resolution: size,
      reference_roles: { product: urls },
    },
  };
}

function skuRequests({ options, businessMode, addresses, newId }: OlderRequestInputs): OlderRequest[] {
  const model = options.models.sku_images;
  const isOffered = ['image_gpt', 'image_nanoBanana2', 'image_nanoBanana2_1'].includes(model);
  // Refused before an id is made or anything is sent, so the step fails as a whole and costs
  // nothing.
  refuseUnless(isOffered, '素材包 SKU 不支持所选模型');
  // Sizes 1 and 2 give two requests, in that order. The order must stay, because the sender
  // matches the ordered things to the requests by place.
  return effectiveSkuSizes(options).map((skuQuantity) => {
    // The size is part of the name, which keeps the requests of one step apart.
    const id = newId(`sku-${skuQuantity}`);
    const body = buildSkuImageRequest({
      ...addresses,
      model,
      resolution: skuDefaultResolution,
      businessMode,
      clientRequestId: id,
      referenceMode: options.skuReferenceMode,
      skuQuantity,
      templateId: options.skuStyle,
      aspectRatio: options.ratios.sku_images,
    });
    // The size is in the file name as well, for example domestic_package_sku_2件, so that packs in
    // one folder do not share a name.
    const saveAs = { baseName: `${businessMode}_package_sku_${skuQuantity}件` };
    return { id, model, saveAs, submit: 'submitGeneration', body };
  });
}
