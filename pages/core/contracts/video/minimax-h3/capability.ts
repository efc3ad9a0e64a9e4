import type { Fields } from '../../../base/read-first.ts';
import { record } from '../../record.ts';
import { statesUnavailable } from '../capability/availability.ts';
import { firstDefined, firstPresent, readNumber } from '../capability/read-record.ts';
import { type H3Defaults, readH3FieldContract } from './field-contract.ts';
import { type H3MaterialContract, supportsH3MediaRefs } from './material-contract.ts';

export const minimaxH3ModelId = 'video_minimax_h3';

export interface H3CapabilityView {
  modelId: typeof minimaxH3ModelId;
  displayName: 'MiniMax H3';
  selectable: boolean;
  /** The customer's text; null when the model can be used. */
  disabledReason: string | null;
  pointsPerSecond: number | null;
  supportsVideoInput: boolean;
  supportsAudioInput: boolean;
  defaults: H3Defaults;
  options: { resolutions: string[]; ratios: string[] };
  materialContract: H3MaterialContract | null;
}

export function isMinimaxH3Capability(value: unknown): value is Fields {
  return firstDefined(value, ['model', 'model_id', 'modelId', 'id']) === minimaxH3ModelId;
}

/** The mark that the video page sets on an entry that it took from the v2 route's document. */
export function isOnV2Route(capability: unknown): boolean {
  return record(capability)?.generationRoute === 'v2';
}

/** The v2 route leaves `enabled` out; the older one has to state it. */
export function isH3Enabled(capability: Fields): boolean {
  return isOnV2Route(capability) ? capability.enabled !== false : capability.enabled === true;
}

export function h3PointsPerSecond(capability: Fields): number | null {
  const limits = isOnV2Route(capability) ? capability.limits : undefined;
  const points = readNumber(firstPresent(capability, ['points_per_second'], limits));
  return Number.isFinite(points) && points > 0 ? points : null;
}

/** Null when the value is no MiniMax H3 capability. */
export function parseMiniMaxH3Capability(capability: unknown): H3CapabilityView | null {
  if (!isMinimaxH3Capability(capability)) return null;
  const media = mediaInputs(capability);
  const fields = readH3FieldContract(capability);
  const pointsPerSecond = h3PointsPerSecond(capability);
  const inputContractHolds = isOnV2Route(capability)
    ? media.consistent && fields.materialContract === 'image_refs'
    : capability.supports_video_input === false;
  const refusals: [boolean, string][] = [
    [!isH3Enabled(capability), 'MiniMax H3 暂未启用'],
    [capability.available !== true || statesUnavailable(capability), 'MiniMax H3 暂不可用'],
    [!isVideoGeneration(capability), 'MiniMax H3 能力分类配置不可用'],
    [!inputContractHolds, 'MiniMax H3 输入能力配置不可用'],
    [pointsPerSecond === null, 'MiniMax H3 暂无有效单价'],
    [!fields.valid, 'MiniMax H3 参数配置不可用'],
  ];
  const disabledReason = refusals.find(([applies]) => applies)?.[1] ?? null;
  return {
    modelId: minimaxH3ModelId,
    displayName: 'MiniMax H3',
    selectable: disabledReason === null,
    disabledReason,
    pointsPerSecond,
    supportsVideoInput: media.video,
    supportsAudioInput: media.audio,
    defaults: fields.defaults,
    options: { resolutions: fields.resolutions, ratios: fields.ratios },
    materialContract: fields.materialContract,
  };
}

/** Only the v2 route takes videos and audio clips, and only when flag and field description agree. */
function mediaInputs(capability: Fields): { video: boolean; audio: boolean; consistent: boolean } {
  if (!isOnV2Route(capability)) return { video: false, audio: false, consistent: true };
  const flags = [
    firstPresent(capability, ['supports_video_input'], capability.limits),
    firstPresent(capability, ['supports_audio_input'], capability.limits),
  ];
  const video = flags[0] === true && supportsH3MediaRefs(capability, 'video_refs', 'reference_video');
  const audio = flags[1] === true && supportsH3MediaRefs(capability, 'audio_refs', 'reference_audio');
  return { video, audio, consistent: flags[0] === video && flags[1] === audio };
}

function isVideoGeneration(capability: Fields): boolean {
  const category = firstDefined(capability, ['category', 'task_category', 'taskCategory']);
  return (
    typeof category === 'string' &&
    category
      .trim()
      .toLowerCase()
      .replace(/[\s-]+/g, '_') === 'video_generation'
  );
}
