import { sanitizeTicketDiagnosticText } from './mask-diagnostic-text.ts';

/** Fields of a reply that tell what went wrong and where. */
const diagnosticErrorKeys = new Set([
  'message',
  'reason',
  'msg',
  'error',
  'detail',
  'status_message',
  'statusMessage',
  'failure_reason',
  'failureReason',
  'request_id',
  'requestId',
  'status_code',
  'statusCode',
  'http_status',
  'httpStatus',
  'upstream_status',
  'upstreamStatus',
  'raw_code',
  'rawCode',
  'provider',
  'channel',
  'traceid',
  'trace_id',
  'traceId',
]);

const deepestLevel = 5;
const longestText = 600;

/** The masked error texts of a reply, in its order. What lies in a list counts under the list's name. */
export function collectDiagnosticTexts(value: unknown, key = '', level = 0): string[] {
  if (level > deepestLevel) return [];
  if (typeof value === 'object' && value !== null) {
    return Object.entries(value).flatMap(([name, member]) =>
      collectDiagnosticTexts(member, Array.isArray(value) ? key : name, level + 1),
    );
  }
  if (!diagnosticErrorKeys.has(key) || (typeof value !== 'string' && typeof value !== 'number')) return [];
  const text = sanitizeTicketDiagnosticText(String(value));
  return text && text.length <= longestText ? [text] : [];
}
