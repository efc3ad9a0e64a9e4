/*
 * Supplies the part of a body that depends on the kind of image: SKU image, set, GPT or another
 * model. The results are spread over the shared fields, so params returned here replace the shared
 * ones whole, while gptImageFields returns none and keeps them. GPT gets one size text, whereas
 * the other models get a tier. Sets, GPT and other models take their references from
 * requestReferenceUrls.
 */
import type { Fields } from '../../../base/read-first.ts';
import { requestReferenceUrls } from '../../../contracts/request-rules/image-references.ts';
import {
  legacyRequestSize,
  pixelSizeText,
  resolutionTierOfSize,
} from '../../../contracts/request-rules/image-sizes.ts';
import { directMultiOutputParams, numberField } from '../../../contracts/request-rules/parameters.ts';
import { firstGiven, paramText } from '../request-fields.ts';
import { type GeneralRequest, isProductMainCollage } from './classify.ts';
import { sentParameters } from './parameters.ts';

/**
 * Without this, a plain text in place of a list would yield its first character as the product
 * image and its length as the reference count.
 */
const listOf = (value: unknown): unknown[] => (Array.isArray(value) ? value : []);

/** What each kind of image request adds to the fields that all have. */
export function skuImageFields(request: GeneralRequest): Fields {
  const { source, parameters, ratio } = request;
  // Kept in one object because body and params both carry these values and have to agree. A
  // quantity that is missing or 0 becomes 1.
  const shared = {
    sku_quantity: numberField(source, 'sku_quantity') || numberField(parameters, 'sku_quantity') || 1,
    template_id: firstGiven(source.template_id, paramText(parameters, 'template_id'), 'minimal_premium'),
    reference_mode: firstGiven(source.reference_mode, paramText(parameters, 'reference_mode'), 'auto'),
    aspect_ratio: firstGiven(source.aspect_ratio, ratio),
    size_tier: firstGiven(source.size_tier, paramText(parameters, 'size_tier'), '1K'),
  };
  return {
    workspace: 'image',
    task_type: 'sku_image',
    urls: source.urls,
    product_image_url: firstGiven(source.product_image_url, listOf(source.urls)[0]),
    reference_image_urls: firstGiven(source.reference_image_urls, []),
    ...shared,
    aspectRatio: ratio,
    params: {
      ...sentParameters(request),
      task_type: 'sku_image',
      mode: 'sku_image',
      ...shared,
      reference_image_count: listOf(source.reference_image_urls).length,
    },
  };
}

export function multiImageFields(request: GeneralRequest): Fields {
  const { source, parameters, ratio, tierText, imageRefs } = request;
  const urls = requestReferenceUrls(source, imageRefs);
  // The snake-case field comes first here, while ratio prefers aspectRatio. A page that sends
  // '3:4' as aspect_ratio and '1:1' as aspectRatio gets each back under its own name.
  const aspectRatio = firstGiven(source.aspect_ratio, ratio);
  // sharedFields leaves image_refs out for this workspace, so they are added here. With no
  // references, the lists are empty and image_url is undefined.
  return {
    size: firstGiven(source.size, tierText),
    resolution: firstGiven(source.resolution, tierText),
    ratio: firstGiven(source.ratio, ratio),
    format: source.format,
    aspect_ratio: aspectRatio,
    aspectRatio: ratio,
    quality: source.quality,
    urls,
    image_urls: urls,
    images: urls,
    reference_image_urls: urls,
    image_url: urls[0],
    image_refs: imageRefs.length > 0 ? imageRefs : undefined,
    params: directMultiOutputParams(parameters, String(aspectRatio)),
  };
}

export function gptImageFields(request: GeneralRequest): Fields {
  const { source, ratio } = request;
  const size = gptSize(request);
  return {
    size,
    resolution: size,
    aspect_ratio: firstGiven(source.aspect_ratio, ratio),
    aspectRatio: ratio,
    quality: firstGiven(source.quality, 'high'),
    ...referenceFields(request),
  };
}

/** For a set of main pictures in one image, the size that its tiles fix stands above what the page asks for. */
function gptSize(request: GeneralRequest): string {
  const { source, workspace, parameters, ratio, tierText } = request;
  // Size is asked before resolution. If neither holds a pixel size, the empty text hands the
  // choice to legacyRequestSize, which works from ratio, workspace, params and tier.
  const asked = isProductMainCollage(request) ? '' : pixelSizeText(source.size) || pixelSizeText(source.resolution);
  return asked || legacyRequestSize(ratio, workspace, parameters, tierText);
}

export function otherImageFields(request: GeneralRequest): Fields {
  const { source, parameters, ratio } = request;
  const tier = resolutionTierOfSize(request.tierText);
  // Spread after the caller's params, so an older resolution there cannot differ from the one in
  // the body. The aspect_ratio in params works the other way: the caller's own value comes first.
  const tiers = { size_tier: tier, resolution: tier, output_resolution: tier };
  return {
    size: tier,
    ...tiers,
    aspect_ratio: firstGiven(source.aspect_ratio, ratio),
    aspectRatio: ratio,
    ...referenceFields(request),
    params: {
      ...sentParameters(request),
      ...tiers,
      aspect_ratio: firstGiven(parameters.aspect_ratio, source.aspect_ratio, ratio),
    },
  };
}

/** Servers of different ages read the references under different names. */
function referenceFields({ source, workspace, imageRefs, isPosterVariant }: GeneralRequest): Fields {
  const urls = requestReferenceUrls(source, imageRefs);
  // Without references, just the empty urls goes out. A poster variant still gets the list names,
  // with empty lists, and its product_image_url stays undefined even when it has references.
  if (urls.length === 0 && !isPosterVariant) return { urls };
  return {
    urls,
    image_urls: urls,
    images: urls,
    reference_image_urls: urls,
    image_url: urls[0],
    product_image_url: workspace === 'product_main' && !isPosterVariant ? urls[0] : undefined,
  };
}
