import type { GenerationV2ResolutionOption } from '../../core/contracts/generation-v2/capabilities/options.ts';
import type { Choices } from '../../ui/index.ts';

/** What the service offers of the 3.5 image model, which makes one mother image that is cut into the results. */
export interface MotherImageStatus {
  resolutionOptions: readonly GenerationV2ResolutionOption[];
  resolution: string;
  disabled: boolean;
  message: string;
  submitLabel: string;
  onResolutionChange: (resolution: string) => void;
}

const chosenTier = (status: MotherImageStatus | undefined): GenerationV2ResolutionOption | undefined =>
  status?.resolutionOptions.find(({ value }) => value === status.resolution);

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
  const offered = chosenTier(status)?.ratioOptions ?? [];
  if (offered.some(({ value }) => value === ratio)) return offered;
  return [{ value: ratio, label: `${ratio}（当前清晰度不可用）`, disabled: true }, ...offered];
}
