import { type Fields, isRecord, readFirst, readFirstText } from './read-first.ts';

/**
 * Readers for replies of the service, whose fields come under several names, at the top level or inside `data`. The
 * first hit wins; they differ in what counts as a hit. Flags are read in flags.ts.
 */

/** Any object, a list too; {} for everything else. */
export function responseRecord(value: unknown): Fields {
  return typeof value === 'object' && value !== null ? (value as Fields) : {};
}

/** An object that isn't a list; {} for everything else. */
export function recordOrEmpty(value: unknown): Fields {
  return isRecord(value) ? value : {};
}

/** The reply's `data` when that is an object, else the reply. */
export function standardDataRecord(reply: unknown): Fields {
  const { data } = responseRecord(reply);
  return typeof data === 'object' && data !== null ? (data as Fields) : responseRecord(reply);
}

/** The reply's `data` when that is an object with any field, else the reply. */
function filledDataRecord(reply: unknown): Fields {
  const data = recordOrEmpty(recordOrEmpty(reply).data);
  return Object.keys(data).length > 0 ? data : recordOrEmpty(reply);
}

export const rechargeReplyData = filledDataRecord;
export const collectorReplyData = filledDataRecord;

/** A text or number as trimmed text; '' for everything else. */
export function scalarText(value: unknown): string {
  return typeof value === 'string' || typeof value === 'number' ? String(value).trim() : '';
}

export const idText = scalarText;

/** The first text that isn't blank, or number, exactly as it was written. */
export function stringFromResponse(record: unknown, keys: readonly string[]): string {
  const fields = responseRecord(record);
  return String(keys.map((key) => fields[key]).find((value) => scalarText(value) !== '') ?? '');
}

export const firstNonEmptyField = stringFromResponse;

/** The first text that isn't blank, or number, trimmed. */
export function recordText(record: unknown, keys: readonly string[], fallback = ''): string {
  return readFirstText(record, keys) || fallback;
}

export const noticeField = recordText;
export const firstTextOrNumberField = recordText;
export const firstRecordText = recordText;

/** The first text that isn't blank, trimmed. Numbers don't count. */
export function firstTextField(record: unknown, keys: readonly string[]): string {
  const fields = responseRecord(record);
  return recordText(
    fields,
    keys.filter((key) => typeof fields[key] === 'string'),
  );
}

/** The first value that is neither absent nor blank, unchanged: a number stays a number. */
export const firstNonBlankValue = readFirst;

/** The first value that is neither absent nor '', as trimmed text. One of blanks only counts, and gives ''. */
export function firstPresentField(record: unknown, keys: readonly string[], fallback = ''): string {
  const fields = responseRecord(record);
  const value = keys.map((key) => fields[key]).find((candidate) => (candidate ?? '') !== '');
  return value === undefined ? fallback : String(value).trim();
}

/** A text or number found in `data`, else at the top level. */
export function replyText(reply: unknown, keys: readonly string[]): string {
  return stringFromResponse(standardDataRecord(reply), keys) || stringFromResponse(reply, keys);
}

export const pointFromResponse = replyText;

export function numericFromResponse(reply: unknown, keys: readonly string[]): number | undefined {
  const text = replyText(reply, keys);
  const number = Number(text);
  return text !== '' && Number.isFinite(number) ? number : undefined;
}

export function finiteNumberOr<Fallback>(value: unknown, fallback: Fallback): number | Fallback {
  const number = Number(value);
  return Number.isFinite(number) ? number : fallback;
}
