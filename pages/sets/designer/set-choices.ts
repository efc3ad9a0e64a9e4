import { isRecord } from '../../core/base/read-first.ts';
import { recordOrEmpty } from '../../core/base/reply-readers.ts';
import { isEcommerceSetCount } from '../../core/contracts/ecommerce-set/counts.ts';
import type { EcommerceSetPendingTask } from '../../core/contracts/ecommerce-set/pending-request.ts';
import { imageModelDisplayName } from '../../core/contracts/image-models/catalogue.ts';

export type SetMode = EcommerceSetPendingTask['mode'];

/** What the seller chooses for a whole set. */
export interface SetChoices {
  mode: SetMode;
  /** 1 to 12. */
  count: number;
  model: string;
  ratio: string;
  resolution: string;
  format: string;
}

/** In the order in which the page offers them. */
export const setModelOptions = [
  'image_gpt',
  'image_gpt_2_5',
  'image_nanoBanana2',
  'image_nanoBanana2_1',
  'image_ombrix2_5',
] as const;

export const setModelLabel = (model: string): string => imageModelDisplayName(model);

export const isSetModel = (model: unknown): model is string => setModelOptions.some((known) => known === model);

export const setModeLabel = (mode: string): string => (mode === 'main_image_set' ? '主图套图' : '详情页套图');

export const isSetMode = (mode: unknown): mode is SetMode => mode === 'main_image_set' || mode === 'detail_page_set';

export const setRatios: readonly string[] = ['1:1', '4:3', '3:4', '4:5', '9:16', '16:9'];

export const defaultSetRatio = (mode: SetMode): string => (mode === 'main_image_set' ? '1:1' : '4:5');

export const firstChoices: SetChoices = {
  mode: 'detail_page_set',
  count: 4,
  model: 'image_gpt',
  ratio: defaultSetRatio('detail_page_set'),
  resolution: '1K',
  format: 'jpeg',
};

/** The counts for which the service writes prompts, unless it says otherwise. */
export const usualSetCounts: readonly number[] = [4, 6, 9, 12];

interface OlderModelOffer {
  counts: readonly number[];
  ratios: readonly string[];
}

/** What the service says of sets with the 2.0 and 3.0 models; a model that it doesn't name keeps its defaults. */
export type OlderSetCapabilities = Readonly<Record<string, OlderModelOffer>>;

export function olderModelSetCapabilities(reply: unknown): OlderSetCapabilities {
  const models = recordOrEmpty(recordOrEmpty(reply).models);
  const offers = ['image_gpt', 'image_nanoBanana2'].map((model) => [model, offerOf(models[model])] as const);
  return Object.fromEntries(offers.flatMap(([model, offer]) => (offer ? [[model, offer]] : [])));
}

function offerOf(entry: unknown): OlderModelOffer | undefined {
  if (!isRecord(entry)) return undefined;
  if (entry.available === false) return { counts: [], ratios: [] };
  const { allowed_counts: counts, allowed_ratios: ratios } = entry;
  if (!isListOf(counts, isEcommerceSetCount) || !isListOf(ratios, isSetRatio)) return undefined;
  return { counts: counts.toSorted((one, other) => one - other), ratios };
}

const isSetRatio = (ratio: unknown): ratio is string => setRatios.some((known) => known === ratio);

/** Filled, without anything else and without repeats. */
function isListOf<Entry>(list: unknown, isEntry: (entry: unknown) => entry is Entry): list is Entry[] {
  return Array.isArray(list) && list.length > 0 && list.every(isEntry) && new Set(list).size === list.length;
}

const ratiosByModel: Readonly<Record<string, readonly string[]>> = {
  image_gpt_2_5: ['1:1', '4:5', '3:4'],
  image_ombrix2_5: ['1:1', '4:3', '3:4', '9:16', '16:9'],
};

export function ratiosOfModel(model: string, capabilities: OlderSetCapabilities): readonly string[] {
  return ratiosByModel[model] ?? capabilities[model]?.ratios ?? setRatios;
}

/** On the newer road the service names the tiers. */
export function setResolutionsOf(model: string): readonly string[] {
  return model === 'image_gpt' ? ['1K'] : ['1K', '2K', '4K'];
}

/** The requests of the others name no format. */
export const takesFormat = (model: string): boolean => model === 'image_gpt' || model === 'image_nanoBanana2';

const analysedRatios = ['1:1', '4:5', '3:4'];

/** The 2.1 and 2.5 models draw more ratios than prompts are written for. */
export function isRatioAnalysed({ model, ratio }: Pick<SetChoices, 'model' | 'ratio'>): boolean {
  return !['image_nanoBanana2_1', 'image_ombrix2_5'].includes(model) || analysedRatios.includes(ratio);
}

/** What another model changes besides itself. */
export function choicesForModel(
  { model: old, ratio, resolution }: Pick<SetChoices, 'model' | 'ratio' | 'resolution'>,
  model: string,
): Pick<SetChoices, 'model' | 'ratio' | 'resolution'> {
  const isStandard = (id: string) => id === 'image_gpt' || id === 'image_gpt_2_5';
  const isBrand = model === 'image_ombrix2_5';
  const brandTier = isBrand && isStandard(old) ? '2K' : resolution;
  const keepsRatio = !(isBrand || model === 'image_gpt_2_5') || ratiosOfModel(model, {}).includes(ratio);
  return { model, ratio: keepsRatio ? ratio : '1:1', resolution: isStandard(model) ? '1K' : brandTier };
}
