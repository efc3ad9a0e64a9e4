import { Refusal } from '../core/base/refusal.ts';
import {
  allImageModelOptions,
  type ChoiceOption,
  type ImageModelId,
  imageModelRatioOptions,
  imageModelResolutionOptions,
} from '../core/contracts/image-models/catalogue.ts';
import { type ImageModelSelection, validateImageModelSelection } from '../core/contracts/image-models/selection.ts';
import { refuseUnless } from '../core/contracts/refuse-unless.ts';

export const isOutfitModel = (model: unknown): model is ImageModelId =>
  allImageModelOptions.some(({ value }) => value === model);

/** The sizes of requests that the 3.0 model took in an earlier form. Stored drafts and requests may still have them. */
export const outfitGpt2kSizes: Readonly<Record<string, string>> = {
  '1:1': '2048x2048',
  '3:4': '1536x2048',
  '9:16': '1152x2048',
};

export interface OutfitParameters {
  model: string;
  resolution: string;
  ratio: string;
}

/** Throws the sentence for a choice that the model doesn't offer. */
export function validateOutfitSelection(
  model: string,
  resolution: string,
  ratio: string,
): ImageModelSelection & { aspectRatio: string } {
  const selection = validateImageModelSelection(model, { resolution, ratio });
  if (!selection.ok) throw new Refusal(selection.error);
  return selection;
}

interface OfferedTier extends ChoiceOption {
  disabled?: boolean;
  ratioOptions?: readonly ChoiceOption[];
}

/** What stays of a choice when another model or tier is taken. `offered`: the tiers of the service, where it names them. */
function adjustedParameters<Parameters extends OutfitParameters>(
  given: Parameters,
  offered?: readonly OfferedTier[],
): Parameters {
  const { model } = given;
  const tiers: readonly OfferedTier[] =
    offered?.filter(({ disabled }) => !disabled) ?? imageModelResolutionOptions(model);
  const tier = tiers.find(({ value }) => value === given.resolution) ?? tiers[0];
  if (!tier) return given;
  const ratios = (tier.ratioOptions ?? imageModelRatioOptions(model, tier.value)).map(({ value }) => value);
  const ratio = [given.ratio, '3:4', ratios[0]].find((one) => one !== undefined && ratios.includes(one)) ?? '3:4';
  return { ...given, resolution: tier.value, ratio };
}

/** The settings after a change, or the sentence why there is no such choice. */
export function changedParameters<Parameters extends OutfitParameters>(
  settings: Parameters,
  changes: Partial<Parameters>,
  offered: readonly OfferedTier[] | undefined,
  unknownModel: string,
): Parameters {
  const wanted = { ...settings, ...changes };
  refuseUnless(isOutfitModel(wanted.model), unknownModel);
  const needsAdjusting = changes.model !== undefined || changes.resolution !== undefined;
  const next = needsAdjusting ? adjustedParameters(wanted, offered) : wanted;
  validateOutfitSelection(next.model, next.resolution, next.ratio);
  return next;
}
