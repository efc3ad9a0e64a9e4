/*
 * Makes table rows out of two sources, the history reply of the service and the tasks stored on
 * this computer. Both yield the same six texts in the same order, so either list can take the
 * other's place. Points and status are worded differently for video and image work; a service item
 * is judged by its workspace text, a stored task by the facts of its page.
 */
import { localTimeText } from '../../core/base/local-time.ts';
import type { Fields } from '../../core/base/read-first.ts';
import { historyItemsFromPayload } from '../../core/base/reply-lists.ts';
import { recordText } from '../../core/base/reply-readers.ts';
import type { StoredGenerationTask } from '../../core/base/stored-generation-task.ts';
import { storedTaskCost, taskPointDisplay } from '../../core/tasks/cost-labels.ts';
import { pageFacts } from '../../core/tasks/page-facts.ts';
import { publicImageTaskStatus, publicTaskStatus } from '../../core/tasks/public-texts.ts';
import {
  isVideoWorkspace,
  localHistoryWorkspaceLabel,
  serverChargedPoints,
  serverHistoryWorkspaceLabel,
} from '../../tasks/history/server-items.ts';

/** The texts of a row in the order of these heads. */
export const usageHeads = ['时间', '操作账号', '工作区', '输出数量', '消耗点数', '状态'] as const;

export type UsageRow = readonly string[];

const mostLocalRows = 80;

export function usageLogTime(item: object): string {
  // In order of preference: the time of the charge, then creation, then the last update.
  const names = ['charged_at', 'chargedAt', 'created_at', 'createdAt', 'updated_at', 'updatedAt', 'time'];
  return localTimeText(recordText(item, names));
}

export function usageRowsFromPayload(reply: unknown, defaultOperator: string): UsageRow[] {
  const workspaceNames = ['workspace', 'workspace_name', 'workspaceName', 'task_name', 'taskName'];
  return historyItemsFromPayload(reply).map((item: Fields) => {
    // The fallback is also what the video test sees when an item names no workspace.
    const workspace = recordText(item, workspaceNames, '生成任务');
    const isVideo = isVideoWorkspace(workspace);
    // An item without a status counts as finished, both in its status text and in how its points
    // are worded.
    const status = recordText(item, ['status', 'state', 'task_status', 'taskStatus'], '已完成');
    const estimated = recordText(item, ['estimated_points', 'estimatedPoints'], '0');
    // The order has to match usageHeads. The row type is a plain list of strings, so the compiler
    // would not notice two swapped entries.
    return [
      usageLogTime(item),
      recordText(item, ['actor_user_name', 'actorUserName', 'operator', 'account'], defaultOperator),
      serverHistoryWorkspaceLabel(item, workspace, 'domestic'),
      recordText(item, ['output_count', 'outputCount', 'count'], '1'),
      taskPointDisplay(status, serverChargedPoints(item, isVideo), estimated, isVideo, false),
      (isVideo ? publicTaskStatus : publicImageTaskStatus)(status),
    ];
  });
}

export function localUsageRows(tasks: readonly StoredGenerationTask[]): UsageRow[] {
  // The limit takes the front of the list as given, without sorting: of 100 tasks, the first 80
  // are shown.
  return tasks.slice(0, mostLocalRows).map((task) => {
    const { updatedAt, operator = '', outputCount = '', status = '' } = task;
    // A page that does not state makesFilms counts as image work.
    const isVideo = pageFacts(task.page).makesFilms === true;
    // The status of a video task is shown as stored, while that of an image task is translated
    // first.
    return [
      usageLogTime({ updatedAt }),
      operator,
      localHistoryWorkspaceLabel(task),
      outputCount,
      storedTaskCost(task),
      isVideo ? status : publicImageTaskStatus(status),
    ];
  });
}
