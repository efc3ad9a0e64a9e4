/*
 * Checks a filled form against the capability and returns the faults with codes and messages. It
 * builds a flat list of rules, in the order capability, video, images, options, and hands it to
 * `checkForm`. Video and images are treated as unchecked data, so their shape is tested at run
 * time. Some faults hold back the checks that depend on them: a video that isn't ready gets no
 * message about its address or duration.
 */
import { type Fields, isRecord } from '../../../base/read-first.ts';
import { checkForm, type FormRule, type VideoValidationResult } from '../../form-check.ts';
import { safeHttpsUrl } from '../../web-address.ts';
import { isCapabilityUsable } from '../capability/availability.ts';
import { isFiniteNumber } from '../capability/read-record.ts';
import { isAssetIdText } from '../material-reference.ts';
import { type MotionTransferCapabilityView, mostReferenceImages, parseMotionTransferCapability } from './capability.ts';
import { isWithinSpec } from './numeric-fields.ts';

export type MotionMaterialStatus = 'uploading' | 'failed' | 'ready';

export interface MotionReferenceImage {
  status: MotionMaterialStatus;
  asset_id?: string;
  url?: string;
  /** The second of the motion video from which this image applies. */
  start_time_seconds: number;
}

export interface MotionTransferForm {
  video: { status: MotionMaterialStatus; url: string; duration: number } | null;
  reference_images: MotionReferenceImage[];
  resolution: string;
  quality_mode: string;
  /** NaN when the user left a number empty. */
  frame_rate: number;
  jitter_strength: number;
  pose_strength: number;
}

export function validateMotionTransferForm(capability: unknown, form: MotionTransferForm): VideoValidationResult {
  const view = parseMotionTransferCapability(capability);
  // Without a view the count is still checked, against the general maximum of 7.
  const maximum = view?.maxReferenceImages ?? mostReferenceImages;
  const references: unknown[] = form.reference_images;
  // Same index as `references`; null marks a start that can't be used.
  const starts = references.map((reference) => startSecond(reference, form.video?.duration));
  // A rule is a fault flag, a code and a message; codes come out in the order of this list.
  return checkForm([
    ...capabilityRules(capability, view),
    ...videoRules(form.video),
    [
      references.length < 1 || references.length > maximum,
      'reference_image_count_invalid',
      `参考图数量必须为 1 到 ${maximum} 张`,
    ],
    ...references.flatMap((reference, index) => referenceRules(reference, starts[index] ?? null, index)),
    [
      view?.strictStartTimesIncreasing === true && starts.some((start, index) => isNotLater(start, starts[index - 1])),
      'reference_image_start_time_not_increasing',
      '参考图开始时间必须严格递增',
    ],
    ...(view?.contractValid ? optionRules(view, form) : []),
  ]);
}

function capabilityRules(capability: unknown, view: MotionTransferCapabilityView | null): FormRule[] {
  if (!view) return [[true, 'capability_missing', '服务端未提供动作迁移能力']];
  // The cast holds because a view exists for records alone.
  const enabled = (capability as Fields).enabled === true;
  // Unavailability is reported for an enabled capability, so a disabled one isn't named twice. The
  // contract is judged independently of both.
  return [
    [!enabled, 'capability_disabled', '动作迁移能力暂未启用'],
    [enabled && !isCapabilityUsable(capability), 'capability_unavailable', '动作迁移能力暂不可用'],
    [!view.contractValid, 'capability_contract_invalid', '动作迁移参数配置不可用'],
  ];
}

function videoRules(video: unknown): FormRule[] {
  if (!isRecord(video)) return [[true, 'video_required', '请上传一个动作参考视频']];
  if (video.status === 'uploading') return [[true, 'video_uploading', '动作参考视频仍在上传']];
  if (video.status === 'failed') return [[true, 'video_failed', '动作参考视频上传失败']];
  if (video.status !== 'ready') return [[true, 'video_not_ready', '动作参考视频尚未准备完成']];
  return [
    [!safeHttpsUrl(video.url), 'video_url_invalid', '动作参考视频必须使用安全的 HTTPS 地址'],
    [!isDuration(video.duration), 'video_duration_invalid', '无法读取有效的动作视频时长'],
  ];
}

