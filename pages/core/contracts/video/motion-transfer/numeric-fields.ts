import type { Fields } from '../../../base/read-first.ts';
import { fieldLimits } from '../capability/field-schemas.ts';
import { firstDefined } from '../capability/read-record.ts';

export interface NumericFieldSpec {
  default: number;
  min: number;
  max: number;
  step: number;
}

export const defaultKeys = ['default', 'default_value', 'defaultValue'];

const typeKeys = ['input_type', 'inputType', 'type', 'component'];

/** Whether a field states its type at least once and never as anything but one of the given words. */
export function hasOnlyTypes(schema: Fields, types: readonly string[]): boolean {
  const stated = typeKeys.map((key) => schema[key]).filter(Boolean);
  return (
    stated.length > 0 && stated.every((type) => typeof type === 'string' && types.includes(type.trim().toLowerCase()))
  );
}

/** The range of a numeric field; null when it is incomplete or contradicts itself. */
export function numericFieldSpec(schema: Fields | undefined, limits: unknown, name: string): NumericFieldSpec | null {
  if (!schema || !hasOnlyTypes(schema, ['number', 'integer'])) return null;
  const fallback = fieldLimits(limits, [name]);
  const read = (keys: string[]) => firstDefined(schema, keys, fallback);
  const spec = {
    default: read(defaultKeys),
    min: read(['minimum', 'min']),
    max: read(['maximum', 'max']),
    step: read(['step', 'multiple_of', 'multipleOf']),
  };
  const isFitting = hasOnlyTypes(schema, ['number']) ? Number.isFinite : Number.isInteger;
  return isNumericFieldSpec(spec, isFitting) && isWithinSpec(spec.default, spec) ? spec : null;
}

function isNumericFieldSpec(
  spec: Record<keyof NumericFieldSpec, unknown>,
  isFitting: (value: unknown) => boolean,
): spec is NumericFieldSpec {
  return Object.values(spec).every((value) => isFitting(value)) && Number(spec.step) > 0;
}

export function isWithinSpec(value: unknown, spec: NumericFieldSpec | null): boolean {
  if (!spec || typeof value !== 'number' || !(value >= spec.min && value <= spec.max)) return false;
  // Steps such as 0.1 have no exact binary form: a value counts as on the grid when it is off by rounding only.
  const steps = (value - spec.min) / spec.step;
  return Math.abs(steps - Math.round(steps)) <= 1e-9 * Math.max(1, Math.abs(steps));
}
