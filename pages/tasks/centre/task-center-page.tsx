/*
 * Draws the table of all tasks with its two filters, its refresh button and its log export.
 * useTaskCenter holds the state and does the reading; the component lays out what the hook
 * returns. A change of filter goes into the hook through its setters and comes back as another
 * `tasks` list.
 */
import { ListChecks, RefreshCw } from 'lucide-react';
import type { WorkspacePageProps } from '../../forms/workspace-page.ts';
import { Button, type Choices, Empty, ListPage, Message, Segmented, Select, Table } from '../../ui/index.ts';
import { LongList } from '../long-list.tsx';
import { exportTaskLog } from './export-log.ts';
import { taskCenterColumns, type WaysToPages } from './task-center-columns.tsx';
import { type StatusFilter, unreadTasks, useTaskCenter } from './use-task-center.ts';

/**
 * 'all' is no status of a row: the hook tests for it before it compares, so it must stay spelled
 * as in StatusFilter.
 */
const statusFilters: Choices<StatusFilter> = [
  { value: 'all', label: '全部状态' },
  { value: 'running', label: '当前执行' },
  { value: 'succeeded', label: '成功' },
  { value: 'failed', label: '失败' },
  { value: 'unknown', label: '其他' },
];

type TaskCenterPageProps = Pick<WorkspacePageProps, 'apiClient' | 'session' | 'active'> & WaysToPages;

/** Every task of the account, whatever page and market it belongs to. */
export function TaskCenterPage({ onNavigate, canOpen, ...props }: TaskCenterPageProps) {
  const centre = useTaskCenter(props);
  // `tasks` is already filtered, so the exported log follows the filters too. It takes the whole
  // filtered list, not the part `shown` that LongList hands to the table. `types` comes from the
  // unfiltered rows, so choosing one type leaves the others on offer.
  const { tasks, types, loading, message } = centre;
  return (
    <ListPage
      title="统一任务队列"
      note="汇总图片、视频、文案和工具箱处理记录。"
      actions={
        <>
          <Button onClick={() => exportTaskLog(tasks)}>导出日志</Button>
          <Button icon={RefreshCw} busy={loading && '刷新'} onClick={centre.refresh}>
            刷新
          </Button>
        </>
      }
      tools={
        <>
          <Segmented aria-label="状态" value={centre.status} options={statusFilters} onChange={centre.setStatus} />
          <Select
            aria-label="类型"
            value={centre.type}
            options={[{ value: 'all', label: '全部类型' }, ...types]}
            onChange={centre.setType}
          />
          {message && <Message bare>{message}</Message>}
        </>
      }
    >
      <LongList rows={tasks}>
        {(shown) => (
          <Table
            fine
            keepLast
            columns={taskCenterColumns({ onNavigate, canOpen })}
            rows={shown}
            rowKey={({ id }) => id}
            loading={loading}
            empty={
              <Empty icon={ListChecks} title={message === unreadTasks ? unreadTasks : '暂无任务记录或尚未登录。'} />
            }
          />
        )}
      </LongList>
    </ListPage>
  );
}
