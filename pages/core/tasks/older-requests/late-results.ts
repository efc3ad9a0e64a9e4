import { isTaskDone, isTaskFailed } from '../../base/status-words.ts';
import type { StoredGenerationTask } from '../../base/stored-generation-task.ts';
import { taskStatusFromResponse } from '../../base/task-replies.ts';
import { ownResults } from '../saving/reply-images.ts';

type Changes = Partial<StoredGenerationTask>;

const longestDelayMs = 1_200_000;

/** How a task ends whose results never came. */
export const withoutResults = {
  status: '生成失败',
  progress: 100,
  message: '服务端已完成，但未返回结果链接',
} as const satisfies Changes;

/** When the service first said that it is done and named no result. Undefined: it isn't done, or names some. */
export function resultsLateSince(task: StoredGenerationTask, reply: unknown, now: number): string | undefined {
  const status = taskStatusFromResponse(reply, '');
  const areLate = isTaskDone(status) && !isTaskFailed(status) && ownResults(task, reply).length === 0;
  return areLate ? (task.resultsLateSince ?? new Date(now).toISOString()) : undefined;
}

/** What the record says while the results of a finished task are late, and once they are too late. Undefined: they aren't. */
export function stateOfLateResults(task: StoredGenerationTask, reply: unknown, now: number): Changes | undefined {
  const since = resultsLateSince(task, reply, now);
  if (!since) return undefined;
  if (now - Date.parse(since) >= longestDelayMs) return withoutResults;
  return { resultsLateSince: since, status: '等待恢复', message: '结果同步中' };
}
