/*
 * Checks how loosely formed replies become notices and counts, and what the panel then shows of
 * them. The readings go through the real parser, so the cases also pin the order in which field
 * names and fallbacks are tried.
 */
import { expect, test } from 'vitest';
import { notificationUnreadCount, parseNotifications, ticketUnreadCount } from './parse-notices.ts';
import { shownNotices } from './shown-notices.ts';

/**
 * Wraps the record in a list, so its position is 0, as in the id `ticket_0_2026-03-01` below.
 */
const one = (record: object) => parseNotifications([record])[0];

test('notices are read in whatever form the service sends them', () => {
  expect(one({ type: 'TICKET_REPLY', time: '2026-03-01' })).toEqual({
    id: 'ticket_0_2026-03-01',
    kind: 'ticket',
    title: '工单有新回复',
    content: '',
    createdAt: '2026-03-01',
    read: false,
    actionPage: 'tickets',
    actionUrl: '',
    priority: '',
  });
  // The number 7 becomes text, blanks around texts go, and 'product' gives no page to open, which
  // leaves the link.
  expect(
    one({ id: 7, category: '公告', name: '维护 ', action_page: 'product', link: ' /help', level: 2 }),
  ).toMatchObject({
    id: '7',
    kind: 'announcement',
    title: '维护',
    actionPage: '',
    actionUrl: '/help',
    priority: '2',
  });
});

/**
 * The number 1 doesn't count as read but the text '1' does. A blank `is_read` gives way to `read`,
 * and a filled `read_at` outweighs an `is_read` of false.
 */
const marks: [record: object, read: boolean][] = [
  [{ is_read: 1 }, false],
  [{ is_read: '1' }, true],
  [{ is_read: ' ', read: '已读' }, true],
  [{ is_read: false, read_at: '2026-03-01' }, true],
];
test.each(marks)('%j is read: %s', (record, read) => expect(one(record)?.read).toBe(read));

test('the unread count is the service’s, else that of the list', () => {
  const count = (reply: object) => notificationUnreadCount(reply, parseNotifications(reply));
  const data = { items: [{ id: 1 }, { id: 2, read: true }] };
  expect(count({ data: { ...data, unread_count: '3' } })).toBe(3);
  // A count that is no number falls back to the list, where one of two notices is unread.
  expect(count({ data: { ...data, unread_count: '很多' } })).toBe(1);
  expect(count({ ...data, unread_count: -2 })).toBe(0);
  expect(ticketUnreadCount({ count: ' ', items: [{}, {}] })).toBe(2);
  // For tickets a count inside `data` is not looked at, unlike for notices.
  expect(ticketUnreadCount({ data: { count: 5 } })).toBe(0);
});

test('an unread ticket reply is always among the twenty notices that show', () => {
  const items = parseNotifications(Array.from({ length: 25 }, (_, id) => ({ id: `n${id}`, type: 'system' })));
  const state = { items, unreadCount: 0, loading: false, error: '', ticketReply: true };
  const shown = shownNotices(state);
  expect(shown.items.map(({ id }) => id).slice(0, 2)).toEqual(['ticket-reply', 'n0']);
  expect([shown.items.length, shown.unreadCount]).toEqual([20, 1]);

  // An unread ticket in the list already stands for the reply, so no second one is put before it.
  const listed = [...parseNotifications([{ id: 't', type: 'ticket' }]), ...items];
  expect(shownNotices({ ...state, items: listed }).items[0]?.id).toBe('t');
});
