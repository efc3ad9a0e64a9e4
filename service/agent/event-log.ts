import { setTimeout as pause } from 'node:timers/promises';
import type { Ctx } from '../app.ts';
import type { ServiceState } from '../state.ts';
import { type AgentEvent, type AgentTurnRow, isOver } from './agent-records.ts';

/** Whoever waits for a change of a turn. */
const waiting = new Map<string, Set<() => void>>();

export function tell({ id }: AgentTurnRow): void {
  const waiters = waiting.get(id);
  waiting.delete(id);
  for (const go of waiters ?? []) go();
}

export function nextChange({ id }: AgentTurnRow): Promise<void> {
  return new Promise((go) => {
    waiting.set(id, (waiting.get(id) ?? new Set()).add(go));
  });
}

export function addEvent(state: ServiceState, turn: AgentTurnRow, event: string, fields: object = {}): void {
  turn.events.push({ event, turn_id: turn.id, seq: turn.events.length + 1, ...fields });
  // Pieces of text come too fast to store each of them.
  if (event !== 'message.delta') state.save();
  tell(turn);
}

/** The events after the given one, and then those that follow, until the turn is over. */
export function eventStream(c: Ctx, turn: AgentTurnRow, afterSeq: number): Response {
  const fault = c.get('events');
  const encoder = new TextEncoder();
  const text = (event: AgentEvent) => {
    if (event.seq === fault?.leaveOut) return '';
    return `event: ${event.event}\ndata: ${JSON.stringify(event)}\n\n`.repeat(fault?.repeat ? 2 : 1);
  };
  let sent = afterSeq;
  let isOpen = true;
  const body = new ReadableStream<Uint8Array>({
    start: (output) => output.enqueue(encoder.encode(': ready\n\n')),
    async pull(output) {
      while (isOpen && sent >= turn.events.length && !isOver(turn)) await nextChange(turn);
      if (!isOpen) return;
      const next = turn.events[sent];
      if (!next) {
        output.close();
        return;
      }
      sent += 1;
      output.enqueue(encoder.encode(text(next)));
      if (sent - afterSeq !== fault?.cutAfter) return;
      // What was sent before still arrives.
      await pause(20);
      c.env.outgoing.destroy();
    },
    cancel() {
      isOpen = false;
    },
  });
  return new Response(body, { headers: { 'content-type': 'text/event-stream; charset=utf-8' } });
}
