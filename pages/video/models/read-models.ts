/*
 * Joins the models of two capability documents into one list of VideoModel entries, which the form
 * can treat alike. The older document gives the tier and OMNI models, the v2 document the MiniMax
 * H3 one, and both are asked for at the same time. The reason a model is closed travels in its
 * disabledReason, and firstModel relies on '' there to find one that can be ordered. Whether a
 * document failed is told by isComplete, as the list alone doesn't show it.
 */
import type { ApiClient } from '../../core/api/client/create-client.ts';
import { type Fields, isRecord } from '../../core/base/read-first.ts';
import { Refusal } from '../../core/base/refusal.ts';
import { requireGenerationV2Capability } from '../../core/contracts/generation-v2/capabilities/views.ts';
import { h3Durations } from '../../core/contracts/generation-v2/choices.ts';
import { isHiddenVideoCapability, withCapabilityModel } from '../../core/contracts/video/capability/model-ids.ts';
import { firstNonEmpty } from '../../core/contracts/video/capability/read-record.ts';
import { videoTierOptions } from '../../core/contracts/video/capability/tiers.ts';
import { minimaxH3ModelId, parseMiniMaxH3Capability } from '../../core/contracts/video/minimax-h3/capability.ts';
import { parseOmniCapability } from '../../core/contracts/video/omni/capability.ts';
import { tierModel } from './tier-model.ts';
import type { VideoModel } from './video-model.ts';

type ModelsClient = Pick<ApiClient, 'fetchVideoCapabilities' | 'getGenerationV2Capabilities'>;

/** All video models that the service lists. One of its two documents may be out of reach, but not both. */
export async function readVideoModels(
  client: ModelsClient,
): Promise<{ models: readonly VideoModel[]; isComplete: boolean }> {
  // Waits for both and doesn't reject itself, so the failure of one document leaves the models of
  // the other.
  const [older, h3] = await Promise.allSettled([client.fetchVideoCapabilities(), readH3(client)]);
  if (older.status === 'rejected' && h3.status === 'rejected') throw older.reason;
  const listed = older.status === 'fulfilled' ? capabilitiesOf(older.value) : [];
  const models = [
    ...videoTierOptions(listed).map(({ capability }) => tierModel(capability)),
    ...listed.flatMap((capability) => omniModel(capability) ?? []),
    ...(h3.status === 'fulfilled' ? h3.value : []),
  ];
  return { models, isComplete: older.status === 'fulfilled' && h3.status === 'fulfilled' };
}

/** From the v2 route's document. What that closes, or describes in an unknown way, is listed with the reason. */
async function readH3(client: ModelsClient): Promise<VideoModel[]> {
  // Stands in until the document is here: if the call itself ends in a Refusal, the model is built
  // from this id alone.
  let capability: Fields = { model: minimaxH3ModelId };
  let closedText = '';
  try {
    const document = await client.getGenerationV2Capabilities({ model: minimaxH3ModelId });
    // Taken before the check below, so that an entry which the check refuses still gives the
    // closed model its own details. With no entry this is {}, as spreading undefined adds nothing.
    capability = { ...document.models[0] };
    requireGenerationV2Capability(document, minimaxH3ModelId, 'video');
  } catch (error) {
    // Only a Refusal becomes the text of a closed model. Other errors, such as a lost connection,
    // reject here, and readVideoModels turns them into isComplete: false.
    if (!(error instanceof Refusal)) throw error;
    closedText = error.message;
  }
  return [h3Model({ ...capability, generationRoute: 'v2' }, closedText)].filter((model) => model !== undefined);
}

/** The model entries of a capabilities reply, without those that are no longer offered. */
export function capabilitiesOf(reply: unknown): Fields[] {
  // A reply that is no record, or holds no list, gives no models instead of an error.
  const list = isRecord(reply) ? firstNonEmpty(reply, ['models', 'capabilities'], reply.data) : [];
  return (Array.isArray(list) ? list : [])
    .filter(isRecord)
    .flatMap((capability) => withCapabilityModel(capability) ?? [])
    .filter((capability) => !isHiddenVideoCapability(capability));
}

/** What a new film is made with until the seller chooses: the first that can be used. */
export function firstModel(models: readonly VideoModel[]): VideoModel | undefined {
  // The order of readVideoModels counts here: tier models, then OMNI, then H3. If all are closed
  // the first one is still returned, with its reason; undefined comes only from an empty list.
  return models.find(({ disabledReason }) => disabledReason === '') ?? models[0];
}

function omniModel(capability: Fields): VideoModel | undefined {
  const view = parseOmniCapability(capability);
  // The caller tries each listed capability, so those of other families end here and are dropped
  // from its list.
  if (!view) return undefined;
  const { durations, ratios, resolutions } = view.options;
  const { duration, ratio, resolution } = view.defaults;
  return {
    id: view.model,
    label: 'OMNI',
    family: 'omni',
    capability,
    disabledReason: view.disabledReason ?? '',
    pointsPerSecond: view.pointsPerSecond,
    ...{ durations, ratios, resolutions },
    defaults: { duration: duration ?? 0, ratio: ratio ?? '', resolution: resolution ?? '' },
    most: { image: view.maxImages, video: view.supportsVideoInput ? 1 : 0, audio: 0 },
    takesFrames: false,
  };
}

/**
 * The text of a refused check goes before the reason in the capability itself, which counts only
 * when closedText is ''.
 */
function h3Model(capability: Fields, closedText: string): VideoModel | undefined {
  const view = parseMiniMaxH3Capability(capability);
  if (!view) return undefined;
  const { duration, ratio, resolution } = view.defaults;
  return {
    id: view.modelId,
    label: view.displayName,
    family: 'h3',
    capability,
    disabledReason: closedText || (view.disabledReason ?? ''),
    pointsPerSecond: view.pointsPerSecond,
    durations: h3Durations,
    ...view.options,
    defaults: { duration: duration ?? 5, ratio: ratio ?? '', resolution: resolution ?? '' },
    most: { image: 9, video: view.supportsVideoInput ? 3 : 0, audio: view.supportsAudioInput ? 3 : 0 },
    takesFrames: true,
  };
}
