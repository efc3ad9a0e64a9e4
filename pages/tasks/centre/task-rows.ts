/*
 * Turns tasks stored on this computer and entries of the account's history into one shape of row.
 * loadTaskCenterRows waits for the service, then reads the local store, joins both lists and sorts
 * them; localTaskCenterRows gives the local part at once. Both converters send status words, types
 * and names through the same label functions, so one filter works on rows of either source.
 */
import type { ApiClient } from '../../core/api/client/create-client.ts';
import type { BusinessMode } from '../../core/base/business-mode.ts';
import { isPageId, type PageId } from '../../core/base/page-id.ts';
import type { Fields } from '../../core/base/read-first.ts';
import { historyItemsFromPayload } from '../../core/base/reply-lists.ts';
import { recordText } from '../../core/base/reply-readers.ts';
import { isTaskFailed } from '../../core/base/status-words.ts';
import type { StoredGenerationTask } from '../../core/base/stored-generation-task.ts';
import { isAt } from '../../core/base/task-states.ts';
import { videoModelOf } from '../../core/base/video-options.ts';
import { imageModelDisplayName } from '../../core/contracts/image-models/catalogue.ts';
import { isMotionTransferModelId } from '../../core/contracts/video/motion-transfer/model-list.ts';
import { pageFacts } from '../../core/tasks/page-facts.ts';
import { pointValueOrFallback } from '../../core/tasks/points.ts';
import { publicVideoFailureMessage } from '../../core/tasks/public-texts.ts';
import { isMadeGood } from '../../core/tasks/store/made-good.ts';
import { loadGenerationTasks } from '../../core/tasks/store/task-store.ts';
import { keyOfText } from '../page-names.ts';
import {
  type TaskCenterStatus,
  taskCenterStatusKind,
  taskCenterStatusLabel,
  taskCenterTaskName,
  taskCenterTypeLabel,
} from './centre-labels.ts';
import { taskCenterFailureText } from './failure-text.ts';

/** One line of the table, and one object of the exported log. "-" stands for what isn't known. */
export interface TaskCenterRow {
  /**
   * Starts with the source, so the two rows of a task known to both sides keep different keys in
   * the table.
   */
  id: string;
  /**
   * A local row falls back to the id of its record; a row of the service may have '' here.
   */
  taskId: string;
  type: string;
  name: string;
  status: TaskCenterStatus;
  statusText: string;
  /**
   * Compared as text when rows are sorted, never parsed as a date.
   */
  createdAt: string | undefined;
  duration: string;
  estimatedPoints: string;
  chargedPoints: string;
  model: string;
  upstream: string;
  /**
   * Empty unless the task has failed, even where the record carries a message.
   */
  failureReason: string;
  /**
   * For a local task this is the first of its results; '' when there are none.
   */
  resultUrl: string;
  /** Where the task was made; only tasks of this computer have one. */
  page?: PageId | undefined;
  /** The market of that page. Not part of the log. */
  businessMode?: BusinessMode;
  source: 'local' | 'server';
}

/**
 * Must equal the label that taskCenterTypeLabel gives to films: taskCenterRowFromServer recognises
 * a film by comparing with it.
 */
export const videoType = '视频生成';

export function taskCenterRowFromLocal(task: StoredGenerationTask): TaskCenterRow {
  const { id, taskId, workspace, page, businessMode, title, status = '', details, message } = task;
  const type = taskCenterTypeLabel(workspace || page || '');
  // Either sign is enough: the page the task was made on, or the text of its workspace, which also
  // covers records without a page.
  const isVideo = pageFacts(page).makesFilms === true || keyOfText(workspace) === 'video';
  const reason = message || '任务失败';
  // A film that couldn't be saved has been made: only the folder is at fault.
  const failure = isVideo && !isAt(task, 'unsaved') ? publicVideoFailureMessage : taskCenterFailureText;
  return {
    id: `local-${id}`,
    taskId: taskId || id,
    type,
    name: taskCenterTaskName(title || workspace, type),
    status: taskCenterStatusKind(status),
    statusText: taskCenterStatusLabel(status),
    createdAt: task.createdAt,
    duration: '-',
    estimatedPoints: pointValueOrFallback(task.estimatedPoints, '-'),
    chargedPoints: pointValueOrFallback(task.chargedPoints, '-'),
    model: modelName(task.selectedClientModel || details?.model || details?.模型 || '-'),
    upstream: '-',
    failureReason: isTaskFailed(status) ? failure(reason) : '',
    resultUrl: task.resultImages?.[0] ?? '',
    page: page && isPageId(page) ? page : undefined,
    businessMode,
    source: 'local',
  };
}

