import { looseFlag } from './flags.ts';
import { recordOrEmpty } from './reply-readers.ts';

/**
 * Records of spreadsheets and plugins name one column in many ways: `batch_id`, `batchId` and "Batch-ID" are the same.
 */
const plainName = (name: string) => name.toLowerCase().replace(/[\s_-]/g, '');

/** The names are tried in order. An empty text is a value too: it ends the search. */
export const looseField = (record: unknown, names: readonly string[]): string => looseFields(record)(names);

/** Reads many fields of one record, whose own names are looked at once. */
export function looseFields(record: unknown): (names: readonly string[]) => string {
  const fields = new Map<string, unknown>();
  for (const [key, value] of Object.entries(recordOrEmpty(record))) {
    const name = plainName(key);
    if (value !== null && value !== undefined && !fields.has(name)) fields.set(name, value);
  }
  return (names) => {
    const found = names.map(plainName).find((name) => fields.has(name));
    return found === undefined ? '' : String(fields.get(found)).trim();
  };
}

/** A field that is missing or empty gives the fallback, never 0. */
export function looseNumberField(record: unknown, names: readonly string[], fallback = 0): number {
  const text = looseField(record, names);
  const number = Number(text);
  return text !== '' && Number.isFinite(number) ? number : fallback;
}

export function looseFlagField(record: unknown, names: readonly string[]): boolean | null {
  return looseFlag(looseField(record, names));
}
