/*
 * Reads an untyped capability from the service into a typed view and decides whether the model can
 * be offered. Parsing collects choices, number ranges, the image maximum and the start time rule,
 * and folds them into one verdict, `contractValid`; that verdict and the service's own state give
 * the reason shown to the customer. A broken part doesn't stop the parse: it leaves null, empty or
 * fallback values in the view and turns the verdict false. Null for the whole view is kept for
 * values that name another model or aren't records.
 */
import { type Fields, isRecord } from '../../../base/read-first.ts';
import { sameMembers } from '../../same-members.ts';
import { isCapabilityUsable } from '../capability/availability.ts';
import {
  choiceListKeys,
  choiceValues,
  entryNamed,
  fieldLimits,
  fieldSchemas,
  firstField,
} from '../capability/field-schemas.ts';
import { firstDefined } from '../capability/read-record.ts';
import { motionTransferModelIdOf } from './model-list.ts';
import { defaultKeys, hasOnlyTypes, type NumericFieldSpec, numericFieldSpec } from './numeric-fields.ts';
import { demandsIncreasingStartTimes } from './strict-start-times.ts';

/** What the service states about the contract that this program knows. */
export const motionTransferContract = {
  contract_version: 'motion_transfer_v9',
  submit_endpoint: '/client/generation/video-runninghub-motion/submit',
  query_endpoint: '/client/generation/video-runninghub-motion/tasks/{task_id}',
};

/**
 * The order here is the order in `options`, whatever the service sends: 720P before 480P still
 * comes out as 480P, 720P.
 */
export const motionResolutions = ['480P', '720P'] as const;
export const motionQualityModes = ['fast', 'quality'] as const;
/**
 * Both the cap on what the service may state and the fallback when it states nothing.
 */
export const mostReferenceImages = 7;

export type MotionResolution = (typeof motionResolutions)[number];
export type MotionQualityMode = (typeof motionQualityModes)[number];
export type MotionNumericField = 'frame_rate' | 'jitter_strength' | 'pose_strength';

export interface MotionTransferCapabilityView {
  model: string;
  selectable: boolean;
  /** The customer's text; null when the model can be used. */
  disabledReason: string | null;
  contractValid: boolean;
  /** Empty lists when the service offers anything else than the known choices. */
  options: { resolutions: MotionResolution[]; qualityModes: MotionQualityMode[] };
  defaults: { resolution: MotionResolution | null; quality_mode: MotionQualityMode | null } & Record<
    MotionNumericField,
    number | null
  >;
  numeric: Record<MotionNumericField, NumericFieldSpec | null>;
  strictStartTimesIncreasing: boolean;
  /**
   * Also 7 when a stated maximum is unusable; `contractValid` is false then.
   */
  maxReferenceImages: number;
}

/** Null when the value is no motion transfer capability. */
export function parseMotionTransferCapability(capability: unknown): MotionTransferCapabilityView | null {
  const model = motionTransferModelIdOf(capability);
  if (!model || !isRecord(capability)) return null;

  const schemas = fieldSchemas(capability);
  const resolution = choiceField(capability, schemas, ['resolution', 'output_resolution'], motionResolutions);
  const quality = choiceField(capability, schemas, ['quality_mode'], motionQualityModes);
  const numberField = (name: MotionNumericField) => numericFieldSpec(schemas.get(name), capability.limits, name);
  const numeric = {
    frame_rate: numberField('frame_rate'),
    jitter_strength: numberField('jitter_strength'),
    pose_strength: numberField('pose_strength'),
  };
  const maxReferenceImages = referenceImageMaximum(capability, schemas.get('reference_images'));
  const strictStartTimesIncreasing = demandsIncreasingStartTimes(capability, schemas);
  // One failed part is enough to refuse the model, so a valid contract implies that the three
  // number specs are there and that start times must increase.
  const contractValid =
    resolution.valid &&
    quality.valid &&
    Object.values(numeric).every((spec) => spec !== null) &&
    maxReferenceImages !== null &&
    strictStartTimesIncreasing &&
    Object.entries(motionTransferContract).every(([key, value]) => capability[key] === value) &&
    hasKnownPrice(capability);
  const disabledReason = disabledReasonOf(capability, contractValid);

  return {
    model,
    selectable: disabledReason === null,
    disabledReason,
    contractValid,
    options: { resolutions: resolution.options, qualityModes: quality.options },
    defaults: {
      resolution: resolution.default,
      quality_mode: quality.default,
      frame_rate: numeric.frame_rate?.default ?? null,
      jitter_strength: numeric.jitter_strength?.default ?? null,
      pose_strength: numeric.pose_strength?.default ?? null,
    },
    numeric,
    strictStartTimesIncreasing,
    maxReferenceImages: maxReferenceImages ?? mostReferenceImages,
  };
}

