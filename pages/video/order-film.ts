/*
 * Runs one film order through `runOlderTask` and adds what is particular to films: how long to
 * keep asking, where to ask, which words to use, and a record of the request beside the list of
 * tasks. `orderFilm` wraps the caller's `submit`, so that the record is written when the body is
 * known and before the caller's `onBody` hears of it.
 */
import type { ApiClient } from '../core/api/client/create-client.ts';
import type { OnBody } from '../core/api/client/send.ts';
import type { Fields } from '../core/base/read-first.ts';
import type { StoredGenerationTask } from '../core/base/stored-generation-task.ts';
import { generationV2QueryPath } from '../core/contracts/generation-v2/task-reply.ts';
import { motionTaskPath } from '../core/contracts/video/motion-transfer/model-list.ts';
import { type OlderTask, runOlderTask } from '../core/tasks/older-requests/older-task.ts';
import type { PollOptions } from '../core/tasks/poll-task.ts';
import { pendingFilms } from './pending-films.ts';

/** A film takes up to forty minutes. After that the sweep goes on with it. */
const queries = 800;
/**
 * 800 queries, 3 seconds apart, make 2,400 seconds, which is the forty minutes. As many errors in
 * a row are allowed as there are queries, so a lost connection doesn't end the wait early.
 */
const patience: PollOptions = {
  intervalMs: 3_000,
  maxAttempts: queries,
  maxConsecutiveErrors: queries,
  failOnTimeout: true,
  timeoutMessage: '处理超时，结果将自动更新',
};

const queryPaths = { v2: generationV2QueryPath, motion: motionTaskPath };

interface FilmRequest extends Pick<OlderTask, 'onAnswered' | 'tell'> {
  task: StoredGenerationTask;
  body: Fields;
  submit: (body: Fields, onBody: OnBody) => Promise<unknown>;
  /** Absent: the older one. */
  route?: keyof typeof queryPaths;
}

/** One paid request, from its record to the film in the seller's folder. */
export async function orderFilm(apiClient: ApiClient, request: FilmRequest): Promise<void> {
  const { task, body, submit, route, onAnswered, tell } = request;
  const regenerateRequest = { submitMethod: 'generation', payload: body } as const;
  await runOlderTask(apiClient, {
    task,
    body,
    submit: (payload, onBody) =>
      submit(payload, (sent) => {
        // Has to stand before `onBody`: when `add` throws, because its list is full or unreadable,
        // the request is held back. The state is `unknown` because the request may arrive without
        // an answer ever coming back.
        pendingFilms.add({ ...task, regenerateRequest, generationSubmissionState: 'unknown' });
        return onBody(sent);
      }),
    patience: {
      ...patience,
      ...(route && { generationRoute: route }),
      ...(task.selectedClientModel && { generationModel: task.selectedClientModel }),
    },
    words: {
      kind: 'video',
      accepted: ({ taskId, estimatedPoints }) => ({
        estimatedPoints: estimatedPoints || task.estimatedPoints,
        ...(route && taskId && { generationQueryPath: queryPaths[route](taskId) }),
      }),
      failure: '视频生成失败，请稍后重试',
    },
    ...(onAnswered && { onAnswered }),
    ...(tell && { tell }),
  });
}
