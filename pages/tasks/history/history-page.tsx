/*
 * Shows the task history of one market and redraws it from a store. createHistory builds that
 * store for one client, market and user name; two effects start it and follow the task list, and
 * useStore feeds its view into the page. Tasks and service items are joined into entries for
 * HistoryTable, whose resave calls go back to the same history object.
 */
import { RefreshCw } from 'lucide-react';
import { useEffect, useMemo } from 'react';
import { useStore } from 'zustand';
import { useWhenShown } from '../../forms/use-when-shown.ts';
import type { WorkspacePageProps } from '../../forms/workspace-page.ts';
import { Button, ListPage, Message, OlderButton } from '../../ui/index.ts';
import { createHistory } from './create-history.ts';
import s from './history-page.module.css';
import { historyEntries } from './history-rows.ts';
import { HistoryTable } from './history-table.tsx';

type HistoryPageProps = Pick<WorkspacePageProps, 'title' | 'businessMode' | 'apiClient' | 'session' | 'active'>;

/** All tasks of a market, those of this computer first. Their results can be saved again at any time. */
export function HistoryPage({ title, businessMode, apiClient, session, active }: HistoryPageProps) {
  // An empty name falls back too, not just a missing session. The same text names the operator of
  // service items that give none.
  const userName = session?.actor_user_name || '当前账号';
  const history = useMemo(
    () => createHistory({ apiClient, businessMode, userName }),
    [apiClient, businessMode, userName],
  );
  // What start returns becomes React's cleanup, so a new client, market or user name ends the old
  // history before the next one starts.
  useEffect(() => history.start(), [history]);
  // A hidden page doesn't follow the list: once `active` turns false, React runs the cleanup that
  // followStore returned.
  useEffect(() => (active ? history.followStore() : undefined), [active, history]);
  useWhenShown(active, history.refresh);

  const { tasks, items, hasOlder, loadingOlder, loading, isUnread, savingKey, message } = useStore(history.view);

  // Keeps the same array while neither list changes, so that a new message alone gives the
  // memoized table no new entries.
  const entries = useMemo(() => historyEntries(tasks, items), [tasks, items]);

  return (
    <ListPage
      title={title}
      note={businessMode === 'crossBorder' ? '仅显示跨境工作区生成记录。' : '仅显示国内电商生成记录。'}
      actions={
        <>
          <Message bare busy={savingKey !== ''} tone={message.hasFailed ? 'danger' : undefined}>
            {message.text}
          </Message>
          <Button icon={RefreshCw} busy={loading && '刷新状态'} onClick={history.refreshNow}>
            刷新状态
          </Button>
        </>
      }
    >
      <HistoryTable
        entries={entries}
        businessMode={businessMode}
        userName={userName}
        savingKey={savingKey}
        loading={loading && entries.length === 0}
        isUnread={isUnread}
        hasOlder={hasOlder}
        resave={history.resave}
      />
      {hasOlder && <OlderButton of="记录" className={s.older} loading={loadingOlder} onClick={history.loadOlder} />}
    </ListPage>
  );
}
