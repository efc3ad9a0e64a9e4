import { type Fields, isRecord } from '../base/read-first.ts';

/** A record that can be walked key by key. A file is none: it has to reach the transport as it is. */
export function isPlainRequestObject(value: unknown): value is Fields {
  return isRecord(value) && !(value instanceof Blob);
}

/** "api_key", "apiKey" and "API-Key" are one field: only ASCII letters and digits count, in lower case. */
export function foldKey(key: string): string {
  return key.replace(/[^A-Za-z0-9]/g, '').toLowerCase();
}

type KeyRule = (key: string, value: unknown) => boolean;

/** Copies a request to any depth; `keep` decides over every entry of every record. Lists keep their length. */
export function copyRequest(value: Fields, keep: KeyRule): Fields;
export function copyRequest(value: unknown, keep: KeyRule): unknown;
export function copyRequest(value: unknown, keep: KeyRule): unknown {
  if (Array.isArray(value)) return value.map((element) => copyRequest(element, keep));
  if (!isPlainRequestObject(value)) return value;
  return Object.fromEntries(
    Object.entries(value)
      .filter(([key, entry]) => keep(key, entry))
      .map(([key, entry]) => [key, copyRequest(entry, keep)]),
  );
}

/** A copy that lacks the named entries; what lies deeper is shared. */
export function withoutKeys(value: Fields, keys: readonly string[]): Fields {
  return Object.fromEntries(Object.entries(value).filter(([key]) => !keys.includes(key)));
}
