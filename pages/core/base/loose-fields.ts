import { looseFlag } from './flags.ts';
import { recordOrEmpty } from './reply-readers.ts';

/**
 * Records of spreadsheets and plugins name one column in many ways: `batch_id`, `batchId` and "Batch-ID" are the same.
 */
const plainName = (name: string) => name.toLowerCase().replace(/[\s_-]/g, '');

/** The names are tried in order. An empty text is a value too: it ends the search. */
export function looseField(record: unknown, names: readonly string[]): string {
  const fields = Object.entries(recordOrEmpty(record)).filter(([, value]) => value !== null && value !== undefined);
  for (const name of names.map(plainName)) {
    const field = fields.find(([key]) => plainName(key) === name);
    if (field) return String(field[1]).trim();
  }
  return '';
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
