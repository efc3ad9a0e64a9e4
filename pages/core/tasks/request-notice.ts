import { createNotice, type NoticeSubject } from './notice.ts';
import type { TaskStore } from './store/task-store.ts';

interface RequestNoticeParts {
  tasks: Pick<TaskStore, 'loadGenerationTasks' | 'watchGenerationTasks'>;
  /** Goes up with every change of the form. */
  draftRevision: () => number;
  isWanted: () => boolean;
  /** Writes down what the list of tasks is still to say: the page says it no earlier. */
  deliver: () => void;
}

/** What the paid requests of a page say beside its main button. */
export function createRequestNotice({ tasks, draftRevision, isWanted, deliver }: RequestNoticeParts) {
  const notice = createNotice(tasks);
  /** By request: what takes back the news of its trouble. */
  const troubles = new Map<string, () => void>();

  /** What was refused for the form as it was may be right by now. */
  const followDraft = () => notice.follow({ revision: draftRevision() });

  /** Gives what takes the sentence back. */
  function tell(message: string, hasFailed = false, about?: NoticeSubject): () => void {
    deliver();
    if (!isWanted()) return () => {};
    const takeBack = notice.tell(message, hasFailed, about);
    followDraft();
    return takeBack;
  }

  return {
    said: notice.said,
    followDraft,
    tell,
    /** A request can't go on at the moment, or nobody knows whether it arrived. */
    tellTrouble(id: string, message: string, hasFailed = false, fields: NoticeSubject['fields'] = []): void {
      troubles.set(id, tell(message, hasFailed, { tasks: [id], fields }));
    },
    troubleIsOver(id: string): void {
      troubles.get(id)?.();
      troubles.delete(id);
    },
  };
}
