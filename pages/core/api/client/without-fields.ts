import type { Fields } from '../../base/read-first.ts';

/** A copy of the body without these fields of its top level. */
export function withoutFields(body: Fields, names: readonly string[]): Fields {
  return Object.fromEntries(Object.entries(body).filter(([name]) => !names.includes(name)));
}
