import type { Fields } from '../../core/base/read-first.ts';
import { recordText } from '../../core/base/reply-readers.ts';
import { ticketIdOf, ticketNumberOf, ticketTypeLabel } from '../../core/base/ticket-fields.ts';
import type { PendingRechargeTicket } from '../recharge/pending-ticket.ts';

export type TicketView = ReturnType<typeof ticketView>;

/** A ticket as the service lists it; status and times stay in its own words. */
export function ticketView(ticket: Fields) {
  const text = (names: string[], fallback: string) => recordText(ticket, names, fallback);
  return {
    /** '' without one: the service can't be asked about it. */
    number: ticketNumberOf(ticket),
    shownNumber: ticketIdOf(ticket),
    type: ticketTypeLabel(text(['type'], '')),
    title: text(['title'], '未命名工单'),
    status: text(['status', 'state'], '处理中'),
    repliedAt: text(['latest_reply_at', 'updated_at', 'updatedAt'], '-'),
    summary: text(['admin_summary', 'adminReplySummary', 'summary'], '-'),
    content: text(['content', 'remark', 'description'], '工单详情以服务端返回为准。'),
    rechargeRequest: text(
      ['request_id', 'requestId', 'recharge_request_id', 'rechargeRequestId', 'order_id', 'orderId', 'id'],
      '',
    ),
  };
}

export function ticketMessage(message: Fields) {
  return {
    sender: recordText(message, ['sender', 'author', 'role'], '回复'),
    text: recordText(message, ['content', 'message', 'text'], '-'),
  };
}

/** Whether the ticket is the one that asks for these points. */
export function isTicketOfRequest(
  { number, rechargeRequest }: TicketView,
  { ticketId, requestId }: PendingRechargeTicket,
): boolean {
  return (ticketId !== '' && number === ticketId) || (requestId !== '' && rechargeRequest.includes(requestId));
}
