/*
 * Turns the selections of a form into the plain object of a quote request, without reading a draft
 * or sending anything. The model is settled first, because it decides what the size says.
 */
import type { BusinessMode } from '../../core/base/business-mode.ts';
import { gptRequestSizeForSlice, productGptFastRequestSize } from '../../core/tasks/slicing/output-sizes.ts';
import { legacySliceSpec } from '../../core/tasks/slicing/slice-spec.ts';
import { apiImageModel } from './model-choices.ts';

/** What a form would send now, for the service to name its price. */
export function legacyQuoteRequestForForm(
  page: string,
  businessMode: BusinessMode,
  imageModel: string,
  videoModel: string,
  duration: string,
  resolution: string,
  ratio: string,
): Record<string, unknown> {
  const isVideo = page === 'video';
  // The fast variant asks for 4 outputs under a workspace of its own and leaves out the slice rows
  // and columns; other requests count 1 output.
  const isFast = page === 'product' && imageModel === 'image_gpt_fast';
  const model = isVideo ? videoModel : apiImageModel(imageModel);
  const spec = legacySliceSpec(page, { 输出比例: ratio });
  const gptSize = isFast ? productGptFastRequestSize(ratio) : gptRequestSizeForSlice(spec, ratio, resolution);
  // apiImageModel has already turned image_gpt_fast into image_gpt, so the fast variant takes
  // gptSize too. Other models send the tier itself, such as '2K'.
  const size = model === 'image_gpt' ? gptSize : resolution;
  return {
    model,
    business_mode: businessMode,
    workspace: isFast ? 'product_main_fast' : page,
    output_count: isFast ? 4 : 1,
    size,
    resolution: size,
    aspect_ratio: ratio,
    aspectRatio: ratio,
    ...(isVideo && { duration }),
    params: {
      ...(!isFast && { slice_rows: spec.rows, slice_cols: spec.cols }),
      tile_ratio: spec.tileRatio,
    },
  };
}
