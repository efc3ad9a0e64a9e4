import type { StoredGenerationTask } from '../base/stored-generation-task.ts';
import { mayHaveLeft } from './image-requests/pending-request.ts';
import { openOrderText } from './repeated-order.ts';

/**
 * Ties a request to the contents of the form that it was made from, so that the same contents are never sent while an
 * earlier request of them may be with the service. `others` is what the values leave out of the form: with a new field the
 * compiler asks here whether it counts. Forgotten, it would send an old choice.
 */
export function draftSignature(values: unknown, _others: Readonly<Record<string, never>>): string {
  return JSON.stringify(values);
}

/** What the browser calls a pasted picture that lies in no file. Its time is that of the paste. */
const pastedName = 'image.png';

/** A picked file as it goes into a draft's key: never its contents. */
export function fileSignature(file: Partial<Pick<File, 'name' | 'size' | 'lastModified' | 'type'>> | null | undefined) {
  if (!file) return null;
  const { name, size = null, lastModified = null, type = '' } = file;
  return [name, size, name === pastedName ? null : lastModified, type];
}

type DraftTask = Pick<
  StoredGenerationTask,
  'details' | 'taskId' | 'generationSubmissionState' | 'status' | 'createdAt' | 'leftAt'
>;

export function tasksOfDraft<Task extends DraftTask>(tasks: readonly Task[], draftKey: string): Task[] {
  return tasks.filter(({ details }) => details?.generationDraftKey === draftKey);
}

/** With the service, or perhaps: the draft must not be sent again. */
export function draftHasSentTask(tasks: readonly DraftTask[], draftKey: string): boolean {
  return tasksOfDraft(tasks, draftKey).some(mayHaveLeft);
}

/** Why the same draft isn't sent again; '' when it may be. */
export function sentDraftText(tasks: readonly DraftTask[], draftKey: string, task = '任务'): string {
  const sent = tasksOfDraft(tasks, draftKey).filter(mayHaveLeft);
  return sent.length > 0 ? openOrderText(`这份${task}正在处理，结果会自动更新`, sent) : '';
}
