import { type Fields, isRecord } from '../../../base/read-first.ts';
import { checkForm, type FormRule, type VideoValidationResult } from '../../form-check.ts';
import { h3Durations, h3Ratios, h3Resolutions } from '../../generation-v2/choices.ts';
import { trimmedText } from '../capability/read-record.ts';
import { type H3CapabilityView, isH3Enabled, isOnV2Route, parseMiniMaxH3Capability } from './capability.ts';
import { hasH3Defaults } from './field-contract.ts';
import { type H3Material, type H3MaterialMode, h3MaterialRules, type MaterialCheckOptions } from './materials.ts';

export interface H3Draft {
  prompt: string;
  duration: number;
  resolution: string;
  ratio: string;
  materialMode: H3MaterialMode;
  materials: readonly H3Material[];
}

export function validateH3Form(
  capability: unknown,
  draft: H3Draft,
  options: MaterialCheckOptions = {},
): VideoValidationResult {
  const view = parseMiniMaxH3Capability(capability);
  const hasMaterial = (role: string) => draft.materials.some((material) => material.role === role);
  return checkForm([
    ...capabilityRules(capability, view),
    [trimmedText(draft.prompt) === '', 'prompt_required', '请输入提示词'],
    [!h3Durations.includes(draft.duration), 'duration_invalid', '时长必须是 4 到 15 秒的整数'],
    [!h3Resolutions.includes(draft.resolution), 'resolution_invalid', '分辨率仅支持 768P 或 2K'],
    [!h3Ratios.includes(draft.ratio), 'ratio_invalid', '画面比例不受支持'],
    [
      hasMaterial('reference_video') && !view?.supportsVideoInput,
      'reference_video_unsupported',
      '服务端未开放参考视频输入',
    ],
    [
      hasMaterial('reference_audio') && !view?.supportsAudioInput,
      'reference_audio_unsupported',
      '服务端未开放参考音频输入',
    ],
    ...h3MaterialRules(draft.materialMode, draft.materials, options),
  ]);
}

function capabilityRules(capability: unknown, view: H3CapabilityView | null): FormRule[] {
  if (!view || !isRecord(capability)) return [[true, 'capability_missing', '服务端未提供 MiniMax H3 能力']];
  const rules = knownCapabilityRules(capability, view);
  const unexplained = !view.selectable && !rules.some(([broken]) => broken);
  return [...rules, [unexplained, 'capability_contract_invalid', view.disabledReason ?? 'MiniMax H3 暂不可用']];
}

function knownCapabilityRules(capability: Fields, view: H3CapabilityView): FormRule[] {
  return [
    [!isH3Enabled(capability), 'capability_disabled', 'MiniMax H3 暂未启用'],
    [capability.available !== true, 'capability_unavailable', 'MiniMax H3 暂不可用'],
    [
      !isOnV2Route(capability) && capability.supports_video_input !== false,
      'capability_video_input_invalid',
      'MiniMax H3 输入能力配置不可用',
    ],
    [view.pointsPerSecond === null, 'capability_missing_unit_price', 'MiniMax H3 暂无有效单价'],
    [
      !hasH3Defaults(view.defaults) || view.materialContract === null,
      'capability_contract_invalid',
      'MiniMax H3 参数配置不可用',
    ],
  ];
}
