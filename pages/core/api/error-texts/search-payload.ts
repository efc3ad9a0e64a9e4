import { type Fields, inBothSpellings } from '../../base/read-first.ts';
import { ApiRequestError } from '../../base/request-errors.ts';

const httpStatusErrorKeys = inBothSpellings('http_status', 'status_code', 'upstream_status', 'status');

const errorMessageKeys = inBothSpellings(
  'message',
  'reason',
  'msg',
  'error_message',
  'failure_reason',
  'status_message',
  'raw',
);

const errorCodeKeys = inBothSpellings(
  'error_code',
  'failure_code',
  'reason_code',
  'safe_code',
  'availability_status',
  'code',
);

const nestedErrorKeys = ['payload', 'data', 'error', 'detail', 'response', 'result'];
const deepestLevel = 4;

const knownFailureCodes = [
  'account_permission_denied',
  'upstream_permission_denied',
  'upstream_failed',
  'processor_not_configured',
] as const;

type KnownFailureCode = (typeof knownFailureCodes)[number];

const isObject = (value: unknown): value is Fields => typeof value === 'object' && value !== null;

/** The value and what is nested in it where services put their errors, depth first. */
function* errorValues(value: unknown, depth = 0, visited = new Set<object>()): Generator<unknown> {
  yield value;
  if (!isObject(value) || visited.has(value) || depth === deepestLevel) return;
  visited.add(value);
  for (const key of nestedErrorKeys) {
    if (value[key] !== undefined) yield* errorValues(value[key], depth + 1, visited);
  }
}

/** The first hit in the fields or else the texts of a value. */
function firstFound<T>(
  error: unknown,
  inFields: (value: unknown) => T | undefined,
  inText: (text: string) => T | undefined,
): T | undefined {
  for (const value of errorValues(error)) {
    const found = [inFields(value), ...ownTexts(value).map(inText)].find((hit) => hit !== undefined);
    if (found !== undefined) return found;
  }
  return undefined;
}

/** The texts that one value carries itself. An error's message is one of its fields. */
function ownTexts(value: unknown): string[] {
  if (typeof value === 'string') return [value];
  if (!isObject(value)) return [];
  return errorMessageKeys.map((key) => value[key]).filter((text) => typeof text === 'string');
}

function statusField(value: unknown): number | undefined {
  if (!isObject(value)) return undefined;
  const statuses = httpStatusErrorKeys.map((key) => Number(value[key]));
  return statuses.find((status) => Number.isInteger(status) && status >= 100 && status <= 599);
}

function statusInText(text: string): number | undefined {
  const digits = /\bHTTP\s*(\d{3})\b/i.exec(text)?.[1];
  return digits === undefined ? undefined : Number(digits);
}

/** The HTTP status that an error or payload tells of. */
export function httpStatusFromError(error: unknown): number | undefined {
  return firstFound(error, statusField, statusInText);
}

/** The status of a failed call, 0 included; for anything else the status that its texts and fields tell of. */
export function errorHttpStatus(error: unknown): number | undefined {
  return error instanceof ApiRequestError && Number.isInteger(error.status) ? error.status : httpStatusFromError(error);
}

function codeField(value: unknown): KnownFailureCode | undefined {
  if (!isObject(value)) return undefined;
  const codes = errorCodeKeys.map((key) => value[key]).filter((code) => typeof code === 'string');
  return codes.map(knownCode).find((code) => code !== undefined);
}

const knownCode = (text = '') => knownFailureCodes.find((code) => code === text.trim().toLowerCase());

const codeWord = new RegExp(`(?<![a-z0-9_])(?:${knownFailureCodes.join('|')})(?![a-z0-9_])`);
const codeInText = (text: string) => knownCode(codeWord.exec(text.toLowerCase())?.[0]);

export function errorCodeFromPayload(error: unknown): KnownFailureCode | '' {
  return firstFound(error, codeField, codeInText) ?? '';
}

/** Every text that an error and its payload carry. An error's own message stands for its other texts. */
export function collectErrorTexts(error: unknown): string[] {
  return Array.from(errorValues(error)).flatMap((value) =>
    value instanceof Error && value.message ? [value.message] : ownTexts(value),
  );
}

export function mentionsUpstreamOrPermission(error: unknown): boolean {
  const wording =
    /upstream|provider|channel|supplier|vendor|internal route|route group|permission|forbidden|供应商|分组|渠道|上游|权限/i;
  return collectErrorTexts(error).some((text) => wording.test(text));
}

/** The reply behind a failed call, or the value itself. */
export function errorPayloadOrSelf(error: unknown): unknown {
  return (error instanceof Error && 'payload' in error ? error.payload : undefined) ?? error;
}
