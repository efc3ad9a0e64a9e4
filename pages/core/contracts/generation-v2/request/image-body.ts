import type { Fields } from '../../../base/read-first.ts';
import { isResolutionTier, ratioSizesOfTier } from '../../image-models/pixel-sizes.ts';
import { imageModelAspectRatio, validateGpt25PixelSize } from '../../image-models/selection.ts';
import { isPresent } from '../../record.ts';
import { refuseUnless } from '../../refuse-unless.ts';
import { assetUrl } from '../../web-address.ts';

import { imageWorkflow } from './image-workflow.ts';
import { type MaterialReference, refs } from './references.ts';

const tasksWithOwnMaterials: readonly unknown[] = ['sku_image', 'ecommerce_set', 'hot_clone_image', 'buyer_show'];

/** What follows the head in the body of an image request. */
export function imageBody(payload: Fields, outputCount: number): Fields {
  const size = canvas(payload);
  const workflow = imageWorkflow(payload, outputCount);
  if (tasksWithOwnMaterials.includes(payload.task_type)) return { ...size, ...workflow };
  return { ...size, image_refs: referenceImages(payload), ...workflow };
}

/** Ratio, pixel size and tier. Any of them may be missing; those given must agree. */
function canvas(payload: Fields): Fields {
  const tier = payload.resolution ?? (payload.workspace === 'buyer_show' ? '4K' : '1K');
  refuseUnless(isResolutionTier(tier), 'Ombrix3.5 仅支持登记的 1K、2K、4K 档位');
  const givenSize = payload.aspectRatio;
  const hasSize = isPresent(payload, 'aspectRatio');
  refuseUnless(!hasSize || validateGpt25PixelSize(givenSize, tier), 'Ombrix3.5 仅支持所选档位登记的像素尺寸');
  const ratioOfSize = Object.entries(ratioSizesOfTier(tier)).find(([, size]) => size === givenSize)?.[0];
  const ratio = isPresent(payload, 'aspect_ratio') ? payload.aspect_ratio : (ratioOfSize ?? '1:1');
  const size = imageModelAspectRatio('image_gpt_2_5', ratio, tier);
  refuseUnless(size !== '' && (!hasSize || ratio === ratioOfSize), '图片逻辑比例与登记像素尺寸不一致');
  refuseUnless(payload.workspace !== 'white_bg' || ratio === '1:1', '白底工作流仅支持 1:1 画布');
  return { aspect_ratio: ratio, aspectRatio: size, resolution: tier };
}

/** The references as a list with roles, or as plain addresses: a list of them or one text with commas. */
function referenceImages(payload: Fields): MaterialReference[] {
  const references = refs(payload.image_refs, ['reference_image']);
  if (!isPresent(payload, 'urls')) return references;
  refuseUnless(!isPresent(payload, 'image_refs'), 'image_refs 与 urls 不能混用');
  // The pieces stay as they are: an address that begins with a blank is refused, not mended.
  const urls = typeof payload.urls === 'string' ? payload.urls.split(',') : payload.urls;
  refuseUnless(Array.isArray(urls), '图片 urls 必须为地址数组或英文逗号字符串');
  return urls.map((url: unknown) => ({ role: 'reference_image', url: assetUrl(url) }));
}
