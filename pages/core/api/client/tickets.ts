import type { Fields } from '../../base/read-first.ts';
import { limitTicketText, ticketContentMaxLength } from '../../base/ticket-fields.ts';
import { withoutKeys } from '../../contracts/walk-request.ts';
import { isContentTooLongText } from '../error-texts/cloud-failure.ts';
import { path } from './path.ts';
import { type Body, refusable, type Send } from './send.ts';

const ticketContentRetryLength = 2600;
const retryNote = '\n\n[首次提交诊断内容超长，已用精简内容自动重试。]';

export const ticketMethods = (send: Send) => ({
  listTickets: () => send.get('/client/tickets', refusable),
  getTicket: async (id: string | number) => send.get(path`/client/tickets/${id}`, refusable),
  replyTicket: async (id: string | number, body: Body) =>
    send.post(path`/client/tickets/${id}/messages`, body, refusable),

  /** Diagnostic texts can be long: when the service still finds the content too long, it goes once more, shorter. */
  createTicket: async (body: Body) => {
    const ticket = withoutKeys({ ...body }, ['balance', 'charged_points', 'commission', 'charged']);
    try {
      return await send.post('/client/tickets', cutTicketContent(ticket, ticketContentMaxLength), refusable);
    } catch (error) {
      if (!isTicketTooLongError(error)) throw error;
    }
    const content = `${String(ticket.content ?? '').trim()}${retryNote}`;
    return send.post('/client/tickets', cutTicketContent({ ...ticket, content }, ticketContentRetryLength), refusable);
  },
});

const isTicketTooLongError = (error: unknown) => error instanceof Error && isContentTooLongText(error.message);

function cutTicketContent(ticket: Fields, limit: number): Fields {
  const content = typeof ticket.content === 'string' ? ticket.content : '';
  return content.trim().length <= limit ? ticket : { ...ticket, content: limitTicketText(content, limit) };
}
