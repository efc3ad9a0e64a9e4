import type { StoredGenerationTask } from '../../base/stored-generation-task.ts';
import { isAt } from '../../base/task-states.ts';

/** The detail of a picture's record that says how many of its order have come, as in "3/4", where others are missing. */
export const cameOfOrder = '成功张数';

/** '' where nothing is missing, as far as the record knows. */
export function missingText({ details }: Pick<StoredGenerationTask, 'details'>): string {
  const came = details?.[cameOfOrder];
  return came ? `部分成功：成功 ${came} 张` : '';
}

/**
 * What a record says once its files are there. Where others of its order are missing it goes on saying so, or the next press
 * would pay for all of them without a word.
 */
export function endOfSaving(
  task: StoredGenerationTask,
  message: string,
): Pick<StoredGenerationTask, 'status' | 'message'> {
  const missing = missingText(task);
  if (missing) return { status: '部分完成', message: `${missing}，已自动保存` };
  return { status: isAt(task, 'partly') ? task.status : '已完成', message };
}
