import { type NoticeState, ticketReplyId } from './notices.ts';
import type { NotificationItem } from './parse-notices.ts';

const mostShown = 20;

const ticketReplyNotice: NotificationItem = {
  id: ticketReplyId,
  kind: 'ticket',
  title: '工单有新回复',
  content: '管理员已回复你的工单，请到工单中心查看。',
  createdAt: '',
  read: false,
  actionPage: 'tickets',
  actionUrl: '',
  priority: '',
};

/** The panel's list and count. A reply to a ticket is always among them, also before the service lists it. */
export function shownNotices({ items, unreadCount, ticketReply }: NoticeState) {
  const isListed = items.some(({ kind, read }) => kind === 'ticket' && !read);
  const all = ticketReply && !isListed ? [ticketReplyNotice, ...items] : items;
  return { items: all.slice(0, mostShown), unreadCount: Math.max(unreadCount, ticketReply ? 1 : 0) };
}
