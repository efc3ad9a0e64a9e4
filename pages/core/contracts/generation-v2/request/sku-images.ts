/*
 * Checks the fields of a sku_image request one by one and returns them as body keys, with defaults
 * for the optional ones.
 */
import type { Fields } from '../../../base/read-first.ts';
import { refuseUnless } from '../../refuse-unless.ts';
import { isWholeNumber } from '../../whole-number.ts';
import { skuReferenceModes, skuTemplates } from '../choices.ts';
import { isChoice } from './fields.ts';
import { workflowAsset } from './references.ts';

/** One picture of a number of pieces, in one of the service's templates. */
export function skuImages(payload: Fields): Fields {
  refuseUnless(isWholeNumber(payload.sku_quantity, 1, 12), 'sku_quantity必须为1–12整数');
  // A null template gets the default just as a missing one does, but an empty text doesn't and
  // goes to the choice check.
  const template = payload.template_id ?? 'minimal_premium';
  refuseUnless(isChoice(template, skuTemplates), 'SKU模板不受支持');
  const referenceMode = payload.reference_mode ?? 'auto';
  refuseUnless(isChoice(referenceMode, skuReferenceModes), 'SKU参考模式不受支持');
  const references = payload.reference_image_refs ?? [];
  refuseUnless(Array.isArray(references) && references.length <= 3, 'SKU参考素材最多三项');
  const sellingPoints = payload.selling_points ?? [];
  refuseUnless(isTextOrTexts(sellingPoints), 'SKU卖点必须为字符串或字符串数组');
  // The result is built key by key, so nothing else in the payload reaches the body. The product
  // picture has no default; workflowAsset gets whatever the request holds.
  return {
    task_type: 'sku_image',
    sku_quantity: payload.sku_quantity,
    template_id: template,
    reference_mode: referenceMode,
    product_image_ref: workflowAsset(payload.product_image_ref),
    reference_image_refs: references.map(workflowAsset),
    selling_points: typeof sellingPoints === 'string' ? sellingPoints : [...sellingPoints],
  };
}

/**
 * An empty list passes, while a single entry that isn't text fails the whole list.
 */
function isTextOrTexts(value: unknown): value is string | string[] {
  return typeof value === 'string' || (Array.isArray(value) && value.every((entry) => typeof entry === 'string'));
}
