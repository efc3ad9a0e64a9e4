import { isOnNewerRoad } from '../../core/contracts/generation-v2/models.ts';
import type { ComposerImage } from '../../forms/composer/composer-image.ts';
import {
  capabilityRatioOptions,
  capabilityTierOptions,
  type TierCapability,
} from '../../forms/fields/tier-and-ratio.ts';
import type { Choices } from '../../ui/index.ts';

/** Whether all references are followed, or the first alone. */
export type CloneMode = 'single' | 'multi';

export interface CloneChoices {
  model: string;
  ratio: string;
  /** On the newer road. */
  tier: string;
  mode: CloneMode;
  keepPose: boolean;
  keepMood: boolean;
}

export const firstChoices: CloneChoices = {
  model: 'image_gpt',
  ratio: '1:1',
  tier: '1K',
  mode: 'multi',
  keepPose: true,
  keepMood: true,
};

const olderRatios = ['1:1', '3:4', '9:16'];
const olderTier = '2K';

export const shownTier = (choices: CloneChoices): string => (isOnNewerRoad(choices.model) ? choices.tier : olderTier);

/** A ratio that the other model doesn't know must not stay behind. */
export function withModel(choices: CloneChoices, model: string): CloneChoices {
  const isKept = isOnNewerRoad(model) || olderRatios.includes(choices.ratio);
  return { ...choices, model, ratio: isKept ? choices.ratio : '1:1' };
}

export const modelOptions = ({ available, message }: TierCapability): Choices<string> => [
  { value: 'image_gpt', label: 'Ombrix3.0' },
  { value: 'image_gpt_2_5', label: 'Ombrix3.5', disabled: !available, ...(!available && { title: message }) },
];

export function ratioOptions(choices: CloneChoices, capability: TierCapability): Choices<string> {
  const { tier, ratio } = choices;
  return isOnNewerRoad(choices.model) ? capabilityRatioOptions(capability, tier, ratio) : olderRatios;
}

export const tierOptions = (choices: CloneChoices, capability: TierCapability): Choices<string> =>
  isOnNewerRoad(choices.model) ? capabilityTierOptions(capability) : [olderTier];

const isProduct = ({ role }: ComposerImage) => role === 'product';

/** The first picture is a best-seller to follow. One that comes later is the seller's own product, unless that is there. */
export const roleForIndex = (index: number, before: readonly ComposerImage[]): string =>
  index > 0 && !before.some(isProduct) ? 'product' : 'reference';

/** A picture keeps its role when others go. Only where none has that of the product, the second one stands for it. */
export function materialsOf(images: readonly ComposerImage[]): { product: File | undefined; references: File[] } {
  const product = images.find(isProduct) ?? images[1];
  const references = images.filter((image) => image !== product);
  return { product: product?.file, references: references.flatMap(({ file }) => file ?? []) };
}

export const usedReferences = (references: readonly File[], { mode }: Pick<CloneChoices, 'mode'>): readonly File[] =>
  mode === 'multi' ? references : references.slice(0, 1);

/** What the service is told besides the pictures. */
export function requirementsOf(prompt: string, { keepPose, keepMood }: CloneChoices): string {
  const lines = [
    prompt.trim(),
    keepPose ? '优先保留参考图姿势。' : '姿势不作强制保留。',
    keepMood ? '优先保留参考图风格氛围。' : '风格氛围不作强制保留。',
  ];
  return lines.filter(Boolean).join('\n');
}
