/*
 * Builds the request body of a single clone for either of the two models from the same
 * CloneRequest. The pictures must have been uploaded before, since the bodies carry addresses and
 * not files. The older body is written out in full here, while the newer one is handed to
 * buildGenerationV2Body.
 */
import type { BusinessMode } from '../../core/base/business-mode.ts';
import { serverBusinessMode } from '../../core/base/business-mode.ts';
import type { Fields } from '../../core/base/read-first.ts';
import {
  buildGenerationV2Body,
  type GenerationV2Body,
} from '../../core/contracts/generation-v2/request/canonical-body.ts';
import { singleGptSizeForResolution } from '../../core/tasks/slicing/output-sizes.ts';

/** A picture of the seller's own product after one best-seller. */
export interface CloneRequest {
  clientRequestId: string;
  businessMode: BusinessMode;
  /** Addresses of the uploaded pictures. */
  product: string;
  reference: string;
  ratio: string;
  /**
   * The older body repeats this inside params when the clone is one of several.
   */
  requirements: string;
}

/** Among the best-sellers of one press, counted from 1. */
export interface ClonePlace {
  /**
   * Runs from 1 to count, and is sent only when count is above 1.
   */
  index: number;
  count: number;
}

/** For the 3.0 model. */
export function olderCloneRequest(request: CloneRequest, { index, count }: ClonePlace): Fields {
  const { clientRequestId, businessMode, product, reference, ratio, requirements } = request;
  // The tier is fixed at 2K, so the ratio alone decides the size: 3:4 gives 1536x2048. The same
  // value fills size and each resolution field. In urls the reference stands before the product,
  // and reference_roles names which is which.
  const size = singleGptSizeForResolution(ratio, '2K');
  return {
    model: 'image_gpt',
    business_mode: businessMode,
    workspace: 'poster',
    output_count: 1,
    client_request_id: clientRequestId,
    user_requirements: requirements,
    urls: [reference, product],
    product_urls: [product],
    reference_image_ids: [reference],
    size,
    resolution: size,
    aspectRatio: ratio,
    aspect_ratio: ratio,
    quality: 'high',
    params: {
      task_type: 'hot_clone_image',
      server_output_count: 1,
      display_output_count: 1,
      legacy_output_count: 1,
      ...(count > 1 && { source_index: index, source_count: count, user_requirements: requirements }),
      slice_rows: 1,
      slice_cols: 1,
      tile_ratio: ratio,
      client_result_flow: 'single_output',
      selected_model: 'image_gpt',
      selected_client_model: 'image_gpt',
      hot_clone_gpt_mode: 'standard',
      hot_clone_submit_mode: 'standard_single_v1',
      prompt_output_mode: 'single_candidate',
      direct_output_count: 1,
      model_family: 'gpt',
      resolution: size,
      output_resolution: size,
      reference_roles: { hot_reference: [reference], own_product: [product] },
    },
  };
}

/** For the newer road. */
export function newerCloneRequest(request: CloneRequest, tier: string): GenerationV2Body {
  const { clientRequestId, businessMode, product, reference, ratio, requirements } = request;
  // Here the business mode goes through serverBusinessMode, whereas the older body sends it
  // unchanged. Resolution holds the tier, such as 1K, and not a pixel size.
  return buildGenerationV2Body(
    {
      model: 'image_gpt_2_5',
      business_mode: serverBusinessMode(businessMode),
      workspace: 'poster',
      task_type: 'hot_clone_image',
      client_request_id: clientRequestId,
      output_count: 1,
      resolution: tier,
      aspect_ratio: ratio,
      reference_roles: { own_product: [{ url: product }], hot_reference: [{ url: reference }] },
      user_requirements: requirements,
    },
    'quote',
  );
}
