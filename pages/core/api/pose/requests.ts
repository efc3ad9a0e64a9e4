/*
 * Builds the bodies for quoting and submitting pose runs and checks what the service answers about
 * prices and models. On the older road a quote comes first, and its pricingKey goes into the
 * submit request. Models on the newer road skip the quote and are submitted without a key. The two
 * assert functions test a reply's shape and return the same object, so fields they don't test
 * reach the caller as they came.
 */
import { type Fields, isRecord } from '../../base/read-first.ts';
import { isOnNewerRoad } from '../../contracts/generation-v2/models.ts';
import { refuseUnless } from '../../contracts/refuse-unless.ts';
import { isPlainDecimal } from './receipts.ts';
import type { PoseMode } from './task-view.ts';

/** What the service offers of a model. Further fields pass unread. */
export interface PoseModelOption {
  generationMode: 'standard' | 'pro';
  sizeTier: '1K' | '2K' | '4K';
  aspectRatios: readonly string[];
  countValues: readonly number[];
}

export interface PoseModel {
  modelId: string;
  displayName: string;
  options: readonly PoseModelOption[];
}

export interface PoseCapabilities {
  mode: PoseMode;
  models: readonly PoseModel[];
  /** Whether the account may make poses of pictures of its own. */
  mannequinPreparation?: { enabled?: unknown };
}

export interface PoseQuote {
  modelId: string;
  pricingKey: string;
  expiresAt: string;
  estimatedGenerationPoints: string;
}

export interface PoseQuoteRequest {
  mode: PoseMode;
  modelId: string;
  count: number;
  sizeTier: string;
  generationMode: string;
  aspectRatio?: string | undefined;
  conditionKind?: string | undefined;
}

export interface PoseSubmitRequest extends PoseQuoteRequest {
  clientRequestId: string;
  /** From the quote. On the newer road none is needed. */
  pricingKey?: string | undefined;
  customerAssetId: string;
  textPrompt?: string | undefined;
  poseSources?: unknown;
}

export function poseQuoteBody({ mode, modelId, count, sizeTier, generationMode, ...rest }: PoseQuoteRequest): Fields {
  refuseUnless(!isOnNewerRoad(modelId), '3.5 姿势任务请直接提交生成');
  // An empty choice becomes undefined, so that it doesn't travel as an empty text.
  const aspectRatio = rest.aspectRatio || undefined;
  const conditionKind = rest.conditionKind || undefined;
  return { mode, modelId, count, sizeTier, generationMode, aspectRatio, conditionKind };
}

/**
 * The mode decides which source of the pose is sent: "text" sends textPrompt and drops
 * poseSources, the other modes do the reverse.
 */
export function poseSubmitBody(request: PoseSubmitRequest): Fields {
  const { mode, modelId, customerAssetId, count, sizeTier, generationMode } = request;
  const isNewer = isOnNewerRoad(modelId);
  // A key of blanks counts as missing. On the newer road a leftover key is accepted here but not
  // sent on.
  refuseUnless(isNewer || Boolean(request.pricingKey?.trim()), '报价已失效，请重新确认');
  return {
    clientRequestId: request.clientRequestId,
    pricingKey: isNewer ? undefined : request.pricingKey,
    mode,
    modelId,
    customerAssetId,
    count,
    sizeTier,
    generationMode,
    conditionKind: request.conditionKind || undefined,
    aspectRatio: request.aspectRatio || undefined,
    textPrompt: mode === 'text' ? request.textPrompt : undefined,
    poseSources: mode === 'text' ? undefined : request.poseSources,
  };
}

/** Accepts the price only for the model that was asked about, and only while depth maps cost nothing. */
export function assertPoseQuote(reply: unknown, modelId: string): PoseQuote {
  // Both amounts must be plain decimals before the comparison with 0, because Number("") is 0 too
  // and an empty amount would pass as free. "0" and "0.00" are accepted, "0.5" is refused.
  const isComplete =
    isRecord(reply) &&
    reply.modelId === modelId &&
    typeof reply.pricingKey === 'string' &&
    reply.pricingKey !== '' &&
    typeof reply.expiresAt === 'string' &&
    isPlainDecimal(reply.estimatedGenerationPoints) &&
    isPlainDecimal(reply.depthPointsDue) &&
    Number(reply.depthPointsDue) === 0;
  refuseUnless(isComplete, '姿势报价回执无效');
  return reply as unknown as PoseQuote;
}

const isText = (value: unknown) => typeof value === 'string';
const isAnyOf = (value: unknown, words: readonly string[]) => isText(value) && words.includes(value as string);

export function assertPoseCapabilities(reply: unknown, mode: PoseMode): PoseCapabilities {
  // The ratios and counts are only checked to be lists; their entries are not looked at.
  const isOption = (option: unknown) =>
    isRecord(option) &&
    isAnyOf(option.generationMode, ['standard', 'pro']) &&
    isAnyOf(option.sizeTier, ['1K', '2K', '4K']) &&
    Array.isArray(option.aspectRatios) &&
    Array.isArray(option.countValues);
  const isModel = (model: unknown) =>
    isRecord(model) &&
    isText(model.modelId) &&
    isText(model.displayName) &&
    Array.isArray(model.options) &&
    model.options.every(isOption);
  // One malformed option refuses the whole reply, and so does an answer for another mode. An empty
  // list of models passes, so callers must be ready for having none to offer.
  const isComplete =
    isRecord(reply) && reply.mode === mode && Array.isArray(reply.models) && reply.models.every(isModel);
  refuseUnless(isComplete, '姿势模型能力回执无效');
  return reply as unknown as PoseCapabilities;
}
