/*
 * Reads notices and ticket notices and marks them as read. Each call hands sendToFirst a list of
 * routes, and a later one is tried only when the one before it is unavailable. The two reads also
 * pass refusable, so a reply that says no fails them even with a success status.
 */
import { sendToFirst } from './moved-routes.ts';
import { refusable, type Send } from './send.ts';

export const noticeMethods = (send: Send) => ({
  fetchNotifications: () =>
    sendToFirst(
      send,
      [
        ['GET', '/client/notifications'],
        ['GET', '/client/announcements'],
        ['GET', '/client/system-notifications'],
      ],
      refusable,
    ),

  /** Without ids: all of them. */
  markNotificationsRead: (notices?: unknown) => {
    const ids = noticeIds(notices);
    // The same ids go out under both names, since the body is shared by all three routes.
    const body = ids.length > 0 ? { notification_ids: ids, ids } : {};
    return sendToFirst(send, [
      ['POST', '/client/notifications/read', body],
      ['POST', '/client/notifications/read-all', body],
      ['POST', '/client/announcements/read', body],
    ]);
  },

  fetchTicketNoticeState: () =>
    sendToFirst(
      send,
      [
        ['GET', '/client/notifications/unread?scope=tickets'],
        ['GET', '/client/tickets/unread'],
        ['GET', '/client/tickets/notifications'],
      ],
      refusable,
    ),

  markTicketNoticesRead: () =>
    sendToFirst(send, [
      ['POST', '/client/notifications/read', { scope: 'tickets' }],
      ['POST', '/client/tickets/notifications/read', {}],
      ['POST', '/client/tickets/read', {}],
    ]),
});

function noticeIds(notices: unknown): string[] {
  // Anything but an array counts as no ids.
  const ids: unknown[] = Array.isArray(notices) ? notices : [];
  return ids.map((id) => String(id ?? '').trim()).filter(Boolean);
}
