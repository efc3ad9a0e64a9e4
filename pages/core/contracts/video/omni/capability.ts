/*
 * Reads an unknown capability into the few choices that the OMNI page can offer, together with the
 * reason why the model can't be used, if there is one. Lengths, ratios, resolutions, price and
 * media are worked out independently, then disabledReasonOf weighs them up. A view is returned
 * even for a model that can't be selected, so the page can still show its text; null means that
 * the value describes a different model or isn't a record.
 */
import { type Fields, isRecord } from '../../../base/read-first.ts';
import { statesUnavailable } from '../capability/availability.ts';
import { firstPresent } from '../capability/read-record.ts';
import {
  allowedCapabilityChoices,
  capabilityAcceptsMedia,
  capabilityFieldGroups,
  capabilityRequiredFields,
  finiteNumberOrNull,
} from './field-groups.ts';

const videoSeconds = 10;

/** What this program can fill in; a capability that demands more can't be used. */
const fillableFields = [
  'model',
  'model_id',
  'business_mode',
  'workspace',
  'output_count',
  'client_request_id',
  'prompt',
  'duration',
  'duration_seconds',
  'aspect_ratio',
  'aspectRatio',
  'ratio',
  'resolution',
  'images',
  'video',
];

/**
 * selectable is true exactly when disabledReason is null. Empty options go with null defaults.
 */
export interface OmniCapabilityView {
  model: string;
  selectable: boolean;
  /** The customer's text; null when the model can be used. */
  disabledReason: string | null;
  /**
   * Null when the price is absent, unreadable, zero or negative.
   */
  pointsPerSecond: number | null;
  maxImages: 0 | 1;
  supportsVideoInput: boolean;
  options: { durations: number[]; ratios: string[]; resolutions: string[] };
  defaults: { duration: number | null; ratio: string | null; resolution: string | null };
}

export function isOmniModelId(value: unknown): value is string {
  return value === 'video_omni' || value === 'video_google_omni';
}

/** Null when the value is no OMNI capability. */
export function parseOmniCapability(capability: unknown): OmniCapabilityView | null {
  // The first of these keys that is present decides: a model_id of 'other' isn't rescued by an id
  // of 'video_omni'.
  const model = firstPresent(capability, ['model_id', 'modelId', 'model', 'id']);
  if (!isOmniModelId(model) || !isRecord(capability)) return null;

  const durations = offersTenSeconds(capability) ? [videoSeconds] : [];
  const ratios = allowedCapabilityChoices(capability, ['aspect_ratio', 'aspectRatio', 'ratio'], ['16:9', '9:16']);
  const resolutions = allowedCapabilityChoices(capability, ['resolution'], ['720p'], true);
  // The capability's own price goes before the one in limits, even when it can't be read: 'free'
  // beside a limit of 1 gives null.
  const price = finiteNumberOrNull(
    firstPresent(capability, ['points_per_second', 'pointsPerSecond'], capability.limits),
  );
  const pointsPerSecond = price !== null && price > 0 ? price : null;
  const supportsImages = capabilityAcceptsMedia(capability, 'images');
  const supportsVideoInput = capabilityAcceptsMedia(capability, 'video');
  // A required picture or video can be filled in only while the capability accepts that medium;
  // otherwise its demands contradict each other and the model is refused.
  const canFill = (field: string) =>
    fillableFields.includes(field) &&
    (field !== 'images' || supportsImages) &&
    (field !== 'video' || supportsVideoInput);
  const offersEverything =
    durations.length > 0 &&
    ratios.allowed.length > 0 &&
    resolutions.allowed.length > 0 &&
    capabilityRequiredFields(capability).every(canFill);
  const disabledReason = disabledReasonOf(capability, pointsPerSecond !== null, offersEverything);

  return {
    model,
    selectable: disabledReason === null,
    disabledReason,
    pointsPerSecond,
    maxImages: supportsImages ? 1 : 0,
    supportsVideoInput,
    options: { durations, ratios: ratios.allowed, resolutions: resolutions.allowed },
    defaults: {
      duration: durations[0] ?? null,
      ratio: ratios.defaultValue,
      resolution: resolutions.defaultValue,
    },
  };
}

/**
 * The order matters when several things are wrong: switched off comes before unavailable, then the
 * price, then the parameters.
 */
function disabledReasonOf(capability: Fields, hasPrice: boolean, offersEverything: boolean): string | null {
  if (capability.enabled !== true) return 'OMNI 能力未启用';
  if (capability.available === false || statesUnavailable(capability)) return 'OMNI 能力暂不可用';
  if (!hasPrice) return 'OMNI 能力缺少有效单价';
  return offersEverything ? null : 'OMNI 参数能力不可用';
}

/** Choices or both bounds have to be stated, and none of them may speak against it. */
function offersTenSeconds(capability: Fields): boolean {
  const names = ['duration', 'duration_seconds'];
  const { fields, enumGroups, limits } = capabilityFieldGroups(capability, names);
  const schemas = [...fields, ...names.map((name) => limits[name]).filter(isRecord)];
  // Collects a bound from every place that may state it. One that is stated but unreadable stays
  // in the list as null, so that it fails the checks below instead of being taken for absent.
  const bounds = (keys: string[], general: string) =>
    [...schemas.flatMap((schema) => keys.map((key) => schema[key])), limits[general], capability[general]]
      .filter((bound) => bound !== undefined)
      .map(finiteNumberOrNull);
  const minimums = bounds(['minimum', 'min'], 'min_duration');
  const maximums = bounds(['maximum', 'max'], 'max_duration');
  // An enum of 5 and '10' passes by its second choice. A max_duration of 8 beside it still
  // refuses, because 8 is less than 10. A lone maximum without a list isn't enough.
  return (
    (enumGroups.length > 0 || (minimums.length > 0 && maximums.length > 0)) &&
    enumGroups.every((group) => group.some((choice) => finiteNumberOrNull(choice) === videoSeconds)) &&
    minimums.every((minimum) => minimum !== null && minimum <= videoSeconds) &&
    maximums.every((maximum) => maximum !== null && maximum >= videoSeconds)
  );
}
