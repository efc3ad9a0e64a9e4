/*
 * Looks through a capability, its limits and its field schemas for a flag that demands strictly
 * increasing start times. One flag that is exactly true in any of these places is enough; a false
 * elsewhere doesn't cancel it.
 */
import { type Fields, inBothSpellings, isRecord } from '../../../base/read-first.ts';
import { fieldLimits } from '../capability/field-schemas.ts';

const generalFlags = inBothSpellings(
  'start_time_strict_increasing',
  'start_times_strictly_increasing',
  'strict_increasing_start_times',
  'strict_start_times_increasing',
  'start_time_seconds_strict_increasing',
  'require_strict_increasing_start_times',
  'require_strictly_increasing_start_times',
);

/**
 * These shorter names don't say what increases, so they are looked up only in places that already
 * belong to the reference images or their start time.
 */
const fieldFlags = inBothSpellings('strict_increasing', 'strictly_increasing', 'require_strict_increasing');

/** Whether each reference image must start later than the one before it. The demand may stand in many places. */
export function demandsIncreasingStartTimes(capability: Fields, schemas: ReadonlyMap<string, Fields>): boolean {
  const { limits } = capability;
  if ([capability, limits].some((place) => hasFlag(place, generalFlags))) return true;

  const references = schemas.get('reference_images');
  const items = references?.items;
  // The properties of a single item win over those of the field itself.
  const properties = [items, references]
    .filter(isRecord)
    .map((schema) => schema.properties)
    .find(isRecord);
  const referenceLimits = fieldLimits(limits, ['reference_images']);
  return [
    schemas.get('start_time_seconds') ?? properties?.start_time_seconds,
    fieldLimits(limits, ['start_time_seconds']),
    referenceLimits,
    referenceLimits.start_time_seconds,
    references,
    items,
  ].some((place) => hasFlag(place, fieldFlags));
}

/**
 * A text such as 'true' or the number 1 doesn't count as a flag.
 */
function hasFlag(place: unknown, flags: readonly string[]): boolean {
  return isRecord(place) && flags.some((flag) => place[flag] === true);
}
