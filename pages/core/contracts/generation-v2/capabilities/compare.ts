import { type Fields, isRecord } from '../../../base/read-first.ts';
import { Refusal } from '../../../base/refusal.ts';
import type { RatioSizes } from '../../image-models/pixel-sizes.ts';
import { sameMembers } from '../../same-members.ts';

/** The service publishes something else than the contract this program was built for. */
export function capabilityError(): never {
  throw new Refusal('服务器能力合同无法识别或不完整，当前模型暂不可用，请稍后重试');
}

/** Everything expected is there, lists in any order; objects may hold more. */
export function schemaMatches(actual: unknown, expected: unknown): boolean {
  if (Array.isArray(expected)) return sameMembers(actual, expected, schemaMatches);
  if (!isRecord(expected)) return actual === expected;
  return isRecord(actual) && Object.entries(expected).every(([key, value]) => schemaMatches(actual[key], value));
}

/** Words that explain a schema to people. The service may add them at any depth. */
const explanations = ['description', 'label'];

/** Exactly what is expected, lists in any order. Only explanations may be added. */
export function workflowSchemaMatches(actual: unknown, expected: unknown): boolean {
  if (Array.isArray(expected)) return sameMembers(actual, expected, workflowSchemaMatches);
  if (!isRecord(expected)) return actual === expected;
  if (!isRecord(actual)) return false;
  const keys = Object.keys(expected);
  const added = explanations.filter((key) => Object.hasOwn(actual, key)).length;
  return (
    Object.keys(actual).length === keys.length + added &&
    keys.every((key) => workflowSchemaMatches(actual[key], expected[key]))
  );
}

export function hasExactKeys(value: unknown, keys: readonly string[]): value is Fields {
  return isRecord(value) && sameMembers(Object.keys(value), keys);
}

export function pixelMapMatches(actual: unknown, expected: RatioSizes): boolean {
  return hasExactKeys(actual, Object.keys(expected)) && schemaMatches(actual, expected);
}

/** Whoever is unavailable says why; only what is available may leave the reason empty with null. */
export function validDisabledReason(entry: Fields): boolean {
  return typeof entry.disabled_reason === 'string' || (entry.disabled_reason === null && entry.available === true);
}
