/*
 * Builds the choices that a model of the older road offers: its resolutions, the ratios of each,
 * and for `image_gpt` the size that goes with each ratio. The count is fixed at one picture.
 * Without availability the same choices are still listed, but disabled and with the reason.
 */
import { isOnNewerRoad } from '../../core/contracts/generation-v2/models.ts';
import { imageModelRatioOptions, imageModelResolutionOptions } from '../../core/contracts/image-models/catalogue.ts';
import { gptSizeForTierAndRatio } from '../../core/contracts/multi-image/pixel-sizes.ts';
import { closedCapability, type ImageWorkflowCapability } from '../../core/tasks/image-requests/workflow-capability.ts';
import { isOutfitModel } from '../outfit-models.ts';

const priceLabel = '最终扣点以服务端为准';
const signInFirst = '请登录桌面客户端后生成';

/** What a model of the older road offers, in the form in which the service describes the newer one. */
export function outfitLegacyCapability(selectedModel: string, available: boolean): ImageWorkflowCapability {
  // A model that isn't for outfits, or is on the newer road, is shown with the choices of
  // `image_gpt`.
  const model = isOutfitModel(selectedModel) && !isOnNewerRoad(selectedModel) ? selectedModel : 'image_gpt';
  const resolutionOptions = imageModelResolutionOptions(model).map(({ value, label }) => {
    const ratioOptions = imageModelRatioOptions(model, value);
    return {
      value,
      label,
      disabled: !available,
      disabledReason: available ? '' : signInFirst,
      ratioOptions,
      aspectRatioSizes: model === 'image_gpt' ? sizesOf(ratioOptions) : {},
    };
  });
  // The spread comes first, so the price and the choices replace what the closed capability says
  // of them.
  if (!available) return { ...closedCapability(signInFirst), priceLabel, countOptions: [1], resolutionOptions };
  return {
    available,
    manualAvailable: false,
    message: priceLabel,
    priceLabel,
    countOptions: [1],
    resolutionOptions,
  };
}

/**
 * Worked out at 1K whatever the resolution, with 'auto' kept as '1K'. `readPoster` expects the
 * same sizes, so the two must change together.
 */
const sizesOf = (ratios: readonly { value: string }[]) =>
  Object.fromEntries(ratios.map(({ value }) => [value, value === 'auto' ? '1K' : gptSizeForTierAndRatio('1K', value)]));
