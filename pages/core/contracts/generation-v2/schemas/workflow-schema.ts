import { gpt25RatioSizes, gpt25Ratios } from '../../image-models/pixel-sizes.ts';
import { buyerShow, detail, multiImage, poster, productMain, whiteBackground } from './collage-workflows.ts';
import { buyerShowRatios, tierChoice } from './resolution-tiers.ts';
import { ecommerceSet, hotClone, skuImage } from './role-workflows.ts';
import { nonEmptyText, type Schema, type WorkflowFields } from './shapes.ts';

/** What the service may offer beyond the smallest contract. */
export interface SchemaVariants {
  /** Three resolution tiers in place of 1K alone. */
  highResolution?: boolean;
  /** The schema of sets with prompts written by hand, in place of those that follow an analysis. */
  manualEcommerce?: boolean;
  /** Sets of any size from 1 to 12. */
  flexibleEcommerce?: boolean;
  /** SKU images and sets at 2K and 4K too; only with `highResolution`. */
  expandedPackageTiers?: boolean;
  buyerShowRestricted?: boolean;
}

export type WorkflowSchema = Schema & {
  required: readonly string[];
  properties: Readonly<Record<string, Schema>>;
};

/** The input schema that a workflow must have under the given variants; none for a workflow without one. */
export function imageWorkflowSchema(
  workflowId: string,
  workspace: string,
  variants: SchemaVariants = {},
): WorkflowSchema | undefined {
  const fields = workflowFields(workflowId, variants);
  if (!fields) return undefined;
  const ratios = variants.buyerShowRestricted ? buyerShowRatios : gpt25Ratios;
  const tiers = variants.highResolution
    ? tierChoice(workflowId, variants.expandedPackageTiers === true, variants.buyerShowRestricted === true)
    : undefined;
  return {
    type: 'object',
    additionalProperties: false,
    required: ['model', 'business_mode', 'workspace', ...fields.required],
    properties: { ...commonProperties(workflowId, workspace, ratios), ...fields.properties, ...tiers?.properties },
    ...(fields.forbidden && { 'x-forbidden-fields': fields.forbidden }),
    ...(tiers && { allOf: tiers.allOf }),
  };
}

function workflowFields(workflowId: string, variants: SchemaVariants): WorkflowFields | undefined {
  switch (workflowId) {
    case 'poster':
      return poster;
    case 'multi_image':
      return multiImage;
    case 'white_bg':
      return whiteBackground;
    case 'product_main':
      return productMain;
    case 'detail':
      return detail;
    case 'buyer_show':
      return buyerShow;
    case 'hot_clone_image':
      return hotClone;
    case 'sku_image':
      return skuImage;
    case 'ecommerce_set':
      return ecommerceSet(variants.manualEcommerce === true, variants.flexibleEcommerce === true);
    default:
      return undefined;
  }
}

function commonProperties(
  workflowId: string,
  workspace: string,
  ratios: readonly string[],
): Readonly<Record<string, Schema>> {
  return {
    model: { const: 'image_gpt_2_5' },
    model_id: { const: 'image_gpt_2_5' },
    business_mode: { enum: ['domestic', 'cross'] },
    client_request_id: { type: 'string', minLength: 1, maxLength: 120 },
    quote_fingerprint: { type: 'string', pattern: '^[a-f0-9]{64}$' },
    prompt: nonEmptyText,
    aspect_ratio: { enum: ratios, default: '1:1' },
    aspectRatio: { enum: ratios.map((ratio) => gpt25RatioSizes[ratio]), default: '1024x1024' },
    resolution: { const: '1K', default: '1K' },
    workspace: { const: workspace },
    task_type: { enum: ['', workflowId] },
    output_count: { const: 1 },
  };
}
