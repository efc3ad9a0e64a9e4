import { inBothSpellings } from '../../../core/base/read-first.ts';
import { sanitizeTicketDiagnosticText } from './mask-diagnostic-text.ts';

/** Fields of a reply that tell what went wrong and where. */
const diagnosticErrorKeys = new Set(
  inBothSpellings(
    'message',
    'reason',
    'msg',
    'error',
    'detail',
    'status_message',
    'failure_reason',
    'request_id',
    'status_code',
    'http_status',
    'upstream_status',
    'raw_code',
    'provider',
    'channel',
    'traceid',
    'trace_id',
  ),
);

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
