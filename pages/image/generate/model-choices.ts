/*
 * Works out what the page offers, shows and expects to pay for a choice of model, tier and ratio.
 * Functions take a family key and translate it through one table to the catalogue's model id.
 * Families on the newer road get their tiers and ratios from the service's capability, the others
 * from the catalogue. The size label and the estimate both go through sentTier, so they speak of
 * the tier that is sent and not of the one chosen. Nothing here keeps state between calls.
 */
import { isOnNewerRoad } from '../../core/contracts/generation-v2/models.ts';
import { gpt25FixedPoints } from '../../core/contracts/generation-v2/quote.ts';
import {
  type ImageModelId,
  imageModelDisplayName,
  imageModelRatioOptions,
  imageModelResolutionOptions,
  normalizeImageModel,
} from '../../core/contracts/image-models/catalogue.ts';
import {
  normalizeImageModelSelection,
  validateImageModelSelection,
} from '../../core/contracts/image-models/selection.ts';
import { multiImageSizeLabel } from '../../core/contracts/multi-image/pixel-sizes.ts';
import { clampImageCount } from '../../core/contracts/multi-image/request-bodies.ts';
import { estimatedPointsForCount, formatPointNumber } from '../../core/tasks/image-requests/point-prices.ts';
import { compactPointText } from '../../core/tasks/points.ts';
import {
  capabilityRatioOptions,
  capabilityTierOptions,
  isTierOpen,
  type TierCapability,
} from '../../forms/fields/tier-and-ratio.ts';
import type { Choice } from '../../ui/index.ts';

/** The models of the page, by the keys that it uses for them, in the order in which they are offered. */
const modelsByFamily = {
  nano: 'image_nanoBanana2',
  ombrix21: 'image_nanoBanana2_1',
  ombrix25: 'image_ombrix2_5',
  gpt: 'image_gpt',
  ombrix31: 'image_ombrix3_1',
  gpt25: 'image_gpt_2_5',
} as const satisfies Record<string, ImageModelId>;

type ImageFamily = keyof typeof modelsByFamily;

/**
 * Tier and ratio are plain strings, so the type doesn't promise that they fit the family;
 * choiceForModel and choiceError see to that.
 */
export interface ModelChoice {
  family: ImageFamily;
  tier: string;
  ratio: string;
}

export const firstChoice: ModelChoice = { family: 'nano', tier: '1K', ratio: '1:1' };

/**
 * Follows the order of the table above, so moving a line there moves the model in the picker.
 */
const families = Object.keys(modelsByFamily) as ImageFamily[];

export const modelIdForComposerFamily = (family: ImageFamily): ImageModelId => modelsByFamily[family];

/** Anything that is no model of the page keeps the family. */
export function composerFamilyForModel(model: string, current: ImageFamily): ImageFamily {
  const id = normalizeImageModel(model);
  return families.find((family) => modelsByFamily[family] === id) ?? current;
}

export const composerFamilyLabel = (family: ImageFamily): string => imageModelDisplayName(modelsByFamily[family]);

const isNewer = (family: ImageFamily): boolean => isOnNewerRoad(modelsByFamily[family]);

/** These take a prompt always, and the service alone knows their price. */
export const isBrandFamily = (family: ImageFamily): boolean => family.startsWith('ombrix');

/** The choice after another model was picked: what the new one doesn't offer gives way. */
export function choiceForModel({ family: before, tier, ratio }: ModelChoice, model: string): ModelChoice {
  const family = composerFamilyForModel(model, before);
  // Picking this model sets 2K each time, even when it was the current one; only the ratio is
  // carried over.
  if (family === 'ombrix25') return { family, ...keptSelection(family, '2K', ratio) };
  // gpt25 goes to 1K only when another model came before: nano at 2K becomes gpt25 at 1K, while
  // gpt25 at 2K picked again stays at 2K. ombrix21 goes to 1K on each pick.
  const startsAnew = family === 'ombrix21' || (family === 'gpt25' && before !== 'gpt25');
  return { family, ...keptSelection(family, startsAnew ? '1K' : tier, ratio) };
}

function keptSelection(family: ImageFamily, tier: string, ratio: string): Omit<ModelChoice, 'family'> {
  // Values that the model doesn't know are replaced here: nano with 4K and 1:8, moved to gpt, ends
  // as 1K and 1:1.
  const kept = normalizeImageModelSelection(modelsByFamily[family], { resolution: tier, ratio });
  return { tier: kept.resolution, ratio: kept.ratio };
}

/** '' while the choice can be sent. */
export function choiceError(model: string, ratio: string, tier: string): string {
  const check = validateImageModelSelection(model, { ratio, resolution: tier });
  return check.ok ? '' : check.error;
}

export function modelOptions({ available, message }: TierCapability): Choice<string>[] {
  // A newer model stays in the list while the service is unavailable, but disabled and with the
  // service's message as its title. Where the condition is false, the spread adds nothing.
  return families.map((family) => ({
    value: modelsByFamily[family],
    label: composerFamilyLabel(family),
    ...(isNewer(family) && !available && { disabled: true, title: message }),
  }));
}

export function tierOptions({ family }: ModelChoice, capability: TierCapability): readonly Choice<string>[] {
  return isNewer(family) ? capabilityTierOptions(capability) : imageModelResolutionOptions(modelsByFamily[family]);
}

/**
 * The chosen ratio is handed on so that one the tier doesn't support can still be listed,
 * disabled: 1:8 at gpt25 1K comes first, before 1:1.
 */
export function ratioOptions({ family, tier, ratio }: ModelChoice, capability: TierCapability): Choice<string>[] {
  return isNewer(family)
    ? capabilityRatioOptions(capability, tier, ratio)
    : imageModelRatioOptions(modelsByFamily[family]);
}

/**
 * An older model is open whatever the capability says, so a failed look-up doesn't hold it back.
 */
export const isOpen = ({ family, tier }: ModelChoice, capability: TierCapability): boolean =>
  !isNewer(family) || isTierOpen(capability, tier);

/** The 3.0 model knows one tier, whatever was chosen before. */
export const sentTier = ({ family, tier }: ModelChoice): string => (family === 'gpt' ? '1K' : tier);

export function sizeLabel(choice: ModelChoice): string {
  const tier = sentTier(choice);
  return isBrandFamily(choice.family)
    ? `${composerFamilyLabel(choice.family)} ${tier}`
    : multiImageSizeLabel(choice.family, tier, choice.ratio);
}

/** What the page expects to pay; '' where only the service knows. Its reply replaces this. */
export function estimatedPoints(choice: ModelChoice, count: number): string {
  if (isBrandFamily(choice.family)) return '';
  // The count is clamped before it is priced, so a number out of range in the form gives no price
  // out of range. A tier without a known price also ends as ''.
  const points = estimatedPointsForCount(choice.family, sentTier(choice), clampImageCount(count));
  return points === undefined ? '' : formatPointNumber(points);
}

/** Stands beside the button that spends. */
export function priceNote(choice: ModelChoice, count: number): string {
  // Has to come before the next test, which is true for ombrix25 as well and would hide its price.
  if (choice.family === 'ombrix25') return '每成功 1 张 1.00 点，实际扣点以服务端为准';
  if (isBrandFamily(choice.family)) return '最终扣点以服务端确认为准';
  // gpt25 takes its fixed price, so 4 images give 6 points. The others use the estimate: 3 images
  // of nano at 4K give 2.4.
  const points = choice.family === 'gpt25' ? gpt25FixedPoints(count) : estimatedPoints(choice, count);
  return `预计 ${compactPointText(points)} 点，实际扣点以服务端为准`;
}
