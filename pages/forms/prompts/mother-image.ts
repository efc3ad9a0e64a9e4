import type { Choices } from '../../ui/index.ts';
import { type TierOffer, tierOption, withChosenOption } from '../fields/tier-and-ratio.ts';

/** What the service offers on the newer road, where one mother image is made and cut into the results. */
export interface MotherImageStatus extends TierOffer {
  resolution: string;
  disabled: boolean;
  submitLabel: string;
  onResolutionChange: (resolution: string) => void;
}

const chosenTier = (status: MotherImageStatus | undefined) => status && tierOption(status, status.resolution);

export function motherImageText(status: MotherImageStatus | undefined, ratio: string): string {
  const size = chosenTier(status)?.aspectRatioSizes[ratio];
  return `${status?.resolution || '1K'} 母图 · ${size ?? '待选择有效比例'}`;
}

/** Why nothing can be sent now; '' when it can. The tier is never lowered to make a ratio fit. */
export function motherImageProblem(status: MotherImageStatus | undefined, ratio: string): string {
  const tier = chosenTier(status);
  if (!tier || tier.disabled) return tier?.disabledReason || '当前母图清晰度暂不可用';
  return tier.aspectRatioSizes[ratio] ? '' : '当前清晰度不支持此比例，请重新选择比例；不会自动降低清晰度。';
}

/** A ratio that the tier doesn't offer stays in sight: the seller decides which of the two gives way. */
export function motherImageRatios(status: MotherImageStatus | undefined, ratio: string): Choices<string> {
  return withChosenOption(chosenTier(status)?.ratioOptions ?? [], ratio, '当前清晰度不可用');
}
