/*
 * Describes the workflows whose materials have fields of their own: hot clones, SKU images and
 * sets. The first two are constants, while the set is a function, because its fields depend on
 * whether prompts are manual and counts flexible. imageWorkflowSchema spreads the properties over
 * the common ones and publishes the forbidden names under a separate key.
 */
import { setFormats, setModes, setRatios, skuReferenceModes, skuTemplates } from '../choices.ts';
import {
  asset,
  blankText,
  closedObject,
  imageToken,
  nonEmptyText,
  nullableText,
  singleAsset,
  textOrTextList,
  tokenAsset,
  type WorkflowFields,
} from './shapes.ts';

/** How many pictures a set may have: the older choice, and the one that allows any count. */
export const ecommerceLegacyCounts: readonly number[] = [4, 6, 9, 12];
/**
 * The index runs from 0 to 11, so adding one gives 1 to 12.
 */
export const ecommerceFlexibleCounts: readonly number[] = Array.from({ length: 12 }, (_, index) => index + 1);

/**
 * The prompt is optional here and may be null, in place of the common non-empty text.
 */
export const hotClone: WorkflowFields = {
  required: ['task_type', 'reference_roles'],
  properties: {
    task_type: { const: 'hot_clone_image' },
    prompt: nullableText,
    user_requirements: nullableText,
    reference_roles: closedObject({ own_product: singleAsset, hot_reference: singleAsset }, [
      'own_product',
      'hot_reference',
    ]),
  },
  forbidden: ['image_refs', 'urls', 'role_indices'],
};

/**
 * Only a blank or null prompt fits, in line with skuImages' workflow, which refuses a top-level
 * prompt. The defaults for template and reference mode equal those that skuImages fills in, so a
 * change to one side needs the other.
 */
export const skuImage: WorkflowFields = {
  required: ['task_type', 'sku_quantity', 'product_image_ref'],
  properties: {
    task_type: { const: 'sku_image' },
    prompt: blankText,
    sku_quantity: { type: 'integer', minimum: 1, maximum: 12 },
    template_id: {
      type: 'string',
      enum: skuTemplates,
      default: 'minimal_premium',
    },
    reference_mode: {
      type: 'string',
      enum: skuReferenceModes,
      default: 'auto',
    },
    product_image_ref: asset,
    reference_image_refs: { type: 'array', maxItems: 3, items: asset, default: [] },
    selling_points: textOrTextList,
  },
  forbidden: ['image_refs', 'urls', 'size_tier', 'role_indices'],
};

/**
 * References are image tokens, each at most once per item, and may be left out.
 */
const setItem = closedObject(
  {
    index: { type: 'integer', minimum: 1, maximum: 12 },
    image_type: nonEmptyText,
    ratio: { enum: setRatios },
    references: { type: 'array', uniqueItems: true, items: imageToken },
    prompt: nonEmptyText,
    negative_prompt: nullableText,
  },
  ['index', 'image_type', 'ratio', 'prompt'],
);

/** A set refers to the service's analysis of the product; a manual one lists its materials and prompts itself. */
export function ecommerceSet(manual: boolean, flexible: boolean): WorkflowFields {
  // The two kinds swap keys: a manual set requires input_mode and assets and forbids analysis_id,
  // while the other requires analysis_id. Items start at 4, the smallest older count, unless any
  // count is allowed.
  return {
    required: ['task_type', 'output_count', ...(manual ? ['input_mode', 'assets'] : ['analysis_id']), 'mode', 'items'],
    properties: {
      task_type: { const: 'ecommerce_set' },
      prompt: blankText,
      output_count: { type: 'integer', enum: flexible ? ecommerceFlexibleCounts : ecommerceLegacyCounts },
      ...(manual
        ? { input_mode: { const: 'manual' }, assets: { type: 'array', minItems: 1, maxItems: 9, items: tokenAsset } }
        : { analysis_id: { type: 'string', minLength: 1, maxLength: 80 } }),
      mode: { enum: setModes },
      format: { enum: setFormats, default: 'jpeg' },
      items: { type: 'array', minItems: flexible ? 1 : 4, maxItems: 12, items: setItem },
    },
    forbidden: [
      'image_refs',
      'urls',
      'params.ecommerce_set',
      'items.reference_asset_ids',
      ...(manual ? ['analysis_id'] : []),
    ],
  };
}
