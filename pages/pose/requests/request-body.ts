import type { PoseCapabilities } from '../../core/api/pose/requests.ts';
import type { PoseMode } from '../../core/api/pose/task-view.ts';
import { errorMessage } from '../../core/base/error-message.ts';
import { isOnNewerRoad } from '../../core/contracts/generation-v2/models.ts';
import { refuseUnless } from '../../core/contracts/refuse-unless.ts';
import { isWholeNumber } from '../../core/contracts/whole-number.ts';
import { usablePoseModels } from './pose-models.ts';
import { isValidPoseSource, type PoseSource, wirePoseSource } from './pose-sources.ts';

/** What the seller has chosen for one request. */
export interface PoseRequestInput {
  mode: PoseMode;
  modelId: string;
  /** The photo, in the seller's private store. */
  customerAssetId: string;
  /**
   * Must be among the counts of the matching option; in image mode it also equals the number of
   * pose sources.
   */
  count: number;
  sizeTier: string;
  generationMode: string;
  aspectRatio: string;
  /** "mannequin", but for texts. */
  conditionKind?: string | undefined;
  textPrompt?: string | undefined;
  /**
   * Undefined and empty differ: smart without a mannequin condition may leave it out, but an empty
   * list is refused.
   */
  poseSources?: readonly PoseSource[] | undefined;
}

export interface PoseRequestBody extends PoseRequestInput {
  clientRequestId: string;
  /** From the quote. On the newer road there is none. */
  pricingKey?: string | undefined;
}

type NamedInput = PoseRequestInput & Pick<PoseRequestBody, 'clientRequestId' | 'pricingKey'>;

/**
 * The version digit must be 1 to 8 and the variant digit 8, 9, a or b, so an id of zeros alone
 * fails.
 */
const uuid = /^[0-9a-f]{8}-[0-9a-f]{4}-[1-8][0-9a-f]{3}-[89ab][0-9a-f]{3}-[0-9a-f]{12}$/i;
export const isUuid = (id: unknown): id is string => typeof id === 'string' && uuid.test(id);

/** The request as it is sent and written down; throws the seller's text when the service wouldn't take it. */
export function buildPoseRequestBody(input: NamedInput, capabilities: PoseCapabilities): PoseRequestBody {
  assertRequest(input, capabilities);
  const { clientRequestId, conditionKind, pricingKey, mode, modelId, customerAssetId, count } = input;
  const { sizeTier, generationMode, aspectRatio, textPrompt, poseSources } = input;
  // Fields that don't apply are left out rather than set to undefined. A text request on the newer
  // road has neither conditionKind, pricingKey nor poseSources. Blanks are trimmed for the checks
  // only; the values go out as typed.
  return {
    clientRequestId,
    ...(conditionKind && { conditionKind }),
    ...(!isOnNewerRoad(modelId) && { pricingKey }),
    mode,
    modelId,
    customerAssetId,
    count,
    sizeTier,
    generationMode,
    aspectRatio,
    ...(mode === 'text' && { textPrompt }),
    ...(mode !== 'text' && poseSources && { poseSources: poseSources.map(wirePoseSource) }),
  };
}

/** The order decides which reason the seller reads first. */
function assertRequest(input: NamedInput, capabilities: PoseCapabilities): void {
  const { mode, modelId, count, conditionKind, poseSources } = input;
  // Capabilities belong to one mode, so those loaded for another mode can't vouch for this
  // request.
  refuseUnless(capabilities.mode === mode, '当前模式的模型能力尚未就绪');
  refuseUnless(mode !== 'text' || !conditionKind, '文字换姿不使用人偶条件');
  refuseUnless(isUuid(input.clientRequestId), '请求标识无效');
  refuseUnless(isOnNewerRoad(modelId) || Boolean(input.pricingKey?.trim()), '报价已失效，请重新确认');
  refuseUnless(Boolean(input.customerAssetId.trim() && modelId.trim()), '请先上传模特图片并选择模型');
  const model = usablePoseModels(capabilities).find((usable) => usable.modelId === modelId);
  refuseUnless(model !== undefined, '当前图片模型不可用');
  // One single option must fit all four values; a size from one and a ratio from another don't add
  // up to an offer.
  const isOffered = model.options.some(
    (option) =>
      option.generationMode === input.generationMode &&
      option.sizeTier === input.sizeTier &&
      option.countValues.includes(count) &&
      option.aspectRatios.includes(input.aspectRatio),
  );
  refuseUnless(isOffered, '当前模型不支持所选参数组合');

  // An empty list passes here, because every holds for no elements. The callers therefore compare
  // the length as well.
  const areValid = (sources: readonly PoseSource[]) =>
    Array.isArray(sources) && sources.every((source) => isValidPoseSource(source, conditionKind));
  if (mode === 'smart') {
    refuseUnless(count === 1, '智能换姿张数无效');
    // With a mannequin condition exactly one valid source is needed. Without that condition the
    // sources may be absent, but if given they must still be exactly one.
    const hasSource = poseSources ? poseSources.length === 1 && areValid(poseSources) : conditionKind !== 'mannequin';
    refuseUnless(hasSource, '智能换姿须选择一个有效姿势来源');
  }
  if (mode === 'text') {
    refuseUnless(isWholeNumber(count, 1, 4) && Boolean(input.textPrompt?.trim()), '请输入换姿文字');
  }
  if (mode === 'image') {
    // Missing sources give undefined, which never equals count, so they are refused like a wrong
    // number of them.
    const hasSources = poseSources?.length === count && areValid(poseSources);
    refuseUnless(isWholeNumber(count, 1, 10) && hasSources, '每张成品须选择一个有效姿势来源');
  }
}

/**
 * Fills in what a draft doesn't have yet. The id has version digit 4 and variant digit 8 and the
 * key isn't blank, so neither check can hide a problem with the choices.
 */
const unnamed = { clientRequestId: '00000000-0000-4000-8000-000000000000', pricingKey: 'preflight' };

/** Why the service wouldn't take what is chosen so far; '' when it would. */
export function poseDraftProblem(input: PoseRequestInput, capabilities: PoseCapabilities): string {
  try {
    // The body is thrown away; only whether building it throws matters.
    buildPoseRequestBody({ ...input, ...unnamed }, capabilities);
    return '';
  } catch (error) {
    return errorMessage(error, '换姿参数无效');
  }
}
