import type { PoseSubTask, PoseTaskView } from '../../core/api/pose/task-view.ts';

/** What the seller reads of a status. Others are shown as they are. */
const labels = new Map([
  ['completed', '已完成'],
  ['success', '已完成'],
  ['failed', '失败'],
  ['processing', '生成中'],
  ['queued', '排队中'],
  ['partial_success', '部分完成'],
  ['needs_reconcile', '正在恢复连接'],
  ['quality_failed', '验姿失败'],
  ['timeout_refunded', '超时已退点'],
  ['quality_pending', '验姿中'],
]);
export const poseStatusLabel = (status: string): string => labels.get(status) ?? status;

export const isSuccess = (status: string) => ['completed', 'success', 'partial_success'].includes(status);
export const isFailure = (status: string) => ['failed', 'quality_failed', 'timeout_refunded'].includes(status);
export const isTerminal = (status: string) => isSuccess(status) || isFailure(status);

export const hasPoseResult = ({ resultAccessPath, genericResultUrl }: PoseSubTask): boolean =>
  Boolean(resultAccessPath || genericResultUrl);

export const resultsOf = (task: PoseTaskView | undefined): PoseSubTask[] => task?.subTasks.filter(hasPoseResult) ?? [];

/** Whether there is nothing more to ask about. The address of a finished picture may come later than its status. */
export const isFinished = ({ status, subTasks }: PoseTaskView): boolean =>
  isTerminal(status) && subTasks.every((item) => !isSuccess(item.status) || hasPoseResult(item));

/** Whether it is done with every picture. Saved before that, it would count as saved for good. */
export const hasAllResults = (task: PoseTaskView): boolean =>
  isSuccess(task.status) && isFinished(task) && resultsOf(task).length > 0;

/** Changes with the results: work that began for others is worthless. */
export const poseResultFingerprint = ({ mainTaskId, subTasks }: PoseTaskView): string =>
  JSON.stringify([
    mainTaskId,
    subTasks.map((item) => [item.subTaskId, item.attemptCount, item.resultAccessPath, item.genericResultUrl]),
  ]);

const isUsableStatus = (status: string) => !isFailure(status) && status !== 'needs_reconcile';
const isPoseTaskUsable = ({ status }: PoseTaskView): boolean => isUsableStatus(status);

/** Whether a picture that was drawn of `drawn` may still be opened, now that `latest` is known of its task. */
export function isStillShown(drawn: PoseTaskView, subTaskId: string, latest: PoseTaskView | undefined): boolean {
  if (!latest || !isPoseTaskUsable(latest)) return false;
  const item = latest.subTasks.find((candidate) => candidate.subTaskId === subTaskId);
  const isSame = poseResultFingerprint(latest) === poseResultFingerprint(drawn);
  return isSame && item !== undefined && isUsableStatus(item.status);
}

const attemptsIn = (task: PoseTaskView) => new Map(task.subTasks.map((item) => [item.subTaskId, item.attemptCount]));

/** The service draws a picture of this task once more. */
export function hasNewAttempt(previous: PoseTaskView | undefined, next: PoseTaskView): boolean {
  if (previous?.mainTaskId !== next.mainTaskId) return false;
  const before = attemptsIn(previous);
  return next.subTasks.some(({ subTaskId, attemptCount = 0 }) => attemptCount > (before.get(subTaskId) ?? 0));
}

function hasOlderAttempt(previous: PoseTaskView, next: PoseTaskView): boolean {
  const before = attemptsIn(previous);
  return next.subTasks.some(({ subTaskId, attemptCount }) => Number(attemptCount) < Number(before.get(subTaskId)));
}

/** Answers overtake each other: whether this one says less than what is known. */
export function isStaleTaskUpdate(previous: PoseTaskView | undefined, next: PoseTaskView): boolean {
  if (!previous) return false;
  if (previous.mainTaskId !== next.mainTaskId || hasOlderAttempt(previous, next)) return true;
  if (hasNewAttempt(previous, next) || isTerminal(next.status)) return false;
  return isTerminal(previous.status) || (previous.status === 'quality_pending' && next.status !== 'quality_pending');
}

/** Results that were there once stay when a later answer has none. */
export function mergePoseTaskView(previous: PoseTaskView | undefined, next: PoseTaskView): PoseTaskView {
  const keepsResults =
    previous?.mainTaskId === next.mainTaskId &&
    !hasNewAttempt(previous, next) &&
    !isTerminal(next.status) &&
    resultsOf(next).length === 0 &&
    resultsOf(previous).length > 0;
  return keepsResults ? { ...next, subTasks: previous.subTasks } : next;
}
