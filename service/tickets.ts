/*
 * Appends a support reply to a ticket in the shared records, marks the ticket unread and schedules
 * the write; an unknown id or empty content changes nothing.
 */
import type { ServiceState } from './state.ts';

/** Answers a ticket as the administrators would. */
export function answerTicket(state: ServiceState, id: string, content: string): void {
  const ticket = state.records.tickets.find((one) => one.id === id);
  if (!ticket || !content) return;
  const createdAt = state.clock.iso();
  ticket.messages.push({ sender: 'support', content, attachments: [], createdAt });
  Object.assign(ticket, { status: '已回复', latestReplyAt: createdAt, unread: true });
  state.save();
}
