import { History, RefreshCw } from 'lucide-react';
import { useEffect, useMemo } from 'react';
import { useStore } from 'zustand';
import { publicStatusText } from '../../core/api/error-texts/customer-message.ts';
import type { WorkspacePageProps } from '../../forms/workspace-page.ts';
import { Button, Empty, ListPage, Message, Table } from '../../ui/index.ts';
import { LongList } from '../long-list.tsx';
import { createHistory } from './create-history.ts';
import { historyColumns } from './history-columns.tsx';
import { historyEntries, historyRows } from './history-rows.ts';

type HistoryPageProps = Pick<WorkspacePageProps, 'title' | 'businessMode' | 'apiClient' | 'session' | 'active'>;

/** All tasks of a market, those of this computer first. Their results can be saved again at any time. */
export function HistoryPage({ title, businessMode, apiClient, session, active }: HistoryPageProps) {
  const userName = session?.actor_user_name || '当前账号';
  const history = useMemo(
    () => createHistory({ apiClient, businessMode, userName }),
    [apiClient, businessMode, userName],
  );
  useEffect(() => history.start(), [history]);
  useEffect(() => (active ? history.followStore() : undefined), [active, history]);

  const { tasks, items, loading, savingKey, message } = useStore(history.view);

  return (
    <ListPage
      title={title}
      note={businessMode === 'crossBorder' ? '仅显示跨境工作区生成记录。' : '仅显示国内电商生成记录。'}
      actions={
        <>
          <Message bare busy={savingKey !== ''} tone={message.hasFailed ? 'danger' : undefined}>
            {publicStatusText(message.text)}
          </Message>
          <Button icon={RefreshCw} busy={loading && '刷新状态'} onClick={history.refreshNow}>
            刷新状态
          </Button>
        </>
      }
    >
      <LongList rows={historyEntries(tasks, items)}>
        {(shown) => (
          <Table
            fine
            keepLast
            columns={historyColumns(savingKey, history.resave)}
            rows={historyRows(shown, businessMode, userName)}
            rowKey={({ key }) => key}
            empty={
              !loading && (
                <Empty icon={History} title="暂无记录。">
                  提交任务后会在这里显示实时状态。
                </Empty>
              )
            }
          />
        )}
      </LongList>
    </ListPage>
  );
}
