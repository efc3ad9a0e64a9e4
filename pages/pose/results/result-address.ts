/*
 * Turns the results of a task view into addresses that can be loaded, asking the service in one of
 * two ways, by the field that a result carries. A whole task is resolved at once and in order, and
 * one failure rejects the batch.
 */
import type { ApiClient } from '../../core/api/client/create-client.ts';
import type { PoseSubTask, PoseTaskView } from '../../core/api/pose/task-view.ts';
import { refuseUnless } from '../../core/contracts/refuse-unless.ts';
import { isReceiptResultUrl } from '../../core/contracts/web-address.ts';
import { resultsOf } from './task-view.ts';

export type ResultReader = Pick<ApiClient, 'queryPoseTask' | 'getPoseResultAccess'>;

const invalid = '图片结果访问回执无效';

/** An address of the result that works now. Stored ones run out, so the service is always asked. */
export async function resolvePoseResultUrl(
  client: ResultReader,
  taskId: string,
  { subTaskId, resultAccessPath, genericResultUrl }: PoseSubTask,
): Promise<string> {
  if (genericResultUrl) {
    const { subTasks } = await client.queryPoseTask(taskId);
    // A subtask that is gone from the new answer gives undefined, which is refused below.
    const fresh = subTasks.find((item) => item.subTaskId === subTaskId)?.genericResultUrl;
    refuseUnless(isReceiptResultUrl(fresh), invalid);
    return fresh;
  }
  refuseUnless(Boolean(resultAccessPath), '图片正在同步');
  // A path of another task or result is refused. For `t/1` and `a` it is
  // `/client/pose/tasks/t%2F1/results/a/access`.
  const own = `/client/pose/tasks/${encodeURIComponent(taskId)}/results/${encodeURIComponent(subTaskId)}/access`;
  refuseUnless(resultAccessPath === own, invalid);
  return (await client.getPoseResultAccess(taskId, subTaskId)).url;
}

export const resolveResults = (client: ResultReader, task: PoseTaskView): Promise<string[]> =>
  Promise.all(resultsOf(task).map((item) => resolvePoseResultUrl(client, task.mainTaskId, item)));

/** The name under which the pictures of a task are saved. */
export const resultBaseName = (taskId: string) => `pose_studio_${taskId.replace(/[^A-Za-z0-9_-]/g, '_')}`;