/**
 * `position` is the index within the reply. It keeps ids apart when a task is listed twice: 't1'
 * at 0 and 2 gives 'server-t1-0' and 'server-t1-2'. The id of a row therefore changes when its
 * place in the list does.
 */
export function taskCenterRowFromServer(item: Fields, position: number): TaskCenterRow {
  // Entries may spell a field in several ways, so a read lists the names it accepts and the text
  // to use when none of them is there.
  const text = (names: string[], fallback = '') => recordText(item, names, fallback);
  const taskId = text(['task_id', 'taskId', 'id']);
  const workspace = text(['workspace', 'workspace_name', 'workspaceName', 'task_type', 'taskType'], '生成任务');
  const type = taskCenterTypeLabel(workspace);
  const statusWord = text(['status', 'state', 'task_status', 'taskStatus'], '已完成');
  const status = taskCenterStatusKind(statusWord);
  // A function, so that a reason is worked out for failed rows only. The film's text is made from
  // the whole entry, the others' from its message alone.
  const failureReason = () =>
    type === videoType
      ? publicVideoFailureMessage(item)
      : taskCenterFailureText(text(['error_message', 'errorMessage', 'reason', 'message'], '任务失败'));
  return {
    id: `server-${taskId || position}-${position}`,
    taskId,
    type,
    name: taskCenterTaskName(text(['task_name', 'taskName', 'name', 'title'], workspace), type),
    status,
    statusText: taskCenterStatusLabel(statusWord),
    createdAt: text(['created_at', 'createdAt', 'time', 'updated_at', 'updatedAt']),
    duration: text(['duration', 'elapsed', 'elapsed_time', 'elapsedTime'], '-'),
    estimatedPoints: text(['estimated_points', 'estimatedPoints'], '-'),
    chargedPoints: text(['charged_points', 'chargedPoints', 'points'], '-'),
    model: modelName(text(['model_id', 'model', 'model_name', 'modelName'], '-')),
    upstream: '-',
    failureReason: status === 'failed' ? failureReason() : '',
    resultUrl: text(['result_url', 'resultUrl', 'url']),
    source: 'server',
  };
}

/**
 * The order matters: what is neither motion transfer nor a known video model goes to
 * imageModelDisplayName, including the '-' of an unknown model.
 */
function modelName(model: string): string {
  if (isMotionTransferModelId(model)) return '动作迁移';
  return videoModelOf(model)?.label ?? imageModelDisplayName(model);
}

/**
 * Sorts the given array in place, so callers pass one they have just built. For '2024-01-02'
 * against '2024-01-01' the result is 0 - 1 = -1, which puts the later one first. Rows without a
 * date compare as '' and come last; equal dates keep their order, local rows before those of the
 * service.
 */
function newestFirst(rows: TaskCenterRow[]): TaskCenterRow[] {
  const created = (row: TaskCenterRow) => row.createdAt ?? '';
  return rows.sort((one, other) => Number(created(one) < created(other)) - Number(created(one) > created(other)));
}

export function localTaskCenterRows(): TaskCenterRow[] {
  const shown = loadGenerationTasks().filter((task) => !isMadeGood(task));
  return newestFirst(shown.map(taskCenterRowFromLocal));
}

/** A task that this computer and the service know shows twice. Without the service's list those of this computer remain. */
export async function loadTaskCenterRows(
  client: Pick<ApiClient, 'fetchAccountHistory'>,
): Promise<{ rows: TaskCenterRow[]; isUnread: boolean }> {
  // A failed request becomes undefined instead of an exception, so the local rows are still
  // returned. `isUnread` then tells a failure from a history that is merely empty.
  const reply = await client.fetchAccountHistory(80, 0).catch(() => undefined);
  const serverRows = historyItemsFromPayload(reply).map(taskCenterRowFromServer);
  // The local store is read after the reply has come, so changes made during the wait are
  // included.
  return { rows: newestFirst([...localTaskCenterRows(), ...serverRows]), isUnread: reply === undefined };
}
