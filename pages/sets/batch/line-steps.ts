import type { StoredGenerationTask } from '../../core/base/stored-generation-task.ts';
import { taskStatusFromResponse } from '../../core/base/task-replies.ts';
import { wordOfStatus } from '../../core/base/task-states.ts';
import type { TaskWords } from '../../core/tasks/older-requests/older-task-steps.ts';
import { makesFilms } from '../../core/tasks/page-facts.ts';
import { imageTaskPollOptions, type PollOptions } from '../../core/tasks/poll-task.ts';
import { displayTaskProgress, simulatedTaskProgress } from '../../core/tasks/progress-texts.ts';
import { publicTaskCode } from '../../core/tasks/public-texts.ts';

/** What the record of a line says while the service works on it, whoever follows it. */
export function lineWords(task: StoredGenerationTask): TaskWords {
  const kind = makesFilms(task) ? 'video' : 'image';
  return {
    kind,
    sending: { status: '创建任务', progress: kind === 'video' ? 30 : 55 },
    accepted: ({ taskId }) => ({
      progress: simulatedTaskProgress(1, kind),
      ...(taskId && { message: publicTaskCode(taskId) }),
    }),
    progress(reply, attempt) {
      const message = wordOfStatus(taskStatusFromResponse(reply));
      return { progress: displayTaskProgress(reply, attempt, kind), message };
    },
    // The service has it and has named no task yet: it is looked up by its request.
    recovering: ({ submitted }) =>
      submitted && !submitted.taskId ? { status: '已提交', message: '服务端已接收任务' } : {},
  };
}

/** Films are asked for during nine minutes. After that their page goes on with them, as with every lost line. */
export const patienceOf = (task: StoredGenerationTask): PollOptions =>
  makesFilms(task) ? { maxAttempts: 180 } : imageTaskPollOptions();
