import type { Fields } from '../../core/base/read-first.ts';
import { payloadHasResultUrls, resultUrlsFromResponse } from '../../core/base/result-addresses.ts';
import type { StoredGenerationTask } from '../../core/base/stored-generation-task.ts';
import { refuseUnless } from '../../core/contracts/refuse-unless.ts';
import { isFinishedReply, restoreCompletedStoredTask } from '../../core/tasks/older-requests/restore-task.ts';
import { hasOwnResult, ownIndex, ownResults } from '../../core/tasks/saving/reply-images.ts';
import { copyUnlessMissing } from '../../core/tasks/saving/result-files.ts';
import { saveOutcomeMessage } from '../../core/tasks/saving/save-results.ts';
import { saveTaskResults } from '../../core/tasks/saving/save-task-results.ts';
import { loadGenerationTasks } from '../../core/tasks/store/task-store.ts';
import { queryStoredTask, taskQueryRouteFromRecord } from '../../core/tasks/task-route.ts';
import { type HistoryWork, historyCopy, resavedText } from './history-work.ts';
import { type ListedTask, readListedTask } from './listed-task.ts';
import { resaveV2Record } from './resave-v2-record.ts';

/** Saves the results of a task that the service lists, without generating anything. Gives the line to show. */
export async function resaveHistoryRecord(work: HistoryWork, item: Fields): Promise<string> {
  const listed = readListedTask(item, work.businessMode);
  const { taskId } = listed;
  const namesRoute = Boolean(item.query_path || item.generationQueryPath || item.generationRoute);
  refuseUnless(taskId !== '' || !namesRoute, '历史记录缺少原任务身份，请从原工作流恢复');
  if (taskQueryRouteFromRecord(taskId, item) === 'v2') return resaveV2Record(work, listed);

  const reply = taskId ? await queryStoredTask(work.apiClient, { ...item, taskId }) : item;
  if (!work.isCurrent()) return '账号或页面已切换，请返回原页面重新保存';
  refuseUnless(isFinishedReply(reply), '任务仍在处理中，请稍后刷新历史记录');
  return saveResults(work, listed, payloadHasResultUrls(reply) ? reply : item);
}

async function saveResults(work: HistoryWork, listed: ListedTask, reply: unknown): Promise<string> {
  const { businessMode, account } = work;
  const { item: _, taskId, page, ...shown } = listed;
  const missing = taskId ? '暂时无法获取生成结果，请稍后刷新记录再保存' : '这条历史记录没有可保存的结果';
  refuseUnless(payloadHasResultUrls(reply), missing);
  // It only says how to cut and name the results, and never enters the list of tasks.
  const task: StoredGenerationTask = {
    ...shown,
    id: `history-resave-${taskId}`,
    storageAccountScope: account.accountScope,
    taskId,
    businessMode,
    page,
    status: '已完成',
  };
  if (taskId) {
    const copy = historyCopy(businessMode, page, taskId);
    let isComplete = true;
    // One after the other: their files have the same name, and are numbered as they come.
    for (const record of withRecords(task, reply)) {
      // The service may list fewer pictures than it has made. What the record has of its own stays.
      const options = { copy: copyUnlessMissing(record, copy), press: work.press };
      const isSaved = hasOwnResult(record, reply) && (await restoreCompletedStoredTask(record, reply, options));
      isComplete &&= isSaved;
    }
    return resavedText(isComplete);
  }
  const outcome = await saveTaskResults(task, reply, {
    press: work.press,
    images: resultUrlsFromResponse(reply),
    copy: { baseName: `${businessMode}_${page}_history` },
  });
  return outcome ? saveOutcomeMessage(outcome) : '账号或页面已切换，请返回原页面重新保存';
}

/** This computer's records of the task show what is saved for them. `task` stands for pictures that have none any more. */
function withRecords(task: StoredGenerationTask, reply: unknown): StoredGenerationTask[] {
  const records = loadGenerationTasks().filter(({ taskId }) => taskId === task.taskId);
  if (records.length === 0) return [task];
  const places = records.map(ownIndex);
  if (places.includes(undefined)) return records;
  const others = [...ownResults(task, reply).keys()].filter((place) => !places.includes(place));
  return [...records, ...others.map((resultIndex) => ({ ...task, resultIndex }))];
}
