/*
 * Decides which builder turns a request into a submission. Refusals that concern every kind come
 * first, then the kinds with strict bodies are tried, and generalSubmission takes what is left.
 */
import type { Fields } from '../../base/read-first.ts';
import { refuseUnless } from '../../contracts/refuse-unless.ts';
import { assertNoLocalVideoRefs } from '../../contracts/request-rules/local-material.ts';
import { refuseGpt25OnLegacyRoute } from '../../contracts/request-rules/model-identity.ts';
import { brandImageSubmission, brandModelOf } from './brand-images.ts';
import { generalSubmission } from './general/general-submission.ts';
import { textOf } from './request-fields.ts';
import { isStrictSkuImage, skuImageSubmission } from './sku-image.ts';
import type { LegacySubmission } from './submission.ts';
import { isOmbrix21WhiteBackground, ombrix21WhiteBackgroundSubmission } from './white-background.ts';

/** The body that a page's request gets. The first kind whose condition holds takes it; the order is part of the rule. */
export function legacySubmission(request: Fields): LegacySubmission {
  const models = [request.model_id, request.model];
  // Either field can name the retired model. Trimming and lower case make ' Video_Grok_Imagine '
  // count as well.
  const isRetired = models.some((model) => textOf(model).trim().toLowerCase() === 'video_grok_imagine');
  refuseUnless(!isRetired, '该视频模型已下线，请选择其他模型');
  refuseGpt25OnLegacyRoute(request);

  if (isStrictSkuImage(request)) return skuImageSubmission(request);
  // brandModelOf passes over image_nanoBanana2_1 when the workspace is a white background, which
  // is how such a request can reach the check after this one.
  const brandModel = brandModelOf(request);
  if (brandModel) return brandImageSubmission(request, brandModel);
  if (isOmbrix21WhiteBackground(request)) return ombrix21WhiteBackgroundSubmission(request);

  refuseUnless(!models.includes('video_minimax_h3'), 'MiniMax H3 必须使用已验证的服务端能力合同提交');
  if (request.workspace === 'video') assertNoLocalVideoRefs(request);
  return generalSubmission(request);
}
