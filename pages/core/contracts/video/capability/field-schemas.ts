import { type Fields, isRecord } from '../../../base/read-first.ts';
import { firstDefined } from './read-record.ts';

const nameKeys = ['name', 'field', 'key', 'id'];

/** The request fields that a model describes: a record by field name, or a list whose entries name themselves. */
export function fieldSchemas(capability: Fields): Map<string, Fields> {
  const schemas = firstDefined(capability, ['field_schema', 'fieldSchema']);
  const entries = Array.isArray(schemas)
    ? schemas.map((schema) => [firstDefined(schema, nameKeys), schema])
    : Object.entries(isRecord(schemas) ? schemas : {});
  return new Map(entries.filter((entry): entry is [string, Fields] => isFieldEntry(entry)));
}

function isFieldEntry([name, schema]: unknown[]): boolean {
  return typeof name === 'string' && name !== '' && isRecord(schema);
}

export interface NamedField {
  name: string;
  schema: Fields;
}

/** Some fields have had several names: the first one that the capability describes is the one to use. */
export function firstField(schemas: ReadonlyMap<string, Fields>, names: readonly string[]): NamedField | undefined {
  const fields = names.map((name) => ({ name, schema: schemas.get(name) }));
  return fields.find((field): field is NamedField => field.schema !== undefined);
}

/** The entry of a list that goes by the name under any of the keys that can hold one. */
export function entryNamed(list: unknown, name: string): Fields | undefined {
  if (!Array.isArray(list)) return undefined;
  return list.filter(isRecord).find((entry) => nameKeys.some((key) => entry[key] === name));
}

/** What the limits say about a field, under the first of its names that has a record. */
export function fieldLimits(limits: unknown, names: readonly string[]): Fields {
  const entries = names.map((name) => (isRecord(limits) ? limits[name] : entryNamed(limits, name)));
  return entries.find(isRecord) ?? {};
}

/** Choices are listed as they are or as records with a `value`. */
export function choiceValues(list: unknown): unknown[] {
  return Array.isArray(list) ? list.map((choice) => (isRecord(choice) ? choice.value : choice)) : [];
}

/** An entry of the general choices may wrap its list. */
export const choiceListKeys = ['values', 'options', 'enum', 'enum_options', 'enumOptions'];
