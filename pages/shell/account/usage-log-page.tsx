/*
 * Shows the rows of useUsageRows as a table, with the refresh time and a refresh button above. The
 * columns are built once from usageHeads, and a column finds its text by position alone, so heads
 * and row texts have to keep the same order.
 */
import { Coins, RefreshCw } from 'lucide-react';
import { LongList } from '../../tasks/long-list.tsx';
import { StatusBadge } from '../../tasks/status-badge.tsx';
import { Button, type Column, Empty, ListPage, Message, Table } from '../../ui/index.ts';
import type { PageInputs } from '../navigation/page-inputs.ts';
import { type UsageRow, usageHeads } from './usage-rows.ts';
import { useUsageRows } from './use-usage-rows.ts';

/**
 * Keyed by the head texts, so a head renamed in usageHeads loses its look until it is renamed
 * here. Heads not listed get a plain column.
 */
const looks: Partial<Record<string, Partial<Column<UsageRow>>>> = {
  操作账号: { cut: 160 },
  工作区: { cut: 160 },
  输出数量: { number: true },
  消耗点数: { number: true },
};

/**
 * The place of the head picks the text: '消耗点数' is at index 4 and shows row[4]. Only the status is
 * wrapped in a badge.
 */
const columns = usageHeads.map((head, index): Column<UsageRow> => {
  const text = (row: UsageRow) => row[index] ?? '';
  const cell = head === '状态' ? (row: UsageRow) => <StatusBadge>{text(row)}</StatusBadge> : text;
  return { head, cell, ...looks[head] };
});

/** What the account has spent its points on lately. */
export function UsageLogPage(props: Pick<PageInputs, 'apiClient' | 'session' | 'active'>) {
  const { rows, refreshedAt, loading, isUnread, refresh } = useUsageRows(props);
  // A failed read is told in the header even when rows are shown, since those may come from this
  // computer. Rows carry no id and two may hold equal texts, so the key is the place in the full
  // list; indexOf compares the row arrays by identity and keeps such twins apart.
  return (
    <ListPage
      title="最近的消耗日志"
      note="国内与跨境任务的点数明细，扣点以实际结算为准。"
      actions={
        <>
          <Message bare>{isUnread ? '未能读取服务端记录' : refreshedAt && `已刷新：${refreshedAt}`}</Message>
          <Button icon={RefreshCw} busy={loading && '刷新'} onClick={refresh}>
            刷新
          </Button>
        </>
      }
    >
      <LongList rows={rows}>
        {(shown) => (
          <Table
            columns={columns}
            rows={shown}
            rowKey={(row) => rows.indexOf(row)}
            loading={loading}
            empty={<Empty icon={Coins} title={isUnread ? '未能读取消耗记录' : '暂无消耗记录'} />}
          />
        )}
      </LongList>
    </ListPage>
  );
}
