import type { BusinessMode } from '../../core/base/business-mode.ts';
import { isAssetIdText } from '../../core/contracts/video/material-reference.ts';
import type {
  MotionNumericField,
  MotionTransferCapabilityView,
} from '../../core/contracts/video/motion-transfer/capability.ts';
import {
  type MotionTransferForm,
  validateMotionTransferForm,
} from '../../core/contracts/video/motion-transfer/form-check.ts';
import { thingKey } from '../../core/tasks/store/own-things.ts';
import { type Material, materialSignature, materialsOf } from '../materials/material.ts';
import type { UploadedMaterial } from '../materials/upload-material.ts';

/** A picture, and from which second of the motion video on the film shows what is on it. */
export interface MotionReference {
  material: Material;
  /** As typed. Absent: `startsOf` finds one. */
  startSeconds?: number;
}

/** What the seller has entered. What is left out is as the service suggests it. */
export interface MotionDraft {
  video?: Material;
  /** Of the motion video; NaN where it can't be read. */
  seconds: number;
  references: readonly MotionReference[];
  settings: Partial<MotionSettings>;
}

export type MotionSettings = Record<MotionNumericField, number> & { resolution: string; quality_mode: string };

export const emptyMotion: MotionDraft = { seconds: Number.NaN, references: [], settings: {} };

export const referencesOf = (files: readonly File[]): MotionReference[] =>
  materialsOf(files, 'image').map((material) => ({ material }));

export function motionSettings({ defaults }: MotionTransferCapabilityView, { settings }: MotionDraft): MotionSettings {
  const { resolution, quality_mode, frame_rate, jitter_strength, pose_strength } = defaults;
  return {
    resolution: resolution ?? '',
    quality_mode: quality_mode ?? '',
    frame_rate: frame_rate ?? Number.NaN,
    jitter_strength: jitter_strength ?? Number.NaN,
    pose_strength: pose_strength ?? Number.NaN,
    ...settings,
  };
}

/**
 * When each picture begins. What isn't typed follows a second after the one before it, or evenly where so many seconds
 * don't fit.
 */
export function startsOf({ references, seconds }: Pick<MotionDraft, 'references' | 'seconds'>): number[] {
  const typed = references.map(({ startSeconds }) => startSeconds);
  const isTyped = (start: number | undefined) => start !== undefined;
  return typed.map((start, index) => {
    if (start !== undefined) return start;
    // The first one begins the film, typed or not.
    const before = Math.max(0, typed.slice(0, index).findLastIndex(isTyped));
    const next = typed.findIndex((one, place) => place > index && isTyped(one));
    const end = next < 0 ? typed.length : next;
    const [from, until] = [typed[before] ?? 0, typed[next] ?? seconds];
    const [place, count] = [index - before, end - before];
    const last = Math.floor(from) + count - 1;
    const isSpread = from < until && until <= last;
    return isSpread ? Math.floor((from + ((until - from) * place) / count) * 10) / 10 : Math.floor(from) + place;
  });
}

/** Stands for every file in the check before anything is uploaded. */
const uploadedLater = 'https://upload.invalid/material';

/** Why the draft can't be sent; '' when it can, once its files are with the service. `uploaded`: they are, video first. */
export function motionFault(
  capability: unknown,
  view: MotionTransferCapabilityView,
  draft: MotionDraft,
  uploaded?: readonly UploadedMaterial[],
): string {
  const { video, seconds } = draft;
  const addressOf = (place: number) => (uploaded ? (uploaded[place]?.url ?? '') : uploadedLater);
  const form: MotionTransferForm = {
    video: video ? { status: 'ready', url: addressOf(0), duration: seconds } : null,
    reference_images: startsOf(draft).map((start, index) => ({
      status: 'ready',
      url: addressOf(index + 1),
      start_time_seconds: start,
    })),
    ...motionSettings(view, draft),
  };
  return validateMotionTransferForm(capability, form).messages[0] ?? '';
}

/** What the film is made of: the same choice gives the same text, whichever addresses its files get. */
export function motionSignature(view: MotionTransferCapabilityView, draft: MotionDraft): string {
  return JSON.stringify([view.model, ...madeOf(draft), motionSettings(view, draft)]);
}

function madeOf(draft: MotionDraft) {
  const { video, references, seconds } = draft;
  const files = [video, ...references.map(({ material }) => material)].map((file) => file && materialSignature(file));
  return [files, startsOf(draft), seconds];
}

/** The same film, however large and well it is made. */
export function orderedMotion(market: BusinessMode, view: MotionTransferCapabilityView, draft: MotionDraft): string {
  const { resolution: _, quality_mode: __, ...settings } = motionSettings(view, draft);
  return thingKey('motion_transfer', market, [...madeOf(draft), settings]);
}

/** What is asked for, without the id. The same order gives the same text. */
export function motionOrder(
  view: MotionTransferCapabilityView,
  draft: MotionDraft,
  video: UploadedMaterial,
  pictures: readonly UploadedMaterial[],
) {
  const { resolution, ...params } = motionSettings(view, draft);
  return {
    model: view.model,
    video_url: video.url,
    image_url: pictures[0]?.url,
    reference_images: startsOf(draft).map((start, index) => {
      const { url, assetId } = pictures[index] ?? {};
      return { ...(isAssetIdText(assetId) && { asset_id: assetId }), url, start_time_seconds: start };
    }),
    duration: draft.seconds,
    resolution,
    params: { ...params, output_resolution: resolution },
  };
}
