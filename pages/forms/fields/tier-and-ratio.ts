import { imageModelRatioOptions } from '../../core/contracts/image-models/catalogue.ts';
import type { ImageWorkflowCapability } from '../../core/tasks/image-requests/workflow-capability.ts';
import type { ComposerOption } from '../composer/composer-props.ts';

/** What the service offers of the 3.5 model for a page's workflow. */
export type TierCapability = Pick<ImageWorkflowCapability, 'available' | 'message' | 'resolutionOptions'>;

/** The tier as the service offers it; nothing while it doesn't. */
export function tierOption({ resolutionOptions }: TierCapability, tier: string) {
  return resolutionOptions.find(({ value }) => value === tier);
}

export function isTierOpen(capability: TierCapability, tier: string): boolean {
  return capability.available && tierOption(capability, tier)?.disabled === false;
}

/** The tiers of the service. One that is closed says why. Until they are known there is only the chosen one. */
export function capabilityTierOptions(
  { resolutionOptions, message }: TierCapability,
  chosen: string = '1K',
): ComposerOption[] {
  if (resolutionOptions.length === 0) return [{ value: chosen, label: chosen, disabled: true, note: message }];
  return resolutionOptions.map(({ value, label, disabled, disabledReason }) => ({
    value,
    label: disabled && disabledReason ? `${label}（${disabledReason}）` : label,
    disabled,
  }));
}

/** The ratios at a tier. A chosen one that the tier doesn't offer stays visible, at their head. */
export function capabilityRatioOptions(capability: TierCapability, tier: string, ratio: string): ComposerOption[] {
  const option = tierOption(capability, tier);
  const note = option?.disabledReason || capability.message;
  const closed = isTierOpen(capability, tier) ? {} : { disabled: true, note };
  const offered = option?.ratioOptions ?? imageModelRatioOptions('image_gpt_2_5', tier);
  const options: ComposerOption[] = offered.map((choice) => ({ ...choice, ...closed }));
  return withChosenOption(options, ratio, '当前档位不支持');
}

/** A select can't show what it doesn't list. */
function withChosenOption(options: ComposerOption[], value: string, reason: string): ComposerOption[] {
  if (options.some((option) => option.value === value)) return options;
  return [{ value, label: `${value}（${reason}）`, disabled: true }, ...options];
}
