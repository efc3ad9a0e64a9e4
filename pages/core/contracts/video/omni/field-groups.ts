/*
 * Gathers what a capability says about one field from its schemas, its general lists of choices
 * and its limits, and draws the strictest conclusion. capabilityFieldGroups does the collecting,
 * and the functions for choices and media judge its result. Silence is read in two ways: a choice
 * that nobody states is not offered, whereas a medium that nobody rules out is accepted.
 */
import { type Fields, isRecord } from '../../../base/read-first.ts';
import { recordOrEmpty } from '../../../base/reply-readers.ts';
import { choiceValues } from '../capability/field-schemas.ts';
import { firstPresent } from '../capability/read-record.ts';

/** A finite number from a number or a text; a blank text is none. */
export function finiteNumberOrNull(value: unknown): number | null {
  // Number('') is 0, so a blank text has to be turned away before the conversion.
  if (typeof value !== 'number' && (typeof value !== 'string' || value.trim() === '')) return null;
  const number = Number(value);
  return Number.isFinite(number) ? number : null;
}

export interface CapabilityFieldGroups {
  /** The field's schema under each name; {} where there is none. */
  fields: Fields[];
  /** Every list of choices that says anything about the field. What is offered has to stand in all of them. */
  enumGroups: unknown[][];
  limits: Fields;
}

export function capabilityFieldGroups(capability: Fields, names: readonly string[]): CapabilityFieldGroups {
  const schemas = fieldSchemaRecord(capability);
  const general = recordOrEmpty(firstPresent(capability, ['enum_options', 'enumOptions']));
  const fields = names.map((name) => recordOrEmpty(schemas[name]));
  // The lists are kept apart rather than merged, because a choice must stand in each of them.
  const lists = [...fields.flatMap((field) => [field.enum, field.options]), ...names.map((name) => general[name])];
  return {
    fields,
    enumGroups: lists.filter((list) => list !== undefined).map(choiceValues),
    limits: recordOrEmpty(capability.limits),
  };
}

function fieldSchemaRecord(capability: Fields): Fields {
  return recordOrEmpty(firstPresent(capability, ['field_schema', 'fieldSchema']));
}

/**
 * Joins both spellings of the list with the fields whose schema is marked as required. A name may
 * occur twice, and entries that aren't text are dropped.
 */
export function capabilityRequiredFields(capability: Fields): string[] {
  const listed = [capability.required_fields, capability.requiredFields].filter(Array.isArray).flat();
  const marked = Object.entries(fieldSchemaRecord(capability))
    .filter(([, schema]) => isRecord(schema) && schema.required === true)
    .map(([name]) => name);
  return [...listed.filter((name) => typeof name === 'string'), ...marked];
}

/**
 * allowed keeps the order and spelling of the candidates; defaultValue is one of them, or null
 * when there are none.
 */
export interface AllowedChoices {
  allowed: string[];
  defaultValue: string | null;
}

/** Which of the candidates every statement about the field allows; none when nothing is said. */
export function allowedCapabilityChoices(
  capability: Fields,
  names: readonly string[],
  candidates: readonly string[],
  lowerCase = false,
): AllowedChoices {
  // Only the capability's side is normalised, so with lowerCase the candidates must be given in
  // lower case.
  const normal = (text: string) => (lowerCase ? text.trim().toLowerCase() : text.trim());
  const { fields, enumGroups, limits } = capabilityFieldGroups(capability, names);
  const stated = names.flatMap((name) => [capability[name], limits[name]]).filter((value) => value !== undefined);
  // A single text such as '9:16' becomes a list of one. Choices that aren't text are dropped, and
  // a group left empty by that rules out every candidate.
  const groups = [...enumGroups, ...stated.map((value) => choiceValues([value].flat()))].map((group) =>
    group.filter((choice) => typeof choice === 'string').map(normal),
  );
  // The length check is needed because every() is true for an empty list, which would allow all
  // candidates when nothing is stated.
  const allowed =
    groups.length > 0 ? candidates.filter((choice) => groups.every((group) => group.includes(choice))) : [];
  const preferred = fields.map((field) => field.default).find((value) => typeof value === 'string');
  // A default outside the allowed choices is ignored: with '1:1' preferred and '16:9', '9:16'
  // allowed, the result is '16:9'.
  const fitting = allowed.find((choice) => preferred !== undefined && choice === normal(preferred));
  return { allowed, defaultValue: fitting ?? allowed[0] ?? null };
}

const mediaKeys = {
  images: { flags: ['supports_image_input', 'supportsImageInput'], count: 'max_image_count' },
  video: { flags: ['supports_video_input', 'supportsVideoInput'], count: 'max_video_count' },
};

export type OmniMediaKind = keyof typeof mediaKeys;

/** One picture or video can be sent unless the capability says otherwise anywhere. */
export function capabilityAcceptsMedia(capability: Fields, kind: OmniMediaKind): boolean {
  const { flags, count } = mediaKeys[kind];
  const { fields, limits } = capabilityFieldGroups(capability, [kind]);
  // Only an explicit false refuses; a missing flag leaves the decision to the counts.
  if (flags.some((flag) => capability[flag] === false || limits[flag] === false)) return false;
  const maxima = [capability[count], limits[count], ...fields.flatMap((field) => [field.maxItems, field.max_items])];
  // A maximum that is stated but unreadable, such as '', counts as 0 and so refuses the medium.
  return maxima.filter((maximum) => maximum !== undefined).every((maximum) => (finiteNumberOrNull(maximum) ?? 0) >= 1);
}
