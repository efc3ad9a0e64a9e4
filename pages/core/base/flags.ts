import { responseRecord } from './reply-readers.ts';

/** What counts as yes and no. A value that the rule doesn't know decides nothing. */
interface FlagWords {
  yes: readonly string[];
  no: readonly string[];
  /** What every other text that isn't blank means. */
  otherText?: boolean;
  number?: (value: number) => boolean;
}

function flagOf(value: unknown, words: FlagWords): boolean | undefined {
  if (typeof value === 'boolean') return value;
  if (typeof value === 'number') return words.number?.(value);
  const word = typeof value === 'string' ? value.trim().toLowerCase() : '';
  if (word === '') return undefined;
  if (words.yes.includes(word)) return true;
  return words.no.includes(word) ? false : words.otherText;
}

function firstFlag(record: unknown, keys: readonly string[], words: FlagWords): boolean | undefined {
  const fields = responseRecord(record);
  return keys.map((key) => flagOf(fields[key], words)).find((flag) => flag !== undefined);
}

const noticeWords: FlagWords = { yes: ['1', 'true', 'yes', 'read', '已读'], no: [], otherText: false };

/** Numbers decide nothing here: a notice whose `is_read` is the number 1 counts as unread. */
export function noticeFlag(record: unknown, keys: readonly string[]): boolean {
  return firstFlag(record, keys, noticeWords) ?? false;
}

const switchWords: FlagWords = {
  yes: [],
  no: ['0', 'false', 'off', 'disabled', 'no'],
  otherText: true,
  number: (value) => value !== 0,
};

/** For switches of the service's configuration: on unless they say off. */
export function firstFlagField(record: unknown, keys: readonly string[], fallback: boolean): boolean {
  return firstFlag(record, keys, switchWords) ?? fallback;
}

const plainWords: FlagWords = {
  yes: ['true', '1', 'yes', 'y'],
  no: ['false', '0', 'no', 'n'],
  number: (value) => value > 0,
};

export function looseBoolean(value: unknown, fallback = false): boolean {
  return flagOf(value, plainWords) ?? fallback;
}

const requestWords: FlagWords = { yes: ['true', '1', 'yes', 'on'], no: ['false', '0', 'no', 'off'] };

/** A switch in the parameters of a request. Numbers decide nothing here. */
export function requestFlag(value: unknown, fallback: boolean): boolean {
  return flagOf(value, requestWords) ?? fallback;
}

const sheetWords: FlagWords = {
  yes: ['1', 'true', 'yes', 'y', '是', '首次', '首次上榜'],
  no: ['0', 'false', 'no', 'n', '否', '-', '非首次'],
};

/** A cell of a spreadsheet as `looseField` reads it; null when it says neither yes nor no. */
export function looseFlag(text: string): boolean | null {
  return flagOf(text, sheetWords) ?? null;
}
