import type { PoseSubTask, PoseTaskView } from '../../core/api/pose/task-view.ts';
import type { BadgeState } from '../../ui/index.ts';
import { hasPoseResult, isFailure, isSuccess, poseStatusLabel, resultsOf } from '../results/task-view.ts';
import type { PoseTaskItem } from '../workspace/pose-view.ts';

const itemTexts: Record<PoseTaskItem['status'], string> = {
  queued: '等待提交',
  uploading: '上传模特图',
  quoting: '正在获取服务端报价',
  submitting: '正在提交',
  accepted: '已受理，正在查询结果',
  submit_unknown: '正在恢复连接',
  quote_changed: '报价已变化，请重新选择后生成',
  failed: '提交失败',
};

const shortTexts: Partial<Record<PoseTaskItem['status'], string>> = {
  queued: '等待中',
  uploading: '上传中',
  quoting: '准备中',
  submitting: '提交中',
};

export interface CardWords {
  state: BadgeState;
  /** Beside the title. */
  badge: string;
  /** In the place of the picture. */
  stage: string;
  /** In full, as a hint. */
  status: string;
}

const stateOf = (isFailed: boolean, isDone: boolean, isWaiting = false): BadgeState => {
  if (isFailed) return 'fail';
  if (isDone) return 'done';
  return isWaiting ? 'idle' : 'run';
};

/** A picture that is there but can't be fetched yet. */
export const syncingResult = (task: PoseTaskView | undefined): PoseSubTask | undefined =>
  task?.subTasks.find((item) => !hasPoseResult(item) && (Boolean(item.imageUrl) || isSuccess(item.status)));

/** What the card of one request says. */
export function itemWords({ status, task }: PoseTaskItem): CardWords {
  const isFailed = task ? isFailure(task.status) : status === 'failed' || status === 'quote_changed';
  const isDone = task !== undefined && isSuccess(task.status) && resultsOf(task).length > 0;
  const text = task ? poseStatusLabel(task.status) : itemTexts[status];
  const stage = isFailed ? '生成失败' : stageOf(status, task);
  return { state: stateOf(isFailed, isDone, status === 'queued'), badge: task ? text : stage, stage, status: text };
}

function stageOf(status: PoseTaskItem['status'], task: PoseTaskView | undefined): string {
  if (status === 'quote_changed') return '请重试';
  if (task?.status === 'needs_reconcile' || status === 'submit_unknown' || syncingResult(task)) return '正在恢复连接';
  return task?.status === 'quality_pending' ? '验姿中' : (shortTexts[status] ?? '生成中');
}

/** What the card of one result of the opened task says. */
export function resultWords(task: PoseTaskView, item: PoseSubTask): CardWords {
  const isFailed = isFailure(task.status) || isFailure(item.status);
  const isDone = hasPoseResult(item) && isSuccess(task.status) && isSuccess(item.status);
  const shown = item.status === 'unverified' ? 'quality_pending' : item.status;
  const badge = poseStatusLabel(task.status === 'needs_reconcile' ? task.status : shown);
  const waiting = isFailed ? '生成失败' : badge;
  const stage = item.imageUrl && !hasPoseResult(item) ? '图片正在同步' : waiting;
  return { state: stateOf(isFailed, isDone), badge, stage, status: badge };
}

/**
 * What the next press means for a picture that the service hasn't taken; '' when there is nothing to say. `items`: of all
 * runs, the newest last. What an earlier one lacks may have been made since.
 */
export function nextPressNote(item: PoseTaskItem, items: readonly PoseTaskItem[], isRunning: boolean): string {
  const { status, batchId, folderPhotoKey, mainTaskId } = item;
  if (status === 'queued') return isRunning ? '' : '点击立即生成可继续';
  // A folder goes on with what is missing; other runs begin anew.
  const isRefused = !mainTaskId && !folderPhotoKey && (status === 'failed' || status === 'quote_changed');
  const isNewest = items.at(-1)?.batchId === batchId;
  const hasTaken = isRefused && isNewest && items.some((other) => other.batchId === batchId && other.mainTaskId);
  return hasTaken ? '请只补做这一张，已完成的会重新扣点' : '';
}
