/*
 * Cuts the service's offer down to the models, sizes, ratios and counts that the catalogue and the
 * mode allow, and gives the choices and labels that go with it. Each option is filtered on its
 * own, then options that differ in nothing but their ratios are joined, and a model left without
 * options drops out. Request building checks against this same filtered list, so what is left out
 * here is refused there too. The tables are constant and nothing is kept between calls.
 */
import type { PoseCapabilities, PoseModel, PoseModelOption } from '../../core/api/pose/requests.ts';
import type { PoseMode } from '../../core/api/pose/task-view.ts';
import {
  imageModelOptions,
  imageModelRatioOptions,
  imageModelResolutionOptions,
} from '../../core/contracts/image-models/catalogue.ts';
import { sameMembers } from '../../core/contracts/same-members.ts';

/** Models that the program knows, each with the one whose sizes and ratios it shares. */
const families = new Map<string, string>([
  ...imageModelOptions.map(({ id }) => [id, id] as const),
  ['image_nanoBanana2_1', 'image_nanoBanana2'],
  ['image_ombrix2_5', 'image_ombrix2_5'],
  ['image_ombrix3_1', 'image_gpt'],
]);

/**
 * Narrows the catalogue's ratios further for these families. A family without an entry keeps what
 * the catalogue has for the size.
 */
const ratiosOfFamily = new Map([
  ['image_nanoBanana2', ['1:1', '16:9', '9:16', '4:3', '3:4', '3:2', '2:3', '5:4', '4:5', '21:9']],
  ['image_gpt', ['1:1', '16:9', '9:16', '4:3', '3:4', '3:2', '2:3', '21:9']],
]);

/** Several pictures of the modes with pose sources are several requests. */
const countsOfMode: Record<PoseMode, readonly number[]> = { smart: [1], text: [1, 2, 3, 4], image: [1] };

/** What the program can order of what the service offers. */
export function usablePoseModels({ mode, models }: PoseCapabilities): PoseModel[] {
  return models.flatMap((model) => {
    const family = families.get(model.modelId);
    if (!family) return [];
    const usable = model.options.flatMap((option) => usableOption(option, family, countsOfMode[mode]));
    return usable.length > 0 ? [{ ...model, options: mergeRatios(usable) }] : [];
  });
}

function usableOption(option: PoseModelOption, family: string, counts: readonly number[]): PoseModelOption[] {
  const { sizeTier } = option;
  // A size that the family doesn't have drops the whole option, whatever its ratios and counts.
  if (!imageModelResolutionOptions(family).some(({ value }) => value === sizeTier)) return [];
  const known = imageModelRatioOptions(family, sizeTier).map(({ value }) => value);
  const ratios = ratiosOfFamily.get(family) ?? known;
  // A ratio must stand in both lists. The result follows the order of the service's list.
  const aspectRatios = distinct(option.aspectRatios).filter((ratio) => known.includes(ratio) && ratios.includes(ratio));
  // With counts [1], an offer of [1, 2] leaves [1], while [2, 3] leaves nothing and the option
  // goes.
  const countValues = distinct(option.countValues).filter((count) => counts.includes(count));
  return aspectRatios.length > 0 && countValues.length > 0 ? [{ ...option, aspectRatios, countValues }] : [];
}

/** Options that differ in their ratios alone are one. */
function mergeRatios(options: readonly PoseModelOption[]): PoseModelOption[] {
  const merged: PoseModelOption[] = [];
  for (const option of options) {
    const place = merged.findIndex(
      ({ generationMode, sizeTier, countValues }) =>
        generationMode === option.generationMode &&
        sizeTier === option.sizeTier &&
        sameMembers(countValues, option.countValues),
    );
    // findIndex gives -1 when nothing matches, and merged[-1] is undefined, so such an option is
    // added as new.
    const twin = merged[place];
    if (!twin) merged.push(option);
    else merged[place] = { ...twin, aspectRatios: distinct([...twin.aspectRatios, ...option.aspectRatios]) };
  }
  return merged;
}

const distinct = <Value>(list: readonly Value[]): Value[] => [...new Set(list)];

/**
 * Per order, not per request: smart allows 5 here although countsOfMode lets one request carry
 * only 1.
 */
const mostPictures: Record<PoseMode, number> = { smart: 5, text: 4, image: 1 };

/** How many pictures the seller may ask for. */
export const poseCountChoices = (mode: PoseMode, countValues: readonly number[] = []): number[] =>
  countValues.includes(1) ? Array.from({ length: mostPictures[mode] }, (_, index) => index + 1) : [];

export function poseOptionLabel(modelId: string, { generationMode, sizeTier }: PoseModelOption): string {
  // Sizes are looked up by family, as in the filter; one without a label is shown by its raw name.
  const tiers = imageModelResolutionOptions(families.get(modelId));
  const label = tiers.find(({ value }) => value === sizeTier)?.label ?? sizeTier;
  return generationMode === 'pro' ? `专业 · ${label}` : label;
}