function referenceRules(reference: unknown, start: number | null, index: number): FormRule[] {
  if (!isRecord(reference)) return [[true, 'reference_image_not_ready', '参考图数据无效']];
  // The first image has extra duties: it starts at exactly 0 and needs an HTTPS address even when
  // it has an asset id.
  const isFirst = index === 0;
  return [
    statusRule(reference),
    [start === null, 'reference_image_start_time_invalid', '参考图开始时间必须为非负数且小于视频时长'],
    [
      isFirst && reference.start_time_seconds !== 0,
      'reference_image_first_start_time_invalid',
      '第一张参考图的开始时间必须为 0',
    ],
    [
      isFirst && !safeHttpsUrl(reference.url),
      'reference_image_first_url_required',
      '第一张参考图必须上传完成并保留安全的 HTTPS 地址',
    ],
  ];
}

function statusRule(reference: Fields): FormRule {
  if (reference.status === 'uploading') return [true, 'reference_image_uploading', '参考图仍在上传'];
  if (reference.status === 'failed') return [true, 'reference_image_failed', '存在上传失败的参考图'];
  if (reference.status !== 'ready') return [true, 'reference_image_not_ready', '参考图尚未准备完成'];
  return [
    !namesUploadedImage(reference),
    'reference_image_reference_invalid',
    '参考图必须使用安全的服务端资产 ID 和/或 HTTPS 地址',
  ];
}

function namesUploadedImage({ asset_id, url }: Fields): boolean {
  if (asset_id === undefined && url === undefined) return false;
  // One of the two is enough, but what is given has to pass: a good address doesn't make up for a
  // bad asset id.
  return (asset_id === undefined || isAssetIdText(asset_id)) && (url === undefined || safeHttpsUrl(url) !== undefined);
}

function isDuration(value: unknown): value is number {
  return isFiniteNumber(value) && value > 0;
}

/** The second at which an image starts to apply; null when that can't be. */
function startSecond(reference: unknown, duration: unknown): number | null {
  const start = isRecord(reference) ? reference.start_time_seconds : undefined;
  if (!isFiniteNumber(start) || start < 0) return null;
  // The end is excluded: with 8.5 seconds of video, 8.5 gives null and 8.4 is kept. Without a
  // readable duration there is no upper limit, since the video rules report that fault.
  return isDuration(duration) && start >= duration ? null : start;
}

function isNotLater(start: number | null, previous: number | null | undefined): boolean {
  // Equal starts count as a fault, so 0, 5, 5 fails at the third image. The first image has no
  // predecessor, and a null on either side is skipped because it has its own message.
  return start !== null && previous !== null && previous !== undefined && start <= previous;
}

/**
 * Called for a valid contract, where the number specs aren't null and the choices aren't empty. A
 * number left empty arrives as NaN and is out of range.
 */
function optionRules(view: MotionTransferCapabilityView, form: MotionTransferForm): FormRule[] {
  const outOfRange = (name: keyof typeof view.numeric) => !isWithinSpec(form[name], view.numeric[name]);
  return [
    [!isOneOf(view.options.resolutions, form.resolution), 'resolution_invalid', '分辨率仅支持 480P 或 720P'],
    [!isOneOf(view.options.qualityModes, form.quality_mode), 'quality_mode_invalid', '质量模式仅支持 fast 或 quality'],
    [outOfRange('frame_rate'), 'frame_rate_invalid', '帧率不符合服务端能力范围或步长'],
    [outOfRange('jitter_strength'), 'jitter_strength_invalid', '抖动强度不符合服务端能力范围或步长'],
    [outOfRange('pose_strength'), 'pose_strength_invalid', '姿势强度不符合服务端能力范围或步长'],
  ];
}

function isOneOf(options: readonly string[], value: string): boolean {
  // Case counts: `480p` isn't `480P`.
  return options.includes(value);
}
