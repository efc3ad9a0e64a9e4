/*
 * Turns the page's request for an image set into the body of the order, in one of two forms:
 * written by hand, with its own count and reference pictures, or taken from an analysis, with the
 * analysis id. The checks come before the body is put together, so a refused request yields no
 * body at all. The key filter runs last, over the finished body.
 */
import { type Fields, readFirstText } from '../../base/read-first.ts';
import { refuseUnless } from '../refuse-unless.ts';
import { stripForbiddenKeysKeepImageTokens } from '../request-rules/forbidden-keys.ts';
import { ecommerceSetAssets } from './assets.ts';
import { assertConsecutiveItemIndexes, requireEcommerceSetCount } from './counts.ts';
import { ecommerceSetItems } from './items.ts';

const modelKeys = ['model_id', 'model', 'client_model', 'selected_model', 'selected_client_model'];

const sizeOf = (list: unknown) => (Array.isArray(list) ? list.length : 0);

/** Builds the body that orders the images of a set, or throws the customer's text. Every image is paid for. */
export function buildEcommerceSetGenerateBody(request: Fields): Fields {
  const manual = request.input_mode === 'manual';
  // Without manual input the length of the raw list is the count. It is taken before
  // ecommerceSetItems drops unusable entries, so three entries with one blank prompt reach the
  // index check as two items against a count of 3.
  const imageCount = requireEcommerceSetCount(manual ? request.image_count : sizeOf(request.items));
  const items = ecommerceSetItems(request.items, manual);
  assertConsecutiveItemIndexes(items, imageCount);
  // A null version counts as none and is left out of the body.
  const contractVersion = request.item_contract_version ?? undefined;
  refuseUnless(contractVersion === undefined || contractVersion === 2, '套图逐图合同版本不受支持');
  const assets = manual ? ecommerceSetAssets(request.assets) : [];
  // Both lengths are compared because the reader may return fewer pictures than the request lists:
  // four listed and three returned stop the order.
  refuseUnless(!manual || assets.length === sizeOf(request.assets), '参考图片尚未上传完成，请稍后再生成');

  return stripForbiddenKeysKeepImageTokens({
    mode: request.mode,
    ...(manual ? { input_mode: 'manual', image_count: imageCount, assets } : { analysis_id: request.analysis_id }),
    ...(contractVersion === 2 && { item_contract_version: 2 }),
    model_id: readFirstText(request, modelKeys),
    ratio: request.ratio,
    resolution: request.resolution,
    format: request.format,
    items,
    client_request_id: request.client_request_id,
  });
}
