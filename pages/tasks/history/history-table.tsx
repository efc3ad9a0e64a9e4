/*
 * Draws the history entries as a table, working out row texts just for the part that LongList
 * passes on as shown.
 */
import { History } from 'lucide-react';
import { memo } from 'react';
import type { BusinessMode } from '../../core/base/business-mode.ts';
import { Empty, Table } from '../../ui/index.ts';
import { LongList } from '../long-list.tsx';
import { historyColumns } from './history-columns.tsx';
import { type HistoryEntry, historyRows } from './history-rows.ts';

type HistoryTableProps = {
  /**
   * Entries of both markets; historyRows drops the others.
   */
  entries: readonly HistoryEntry[];
  businessMode: BusinessMode;
  userName: string;
  /**
   * '' while nothing is being saved.
   */
  savingKey: string;
  loading: boolean;
  isUnread: boolean;
  hasOlder: boolean;
  resave: (row: HistoryEntry) => void;
};

/**
 * memo compares props by identity, so `entries` and `resave` have to stay the same objects between
 * renders for it to skip any work.
 */
export const HistoryTable = memo(function HistoryTable(props: HistoryTableProps) {
  const { entries, businessMode, userName, savingKey, loading, isUnread, hasOlder, resave } = props;
  // While older records can still be loaded, an empty list speaks of recent ones only. A failed
  // read takes precedence over both texts.
  const none = hasOlder ? '最近没有记录。' : '暂无记录。';
  return (
    <LongList rows={entries}>
      {(shown) => (
        <Table
          fine
          keepLast
          columns={historyColumns(savingKey, resave)}
          rows={historyRows(shown, businessMode, userName)}
          rowKey={({ key }) => key}
          loading={loading}
          empty={
            <Empty icon={History} title={isUnread ? '未能读取服务端记录。' : none}>
              提交任务后会在这里显示实时状态。
            </Empty>
          }
        />
      )}
    </LongList>
  );
});
