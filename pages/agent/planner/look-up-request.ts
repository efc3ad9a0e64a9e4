/*
 * Finds out what a request came to by asking over the route it was sent on. Each route reduces its
 * answer to one type: 'rejected', a task id with its query path, or undefined. Only the first two
 * change the tasks; undefined leaves them 'unknown', so a later recovery can ask again.
 */
import { isRecord } from '../../core/base/read-first.ts';
import type { StoredGenerationTask } from '../../core/base/stored-generation-task.ts';
import { generationV2QueryPath } from '../../core/contracts/generation-v2/task-reply.ts';
import { assertAgentRunCurrent, changeTasks, type RunWork, tasksOfRequest } from './run-context.ts';

/** Asks what became of a request whose reply was lost. It is never sent again. */
export async function lookUpRequest(work: RunWork, requestId: string): Promise<void> {
  const [task] = tasksOfRequest(work, requestId);
  if (task?.generationSubmissionState !== 'unknown') return;
  const found = task.generationRoute === 'v2' ? await lookUpNewer(work, requestId) : await lookUpOlder(work, requestId);
  assertAgentRunCurrent(work.context);
  if (found === 'rejected') {
    const message = '服务端确认原请求未受理、未扣点';
    const rejected = { generationSubmissionState: 'rejected', status: '生成失败', progress: 100, message } as const;
    changeTasks(work, requestId, rejected);
  } else if (found) {
    // The task id written here is what pollAgentRunRequest needs to query the task.
    changeTasks(work, requestId, { ...found, status: '正在恢复连接' });
  }
}

type Found = 'rejected' | Pick<StoredGenerationTask, 'taskId' | 'generationQueryPath'> | undefined;

async function lookUpNewer({ context }: RunWork, requestId: string): Promise<Found> {
  const reply = await context.apiClient.lookupGenerationV2Request(requestId);
  // The answer must name this very request and rule out submitting it again; anything else counts
  // as no answer.
  const isAnswer =
    isRecord(reply) &&
    reply.lookup_contract_version === 1 &&
    reply.client_request_id === requestId &&
    reply.can_resubmit === false;
  if (!isAnswer) return undefined;
  const { recovery_state: state, task_id: taskId, query_path: queryPath } = reply;
  // A rejection that also names a task or a path contradicts itself. It counts as unresolved,
  // since a plain 'rejected' ends the request as failed and not charged.
  if (state === 'rejected') return taskId || queryPath ? undefined : 'rejected';
  const isAccepted =
    state === 'accepted' &&
    reply.found === true &&
    reply.model_id === 'image_gpt_2_5' &&
    reply.generation_route === 'v2';
  // The path must be exactly the one built from the task id, so an id and a path of different
  // tasks are not stored together.
  if (!isAccepted || typeof taskId !== 'string' || queryPath !== generationV2QueryPath(taskId)) return undefined;
  return { taskId, generationQueryPath: queryPath };
}

async function lookUpOlder({ run, context }: RunWork, requestId: string): Promise<Found> {
  const { apiClient, session } = context;
  const found = await apiClient.lookupOriginalGenerationRequest(
    requestId,
    Number(session.actor_user_id),
    run.action.model,
  );
  if (found.kind === 'rejected') return 'rejected';
  return found.kind === 'accepted' ? { taskId: found.taskId, generationQueryPath: found.queryPath } : undefined;
}
