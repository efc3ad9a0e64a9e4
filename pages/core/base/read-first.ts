export type Fields = Record<string, unknown>;

/** An object with named fields; lists are none. */
export function isRecord(value: unknown): value is Fields {
  return typeof value === 'object' && value !== null && !Array.isArray(value);
}

/**
 * The first of the named fields that is filled: neither absent, null nor blank as text. The service writes one field
 * under several names (snake and camel case, older names), and an empty one must not hide a filled one.
 */
export function readFirst(source: unknown, names: readonly string[]): unknown {
  if (!isRecord(source)) return undefined;
  const name = names.find((candidate) => {
    const value = source[candidate];
    return value !== undefined && value !== null && String(value).trim() !== '';
  });
  return name === undefined ? undefined : source[name];
}

/** The first of the named fields that holds a text or a number, as trimmed text; '' when none does. */
export function readFirstText(source: unknown, names: readonly string[]): string {
  if (!isRecord(source)) return '';
  for (const name of names) {
    const value = source[name];
    const text = typeof value === 'string' || typeof value === 'number' ? String(value).trim() : '';
    if (text) return text;
  }
  return '';
}

/** Each name as the service writes it in one reply and in the next: `task_id`, `taskId`. */
export function inBothSpellings(...names: string[]): string[] {
  return names.flatMap((name) => [...new Set([name, name.replace(/_(\w)/g, (_, letter) => letter.toUpperCase())])]);
}
