import { type Fields, isRecord } from '../../../base/read-first.ts';

/**
 * One model entry of a capability document. The service writes many fields under two names, on the record itself or
 * inside its `limits`; which of them counts depends on how a value is tested:
 *
 * - defined: the key is there, null included (`firstDefined`)
 * - present: defined and not null (`firstPresent`)
 * - non-empty: present and neither false, 0 nor '' (`firstNonEmpty`)
 * - non-blank: present and more than white space (`readFirst`)
 */
export type VideoCapability = Fields;

/** The fallback is read when the source has no value that qualifies. */
function first(
  source: unknown,
  keys: readonly string[],
  fallback: unknown,
  qualifies: (value: unknown) => boolean,
): unknown {
  return [source, fallback]
    .filter(isRecord)
    .flatMap((record) => keys.map((key) => record[key]))
    .find(qualifies);
}

export function firstDefined(source: unknown, keys: readonly string[], fallback?: unknown): unknown {
  return first(source, keys, fallback, (value) => value !== undefined);
}

export function firstPresent(source: unknown, keys: readonly string[], fallback?: unknown): unknown {
  return first(source, keys, fallback, (value) => value !== undefined && value !== null);
}

export function firstNonEmpty(source: unknown, keys: readonly string[], fallback?: unknown): unknown {
  return first(source, keys, fallback, Boolean);
}

/** A number, or a text that reads as one; a blank text reads as 0. NaN for anything else. */
export function readNumber(value: unknown): number {
  return typeof value === 'number' || typeof value === 'string' ? Number(value) : Number.NaN;
}

export function isFiniteNumber(value: unknown): value is number {
  return Number.isFinite(value);
}

/** A text without white space at its ends; '' for anything that is no text. */
export function trimmedText(value: unknown): string {
  return typeof value === 'string' ? value.trim() : '';
}
