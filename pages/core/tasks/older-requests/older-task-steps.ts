import { messageForSeller } from '../../api/error-texts/message-for-seller.ts';
import type { StoredGenerationTask } from '../../base/stored-generation-task.ts';
import { taskStatusFromResponse } from '../../base/task-replies.ts';
import { wordOfStatus } from '../../base/task-states.ts';
import { errorStatusOf } from '../image-requests/request-messages.ts';
import { publicGenerationProgressDetail, statusProgress } from '../progress-texts.ts';
import { publicTaskCode } from '../public-texts.ts';
import { knownPoints, type SubmittedRequest } from './older-replies.ts';

export type Changes = Partial<StoredGenerationTask>;

/** How a request ended that has no results yet. */
interface OpenEnd {
  submitted?: SubmittedRequest;
  error: unknown;
}

/** The steps on the way to the files. */
export type TaskStep = 'uploading' | 'sending' | 'accepted' | 'saving';

/** What a record says where its page has words or numbers of its own. */
export interface TaskWords {
  kind?: 'image' | 'video';
  sending?: Changes;
  accepted?: (submitted: SubmittedRequest) => Changes;
  progress?: (reply: unknown, attempt: number) => Changes;
  /** How the line about a lost connection begins. */
  unstable?: string;
  recovering?: (end: OpenEnd) => Changes;
  failed?: (end: OpenEnd) => Changes;
  /** For a failure that says nothing itself. */
  failure?: string;
  /** While the files are fetched, cut and saved. */
  saving?: string;
  /** In place of how many files were saved. */
  saved?: string;
  /** Stands before the reason why none could be saved. */
  unsaved?: string;
  /** For a task that has ended and whose results are still to come. */
  withoutResults?: string;
}

/** For records that name their task and say no more once the service has it. */
export const namedByCode = ({ taskId }: SubmittedRequest): Changes => ({
  message: publicTaskCode(taskId) || '服务端已接收任务',
});

/** What the record of an older request says at each step. */
export function stepsOfRecord(words: TaskWords) {
  const { kind = 'image', unstable = '连接波动', failure = '生成失败，请稍后重试' } = words;
  const savedWords: Partial<Record<string, (message?: string) => string | undefined>> = {
    已完成: () => words.saved,
    保存失败: (reason) => words.unsaved && `${words.unsaved}；${reason}`,
  };
  return {
    sending: words.sending ?? {},

    /** A task without a number can only be found again by its request. */
    accepted(submitted: SubmittedRequest): Changes {
      const { taskId, estimatedPoints, chargedPoints } = submitted;
      return {
        taskId: taskId || undefined,
        status: taskId ? '生成中' : '已提交',
        progress: taskId ? 55 : 45,
        estimatedPoints,
        chargedPoints,
        message: `${namedByCode(submitted).message}${taskId && '，正在等待生成'}`,
        generationSubmissionState: taskId ? undefined : 'unknown',
        ...words.accepted?.(submitted),
      };
    },

    progress(reply: unknown, attempt: number): Changes {
      const status = taskStatusFromResponse(reply);
      return {
        status: wordOfStatus(status),
        progress: statusProgress(status, Math.min(90, 55 + 2 * attempt)),
        ...knownPoints(reply),
        message: publicGenerationProgressDetail(reply, attempt, kind),
        ...words.progress?.(reply, attempt),
      };
    },

    unstable: (errorsInRow: number, mostErrors: number): Changes => ({
      status: '生成中',
      progress: 55,
      message: `${unstable}，正在重试（${errorsInRow}/${mostErrors}）`,
    }),

    /** Until its files are there it isn't done: after a crash the sweep saves what says so. */
    saving: { status: '保存中', progress: 95, ...(words.saving && { message: words.saving }) } satisfies Changes,

    saved(fields: Changes): Changes {
      const message = savedWords[fields.status ?? '']?.(fields.message);
      return message ? { ...fields, message } : fields;
    },

    /** The service may still work on it, so it keeps all that leads to its results. */
    recovering: (end: OpenEnd): Changes => ({
      status: '等待恢复',
      message: messageForSeller(end.error, failure),
      ...words.recovering?.(end),
    }),

    failed: (end: OpenEnd): Changes => ({
      status: end.submitted ? '生成失败' : '提交失败',
      progress: 100,
      message: messageForSeller(end.error, failure),
      generationSubmissionState: undefined,
      // Neither a request that never left nor one that the service refused costs anything.
      ...(!end.submitted && errorStatusOf(end.error) < 500 && { chargedPoints: '0' }),
      ...words.failed?.(end),
    }),
  };
}
