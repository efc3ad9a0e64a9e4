import { createStore } from 'zustand/vanilla';
import { openExternalLink } from '../../core/base/external-links.ts';
import type { NavigateToPage } from '../../forms/workspace-page.ts';
import type { Epoch } from '../session/epoch.ts';
import {
  type NotificationItem,
  notificationUnreadCount,
  parseNotifications,
  ticketUnreadCount,
} from './parse-notices.ts';

export interface NoticeState {
  items: readonly NotificationItem[];
  unreadCount: number;
  loading: boolean;
  error: string;
  /** An answer to a ticket waits to be read. */
  ticketReply: boolean;
}

const noItems = { items: [], unreadCount: 0, error: '' };
const everyMinute = 60_000;

/** The notice that stands for an unread ticket reply; the service knows nothing of it. */
export const ticketReplyId = 'ticket-reply';

export type Notices = ReturnType<typeof createNotices>;

export function createNotices(epoch: Epoch) {
  const state = createStore<NoticeState>(() => ({ ...noItems, loading: false, ticketReply: false }));
  const { api } = epoch;
  const fetchNotices = () => sinceMarks(api.fetchNotifications);
  const show = (reply: unknown) => {
    if (reply === undefined) return;
    const items = parseNotifications(reply);
    state.setState({ items, unreadCount: notificationUnreadCount(reply, items), error: '' });
  };
  let marking = 0;
  let marked = 0;

  /** Marks on this side stay whatever becomes of the request; the next load shows what the service knows. */
  async function mark(request: Promise<unknown>): Promise<void> {
    marking += 1;
    await request.catch(() => {});
    marking -= 1;
    marked += 1;
  }
  const markTicketsRead = () => mark(api.markTicketNoticesRead());

  /** Asks for what such marks change. Gives nothing when the service may have answered before it knew one. */
  async function sinceMarks<Reply>(request: () => Promise<Reply>): Promise<Reply | undefined> {
    const before = marked;
    const reply = await request();
    return marking === 0 && marked === before ? reply : undefined;
  }

  function ticketsSeen(): void {
    if (!epoch.isCurrent()) return;
    state.setState({ ticketReply: false });
    void markTicketsRead();
  }

  return {
    state,
    ticketsSeen,

    follow: () =>
      epoch.follow(
        everyMinute,
        { request: fetchNotices, answered: show, failed: () => state.setState(noItems) },
        { atOnce: true },
      ),

    /** On the tickets page itself a reply counts as read at once. */
    followTickets(page: string): () => void {
      const isOnTickets = page === 'tickets';
      if (isOnTickets) ticketsSeen();
      return epoch.follow(
        everyMinute,
        {
          request: isOnTickets ? api.fetchTicketNoticeState : () => sinceMarks(api.fetchTicketNoticeState),
          answered(reply) {
            if (reply === undefined) return;
            const count = ticketUnreadCount(reply);
            state.setState({ ticketReply: !isOnTickets && count > 0 });
            if (isOnTickets && count > 0) void markTicketsRead();
          },
          failed: () => state.setState({ ticketReply: false }),
        },
        { atOnce: true },
      );
    },

    async loadNotifications(): Promise<void> {
      if (!epoch.isCurrent()) return;
      state.setState({ loading: true });
      await epoch.ask({
        request: fetchNotices,
        answered: show,
        failed: () => state.setState({ ...noItems, error: '暂时无法读取通知，请稍后重试' }),
      });
      state.setState({ loading: false });
    },

    openNotification(item: NotificationItem, navigateToPage: NavigateToPage): void {
      if (!item.read && item.id !== ticketReplyId) {
        state.setState(({ items, unreadCount }) => ({
          items: items.map((one) => (one.id === item.id ? { ...one, read: true } : one)),
          unreadCount: Math.max(0, unreadCount - 1),
        }));
        void mark(api.markNotificationsRead([item.id]));
      }
      if (item.kind === 'ticket') navigateToPage('tickets');
      else if (item.actionPage) navigateToPage(item.actionPage);
      else if (item.actionUrl) openExternalLink(item.actionUrl).catch(() => {});
    },

    async markAllNotificationsRead(): Promise<void> {
      state.setState(({ items }) => ({
        items: items.map((item) => ({ ...item, read: true })),
        unreadCount: 0,
        ticketReply: false,
      }));
      await Promise.all([mark(api.markNotificationsRead()), markTicketsRead()]);
    },
  };
}
