/*
 * Turns an unknown request and an unknown capability into the body to submit, and stops at the
 * first check that fails. The capability is settled first, because the model, the resolutions, the
 * limit on reference images and the numeric ranges are all judged against its parsed view. The
 * request's own fields follow in a fixed order, and that order decides which code a request with
 * several faults gets. The body is put together from the values that the checks returned, such as
 * trimmed text and accepted URLs, and not by copying the request.
 */
import { type Fields, isRecord } from '../../../base/read-first.ts';
import { refuseUnless } from '../../refuse-unless.ts';
import { safeHttpsUrl } from '../../web-address.ts';
import { isCapabilityUsable } from '../capability/availability.ts';
import { isFiniteNumber, trimmedText } from '../capability/read-record.ts';
import { isAssetIdText } from '../material-reference.ts';
import {
  type MotionQualityMode,
  type MotionResolution,
  type MotionTransferCapabilityView,
  parseMotionTransferCapability,
} from './capability.ts';
import { isMotionTransferModelId } from './model-list.ts';
import { isWithinSpec } from './numeric-fields.ts';

/**
 * The literal types keep the constant parts from being varied by accident. The resolution appears
 * twice, at the top and as params.output_resolution, and both hold the same value.
 */
export interface MotionTransferBody {
  model: string;
  business_mode: 'domestic' | 'cross';
  workspace: 'video';
  output_count: 1;
  client_request_id: string;
  video_url: string;
  image_url: string;
  reference_images: MotionReferenceBody[];
  duration: number;
  resolution: MotionResolution;
  params: {
    frame_rate: number;
    output_resolution: MotionResolution;
    quality_mode: MotionQualityMode;
    jitter_strength: number;
    pose_strength: number;
    capability_driven: true;
    feature: 'motion_transfer';
  };
}

/**
 * In what referenceBody returns, the first entry has a url, while a later one may carry asset_id
 * alone.
 */
interface MotionReferenceBody {
  asset_id?: string;
  url?: string;
  start_time_seconds: number;
}

/** Builds the body to submit, or throws the code of the first fault. The request has the keys of the body. */
export function buildMotionTransferRequest(request: unknown, capability: unknown): MotionTransferBody {
  const view = requireCapability(capability);
  refuseUnless(isRecord(request), 'request_invalid');
  refuseUnless(isMotionTransferModelId(request.model), 'model_invalid');
  refuseUnless(request.model === view.model, 'capability_model_mismatch');
  const businessMode = request.business_mode;
  // The request says 'crossBorder' where the body says 'cross'; a request that already says
  // 'cross' is refused here.
  refuseUnless(businessMode === 'domestic' || businessMode === 'crossBorder', 'business_mode_invalid');
  const requestId = trimmedText(request.client_request_id);
  refuseUnless(requestId !== '', 'client_request_id_required');
  const videoUrl = safeHttpsUrl(request.video_url);
  refuseUnless(videoUrl !== undefined, 'video_url_invalid');
  // Only undefined counts as missing. A null gets past this line and is left to safeHttpsUrl.
  refuseUnless(request.image_url !== undefined, 'image_url_required');
  const imageUrl = safeHttpsUrl(request.image_url);
  refuseUnless(imageUrl !== undefined, 'image_url_invalid');
  const { duration } = request;
  refuseUnless(isFiniteNumber(duration) && duration > 0, 'duration_invalid');
  // Taking the option out of the view, rather than the request's own value, gives a typed value
  // and demands an exact match.
  const resolution = view.options.resolutions.find((option) => option === request.resolution);
  refuseUnless(resolution !== undefined, 'resolution_invalid');
  const references = referenceBodies(request.reference_images, duration, view.maxReferenceImages);
  // Both sides have been through safeHttpsUrl, so they are compared in the same form. The main
  // image has to be the first reference image.
  refuseUnless(references[0]?.url === imageUrl, 'image_url_mismatch');
  // Without the capability's demand, equal or falling start times pass, as long as each lies
  // within the duration.
  refuseUnless(
    !view.strictStartTimesIncreasing || areIncreasing(references),
    'reference_image_start_time_not_increasing',
  );

  // paramsBody runs while this object is being built, so a fault in params is reported only when
  // everything above has passed.
  return {
    model: view.model,
    business_mode: businessMode === 'crossBorder' ? 'cross' : 'domestic',
    workspace: 'video',
    output_count: 1,
    client_request_id: requestId,
    video_url: videoUrl,
    image_url: imageUrl,
    reference_images: references,
    duration,
    resolution,
    params: paramsBody(request.params, resolution, view),
  };
}