/**
 * The order picks the message: a disabled capability with a broken contract is reported as not
 * enabled. `enabled` has to be the boolean true; a missing flag counts as disabled.
 */
function disabledReasonOf(capability: Fields, contractValid: boolean): string | null {
  if (capability.enabled !== true) return '动作迁移能力暂未启用';
  if (!isCapabilityUsable(capability)) return '动作迁移能力暂不可用';
  return contractValid ? null : '动作迁移参数配置不可用';
}

interface ChoiceField<Choice> {
  valid: boolean;
  options: Choice[];
  default: Choice | null;
}

/** A field of texts that has to offer exactly the known choices. It goes by the first of the names that is there. */
function choiceField<Choice extends string>(
  capability: Fields,
  schemas: ReadonlyMap<string, Fields>,
  names: readonly string[],
  known: readonly Choice[],
): ChoiceField<Choice> {
  const field = firstField(schemas, names);
  if (!field) return { valid: false, options: [], default: null };

  const { schema } = field;
  // The name that was found goes first, then the others, because choices and defaults may be filed
  // under another name: a field called `output_resolution` can take its choices from an entry
  // `resolution`.
  const candidates = [field.name, ...names];
  const offersKnown = sameMembers(offeredTexts(capability, schema, candidates), known);
  const stated = firstDefined(schema, defaultKeys, fieldLimits(capability.limits, candidates));
  // A default outside the known choices becomes null and so makes the field invalid.
  const defaultChoice = known.find((choice) => choice === stated) ?? null;
  return {
    valid: offersKnown && defaultChoice !== null && hasOnlyTypes(schema, ['string', 'select', 'enum']),
    options: offersKnown ? [...known] : [],
    default: defaultChoice,
  };
}

/** The texts of the first place that has any: the field itself, then the general choices under each name. */
function offeredTexts(capability: Fields, schema: Fields, names: readonly string[]): string[] {
  const general = firstDefined(capability, ['enum_options', 'enumOptions']);
  const places = [
    firstDefined(schema, ['enum', 'options', 'values', 'enum_options', 'enumOptions']),
    ...names.map((name) => (isRecord(general) ? general[name] : entryNamed(general, name))),
  ];
  // An empty place is passed over: `values: []` in the field lets the general choices count.
  return places.map(distinctTexts).find((texts) => texts.length > 0) ?? [];
}

function distinctTexts(place: unknown): string[] {
  const choices = choiceValues(isRecord(place) ? firstDefined(place, choiceListKeys) : place);
  // Duplicates go before the comparison, so 480P, 720P, 480P still matches the two known choices.
  return [...new Set(choices.filter((choice) => typeof choice === 'string'))];
}

/** The smallest of all stated maxima; null when one of them is no positive whole number. */
function referenceImageMaximum(capability: Fields, schema: Fields | undefined): number | null {
  const generalKeys = ['max_reference_images', 'maxReferenceImages'];
  const fieldKeys = ['maxItems', 'max_items', ...generalKeys, 'maximum', 'max'];
  // Each place gives at most one number. With 3 in `limits` and `maxItems` 9 the result is min(7,
  // 3, 9) = 3.
  const maxima = [
    firstDefined(capability, generalKeys),
    firstDefined(capability.limits, generalKeys),
    firstDefined(schema, fieldKeys),
    firstDefined(fieldLimits(capability.limits, ['reference_images']), fieldKeys),
  ].filter((maximum) => maximum !== undefined);
  // With nothing stated `every` holds on the empty list and 7 results; a stated 0 gives null,
  // which makes the contract invalid.
  return maxima.every(isPositiveInteger) ? Math.min(mostReferenceImages, ...maxima) : null;
}

function isPositiveInteger(value: unknown): value is number {
  return Number.isInteger(value) && Number(value) > 0;
}

/** One point a second with free reference images is the price that the page shows. */
function hasKnownPrice(capability: Fields): boolean {
  const points = firstDefined(capability, ['points_per_second', 'pointsPerSecond'], capability.limits);
  const imagesFree = firstDefined(capability, ['reference_images_free', 'referenceImagesFree'], capability.limits);
  // The price may come as text: `1.00`, `+1` and `01` count as one, `1.5` and `1.` don't.
  const isOne = points === 1 || (typeof points === 'string' && /^\+?0*1(?:\.0+)?$/.test(points.trim()));
  // The flag has to be the boolean; the text `true` fails.
  return isOne && imagesFree === true;
}
