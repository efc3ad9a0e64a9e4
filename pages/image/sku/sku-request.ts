/*
 * Builds the body that orders one pack size, in the form that the road of its model expects. The
 * older road checks the choices here and sends most of them twice, at the top and under params;
 * the newer one hands them to buildGenerationV2Body. Both need the addresses of the pictures, so
 * the uploads come first. The older check needs no address and can therefore also run before them.
 */
import { type BusinessMode, businessModeWireName } from '../../core/base/business-mode.ts';
import type { Fields } from '../../core/base/read-first.ts';
import { isOnNewerRoad } from '../../core/contracts/generation-v2/models.ts';
import {
  buildGenerationV2Body,
  type GenerationV2Body,
} from '../../core/contracts/generation-v2/request/canonical-body.ts';
import { refuseUnless } from '../../core/contracts/refuse-unless.ts';
import { skuDefaultResolution, skuQuantityLabel } from './sku-choices.ts';

const olderModels = ['image_gpt', 'image_nanoBanana2', 'image_nanoBanana2_1', 'image_ombrix2_5'];

/** What the seller has chosen for a picture of one pack size. */
export interface SkuImageChoices {
  /**
   * The older road takes a missing model as image_gpt.
   */
  model?: string;
  /** Tier. */
  resolution?: string;
  /**
   * The older road sends it only with references and otherwise says auto; the newer road sends it
   * as chosen.
   */
  referenceMode: string;
  skuQuantity: number;
  templateId: string;
  aspectRatio: string;
}

/** Where the uploaded pictures lie: the product, and at most three whose style is followed. */
export interface SkuImageAddresses {
  productImageUrl: string;
  referenceImageUrls: readonly string[];
}

export interface SkuImageRequest extends SkuImageChoices, SkuImageAddresses {
  businessMode: BusinessMode;
  clientRequestId: string;
}

/** Refuses what the service would refuse only after the uploads. */
export function refuseOlderSkuChoices(choices: Pick<SkuImageChoices, 'model' | 'resolution' | 'aspectRatio'>): void {
  const { model = 'image_gpt', resolution, aspectRatio } = choices;
  refuseUnless(olderModels.includes(model), '不支持的 SKU 图片模型');
  refuseUnless(model !== 'image_ombrix2_5' || aspectRatio !== '4:5', 'Ombrix2.5 不支持 4:5 比例');
  // The tier is judged after tierOf, so image_gpt passes with any resolution, while 8K is refused
  // for the other models.
  refuseUnless(['1K', '2K', '4K'].includes(tierOf(model, resolution)), 'SKU 图片分辨率不合法');
}

/**
 * For image_gpt a 2K becomes 1K; for another model 2K stays 2K and a missing tier becomes 1K.
 */
const tierOf = (model: string, resolution = skuDefaultResolution) =>
  model === 'image_gpt' ? skuDefaultResolution : resolution;

/** One picture of one pack size. It carries no prompt: the service draws it from the style, the size and the pictures. */
export function buildSkuImageRequest(request: SkuImageRequest): Fields {
  return isOnNewerRoad(request.model) ? newerSkuRequest(request) : olderSkuRequest(request);
}

export function newerSkuRequest(request: SkuImageRequest): GenerationV2Body {
  const { resolution = skuDefaultResolution, businessMode, referenceImageUrls } = request;
  // The output count is fixed at one, since each pack size is a request of its own.
  return buildGenerationV2Body(
    {
      model: 'image_gpt_2_5',
      business_mode: businessModeWireName(businessMode),
      workspace: 'image',
      task_type: 'sku_image',
      output_count: 1,
      client_request_id: request.clientRequestId,
      aspect_ratio: request.aspectRatio,
      resolution,
      sku_quantity: request.skuQuantity,
      template_id: request.templateId,
      reference_mode: request.referenceMode,
      product_image_ref: { url: request.productImageUrl },
      reference_image_refs: referenceImageUrls.map((url) => ({ url })),
    },
    'quote',
  );
}

function olderSkuRequest(request: SkuImageRequest): Fields {
  // Checked here as well, because buildSkuImageRequest can be called without the page's own check.
  refuseOlderSkuChoices(request);
  const { model = 'image_gpt', skuQuantity, templateId, aspectRatio, productImageUrl, referenceImageUrls } = request;
  // These fields are spread into the body and into its params, so a field added here appears in
  // both.
  const shared = {
    task_type: 'sku_image',
    sku_quantity: skuQuantity,
    template_id: templateId,
    reference_mode: referenceImageUrls.length > 0 ? request.referenceMode : 'auto',
    aspect_ratio: aspectRatio,
    size_tier: tierOf(model, request.resolution),
  };
  // In urls the product comes first and the references follow, while the two fields below name
  // them apart.
  return {
    model,
    business_mode: request.businessMode,
    workspace: 'image',
    output_count: 1,
    client_request_id: request.clientRequestId,
    urls: [productImageUrl, ...referenceImageUrls],
    product_image_url: productImageUrl,
    reference_image_urls: [...referenceImageUrls],
    ...shared,
    params: {
      ...shared,
      mode: 'sku_image',
      sku_quantity_label: skuQuantityLabel(skuQuantity),
      reference_image_count: referenceImageUrls.length,
    },
  };
}
