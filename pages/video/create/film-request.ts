import type { ApiClient } from '../../core/api/client/create-client.ts';
import type { OnBody } from '../../core/api/client/send.ts';
import { messageForSeller } from '../../core/api/error-texts/message-for-seller.ts';
import type { BusinessMode } from '../../core/base/business-mode.ts';
import { isHttpUrl } from '../../core/base/http-url.ts';
import type { Fields } from '../../core/base/read-first.ts';
import { hasNeverLeft, isLostReply, TaskQueryRecoveryError } from '../../core/base/request-errors.ts';
import { capabilitySupportsVideoInput } from '../../core/contracts/video/capability/availability.ts';
import { isAssetIdText } from '../../core/contracts/video/material-reference.ts';
import { type H3Draft, validateH3Form } from '../../core/contracts/video/minimax-h3/form-check.ts';
import type { H3Material } from '../../core/contracts/video/minimax-h3/materials.ts';
import { buildMiniMaxH3Request } from '../../core/contracts/video/minimax-h3/request-body.ts';
import { isOmniInvalidParametersRejection } from '../../core/contracts/video/omni/refusal.ts';
import { buildOmniRequest, type OmniRequest } from '../../core/contracts/video/omni/request-body.ts';
import { withoutAddress } from '../../core/tasks/uploads/upload-files.ts';
import type { UploadedMaterial } from '../materials/upload-material.ts';
import type { VideoModel } from '../models/video-model.ts';
import { type FilmMaterial, materialsFor, noneLeft, settingsOf, type VideoDraft } from './video-draft.ts';

/** What a film is ordered with, once all of it is with the service. */
interface FilmOrder {
  model: VideoModel;
  draft: VideoDraft;
  materials: readonly (UploadedMaterial & FilmMaterial)[];
  clientRequestId: string;
  businessMode: BusinessMode;
}

/** Why the draft can't be sent; '' when it can. Files that aren't uploaded yet are no reason. */
export function draftFault(
  model: VideoModel,
  draft: VideoDraft,
  materials: readonly FilmMaterial[] = materialsFor(model, draft),
): string {
  if (model.disabledReason) return model.disabledReason;
  if (draft.prompt.trim() === '') return '请填写提示词';
  if (model.family === 'h3') {
    const checked = h3Draft(model, draft, materials.map(h3Material));
    return validateH3Form(model.capability, checked, { allowLocal: true }).messages[0] ?? '';
  }
  // Any other address is left out of the request, and the film shows an invented product.
  return materials.every(({ url }) => url === undefined || isHttpUrl(url)) ? '' : withoutAddress;
}

function h3Draft(model: VideoModel, draft: VideoDraft, materials: readonly H3Material[]): H3Draft {
  const { prompt, materialMode } = draft;
  const { duration, ratio, resolution, ...others } = settingsOf(model, draft);
  noneLeft(others);
  return { prompt, materialMode, duration, ratio, resolution, materials };
}

/** The service goes by one name for each material. */
function h3Material({ role, file, url = '', assetId }: FilmMaterial): H3Material {
  const name = isAssetIdText(assetId) ? { asset_id: assetId } : url && { url };
  if (name) return { role, status: 'ready', ...name };
  return { role, status: 'local', ...(file && { file }) };
}

/** The body of the request, checked against what the service says of the model. */
export function filmRequest({ model, draft, materials, clientRequestId, businessMode }: FilmOrder): Fields {
  const { duration, ratio, resolution, ...others } = settingsOf(model, draft);
  noneLeft(others);
  const addresses = (kind: string) => materials.flatMap((material) => (material.kind === kind ? material.url : []));
  const own = { client_request_id: clientRequestId, prompt: draft.prompt.trim() };
  if (model.family === 'h3') {
    const checked = h3Draft(model, draft, materials.map(h3Material));
    const request = { capability: model.capability, businessMode, clientRequestId, draft: checked };
    return { ...buildMiniMaxH3Request({ ...request, generationRoute: 'v2' }) };
  }
  if (model.family === 'omni') {
    const [images, video] = [addresses('image'), addresses('video')];
    const request = {
      ...own,
      model: model.id,
      business_mode: businessMode,
      duration: 10,
      aspect_ratio: ratio,
    } as const;
    return { ...buildOmniRequest({ ...request, resolution, images, video }, model.capability) };
  }
  return {
    ...own,
    model_id: model.id,
    workspace: 'video',
    business_mode: businessMode,
    output_count: 1,
    ...{ duration, aspect_ratio: ratio, resolution },
    image_urls: addresses('image'),
    params: { capability_driven: true },
    client_no_video_input_spec: capabilitySupportsVideoInput(model.capability) !== true,
  };
}

/** The v2 route takes a request only with the price that the service has named for it. */
export async function withQuote(apiClient: ApiClient, body: Fields): Promise<Fields> {
  const { quote_fingerprint } = await apiClient.quoteGenerationV2(body);
  return { ...body, quote_fingerprint };
}

interface Submission {
  onBody: OnBody;
  /** Who pays. */
  actorUserId: number;
}

/** Sends a request by the route of its model. */
export function submitFilm(apiClient: ApiClient, model: VideoModel, body: Fields, { onBody, actorUserId }: Submission) {
  const { family, capability } = model;
  if (family === 'h3') return apiClient.submitGenerationV2(body, onBody);
  if (family === 'tier') return apiClient.submitGeneration(body, onBody);
  let hasLeft = false;
  const note: OnBody = async (sent) => {
    await onBody(sent);
    hasLeft = true;
  };
  return apiClient.submitOmbrix41(body as unknown as OmniRequest, capability, note).catch(async (error) => {
    const isClear = !hasLeft || hasNeverLeft(error) || isOmniInvalidParametersRejection(error);
    if (isClear || isLostReply(error)) throw error;
    // Any other refusal may stand beside a task: only the service can say that there is none.
    const id = String(body.client_request_id);
    const answer = await apiClient.lookupOriginalGenerationRequest(id, actorUserId, model.id).catch(() => undefined);
    throw answer?.kind === 'rejected' ? error : new TaskQueryRecoveryError('', messageForSeller(error));
  });
}
