/*
 * Turns a draft into the body to submit for one of two routes. The checks run first and stop at
 * the first refusal; the body is put together after that. Route and material contract are separate
 * choices: the route sets the model key, the spelling of the business mode and whether video and
 * audio lists are written, while the capability's contract decides between role lists and frame
 * fields.
 */
import { type BusinessMode, serverBusinessMode } from '../../../base/business-mode.ts';
import { refuseUnless } from '../../refuse-unless.ts';
import { trimmedText } from '../capability/read-record.ts';
import { isOnV2Route, minimaxH3ModelId, parseMiniMaxH3Capability } from './capability.ts';
import { type H3Draft, validateH3Form } from './form-check.ts';
import { h3ImageRoles } from './material-contract.ts';
import { type H3Material, type H3MaterialRole, type MaterialIdentity, referenceIdentity } from './materials.ts';

export interface H3RequestInput {
  /** Absent on the older route. */
  generationRoute?: 'v2';
  capability: unknown;
  businessMode: BusinessMode;
  clientRequestId: string;
  draft: H3Draft;
}

type RoleReference = { role: H3MaterialRole } & MaterialIdentity;

export interface H3RequestBody {
  /** On the v2 route; the older one names it `model_id`. */
  model?: typeof minimaxH3ModelId;
  model_id?: typeof minimaxH3ModelId;
  workspace: 'video';
  business_mode: 'domestic' | 'cross' | 'crossBorder';
  output_count: 1;
  client_request_id: string;
  prompt: string;
  duration: number;
  resolution: string;
  ratio: string;
  /**
   * The three lists and the frame fields below are alternatives; `materialFields` fills one group
   * or the other.
   */
  image_refs?: RoleReference[];
  video_refs?: RoleReference[];
  audio_refs?: RoleReference[];
  first_frame?: MaterialIdentity;
  last_frame?: MaterialIdentity;
  images?: MaterialIdentity[];
}

/** Builds the body to submit, or throws the code of the first fault; a faulty draft gives all its codes. */
export function buildMiniMaxH3Request(input: H3RequestInput): H3RequestBody {
  const { capability, businessMode, draft } = input;
  const onV2Route = input.generationRoute === 'v2';
  // Works both ways: a v2 request with a capability of the older route is refused, and so is the
  // reverse.
  refuseUnless(onV2Route === isOnV2Route(capability), 'generation_route_mismatch');
  refuseUnless(businessMode === 'domestic' || businessMode === 'crossBorder', 'business_mode_invalid');
  const requestId = trimmedText(input.clientRequestId);
  refuseUnless(requestId !== '', 'client_request_id_required');
  refuseUnless(requestId.length <= 120, 'client_request_id_invalid');
  const { errorCodes } = validateH3Form(capability, draft);
  refuseUnless(errorCodes.length === 0, errorCodes.join(','));
  // On v2 a material that carries an `image_id` is refused; on the older route this check lets it
  // through.
  refuseUnless(!onV2Route || !draft.materials.some(({ image_id }) => image_id), 'material_reference_invalid');
  return {
    ...(onV2Route ? { model: minimaxH3ModelId } : { model_id: minimaxH3ModelId }),
    workspace: 'video',
    business_mode: onV2Route ? serverBusinessMode(businessMode) : businessMode,
    output_count: 1,
    client_request_id: requestId,
    prompt: draft.prompt.trim(),
    duration: draft.duration,
    resolution: draft.resolution,
    ratio: draft.ratio,
    ...materialFields(capability, draft.materials, onV2Route),
  };
}

function materialFields(
  capability: unknown,
  materials: readonly H3Material[],
  onV2Route: boolean,
): Partial<H3RequestBody> {
  const contract = parseMiniMaxH3Capability(capability)?.materialContract;
  if (materials.length === 0) return {};
  // Filtering keeps the order of the draft, not the order of `roles`.
  const withRoles = (roles: readonly string[]) => materials.filter(({ role }) => roles.includes(role));
  if (contract === 'image_refs') {
    const references = (...roles: string[]) =>
      withRoles(roles).map((material) => ({ role: material.role, ...referenceIdentity(material) }));
    // Lists are written even when they are empty: a lone reference video on v2 still comes with an
    // empty `audio_refs`.
    return {
      image_refs: references(...h3ImageRoles),
      ...(onV2Route && { video_refs: references('reference_video'), audio_refs: references('reference_audio') }),
    };
  }
  // Takes the first match; without one the name stays undefined and the spread below writes no
  // field.
  const [firstFrame] = withRoles(['first_frame']).map(referenceIdentity);
  const [lastFrame] = withRoles(['last_frame']).map(referenceIdentity);
  const images = withRoles(['reference_image']).map(referenceIdentity);
  return {
    ...(firstFrame && { first_frame: firstFrame }),
    ...(lastFrame && { last_frame: lastFrame }),
    ...(images.length > 0 && { images }),
  };
}
