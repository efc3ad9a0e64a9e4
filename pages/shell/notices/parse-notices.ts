/*
 * Turns the service's loosely formed replies into notices of one fixed shape, and into unread
 * counts. A notice's fields are looked up under several names in order of preference, with a
 * default where the view needs a text. The kind is settled first, since the title, the id and the
 * page to open fall back on it. Counts prefer a number sent by the service and otherwise come from
 * the lists.
 */
import { noticeFlag } from '../../core/base/flags.ts';
import type { PageId } from '../../core/base/page-id.ts';
import { inBothSpellings } from '../../core/base/read-first.ts';
import { notificationItemsFromReply } from '../../core/base/reply-lists.ts';
import { noticeField, recordOrEmpty, responseRecord, scalarText } from '../../core/base/reply-readers.ts';
import { navigablePage } from '../navigation/navigation-tables.ts';

type NoticeKind = 'ticket' | 'announcement' | 'system' | 'notice';

export interface NotificationItem {
  id: string;
  kind: NoticeKind;
  title: string;
  content: string;
  /** As the service wrote it. */
  createdAt: string;
  read: boolean;
  /** A page that can be opened, else ''. */
  actionPage: PageId | '';
  /**
   * Followed just when the notice is no ticket and has no `actionPage`.
   */
  actionUrl: string;
  priority: string;
}

/**
 * Tickets are tested first, so a text such as 'system_ticket' gives 'ticket' and not 'system'.
 * What matches nothing becomes 'notice'.
 */
function noticeKind(text: string): NoticeKind {
  const lower = text.toLowerCase();
  if (lower.includes('ticket') || text.includes('工单')) return 'ticket';
  if (/announce|bulletin|公告/.test(lower)) return 'announcement';
  return /system|系统/.test(lower) ? 'system' : 'notice';
}

export function parseNotifications(reply: unknown): NotificationItem[] {
  // The position goes into the id of a record that has none: a first ticket without id or time
  // becomes `ticket_0_工单有新回复`. Such an id changes when the record moves in the list.
  return notificationItemsFromReply(reply).map((record, position) => {
    const kind = noticeKind(noticeField(record, ['type', 'kind', 'scope', 'category'], 'notice'));
    const createdAt = noticeField(record, inBothSpellings('created_at', 'published_at', 'time', 'created'));
    const title = noticeField(record, ['title', 'subject', 'name'], kind === 'ticket' ? '工单有新回复' : '系统通知');
    // A page that can't be opened must end up empty here, so that a ticket can still fall back to
    // 'tickets' below.
    const page = navigablePage(noticeField(record, ['action_page', 'actionPage', 'page', 'target_page', 'targetPage']));
    return {
      id: noticeField(
        record,
        ['id', 'notification_id', 'notice_id', 'message_id'],
        `${kind}_${position}_${createdAt || title}`,
      ),
      kind,
      title,
      content: noticeField(record, ['content', 'body', 'message', 'summary', 'description']),
      createdAt,
      read: noticeField(record, ['read_at', 'readAt']) !== '' || noticeFlag(record, ['is_read', 'isRead', 'read']),
      actionPage: page || (kind === 'ticket' ? 'tickets' : ''),
      actionUrl: noticeField(record, ['action_url', 'actionUrl', 'url', 'link']),
      priority: noticeField(record, ['priority', 'level']),
    };
  });
}

/**
 * Looks at the top of the reply, then in `data`, then counts unread items. A 0 from the service is
 * a valid answer and stops the search.
 */
export function notificationUnreadCount(reply: unknown, items: readonly NotificationItem[]): number {
  const keys = ['unread_count', 'unreadCount', 'notification_unread_count', 'notificationUnreadCount', 'count'];
  return (
    firstCount(reply, keys) ?? firstCount(recordOrEmpty(reply).data, keys) ?? items.filter((item) => !item.read).length
  );
}

export function ticketUnreadCount(reply: unknown): number {
  const count = firstCount(reply, [
    'ticket_unread_count',
    'unread_ticket_count',
    'ticketUnreadCount',
    'unreadCount',
    'unread_count',
    'count',
  ]);
  const { items, notifications } = responseRecord(reply);
  // The first array wins even when empty. Its full length counts, as entries are not checked for
  // being read.
  const list = [items, notifications].find(Array.isArray);
  return count ?? list?.length ?? 0;
}

/** The first field that holds a number, also as text; never below 0. */
function firstCount(record: unknown, keys: readonly string[]): number | undefined {
  const fields = responseRecord(record);
  // Empty text must be skipped before the number test, because `Number('')` is 0 and would pass as
  // a count. '很多' gives NaN and the search goes on to the next key.
  const text = keys
    .map((key) => scalarText(fields[key]))
    .find((value) => value !== '' && Number.isFinite(Number(value)));
  return text === undefined ? undefined : Math.max(0, Number(text));
}
