/*
 * Shows a bell with the number of unread notices and, when pressed, a panel that lists them.
 * Opening the panel starts a load into the shared notices state, and both the bell and the panel
 * read that state through shownNotices, so they count alike. A press on a notice runs through one
 * function that closes the panel if need be, updates what is unfolded and then passes the notice
 * on. Which notices are unfolded is kept in the bell, above the panel.
 */
import { Bell } from 'lucide-react';
import { useState } from 'react';
import { useStore } from 'zustand';
import type { NavigateToPage } from '../../forms/workspace-page.ts';
import { Button, Count, Empty, IconButton, Message, Notices as NoticeList, Popover } from '../../ui/index.ts';
import { noticeKindLabel, noticeTimeText } from '../notices/notice-texts.ts';
import type { Notices } from '../notices/notices.ts';
import type { NotificationItem } from '../notices/parse-notices.ts';
import { shownNotices } from '../notices/shown-notices.ts';
import s from './top-bar.module.css';

interface NoticesProps {
  notices: Notices;
  onNavigate: NavigateToPage;
}

/** The bell with its panel. */
export function NoticeBell({ notices, onNavigate }: NoticesProps) {
  const [isOpen, setIsOpen] = useState(false);
  // Outlasts the panel, which closes when a notice leads to another page.
  const [unfolded, setUnfolded] = useState<readonly string[]>([]);
  // Selecting just the number spares the bell a render when the state changes but the count
  // doesn't. A count of 9 is shown as it is, 10 as 9+, and 0 hides the mark.
  const unreadCount = useStore(notices.state, (state) => shownNotices(state).unreadCount);

  return (
    <span className={s.marked}>
      <Popover
        label="公告中心"
        align="end"
        open={isOpen}
        onOpenChange={(open) => {
          setIsOpen(open);
          // Loads on opening but not on closing; void drops the promise, and an error is read from
          // the notices state instead.
          if (open) void notices.loadNotifications();
        }}
        trigger={<IconButton icon={Bell} label="通知" size="s" />}
      >
        <NoticePanel
          notices={notices}
          unfolded={unfolded}
          onUnfold={setUnfolded}
          onNavigate={onNavigate}
          onClose={() => setIsOpen(false)}
        />
      </Popover>
      {unreadCount > 0 && <Count>{unreadCount > 9 ? '9+' : unreadCount}</Count>}
    </span>
  );
}

interface NoticePanelProps extends NoticesProps {
  unfolded: readonly string[];
  onUnfold: (ids: readonly string[]) => void;
  onClose: () => void;
}

/**
 * Reads the whole state, since the list, the loading text and the error are shown here.
 */
function NoticePanel({ notices, unfolded, onUnfold, onNavigate, onClose }: NoticePanelProps) {
  const state = useStore(notices.state);
  const { items, unreadCount } = shownNotices(state);

  function open(item: NotificationItem) {
    // Either a page or an address is enough; with both empty, the notice has nothing but its own
    // text to show.
    const leadsElsewhere = item.actionPage !== '' || item.actionUrl !== '';
    if (leadsElsewhere) onClose();
    // A first press always unfolds: with ['1'] unfolded, pressing 2 gives ['1', '2']. Pressing 2
    // again gives ['1'] if it leads nowhere, but leaves the list alone if it leads to a page, so
    // it is found unfolded on return.
    if (!unfolded.includes(item.id)) onUnfold([...unfolded, item.id]);
    else if (!leadsElsewhere) onUnfold(unfolded.filter((id) => id !== item.id));
    // Runs on each press, also on one that folds the notice.
    notices.openNotification(item, onNavigate);
  }

  return (
    <NoticeList
      title="公告中心"
      note={unreadCount > 0 ? `${unreadCount} 条未读` : '暂无未读通知'}
      actions={
        <>
          <Button kind="quiet" size="xs" onClick={notices.loadNotifications}>
            刷新
          </Button>
          <Button kind="quiet" size="xs" disabled={unreadCount === 0} onClick={notices.markAllNotificationsRead}>
            全部已读
          </Button>
        </>
      }
      notices={items.map((item) => ({
        id: item.id,
        title: item.title,
        kind: noticeKindLabel(item.kind),
        text: item.content || '无通知内容',
        time: noticeTimeText(item.createdAt),
        unread: !item.read,
        unfolded: unfolded.includes(item.id),
      }))}
      onOpen={({ id }) => {
        // The list hands back its own display entry, which lacks the action fields, so the full
        // notice is looked up by id.
        const item = items.find((one) => one.id === id);
        if (item) open(item);
      }}
      message={state.error && <Message tone="warning">{state.error}</Message>}
      empty={state.loading ? <Message busy>正在读取通知...</Message> : !state.error && nothingToRead}
    />
  );
}

/**
 * Shown only when nothing is loading and there is no error; after an error the warning stands
 * alone.
 */
const nothingToRead = (
  <Empty icon={Bell} title="暂无公告通知">
    系统公告、版本提醒和工单回复会显示在这里。
  </Empty>
);
