/*
 * Holds the service's reply to a price request against the body that was asked about, and gives
 * the fixed price shown for pictures before that. The shared checks come first, because the later
 * steps read the reply as an object; two models then add checks of their own. A mismatch throws
 * the customer's text, and a reply that passes is returned as it came.
 */
import { type Fields, isRecord } from '../../base/read-first.ts';
import { isPointAmount, samePoints } from '../decimal-points.ts';
import { record } from '../record.ts';
import { refuseUnless } from '../refuse-unless.ts';
import { isWholeNumber } from '../whole-number.ts';
import type { GenerationV2Model } from './models.ts';
import type { GenerationV2Body } from './request/canonical-body.ts';
import { isQuoteFingerprint } from './request/fields.ts';

export type GenerationV2Quote = Fields & {
  model_id: GenerationV2Model;
  output_count: number;
  estimated_points: number | string;
  quote_fingerprint: string;
};

/** Accepts the service's price only for exactly the request that was asked about. */
export function assertGenerationV2Quote(reply: unknown, body: GenerationV2Body): GenerationV2Quote {
  const complete =
    isRecord(reply) &&
    reply.success === true &&
    reply.model_id === body.model &&
    reply.output_count === body.output_count &&
    isPointAmount(reply.estimated_points) &&
    isQuoteFingerprint(reply.quote_fingerprint) &&
    reply.currency === 'points' &&
    reply.price_source === 'server';
  refuseUnless(complete, '服务器报价不完整或与本次参数不一致，尚未提交；请重新点击生成或继续原请求');

  if (body.model === 'image_gpt_2_5') {
    const quoted = record(reply.normalized_parameters);
    // A falsy quoted fails on the first key instead of being read.
    const sameSize = ['resolution', 'aspect_ratio', 'aspectRatio'].every((key) => quoted && quoted[key] === body[key]);
    refuseUnless(sameSize, '服务器报价参数与本次图片请求不一致，尚未提交生成');
  }
  // The key alone counts, so even a null value is refused.
  const foreign = 'business_context' in reply || 'billing_mode' in reply;
  refuseUnless(!foreign, '服务器报价包含非本次请求的业务上下文，尚未提交生成');
  if (body.model === 'video_minimax_h3') {
    // A video of 10 seconds must be billed for 10 seconds at 1 point each, 10 points in all.
    const onePointPerSecond =
      samePoints(reply.billable_seconds, body.duration) &&
      samePoints(reply.points_per_second, 1) &&
      samePoints(reply.estimated_points, body.duration);
    refuseUnless(onePointPerSecond, '本次视频生成的费用校验未通过，请重新点击生成');
  }
  return reply as GenerationV2Quote;
}

/** What pages show for an image request before it is sent; the service decides the charge. */
export function gpt25FixedPoints(outputCount: number): string {
  refuseUnless(isWholeNumber(outputCount, 1, 12), '图片输出张数无效');
  // Three pictures give '4.50' and twelve give '18.00'.
  return (outputCount * 1.5).toFixed(2);
}
