/*
 * Lists notices and support tickets for the client and keeps track of what has been read. Notices
 * are shared by all accounts and hold the ids of their readers, while a ticket belongs to one
 * account and has a single unread flag. The handlers work directly on the lists in
 * `state.records`, and those that change something call `state.save()` before they answer.
 */
import { bodyOf, data, type Routes, refuse, type ServiceContext, text } from '../app.ts';
import type { Ticket } from '../records.ts';

/** Some servers know an operation by an older name: the client asks for each in turn. */
const notices = ['/client/notifications', '/client/announcements', '/client/system-notifications'];
/**
 * All three addresses run the same handler. What gets marked depends on the body alone, also under
 * `read-all`.
 */
const readNotices = ['/client/notifications/read', '/client/notifications/read-all', '/client/announcements/read'];
const unreadTickets = ['/client/notifications/unread', '/client/tickets/unread', '/client/tickets/notifications'];
const readTickets = ['/client/tickets/notifications/read', '/client/tickets/read'];

export function noticeRoutes(app: Routes, { state }: ServiceContext): void {
  const { records } = state;

  app.on('GET', notices, (c) => {
    const { id } = c.get('account');
    // Whether a notice is read is worked out for the asking account from `readBy`. The two action
    // fields are left out entirely when they are not set.
    const items = records.notices.map((notice) => ({
      id: notice.id,
      type: notice.type,
      title: notice.title,
      content: notice.content,
      created_at: notice.createdAt,
      is_read: notice.readBy.includes(id),
      ...(notice.actionPage && { action_page: notice.actionPage }),
      ...(notice.actionUrl && { action_url: notice.actionUrl }),
    }));
    return data(c, { items, unread_count: items.filter((item) => !item.is_read).length });
  });

  // Changes the rows only. Each caller has to save afterwards.
  const markTickets = (accountId: number) => {
    for (const ticket of records.tickets) if (ticket.accountId === accountId) ticket.unread = false;
  };
  app.on('POST', readNotices, async (c) => {
    const { id } = c.get('account');
    const body = await bodyOf(c);
    if (body.scope === 'tickets') markTickets(id);
    else {
      // The first of the two fields that holds an array counts. If neither does, every notice is
      // marked, but an empty array marks none.
      const named = [body.notification_ids, body.ids].find(Array.isArray) as unknown[] | undefined;
      for (const notice of records.notices) {
        // Ids are compared as strings, so a client may send 7 for the notice `7`. The second test
        // keeps an account from standing in `readBy` twice.
        if ((!named || named.map(String).includes(notice.id)) && !notice.readBy.includes(id)) notice.readBy.push(id);
      }
    }
    state.save();
    return data(c, { success: true });
  });
  app.on('GET', unreadTickets, (c) => {
    const unread = records.tickets.filter((ticket) => ticket.accountId === c.get('account').id && ticket.unread);
    return data(c, { ticket_unread_count: unread.length });
  });

  app.on('POST', readTickets, (c) => {
    markTickets(c.get('account').id);
    state.save();
    return data(c, { success: true });
  });

  // The Swedish locale writes times like `2026-03-18 03:05:41`, in the server's time zone, and a
  // ticket without a reply keeps null. The summary is the latest support message, or empty if
  // there is none yet.
  const row = (ticket: Ticket) => ({
    ticket_id: ticket.id,
    request_id: ticket.id,
    type: ticket.type,
    title: ticket.title,
    content: ticket.content,
    status: ticket.status,
    created_at: ticket.createdAt,
    latest_reply_at: ticket.latestReplyAt && new Date(ticket.latestReplyAt).toLocaleString('sv'),
    admin_summary: ticket.messages.findLast((message) => message.sender === 'support')?.content ?? '',
  });
  // A ticket of another account gets the same 404 as one that does not exist.
  const own = (accountId: number, id: string) =>
    records.tickets.find((ticket) => ticket.id === id && ticket.accountId === accountId) ?? refuse(404, '工单不存在');
  const texts = (value: unknown) => (Array.isArray(value) ? value.map(String) : []);

  app.get('/client/tickets', (c) => {
    // New tickets are appended, so reversing puts the newest first. `filter` has already made a
    // new array, which leaves the stored order alone.
    const mine = records.tickets.filter((ticket) => ticket.accountId === c.get('account').id).reverse();
    return data(c, { items: mine.map(row), total: mine.length });
  });
  app.post('/client/tickets', async (c) => {
    // Fields of the body that are not named here are kept in `extra` and returned when the single
    // ticket is opened.
    const { type, title, content, attachments, ...extra } = await bodyOf(c);
    if (!text(title) || !text(content)) refuse(422, '请填写标题和内容');
    // Exactly 5000 characters still pass, 5001 are refused.
    if (text(content).length > 5000) refuse(422, '内容不能超过5000字');
    const now = state.clock.iso();
    // The number follows from the length of the list: after 41 tickets the next is `T000042`. Ids
    // stay unique as long as no ticket is taken out of the list.
    const ticket: Ticket = {
      id: `T${String(records.tickets.length + 1).padStart(6, '0')}`,
      accountId: c.get('account').id,
      type: text(type) || 'other',
      title: text(title),
      content: text(content),
      status: '处理中',
      createdAt: now,
      latestReplyAt: null,
      unread: false,
      messages: [{ sender: 'user', content: text(content), attachments: texts(attachments), createdAt: now }],
      extra,
    };
    records.tickets.push(ticket);
    state.save();
    return data(c, { ...row(ticket), message: '工单已提交' });
  });
  app.get('/client/tickets/:id', (c) => {
    const ticket = own(c.get('account').id, c.req.param('id'));
    // The first message repeats the ticket's own content, which `row` already returns, so only the
    // later ones are sent as messages.
    const [, ...answers] = ticket.messages;
    const messages = answers.map((one) => ({ ...one, sender: one.sender === 'support' ? '管理员' : '我' }));
    return data(c, { ...row(ticket), ...ticket.extra, messages });
  });
  app.post('/client/tickets/:id/messages', async (c) => {
    const ticket = own(c.get('account').id, c.req.param('id'));
    const body = await bodyOf(c);
    // Attachments alone are enough for a reply. It is refused only if both text and attachments
    // are missing.
    if (!text(body.content) && texts(body.attachments).length === 0) refuse(422, '请填写回复内容');
    ticket.messages.push({
      sender: 'user',
      content: text(body.content),
      attachments: texts(body.attachments),
      createdAt: state.clock.iso(),
    });
    state.save();
    return data(c, { success: true });
  });
}
