import type { ApiClient } from '../../core/api/client/create-client.ts';
import type { AccountScopeSnapshot } from '../../core/base/account-scope.ts';
import type { BusinessMode } from '../../core/base/business-mode.ts';
import type { StoredGenerationTask } from '../../core/base/stored-generation-task.ts';
import { safeFolderName } from '../../core/tasks/file-names.ts';
import { haveSameFields } from '../../core/tasks/image-requests/task-store-match.ts';
import type { CopyName } from '../../core/tasks/saving/result-files.ts';
import type { SavePress } from '../../core/tasks/saving/save-press.ts';
import { loadGenerationTasks } from '../../core/tasks/store/task-store.ts';

/** For whom results are saved again. Every step after a wait asks whether they are still wanted. */
export interface HistoryWork {
  apiClient: Pick<ApiClient, 'queryTask'>;
  businessMode: BusinessMode;
  account: AccountScopeSnapshot;
  /** Whoever is signed in. */
  userName: string;
  isCurrent: () => boolean;
  /** Absent: the files are saved by themselves. */
  press?: SavePress;
}

export function storedTask(id: string): StoredGenerationTask | undefined {
  return loadGenerationTasks().find((task) => task.id === id);
}

const comparedFields = [
  'taskId',
  'storageAccountScope',
  'generationRoute',
  'generationQueryPath',
  'status',
  'outputCount',
  'chargedPoints',
  'generationTerminalReceipt',
  'generationOutputs',
  'generationResultIndexes',
  'generationPreparedResultImages',
  'resultImages',
] as const satisfies (keyof StoredGenerationTask)[];

/** Whether the list of tasks says of a result what it was given. Nothing goes on before it does. */
export function isListedAs(record: StoredGenerationTask): boolean {
  const listed = storedTask(record.id);
  return listed !== undefined && haveSameFields<StoredGenerationTask>(listed, record, comparedFields);
}

/** How the files of a task are called that is saved again: what is gone comes back, and nothing is doubled. */
export function historyCopy(businessMode: BusinessMode, page: string, name: string): CopyName {
  return { baseName: `${businessMode}_${page}_history_${safeFolderName(name, 'task')}`, onlyOnce: true };
}

export function resavedText(isComplete: boolean): string {
  return isComplete ? '已重新保存历史结果' : '重新保存部分失败，请检查输出目录';
}
