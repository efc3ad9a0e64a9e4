import type { Fault } from '../faults.ts';
import type { Outcome } from '../records.ts';

/** What may happen to a request that starts a generation, for a click. */
interface ReadyFault {
  label: string;
  faults: Fault[];
}

const path = '/submit';
const minute = 60_000;

const outcome = (label: string, kind: Outcome, more: { delayMs?: number } = {}): ReadyFault => ({
  label,
  faults: [{ path, kind: 'outcome', outcome: kind, ...more }],
});
const refusal = (status: number, body: Record<string, unknown>): Fault[] => [{ path, kind: 'refuse', status, body }];

export const readyFaults: ReadyFault[] = [
  { label: 'Reply lost, request accepted', faults: [{ path, kind: 'drop-reply' }] },
  {
    label: 'Reply lost, undecided for a minute',
    faults: [
      { path, kind: 'outcome', outcome: 'complete', decideMs: minute, delayMs: minute },
      { path, kind: 'drop-reply' },
    ],
  },
  { label: 'Request lost on its way', faults: [{ path, kind: 'drop-request' }] },
  { label: 'Reply after 20 seconds', faults: [{ path, kind: 'late', ms: 20_000 }] },
  { label: '502 though accepted', faults: [{ path, kind: 'error-after', status: 502 }] },
  { label: '402 not enough points', faults: refusal(402, { detail: '点数不足，请充值后再试' }) },
  { label: 'Price changed', faults: refusal(409, { detail: '报价已变化', error_code: 'QUOTE_CHANGED' }) },
  outcome('Fails, points come back', 'failed'),
  outcome('Last picture missing', 'partial'),
  outcome('Done without pictures', 'no-results'),
  outcome('Pictures expired', 'expired-results'),
  outcome('Results after 5 minutes', 'complete', { delayMs: 5 * minute }),
  outcome('Reviewed for 5 minutes', 'review', { delayMs: 5 * minute }),
  outcome('Never ends', 'stuck'),
];