/**
 * A capability that can't be parsed is told apart from one that is switched off, unavailable or
 * contradictory. A missing enabled flag counts as switched off, since only true passes.
 */
function requireCapability(capability: unknown): MotionTransferCapabilityView {
  const view = parseMotionTransferCapability(capability);
  refuseUnless(view !== null, 'capability_missing');
  refuseUnless((capability as Fields).enabled === true, 'capability_disabled');
  refuseUnless(isCapabilityUsable(capability), 'capability_unavailable');
  refuseUnless(view.contractValid, 'capability_contract_invalid');
  return view;
}

/**
 * At least one reference is needed, so a maximum of 0 refuses every list.
 */
function referenceBodies(references: unknown, duration: number, maximum: number): MotionReferenceBody[] {
  refuseUnless(
    Array.isArray(references) && references.length >= 1 && references.length <= maximum,
    'reference_image_count_invalid',
  );
  return references.map((reference, index) => referenceBody(reference, duration, index === 0));
}

/**
 * The first reference is held to more than the others: it needs a url and must start at exactly 0.
 * A later one may have asset_id, url or both, but whichever is given must be valid.
 */
function referenceBody(reference: unknown, duration: number, isFirst: boolean): MotionReferenceBody {
  refuseUnless(isRecord(reference), 'reference_image_invalid');
  const { asset_id: assetId, start_time_seconds: start } = reference;
  refuseUnless(!isFirst || reference.url !== undefined, 'reference_image_first_url_required');
  refuseUnless(assetId !== undefined || reference.url !== undefined, 'reference_image_invalid');
  refuseUnless(assetId === undefined || isAssetIdText(assetId), 'reference_image_asset_id_invalid');
  const url = safeHttpsUrl(reference.url);
  refuseUnless(reference.url === undefined || url !== undefined, 'reference_image_url_invalid');
  // The end is excluded: with a duration of 5, a start of 4.9 passes and 5 is refused.
  refuseUnless(isFiniteNumber(start) && start >= 0 && start < duration, 'reference_image_start_time_invalid');
  refuseUnless(!isFirst || start === 0, 'reference_image_first_start_time_invalid');
  // Spreading undefined adds no key, so an absent asset_id or url is left out of the entry.
  return { ...(assetId && { asset_id: assetId }), ...(url && { url }), start_time_seconds: start };
}

/**
 * The first entry is compared with -1, which any accepted start exceeds. Starts of 0, 2, 2 fail at
 * the third, because 2 is not greater than 2.
 */
function areIncreasing(references: MotionReferenceBody[]): boolean {
  return references.every(
    ({ start_time_seconds: start }, index) => start > (references[index - 1]?.start_time_seconds ?? -1),
  );
}

function paramsBody(
  params: unknown,
  resolution: MotionResolution,
  view: MotionTransferCapabilityView,
): MotionTransferBody['params'] {
  refuseUnless(isRecord(params), 'params_invalid');
  const { frame_rate, jitter_strength, pose_strength } = params;
  // All three types are checked before any range, so a missing pose_strength is reported ahead of
  // a frame_rate that is out of range.
  refuseUnless(isFiniteNumber(frame_rate), 'frame_rate_invalid');
  refuseUnless(isFiniteNumber(jitter_strength), 'jitter_strength_invalid');
  refuseUnless(isFiniteNumber(pose_strength), 'pose_strength_invalid');
  // The value must lie in the range and on its step grid: with min 0, max 1 and step 0.1, 0.3
  // passes and 0.35 does not. A null range refuses every value.
  refuseUnless(isWithinSpec(frame_rate, view.numeric.frame_rate), 'frame_rate_invalid');
  refuseUnless(isWithinSpec(jitter_strength, view.numeric.jitter_strength), 'jitter_strength_invalid');
  refuseUnless(isWithinSpec(pose_strength, view.numeric.pose_strength), 'pose_strength_invalid');
  refuseUnless(params.output_resolution === resolution, 'output_resolution_invalid');
  const qualityMode = view.options.qualityModes.find((option) => option === params.quality_mode);
  refuseUnless(qualityMode !== undefined, 'quality_mode_invalid');
  return {
    frame_rate,
    output_resolution: resolution,
    quality_mode: qualityMode,
    jitter_strength,
    pose_strength,
    capability_driven: true,
    feature: 'motion_transfer',
  };
}
