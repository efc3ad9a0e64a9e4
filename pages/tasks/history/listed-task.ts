import type { BusinessMode } from '../../core/base/business-mode.ts';
import { type Fields, inBothSpellings } from '../../core/base/read-first.ts';
import { recordText } from '../../core/base/reply-readers.ts';
import type { RegenerateRequest, SaveAs } from '../../core/base/stored-generation-task.ts';
import { initialOutputDir } from '../../core/tasks/output-folders.ts';
import { publicTaskCode } from '../../core/tasks/public-texts.ts';
import { loadGenerationTasks } from '../../core/tasks/store/task-store.ts';
import { historyPageFromWorkspace } from './server-items.ts';

/** A task that the service lists, as far as saving its results needs to know it. */
export interface ListedTask {
  item: Fields;
  /** '' when the item names none. */
  taskId: string;
  workspace: string;
  page: string;
  title: string;
  /** '' when the item doesn't say. */
  operator: string;
  outputCount: string;
  /** Never a path that the service names: it may be that of another computer. */
  outputDir: string;
  /** As this computer's own record of the task says, so that its files are cut and put away as before. */
  saveAs?: SaveAs;
  regenerateRequest?: RegenerateRequest;
}

const taskIdNames = inBothSpellings('task_id', 'generation_task_id', 'generation_id', 'client_task_id');

/** A plain number under `id` is the number of the entry, not that of its task. */
export function historyTaskId(item: Fields): string {
  const { id } = item;
  const isTask = typeof id === 'string' && !/^\d*$/.test(id.trim());
  return recordText(item, taskIdNames) || (isTask ? id.trim() : '');
}

export function readListedTask(item: Fields, businessMode: BusinessMode): ListedTask {
  const taskId = historyTaskId(item);
  const workspaceNames = ['workspace', 'workspace_name', 'workspaceName', 'task_name', 'taskName'];
  const workspace = recordText(item, workspaceNames, '生成任务');
  const known = loadGenerationTasks().find((task) => taskId !== '' && task.taskId === taskId);
  const page = known?.page ?? historyPageFromWorkspace(workspace);
  return {
    item,
    taskId,
    workspace,
    page,
    title: recordText(item, ['task_name', 'taskName', 'name', 'title']) || publicTaskCode(taskId),
    operator: recordText(item, ['actor_user_name', 'actorUserName', 'operator']),
    outputCount: recordText(item, ['output_count', 'outputCount', 'count'], '1'),
    outputDir: known?.outputDir || initialOutputDir(page, businessMode),
    ...(known?.saveAs && { saveAs: known.saveAs }),
    ...(known?.regenerateRequest && { regenerateRequest: known.regenerateRequest }),
  };
}
