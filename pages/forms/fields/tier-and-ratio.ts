import { imageModelRatioOptions } from '../../core/contracts/image-models/catalogue.ts';
import type { ImageWorkflowCapability } from '../../core/tasks/image-requests/workflow-capability.ts';
import type { Choice } from '../../ui/index.ts';

/** What the service offers on the newer road for a page's workflow. */
export type TierCapability = TierOffer & Pick<ImageWorkflowCapability, 'available'>;
export type TierOffer = Pick<ImageWorkflowCapability, 'message' | 'resolutionOptions'>;

/** The tier as the service offers it; nothing while it doesn't. */
export function tierOption({ resolutionOptions }: TierOffer, tier: string) {
  return resolutionOptions.find(({ value }) => value === tier);
}

export function isTierOpen(capability: TierCapability, tier: string): boolean {
  return capability.available && tierOption(capability, tier)?.disabled === false;
}

/** The tiers of the service. One that is closed says why. Until they are known there is only the chosen one. */
export function capabilityTierOptions({ resolutionOptions, message }: TierOffer, chosen = '1K'): Choice<string>[] {
  if (resolutionOptions.length === 0) return [{ value: chosen, label: chosen, disabled: true, title: message }];
  return resolutionOptions.map(({ value, label, disabled, disabledReason }) => ({
    value,
    label: disabled && disabledReason ? `${label}（${disabledReason}）` : label,
    disabled,
  }));
}

/** The ratios at a tier. A chosen one that the tier doesn't offer stays visible, at their head. */
export function capabilityRatioOptions(capability: TierCapability, tier: string, ratio: string): Choice<string>[] {
  const option = tierOption(capability, tier);
  const title = option?.disabledReason || capability.message;
  const closed = isTierOpen(capability, tier) ? {} : { disabled: true, title };
  const offered = option?.ratioOptions ?? imageModelRatioOptions('image_gpt_2_5', tier);
  const options = offered.map((choice) => ({ ...choice, ...closed }));
  return withChosenOption(options, ratio, '当前档位不支持');
}

/** A select can't show what it doesn't list. */
export function withChosenOption(options: readonly Choice<string>[], value: string, reason: string): Choice<string>[] {
  if (options.some((option) => option.value === value)) return [...options];
  return [{ value, label: `${value}（${reason}）`, disabled: true }, ...options];
}
