/*
 * Builds the state of a turn by applying its events one after another. The reducer answers with a
 * new turn, or with the same object if the event was applied before; tool events go on to the list
 * of steps, where the matching step is replaced or a new one is added. Neither the old turn nor
 * the event is changed, so an unchanged turn or step can be recognised by identity. Event fields
 * are untyped and are checked or converted here before they enter the state.
 */
import { type Fields, isRecord } from '../../core/base/read-first.ts';
import { Refusal } from '../../core/base/refusal.ts';
import type { AgentRuntimeEvent } from './parse-events.ts';

export interface AgentToolStep {
  /**
   * Set by the step's first event and kept: its call_id or, if that is empty, its run_id.
   */
  readonly callId: string;
  /** The service's run of the call; '' while it has none. */
  readonly runId: string;
  readonly name: string;
  readonly args: Fields;
  readonly status: 'running' | 'awaiting_local' | 'done' | 'failed';
  readonly note?: string;
  readonly result?: Fields;
  /** From 0 to 100. */
  readonly percent?: number;
  readonly error?: string;
}

/** One message of the seller and all that the agent does about it. */
export interface AgentTurnState {
  readonly id: string;
  readonly conversationId: string;
  readonly text: string;
  /**
   * An open set: besides 'running', 'awaiting_local' and 'done' it can be any reason that a done
   * event gives.
   */
  readonly status: string;
  readonly tools: readonly AgentToolStep[];
  /** The last applied event. */
  readonly seq: number;
  /** The assistant's message that this turn writes. */
  readonly messageId: string;
  /**
   * Moves only together with balance; 0 lets any first version that isn't negative pass.
   */
  readonly ledgerVersion: number;
  readonly balance?: string;
  readonly reason?: string;
}

const agentTerminalTurnStatuses = ['done', 'completed', 'stopped', 'failed', 'max_rounds'];

/** Whether nothing more happens in a turn of this status. */
export const isTurnOver = (status: string): boolean => agentTerminalTurnStatuses.includes(status);

export const newAgentTurn = (id: string, conversationId: string): AgentTurnState => ({
  id,
  conversationId,
  text: '',
  status: 'running',
  tools: [],
  seq: 0,
  messageId: '',
  ledgerVersion: 0,
});

const textOf = (value: unknown): string => String(value ?? '');
/**
 * The copy is shallow, but enough for completedResult to add fields without touching the event.
 */
const recordCopy = (value: unknown): Fields => (isRecord(value) ? { ...value } : {});

/** The turn after the event. One that was applied before changes nothing. */
export function reduceAgentTurn(turn: AgentTurnState, event: AgentRuntimeEvent): AgentTurnState {
  // Catches repeats only. A gap passes here; acceptAgentEventSeq is what throws for one.
  if (event.seq <= turn.seq) return turn;
  const next = { ...turn, seq: event.seq };
  switch (event.event) {
    case 'message.started':
      return { ...next, messageId: textOf(event.message_id), status: 'running' };
    case 'message.delta':
      return typeof event.text === 'string' ? { ...next, text: turn.text + event.text } : next;
    case 'credit.charged':
      return { ...next, ...newerBalance(turn, event) };
    case 'done': {
      // An end without a reason counts as a failure, never as success.
      const reason = textOf(event.reason) || 'failed';
      return { ...next, reason, status: reason === 'completed' ? 'done' : reason };
    }
    default: {
      // Once the turn waits for a local tool, other tool events leave it waiting; message.started
      // or done changes the status.
      const status = event.event === 'tool.local.required' ? 'awaiting_local' : turn.status;
      return { ...next, status, tools: toolsAfter(turn.tools, event) };
    }
  }
}

function newerBalance(turn: AgentTurnState, { ledger_version: given, balance }: AgentRuntimeEvent) {
  const ledgerVersion = Number(given);
  // An equal version passes too, so a later event of the same version replaces the balance.
  const isNewer = Number.isSafeInteger(ledgerVersion) && ledgerVersion >= turn.ledgerVersion;
  return isNewer && typeof balance === 'string' && /^\d+(?:\.\d+)?$/.test(balance) ? { ledgerVersion, balance } : {};
}

function toolsAfter(tools: readonly AgentToolStep[], event: AgentRuntimeEvent): AgentToolStep[] {
  const runId = textOf(event.run_id);
  const callId = textOf(event.call_id) || runId;
  if (!callId) throw new Refusal('工具事件缺少调用编号');
  // The check for '' is needed because steps without a run all hold '': an event without a run
  // would otherwise match the first of them.
  const known = tools.findIndex((step) => step.callId === callId || (runId !== '' && step.runId === runId));
  // An unknown step has index -1, which reads undefined and so leads to the new step.
  const step = tools[known] ?? {
    callId,
    runId,
    name: textOf(event.tool) || textOf(event.skill),
    args: recordCopy(event.args),
    status: 'running',
  };
  // An event without a run must not erase the run that the step already has.
  const changed = { ...step, ...(runId && { runId }), ...stepChanges(step, event) };
  // The test for a negative index must stay: with(-1, …) would replace the last step.
  return known < 0 ? [...tools, changed] : tools.with(known, changed);
}

function stepChanges(step: AgentToolStep, event: AgentRuntimeEvent): Partial<AgentToolStep> {
  // Left out entirely when the event brings no result, since spreading an undefined one would
  // erase the earlier result.
  const given = event.result === undefined ? {} : { result: recordCopy(event.result) };
  switch (event.event) {
    case 'tool.local.required':
      return { status: 'awaiting_local' };
    case 'tool.progress': {
      const { percent } = event;
      const isKnown = typeof percent === 'number' && Number.isFinite(percent);
      // Keeps the range: 140 becomes 100 and -5 becomes 0. Without a usable number the earlier
      // percent stays.
      const progress = isKnown ? { percent: Math.min(100, Math.max(0, percent)) } : {};
      return { status: 'running', note: textOf(event.note), ...given, ...progress };
    }
    case 'tool.completed':
      return { status: 'done', error: '', result: completedResult(event) };
    case 'tool.failed':
      return { status: 'failed', ...given, error: failureText(event.error) };
    // Reached by tool.started, which thus can't set a finished step back to running.
    default:
      return { status: step.status };
  }
}

/** The lists of results may stand beside the result instead of inside it. */
function completedResult(event: AgentRuntimeEvent): Fields {
  const result = recordCopy(event.result);
  for (const name of ['asset_ids', 'result_urls']) {
    if (!Array.isArray(result[name]) && Array.isArray(event[name])) result[name] = event[name];
  }
  return result;
}

function failureText(error: unknown): string {
  // Takes a plain string or the message of a record; anything else, or an empty text, ends in the
  // general sentence below.
  const text = typeof error === 'string' ? error : isRecord(error) ? textOf(error.message) : '';
  return text || '本步骤未完成';
}
