/** What requests may choose among. The service's document must offer exactly the same. */

export const skuTemplates: readonly string[] = [
  'minimal_premium',
  'white_background',
  'skincare_clean',
  'stock_up_set',
  'detail_page_premium',
];
export const skuReferenceModes: readonly string[] = ['auto', 'background', 'lighting', 'composition', 'overall_style'];

export const setModes: readonly string[] = ['main_image_set', 'detail_page_set'];
export const setFormats: readonly string[] = ['jpeg', 'png'];
export const setRatios: readonly string[] = ['1:1', '4:5', '3:4'];
export const setAssetRoles: readonly string[] = ['product', 'model', 'scene', 'style', 'reference'];

/**
 * Whole seconds from 4 to 15, the same range as the minimum and maximum in `videoModelContract`;
 * change them together.
 */
export const h3Durations: readonly number[] = [4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15];
/**
 * `videoModelContract` names '2K' as the default here and 'adaptive' as the default ratio, so
 * removing either leaves a default that is no longer offered.
 */
export const h3Resolutions: readonly string[] = ['768P', '2K'];
export const h3Ratios: readonly string[] = ['adaptive', '21:9', '16:9', '4:3', '1:1', '3:4', '9:16'];
