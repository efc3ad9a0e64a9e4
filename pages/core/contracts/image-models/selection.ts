import { Refusal } from '../../base/refusal.ts';
import {
  type ImageModelId,
  imageModelRatioOptions,
  imageModelResolutionOptions,
  normalizeImageModel,
  ratiosByModel,
} from './catalogue.ts';
import { ratioSizesOfTier } from './pixel-sizes.ts';

const unsupportedModel = '请选择支持的图片模型';

/** The model's choices as a form or a request holds them: nothing is known of them yet. */
interface Choice {
  resolution?: unknown;
  ratio?: unknown;
}

export interface ImageModelSelection {
  model: ImageModelId;
  ratio: string;
  resolution: string;
}

type SelectionCheck = ({ ok: true; aspectRatio: string } & ImageModelSelection) | { ok: false; error: string };

/** What a request carries for a ratio: a pixel size for the 3.5 model, the ratio itself for the others; else ''. */
export function imageModelAspectRatio(model: unknown, ratio: unknown, tier: unknown = '1K'): string {
  const id = normalizeImageModel(model);
  if (!id || typeof ratio !== 'string' || !ratiosByModel[id].includes(ratio)) return '';
  return id === 'image_gpt_2_5' ? (ratioSizesOfTier(tier)[ratio] ?? '') : ratio;
}

export function validateGpt25PixelSize(value: unknown, tier: unknown = '1K'): boolean {
  return Object.values(ratioSizesOfTier(tier)).some((size) => size === value);
}

/** Keeps of a choice what the model allows and puts its defaults in place of the rest. */
export function normalizeImageModelSelection(model: unknown, choice: Choice): ImageModelSelection {
  const id = normalizeImageModel(model);
  if (!id) throw new Refusal(unsupportedModel);
  const resolution = offeredTier(id, choice.resolution) ?? (id === 'image_ombrix2_5' ? '2K' : '1K');
  return { model: id, ratio: offeredRatio(id, choice.ratio, resolution) ?? '1:1', resolution };
}

/** Checks the choice of a request as it is; nothing is put in place of a choice that the model doesn't offer. */
export function validateImageModelSelection(model: unknown, choice: Choice): SelectionCheck {
  const id = normalizeImageModel(model);
  if (!id) return { ok: false, error: unsupportedModel };
  const resolution = offeredTier(id, choice.resolution);
  if (!resolution) return { ok: false, error: '当前模型不支持所选分辨率，请重新选择' };
  const ratio = offeredRatio(id, choice.ratio, resolution);
  if (!ratio) return { ok: false, error: '当前分辨率不支持所选图片比例，请重新选择' };
  return { ok: true, model: id, ratio, resolution, aspectRatio: imageModelAspectRatio(id, ratio, resolution) };
}

function offeredTier(model: ImageModelId, resolution: unknown): string | undefined {
  return imageModelResolutionOptions(model).find((option) => option.value === resolution)?.value;
}

function offeredRatio(model: ImageModelId, ratio: unknown, tier: string): string | undefined {
  return imageModelRatioOptions(model, tier).find((option) => option.value === ratio)?.value;
}
