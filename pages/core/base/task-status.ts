import { readFirstText } from './read-first.ts';

const runningStatuses = new Set([
  '0',
  '1',
  'pending',
  'queued',
  'queue',
  'submitted',
  'submitting',
  'processing',
  'running',
  'generating',
  'in_progress',
  'waiting',
  '排队中',
  '生成中',
  '处理中',
  '提交中',
  '等待恢复',
]);

const reviewStatuses = new Set([
  'needs_review',
  'manual_review',
  'needs_reconcile',
  'awaiting_manual_review',
  'submit_outcome_unknown',
]);

export function isRunningStatusText(text: string): boolean {
  return runningStatuses.has(text.trim().toLowerCase());
}

/** The service has to look at the task by hand before its outcome is known. */
export function isReviewStatusText(text: string): boolean {
  return reviewStatuses.has(text.trim().toLowerCase());
}

export function isFailureStatusText(text: string): boolean {
  return /fail|refund|reject|cancel|error|失败|退款|拒绝|取消/i.test(text);
}

export function taskIdOf(record: unknown): string {
  return readFirstText(record, ['taskId', 'task_id']);
}

/** An empty or missing id is never the same as anything. */
export function sameClientRequestId(a: unknown, b: unknown): boolean {
  const id = String(a ?? '').trim();
  return id !== '' && id === String(b ?? '').trim();
}

/**
 * What can be done about a task that a page waits for: stop waiting, take it up again, or let it go, when nobody can ask the
 * service for it.
 */
export function parkedTaskAction(task?: object): 'none' | 'cancel_wait' | 'resume' | 'release' {
  if (!task) return 'none';
  if (readFirstText(task, ['status']).toLowerCase() !== 'deferred') return 'cancel_wait';
  return taskIdOf(task) ? 'resume' : 'release';
}

export function withPollingTaskId<Task extends object>(task: Task, taskId: string, deferred = false) {
  return { ...task, taskId: taskId.trim(), status: deferred ? ('deferred' as const) : ('polling' as const) };
}
