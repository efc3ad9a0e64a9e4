/*
 * Checks a request for one SKU picture and builds the body that is sent for it. isStrictSkuImage
 * picks out the requests that belong here, and skuImageSubmission then refuses at the first rule
 * that is broken. Several fields may name the same thing, so they are first compared and then
 * reduced to one value. The body is put together from the checked values, not copied from the
 * request.
 */
import { businessModeWireName } from '../../base/business-mode.ts';
import type { Fields } from '../../base/read-first.ts';
import { scalarText } from '../../base/reply-readers.ts';
import { skuReferenceModes, skuTemplates } from '../../contracts/generation-v2/choices.ts';
import { refuseUnless } from '../../contracts/refuse-unless.ts';
import { isStrictHttpsAddress } from '../../contracts/web-address.ts';
import { isWholeNumber } from '../../contracts/whole-number.ts';
import { agree, assertRequestId, firstGiven, offeredSelection, textOf } from './request-fields.ts';
import type { LegacySubmission } from './submission.ts';

const models = ['image_nanoBanana2', 'image_nanoBanana2_1', 'image_ombrix2_5'];
const ratios = ['1:1', '4:5', '3:4', '16:9'];
const mostReferences = 3;

const modelOf = (request: Fields) => textOf(firstGiven(request.model, request.model_id));

/**
 * skuImageSubmission writes workspace and task_type as constants without testing them again, so
 * this has to hold before it is called.
 */
export function isStrictSkuImage(request: Fields): boolean {
  return request.workspace === 'image' && request.task_type === 'sku_image' && models.includes(modelOf(request));
}

/** A picture of a product in a pack of a certain size. */
export function skuImageSubmission(request: Fields): LegacySubmission {
  const model = modelOf(request);
  refuseUnless(agree(request.model, request.model_id), '图片模型参数不一致');
  // Only the number 1 passes; the text "1" is refused.
  refuseUnless(request.output_count === 1, 'SKU 图片一次只支持生成一张');
  assertRequestId(request.client_request_id);

  const tier = agreedText([request.size_tier, request.size, request.resolution], '图片清晰度参数不一致');
  const ratio = agreedText([request.aspect_ratio, request.aspectRatio, request.ratio], '图片比例参数不一致') ?? '1:1';
  // 4:5 is in the common list, but image_ombrix2_5 doesn't get it.
  const isOffered = ratios.includes(ratio) && !(model === 'image_ombrix2_5' && ratio === '4:5');
  refuseUnless(isOffered, '当前模型不支持所选 SKU 图片比例');
  // Without a stated tier, image_ombrix2_5 starts at 2K and the others at 1K. The body later takes
  // tier and ratio from this selection.
  const selection = offeredSelection(model, ratio, tier ?? (model === 'image_ombrix2_5' ? '2K' : '1K'));

  // An empty text becomes 0 here and so falls below the range of 1 to 12.
  const quantity = Number(scalarText(request.sku_quantity));
  refuseUnless(isWholeNumber(quantity, 1, 12), 'SKU 数量必须是 1–12 的整数');
  refuseUnless(skuTemplates.includes(textOf(request.template_id)), 'SKU 画面风格不合法');
  const referenceMode = textOf(firstGiven(request.reference_mode, 'auto'));
  refuseUnless(skuReferenceModes.includes(referenceMode), 'SKU 参考方式不合法');

  const product = scalarText(request.product_image_url);
  const references = request.reference_image_urls;
  refuseUnless(
    Array.isArray(references) &&
      references.length <= mostReferences &&
      [product, ...references].every(isStrictHttpsAddress),
    'SKU 商品图和参考图必须是已上传的 HTTPS 地址，参考图最多 3 张',
  );
  // The product picture comes first, then the references in their order. A urls list in the
  // request must match this one entry by entry: with product p and references a and b, [p, b, a]
  // is refused.
  const urls = [product, ...references];
  refuseUnless(isSameList(request.urls ?? urls, urls), 'SKU 图片链接参数不一致');

  return {
    route: 'submit',
    wholeReply: true,
    body: {
      model,
      business_mode: businessModeWireName(request.business_mode),
      workspace: 'image',
      task_type: 'sku_image',
      output_count: 1,
      client_request_id: request.client_request_id,
      sku_quantity: quantity,
      template_id: request.template_id,
      reference_mode: referenceMode,
      product_image_url: product,
      reference_image_urls: references,
      urls,
      size_tier: selection.resolution,
      aspect_ratio: selection.ratio,
    },
  };
}

/** What the fields that hold a text all say. */
function agreedText(values: readonly unknown[], message: string): string | undefined {
  // Blank fields don't take part: "", "2K" and undefined give "2K", while "1K" and "2K" together
  // are refused. If all are blank the result is undefined, and the caller's default applies.
  const texts = values.map(scalarText).filter(Boolean);
  refuseUnless(new Set(texts).size <= 1, message);
  return texts[0];
}

function isSameList(value: unknown, expected: readonly unknown[]): boolean {
  return (
    Array.isArray(value) && value.length === expected.length && expected.every((entry, place) => value[place] === entry)
  );
}
