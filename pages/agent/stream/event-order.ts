import { Refusal } from '../../core/base/refusal.ts';
import type { AgentRuntimeEvent } from './parse-events.ts';

/** The last applied event of each turn. */
export type AgentEventSequence = Map<string, number>;

/**
 * Whether the event is the next one of its turn; then it counts as applied. A resumed stream repeats events: they are
 * dropped. Throws when one is missing: the turn is then read again from the last applied event.
 */
export function acceptAgentEventSeq(applied: AgentEventSequence, { turn_id: turnId, seq }: AgentRuntimeEvent): boolean {
  const last = applied.get(turnId) ?? 0;
  if (seq <= last) return false;
  if (seq !== last + 1) throw new Refusal('部分事件缺失，正在恢复记录');
  applied.set(turnId, seq);
  return true;
}
