/*
 * Draws the dashboard's summary of tasks as a small table, or a notice when there are none. It
 * neither sorts nor shortens: the caller passes exactly the rows to be listed.
 */
import { ListChecks } from 'lucide-react';
import type { Fields } from '../../core/base/read-first.ts';
import { recordText } from '../../core/base/reply-readers.ts';
import { StatusBadge } from '../../tasks/status-badge.tsx';
import { Button, type Column, Empty, Panel, Table } from '../../ui/index.ts';
import { dashboardTaskCostText, dashboardTaskName, dashboardWorkspaceLabel } from './dashboard-tasks.ts';

/**
 * The status is shown as stored, with a dash where it is missing.
 */
const columns: Column<Fields>[] = [
  { head: '任务名称', cell: dashboardTaskName, cut: 240, width: '35%' },
  { head: '类型', cell: (task) => <span className="muted">{dashboardWorkspaceLabel(task)}</span> },
  { head: '状态', cell: (task) => <StatusBadge>{recordText(task, ['status'], '-')}</StatusBadge> },
  { head: '消耗', cell: dashboardTaskCostText, number: true },
];

/** The last few tasks, without their pictures. */
export function RecentTasks({ tasks, onOpenAll }: { tasks: readonly Fields[]; onOpenAll: () => void }) {
  // The key is the row's place, so records without an id work too. A new task in front shifts the
  // keys, so cells shouldn't keep state of their own.
  return (
    <Panel
      title="任务队列摘要"
      note="只显示最近任务，不在首页堆放结果图片。"
      actions={
        <Button kind="quiet" size="s" onClick={onOpenAll}>
          查看全部
        </Button>
      }
    >
      {tasks.length > 0 ? (
        <Table bare dense columns={columns} rows={tasks} rowKey={(task) => tasks.indexOf(task)} />
      ) : (
        <Empty icon={ListChecks} title="暂无本地任务记录" />
      )}
    </Panel>
  );
}
