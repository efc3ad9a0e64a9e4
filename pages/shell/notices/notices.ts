/*
 * Keeps the notices of one session in a store and refreshes them through `epoch`. Two readings
 * feed it: the list of notices, and the state of the tickets, of which just the `ticketReply` flag
 * is kept. Marking as read changes the store first and tells the service afterwards, so the view
 * doesn't wait for the request. A reading made in between may still carry the old state;
 * `createMarks` turns such a reading into undefined, and the handlers then leave the store as it
 * is.
 */
import { createStore } from 'zustand/vanilla';
import { openExternalLink } from '../../core/base/external-links.ts';
import { race } from '../../core/base/race.ts';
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

/**
 * Leaves out `loading` and `ticketReply`, so that merging it into the store clears the list
 * without touching either.
 */
const noItems = { items: [], unreadCount: 0, error: '' };
const everyMinute = 60_000;
const longestMark = 30_000;

/** The notice that stands for an unread ticket reply; the service knows nothing of it. */
export const ticketReplyId = 'ticket-reply';

/** What is marked as read here stays so, though a reading that is older than the mark says otherwise. */
function createMarks() {
  // `running` counts the marks under way and `made` those that have ended. Both are needed: a mark
  // can start and end while one reading is out, which `running` alone would miss.
  let running = 0;
  let made = 0;
  return {
    /** Whatever becomes of the request, which may never be answered: the next reading shows what the service knows. */
    async make(request: Promise<unknown>): Promise<void> {
      running += 1;
      // The time limit keeps an unanswered request from holding back readings for good, and the
      // catch lets the two counters below move after a failure too.
      await race({ timeoutMs: longestMark }, () => request).catch(() => {});
      running -= 1;
      made += 1;
    },
    /** Gives nothing when the service may have answered before it knew a mark. */
    async read<Reply>(request: () => Promise<Reply>): Promise<Reply | undefined> {
      // If `made` is 2 here and 3 after the answer, a mark ended meanwhile and the reply is
      // dropped. A mark that ended before this line does no harm.
      const before = made;
      const reply = await request();
      return running === 0 && made === before ? reply : undefined;
    },
  };
}

export type Notices = ReturnType<typeof createNotices>;

export function createNotices(epoch: Epoch) {
  const state = createStore<NoticeState>(() => ({ ...noItems, loading: false, ticketReply: false }));
  const { api } = epoch;
  const marks = createMarks();
  // Counted apart from the other marks, so that marking tickets doesn't discard a reading of the
  // list.
  const ticketMarks = createMarks();
  const fetchNotices = () => marks.read(api.fetchNotifications);
  const show = (reply: unknown) => {
    if (reply === undefined) return;
    const items = parseNotifications(reply);
    state.setState({ items, unreadCount: notificationUnreadCount(reply, items), error: '' });
  };
  const markTicketsRead = () => ticketMarks.make(api.markTicketNoticesRead());

  // Does nothing once the epoch is over, so a late call can't change the store or send a request.
  function ticketsSeen(): void {
    if (!epoch.isCurrent()) return;
    state.setState({ ticketReply: false });
    void markTicketsRead();
  }

  return {
    state,
    ticketsSeen,

    // A failed background reading empties the list without an error text; `loadNotifications` is
    // the one that reports a failure.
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
          request: isOnTickets ? api.fetchTicketNoticeState : () => ticketMarks.read(api.fetchTicketNoticeState),
          // Away from the tickets page, undefined means that the reading overlapped a mark, and
          // the flag stays. On that page readings are taken as they come: the flag stays false
          // whatever they say, and a count above 0 just sends another mark.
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
      // Also reached when the reading was dropped, so the loading state ends while the old list
      // stays.
      state.setState({ loading: false });
    },

    // The program's own ticket notice is not marked, as the service has no such id. The count may
    // come from the service and disagree with the list, hence the floor at 0. A ticket leads to
    // the tickets page whatever else it names; otherwise a page goes before a link.
    openNotification(item: NotificationItem, navigateToPage: NavigateToPage): void {
      if (!item.read && item.id !== ticketReplyId) {
        state.setState(({ items, unreadCount }) => ({
          items: items.map((one) => (one.id === item.id ? { ...one, read: true } : one)),
          unreadCount: Math.max(0, unreadCount - 1),
        }));
        void marks.make(api.markNotificationsRead([item.id]));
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
      // Sent without ids, unlike the mark for a single notice. `make` swallows rejections, so one
      // failing request doesn't reject the whole.
      await Promise.all([marks.make(api.markNotificationsRead()), markTicketsRead()]);
    },
  };
}
