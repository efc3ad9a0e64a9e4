/*
 * Rebuilds what a page shows of a run from the stored task alone. `runtimeFromStoredTask` maps the
 * status to one of four run states and takes the stored logs as they are when there are any.
 * Otherwise `runtimeLogsForStoredTask` builds the list: the page gives the labels, `reachedStep`
 * judges from status, progress and results how far the task came, and the steps before that point
 * are closed. The task itself is never changed.
 */
import { isTaskDone, isTaskFailed } from '../base/status-words.ts';
import type { RuntimeStep, RuntimeStepStatus, StoredGenerationTask } from '../base/stored-generation-task.ts';
import { isAt } from '../base/task-states.ts';
import { publicTaskCode } from './public-texts.ts';
import { defaultStepLabels, nowText, pendingStep, type TaskRuntime, timeOfDay, timeOfStep } from './run-steps.ts';

/** The step list of a task that a page finds again in the store. */

const labelsByPage = new Map([
  ['white', ['读取商品图', '上传商品图', '提交白底图任务', '等待服务端返回', '本地处理结果']],
  ['batch', ['读取素材', '上传素材', '创建线路任务', '等待服务端返回']],
  ['buyer_show', ['读取素材', '上传素材', '创建买家秀任务', '等待服务端返回', '本地处理结果']],
  ['multi_image', ['读取素材', '上传素材', '提交任务', '等待服务端返回', '读取生成结果']],
]);

function runtimeLabelsForTask(task: Pick<StoredGenerationTask, 'page'>): readonly string[] {
  return labelsByPage.get(task.page ?? '') ?? defaultStepLabels;
}

function defaultDetail(task: StoredGenerationTask, index: number): string | undefined {
  const uploaded = task.details?.上传图片;
  if (index === 0) return uploaded ? `已读取 ${uploaded}` : '已读取素材';
  if (index === 1) return uploaded ? `已上传 ${uploaded}` : '素材已处理';
  if (index === 2) return publicTaskCode(task.taskId) || '已提交';
  return task.message || task.status;
}

interface ReachedStep {
  index: number;
  status: RuntimeStepStatus;
  detail?: string;
}

/** The step that the task has reached, as far as status and progress tell. Lists of four steps end one earlier. */
function reachedStep(task: StoredGenerationTask, last: number): ReachedStep | undefined {
  const { status = '', message } = task;
  // Missing or unreadable progress turns into NaN and then 0, so the comparisons below always have
  // a number.
  const progress = Math.round(Number(task.progress)) || 0;
  // With four steps `last` is 3, so step 4 lands on index 3.
  const step = (index: number, stepStatus: RuntimeStepStatus, detail?: string): ReachedStep => ({
    index: Math.min(index, last),
    status: stepStatus,
    detail: detail ?? defaultDetail(task, index),
  });

  if (isTaskFailed(status)) {
    // A failure at progress 40 falls on step 2, one at 95 or more on the last step. Without any
    // progress it falls on step 1, not on reading the material.
    const failedAt = progress < 35 ? 1 : progress < 50 ? 2 : progress < 95 ? 3 : 4;
    return step(failedAt, 'failed', message || '任务失败');
  }
  if (isTaskDone(status)) return step(4, 'done', message || '已完成');
  // The checks run from the latest stage to the earliest and the first match wins, so result
  // images outweigh a progress that still says 30.
  if (isAt(task, 'made') || task.resultImages?.length) return step(4, 'active', message || '正在保存本地结果');
  if (progress >= 55) return step(3, 'active', message || '正在等待服务端返回');
  if (task.taskId || progress >= 40) return step(2, 'active');
  if (progress >= 20) return step(1, 'active');
  return progress > 0 || status ? step(0, 'active') : undefined;
}

function storedTime(task: StoredGenerationTask, index: number): string {
  // A missing time becomes an invalid date, which is answered with the present time.
  const date = new Date((index === 0 ? task.createdAt : task.updatedAt) ?? '');
  return Number.isNaN(date.getTime()) ? nowText() : timeOfDay(date);
}

export function runtimeLogsForStoredTask(task: StoredGenerationTask): RuntimeStep[] {
  // Stored steps are matched by label; one whose label is not in the page's list is dropped.
  const steps = runtimeLabelsForTask(task).map(
    (label) => task.runtimeLogs?.find((step) => step.label === label) ?? pendingStep(label),
  );
  const reached = reachedStep(task, steps.length - 1);
  if (!reached) return steps;
  return steps.map((step, index) => {
    // Only pending or active steps are closed here. An earlier step that was stored as failed or
    // done keeps its status, time and detail.
    const isPassed = index < reached.index && (step.status === 'pending' || step.status === 'active');
    if (!isPassed && index !== reached.index) return step;
    const time = timeOfStep(step, () => storedTime(task, index));
    return isPassed
      ? { ...step, status: 'done', time, detail: step.detail || defaultDetail(task, index) }
      : { ...step, status: reached.status, time, detail: reached.detail };
  });
}

export function runtimeFromStoredTask(task: StoredGenerationTask): TaskRuntime {
  const { status = '', taskId, estimatedPoints, chargedPoints } = task;
  // A task id means that the service has taken the task; until then it only counts as submitted.
  const unfinished = taskId ? 'generating' : 'submitted';
  return {
    status: isTaskFailed(status) ? 'failed' : isTaskDone(status) ? 'completed' : unfinished,
    message: task.message || status,
    logs: task.runtimeLogs?.length ? task.runtimeLogs : runtimeLogsForStoredTask(task),
    taskId,
    estimatedPoints,
    chargedPoints,
  };
}
