/*
 * Reduces a request of the older road to the few values that decide which picture it asks for, and
 * throws if it doesn't fit its record. `outfitLegacyCanonicalRequest` first compares the request
 * with its owner, then lets one of three readers check the form that belongs to the model and task
 * type. Last it checks the repeated copies of the addresses. The result is built in a fixed order
 * of fields, so two of them can be compared as JSON text.
 */
import { businessModeWireName } from '../../core/base/business-mode.ts';
import type { Fields } from '../../core/base/read-first.ts';
import { recordOrEmpty } from '../../core/base/reply-readers.ts';
import type { StoredGenerationTask } from '../../core/base/stored-generation-task.ts';
import { isOnNewerRoad } from '../../core/contracts/generation-v2/models.ts';
import { imageModelRatioOptions, imageModelResolutionOptions } from '../../core/contracts/image-models/catalogue.ts';
import { gptSizeForTierAndRatio } from '../../core/contracts/multi-image/pixel-sizes.ts';
import { isPresent } from '../../core/contracts/record.ts';
import { refuseUnless } from '../../core/contracts/refuse-unless.ts';
import { stripMarketLanguageLine } from '../../core/contracts/request-rules/parameters.ts';
import { isStrictHttpsAddress } from '../../core/contracts/web-address.ts';
import { isUsableReferenceUrl } from '../../core/tasks/image-requests/reference-addresses.ts';
import { isOutfitModel, outfitGpt2kSizes } from '../outfit-models.ts';

/** What makes a request the same request, however its fields are arranged. */
interface OutfitLegacyCanonicalRequest {
  model: string;
  workflow: 'hot_clone_image' | 'poster' | 'multi_image';
  /**
   * The order counts: the same two addresses swapped are another request.
   */
  urls: readonly string[];
  ratio: string;
  /**
   * For a poster this is the expected size, not the spelling found: with ratio 'auto', a request
   * that says 1024x1024 still gives '1K'.
   */
  size: string;
  prompt: string;
}

type RequestOwner = Pick<StoredGenerationTask, 'id' | 'page' | 'businessMode' | 'selectedClientModel' | 'details'>;

/** Only the service and the transport may set these. */
const foreignFields = new Set([
  ...['billing_account_id', 'actor_user_id', 'charged_points', 'estimated_points', 'unit_points'],
  ...['provider', 'access_token', 'api_key'],
]);

/** Reads a stored request, or the body that is about to leave. Throws when it isn't the record's own, or not whole. */
export function outfitLegacyCanonicalRequest(payload: unknown, owner: RequestOwner): OutfitLegacyCanonicalRequest {
  const request = recordOrEmpty(payload);
  const params = recordOrEmpty(request.params);
  const model = owner.selectedClientModel ?? '';
  const isPose = owner.page === 'pose_generation';
  // Also settles how many addresses are needed below: three for a pose record with a version, two
  // for an outfit or a pose record without one.
  const version = isPose ? owner.details?.poseGenerationReferenceVersion : undefined;
  const isKnown = version === undefined || version === '3' || version === '3.5';
  refuseUnless(isKnown, '姿势参考请求版本无法识别，请保留原记录');

  // Anything but a list becomes empty and then fails the check of the length.
  const urls = Array.isArray(request.urls) ? request.urls : [];
  // Fields that repeat another may be absent, but must agree where they are present. Business
  // modes are compared by their wire names, since record and request may spell them differently.
  const isOwn =
    isOutfitModel(model) &&
    !isOnNewerRoad(model) &&
    request.model === model &&
    (!isPresent(request, 'model_id') || request.model_id === model) &&
    request.workspace === (model === 'image_gpt' ? 'poster' : 'multi_image') &&
    request.client_request_id === owner.id &&
    request.output_count === 1 &&
    legacyWireBusinessMode(request.business_mode) === legacyWireBusinessMode(owner.businessMode) &&
    urls.length === (version === undefined ? 2 : 3) &&
    urls.every((url) => isStrictHttpsAddress(url) && (!isPose || isUsableReferenceUrl(url))) &&
    (!isPresent(request, 'aspect_ratio') || request.aspect_ratio === request.aspectRatio) &&
    !holdsForeignField(payload);
  refuseUnless(isOwn, '批量换装原请求参数不完整，不能更换模型、素材或计费身份');

  const isHotClone = model === 'image_gpt' && params.task_type === 'hot_clone_image';
  refuseUnless(!(isHotClone && isPose), '姿势参考生图仅支持普通图片请求');
  // Only `image_gpt` has two forms, told apart by the task type. Each other model is read as a
  // multi-image request.
  const read = isHotClone ? readHotClone : model === 'image_gpt' ? readPoster : readMultiImage;
  const meaning = read({ request, params, model, urls, ratio: textOf(request.aspectRatio) });

  // Older names for the same list. Compared as JSON, so [a, b] against [b, a] is refused.
  for (const name of ['image_urls', 'images', 'reference_image_urls']) {
    const isSame = !isPresent(request, name) || JSON.stringify(request[name]) === JSON.stringify(urls);
    refuseUnless(isSame, '原换装素材顺序不一致');
  }
  const isFirst = !isPresent(request, 'image_url') || request.image_url === urls[0];
  refuseUnless(isFirst, '原换装参考图不一致');
  return { model, ...meaning };
}

