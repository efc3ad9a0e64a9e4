/*
 * Lists the troubles that one click on the control page can order. An entry couples a label with
 * one or more faults, and outcome and refusal build the two commonest shapes. Entries with paid
 * are meant for requests that cost points, whatever their address; the others name a path instead.
 */
import type { Fault } from '../faults.ts';
import { notCharged } from '../generation-tasks.ts';
import type { Outcome, PictureSize } from '../records.ts';

/** What may happen to a request that costs points, for a click. */
interface ReadyFault {
  /**
   * Both the text of the button and the key by which the form's handler finds the entry, so it has
   * to be unique: of two equal labels only the first could be ordered.
   */
  label: string;
  /**
   * Ordered together, in this order, with the same request id and the same number of times.
   */
  faults: Fault[];
}

const paid = true;
/**
 * Delays are in milliseconds, so 5 * minute is 300,000.
 */
const minute = 60_000;

/**
 * What more doesn't name is absent from the fault, not set to undefined.
 */
const outcome = (label: string, kind: Outcome, more: { delayMs?: number; size?: PictureSize } = {}): ReadyFault => ({
  label,
  faults: [{ paid, kind: 'outcome', outcome: kind, ...more }],
});
/**
 * notCharged is spread last, so its fields win over equal ones in the body.
 */
const refusal = (status: number, body: Record<string, unknown>): Fault[] => [
  { paid, kind: 'refuse', status, body: { ...body, ...notCharged } },
];

/** As the next reader of the video models is told. */
export const closedVideoModel: Fault = {
  path: 'client/video/capabilities',
  kind: 'refuse',
  status: 200,
  body: { models: [{ model_id: 'video_google_omni', available: true, enabled: true, status: 'offline' }] },
};

/**
 * The order here is the order of the buttons. Where an entry holds two faults, they touch
 * different sides of one request: the outcome sets when the task is decided and done, and
 * drop-reply keeps the caller from hearing of it. With 2 * minute both times are 120,000 ms.
 */
export const readyFaults: ReadyFault[] = [
  { label: 'Reply lost, request accepted', faults: [{ paid, kind: 'drop-reply' }] },
  {
    label: 'Reply lost, undecided for a minute',
    faults: [
      { paid, kind: 'outcome', outcome: 'complete', decideMs: minute, delayMs: minute },
      { paid, kind: 'drop-reply' },
    ],
  },
  {
    label: 'Reply lost, taken on after two minutes',
    faults: [
      { paid, kind: 'outcome', outcome: 'complete', decideMs: 2 * minute, delayMs: 2 * minute },
      { paid, kind: 'drop-reply' },
    ],
  },
  { label: 'Request lost on its way', faults: [{ paid, kind: 'drop-request' }] },
  { label: 'Reply after 20 seconds', faults: [{ paid, kind: 'late', ms: 20_000 }] },
  { label: '502 though accepted', faults: [{ paid, kind: 'error-after', status: 502 }] },
  { label: '402 not enough points', faults: refusal(402, { detail: '点数不足，请充值后再试' }) },
  {
    label: 'Price changed',
    faults: refusal(409, { detail: '报价已变化', error_code: 'QUOTE_CHANGED', code: 'QUOTE_CHANGED' }),
  },
  outcome('Fails, points come back', 'failed'),
  outcome('Last picture missing', 'partial'),
  outcome('Done without pictures', 'no-results'),
  outcome('Pictures expired', 'expired-results'),
  outcome('Results after 5 minutes', 'complete', { delayMs: 5 * minute }),
  outcome('Results after 10 minutes', 'complete', { delayMs: 10 * minute }),
  outcome('Reviewed for 5 minutes', 'review', { delayMs: 5 * minute }),
  outcome('Never ends', 'stuck'),
  outcome('Pictures of another proportion', 'complete', { size: { width: 2400, height: 2400 } }),
  outcome('Pictures with odd sides', 'complete', { size: { width: 1215, height: 1620 } }),
  {
    label: 'Own pose takes 20 minutes',
    faults: [{ path: 'mannequin/prepare', kind: 'outcome', outcome: 'complete', delayMs: 20 * minute }],
  },
  { label: 'Videos: no model open', faults: [closedVideoModel] },
  { label: 'Set analysis: no task id', faults: [{ path: '/analyze', kind: 'analysis', answer: 'no-task' }] },
  { label: 'Set analysis: wrong numbers', faults: [{ path: '/analyze', kind: 'analysis', answer: 'misnumbered' }] },
  { label: 'Set analysis: no real prompts', faults: [{ path: '/analyze', kind: 'analysis', answer: 'template' }] },
  { label: 'Agent: line breaks after 5 events', faults: [{ path: '/messages', kind: 'events', cutAfter: 5 }] },
  { label: 'Agent: the 5th event is missing', faults: [{ path: '/messages', kind: 'events', leaveOut: 5 }] },
  { label: 'Agent: every event comes twice', faults: [{ path: '/messages', kind: 'events', repeat: true }] },
  { label: 'Agent: report of a local step unanswered', faults: [{ path: '/complete', kind: 'drop-reply' }] },
];
