/*
 * Describes the table of the task centre: each column pairs a heading with a function that turns a
 * row into what its cell shows. The small helpers above the list settle the cases that need more
 * than one field of the row. A '-' in a row stands for a value that is not there, and the helpers
 * for points hand it on before any formatting. The two ways to pages are used by the last column
 * alone.
 */
import { localTimeText } from '../../core/base/local-time.ts';
import type { PageId } from '../../core/base/page-id.ts';
import { makesFilms } from '../../core/tasks/page-facts.ts';
import { formatExactPoints, formatVideoEstimatedPoints, isZeroPointValue } from '../../core/tasks/points.ts';
import { publicQuoteStatus } from '../../core/tasks/public-texts.ts';
import type { NavigateToPage } from '../../forms/workspace-page.ts';
import { Badge, type BadgeState, Button, ButtonRow, type Column, Path } from '../../ui/index.ts';
import { waitsForSeller } from '../cards/card-state.ts';
import type { TaskCenterStatus } from './centre-labels.ts';
import { openResult } from './open-result.ts';
import { type TaskCenterRow, videoType } from './task-rows.ts';

/**
 * There is no entry for 'unknown'; badgeOf tells such tasks apart by their text.
 */
const badges = { succeeded: 'done', failed: 'fail', running: 'run' } as const;

export interface WaysToPages {
  onNavigate: NavigateToPage;
  /** Some tasks come from pages that no longer open. */
  canOpen: (page: PageId) => boolean;
}

function StatusCell({ status, statusText }: TaskCenterRow) {
  // The badge is chosen from the same text the seller reads, not from the raw one.
  const text = publicQuoteStatus(statusText);
  return <Badge state={badgeOf(status, text)}>{text}</Badge>;
}

/**
 * Waiting for the seller is asked first, since it must show whatever status the row was sorted
 * under. Only an unknown status is judged by its words: '已取消' becomes cancelled, '-' none,
 * anything else idle.
 */
function badgeOf(status: TaskCenterStatus, text: string): BadgeState {
  if (waitsForSeller.has(text)) return 'wait';
  if (status !== 'unknown') return badges[status];
  if (text === '-') return 'none';
  return text.includes('取消') ? 'cancelled' : 'idle';
}

function estimateText({ type, estimatedPoints }: TaskCenterRow): string {
  if (estimatedPoints === '-') return '-';
  return (type === videoType ? formatVideoEstimatedPoints : formatExactPoints)(estimatedPoints);
}

/**
 * Only a failed task with a charge of zero says that nothing was taken. A failed one that did cost
 * points shows them, and a zero on any other task stays a number.
 */
function chargeText({ status, chargedPoints }: TaskCenterRow): string {
  if (chargedPoints === '-') return '-';
  return status === 'failed' && isZeroPointValue(chargedPoints) ? '未扣点' : formatExactPoints(chargedPoints);
}

/** Where it was ordered. The records of 视频批量 name the other page of batches. */
function pageOf({ page, type }: TaskCenterRow): PageId | undefined {
  // A row of 'batch' with the type 视频生成 leads to 'videoBatch', one with 跨境详情页 stays at 'batch'.
  // Undefined when the row names no page.
  return page === 'batch' && makesFilms({ page, workspace: type }) ? 'videoBatch' : page;
}

export const taskCenterColumns = ({ onNavigate, canOpen }: WaysToPages): Column<TaskCenterRow>[] => [
  {
    head: '任务 ID',
    cell: ({ taskId }) => <Path className="code muted">{taskId || '-'}</Path>,
    cut: 80,
    width: '9%',
  },
  { head: '任务类型', cell: ({ type }) => type, cut: 112 },
  { head: '任务名称', cell: ({ name }) => name, cut: 80, width: '16%' },
  { head: '状态', cell: StatusCell },
  {
    head: '创建时间',
    cell: ({ createdAt }) => <span className="num muted">{localTimeText(createdAt)}</span>,
    wrapsLate: true,
  },
  { head: '耗时', cell: ({ duration }) => <span className="num muted">{duration}</span> },
  { head: '预计扣点', cell: (row) => <span className="muted">{estimateText(row)}</span>, number: true },
  { head: '实扣点', cell: chargeText, number: true },
  {
    head: '模型/能力',
    // Missing halves are dropped before joining, so no slash is left over; a single '-' remains
    // when both are missing.
    cell: ({ model, upstream }) => [model, upstream].filter((text) => text !== '-').join(' / ') || '-',
    cut: 120,
  },
  { head: '失败原因', cell: ({ failureReason }) => failureReason || <span className="muted">-</span>, wrap: 112 },
  {
    head: '操作',
    cell: (row) => {
      const ordered = pageOf(row);
      // Undefined both for a row without a page and for a page that does not open; either way the
      // button is disabled. 重试 orders nothing itself, it only leads to the page in the business
      // mode of the task.
      const page = ordered && canOpen(ordered) ? ordered : undefined;
      return (
        <ButtonRow>
          <Button kind="quiet" size="xs" disabled={!row.resultUrl} onClick={() => openResult(row)}>
            下载
          </Button>
          <Button kind="quiet" size="xs" disabled={!page} onClick={() => page && onNavigate(page, row.businessMode)}>
            重试
          </Button>
        </ButtonRow>
      );
    },
  },
];