interface Reading {
  request: Fields;
  params: Fields;
  model: string;
  urls: readonly string[];
  ratio: string;
}

type Meaning = Omit<OutfitLegacyCanonicalRequest, 'model'>;

const textOf = (value: unknown): string => (typeof value === 'string' ? value : '');
/** Before it leaves, the client of the service takes out what the program itself says of market and language. */
const sentPrompt = ({ prompt }: Fields): string => stripMarketLanguageLine(prompt).trim();
const isFilled = (value: unknown): value is string => typeof value === 'string' && value.trim() !== '';
/**
 * Missing roles count as none.
 */
const hasNoRoles = (params: Fields) => Object.keys(recordOrEmpty(params.reference_roles)).length === 0;
const offers = (options: readonly { value: string }[], chosen: string) => options.some(({ value }) => value === chosen);

/** An earlier form of these requests. Journals may still hold some. */
function readHotClone({ request, params, urls, ratio }: Reading): Meaning {
  const roles = recordOrEmpty(params.reference_roles);
  const given = [roles.hot_reference, roles.own_product];
  // The hot reference comes first: with a there and b as the own product, the addresses must be
  // [a, b]. The ratio must be in the table before sizes are compared, because an unknown ratio
  // would give undefined and match a missing size.
  const areComplete =
    Object.keys(roles).length === 2 &&
    given.every((list) => Array.isArray(list) && list.length === 1 && isStrictHttpsAddress(list[0])) &&
    JSON.stringify(given.flat()) === JSON.stringify(urls) &&
    params.client_result_flow === 'single_output' &&
    Object.hasOwn(outfitGpt2kSizes, ratio) &&
    request.size === outfitGpt2kSizes[ratio] &&
    request.resolution === request.size &&
    isFilled(request.user_requirements);
  refuseUnless(areComplete, '批量换装原复刻请求的素材或尺寸不完整');
  // This form keeps its words in `user_requirements`, and they are only trimmed.
  const prompt = textOf(request.user_requirements).trim();
  return { workflow: 'hot_clone_image', urls, ratio, size: textOf(request.size), prompt };
}

/**
 * Each of these must be present with exactly this value. Further params are not looked at here.
 */
const posterParams = {
  task_type: 'poster',
  mode: 'poster',
  client_workspace: 'multi_image',
  source_workspace: 'multi_image',
  original_task_type: 'multi_image',
  original_mode: 'multi_image',
  client_result_flow: 'direct_multi_output',
  selected_client_model: 'image_gpt',
};

function readPoster({ request, params, urls, ratio }: Reading): Meaning {
  // 'auto' names no proportions from which pixels could be worked out, so the tier itself stands
  // as the size.
  const size = ratio === 'auto' ? '1K' : gptSizeForTierAndRatio('1K', ratio);
  // The client of the service writes the size of 1K in pixels.
  const isSize = (value: unknown) => value === size || (ratio === 'auto' && value === '1024x1024');
  // The five sizes are tested one by one. With 'auto' some may say '1K' and others 1024x1024,
  // while a fixed ratio allows a single value.
  const isComplete =
    isFilled(request.prompt) &&
    request.user_requirements === request.prompt &&
    offers(imageModelRatioOptions('image_gpt', '1K'), ratio) &&
    [request.size, request.resolution, params.submit_size, params.resolved_size, params.output_resolution].every(
      isSize,
    ) &&
    Object.entries(posterParams).every(([name, value]) => params[name] === value) &&
    hasNoRoles(params) &&
    !isPresent(request, 'product_urls') &&
    !isPresent(request, 'reference_image_ids');
  refuseUnless(isComplete, '批量换装原普通图片请求的素材、提示词或尺寸不完整');
  return { workflow: 'poster', urls, ratio, size, prompt: sentPrompt(request) };
}

function readMultiImage({ request, params, model, urls, ratio }: Reading): Meaning {
  const size = textOf(request.size);
  // The size is checked before the ratio, because which ratios are offered depends on it.
  const isComplete =
    isFilled(request.prompt) &&
    offers(imageModelResolutionOptions(model), size) &&
    offers(imageModelRatioOptions(model, size), ratio) &&
    (!isPresent(request, 'resolution') || request.resolution === size) &&
    (!isPresent(params, 'task_type') || params.task_type === 'multi_image') &&
    hasNoRoles(params);
  refuseUnless(isComplete, '批量换装原普通图生图请求的提示词、清晰度或比例不完整');
  return { workflow: 'multi_image', urls, ratio, size, prompt: sentPrompt(request) };
}

/** '' for a mode that nobody knows. */
export function legacyWireBusinessMode(mode: unknown): string {
  // Accepts both 'cross' and 'crossBorder', so that either spelling can be given to
  // `businessModeWireName`.
  return mode === 'domestic' || mode === 'cross' || mode === 'crossBorder' ? businessModeWireName(mode) : '';
}

/**
 * Searches at any depth, lists included: a `provider` inside an object in a list under `params` is
 * found. The name alone counts, whatever its value. Null is sorted out first because
 * `Object.entries` would throw on it.
 */
function holdsForeignField(value: unknown): boolean {
  if (typeof value !== 'object' || value === null) return false;
  return Object.entries(value).some(([name, entry]) => foreignFields.has(name) || holdsForeignField(entry));
}
