/*
 * Starts and recovers runs of pictures. A start writes the task records, publishes the run, then
 * sends each distinct request and polls it before the next one leaves; a recovery only looks up
 * and queries. Both work on one RunWork, whose run holds the latest state, and both end in settle,
 * which derives the state of the run from its tasks. After each wait on the service the run must
 * still be current, so a reply that arrives after a change of account is not applied.
 */
import { publicStatusText } from '../../core/api/error-texts/customer-message.ts';
import { errorMessage } from '../../core/base/error-message.ts';
import { hasNeverLeft } from '../../core/base/request-errors.ts';
import type { StoredGenerationTask } from '../../core/base/stored-generation-task.ts';
import { isAt } from '../../core/base/task-states.ts';
import { requireGenerationV2ImageSelection } from '../../core/contracts/generation-v2/capabilities/options.ts';
import { generationV2ErrorCode } from '../../core/contracts/generation-v2/error-code.ts';
import { isOnNewerRoad } from '../../core/contracts/generation-v2/models.ts';
import { refuseUnless } from '../../core/contracts/refuse-unless.ts';
import type { AgentAsset, AgentImageAction, AgentImageRun } from '../conversation.ts';
import { lookUpRequest } from './look-up-request.ts';
import {
  type AgentRunContext,
  assertAgentRunCurrent,
  changeTasks,
  publishAgentRun,
  type RunWork,
  requestIdOf,
  tasksOfRequest,
} from './run-context.ts';
import { agentRunOutputDir, agentRunRecords, checkAgentImageAction } from './run-records.ts';
import { applyAgentRunReply } from './run-reply.ts';

/**
 * The first query goes out without a pause, so 90 attempts hold at most 89 pauses of 2 seconds,
 * 178 seconds for one request. Tasks still open after that make settle mark the run for recovery.
 */
const agentRunQueryAttempts = 90;
const agentRunQueryIntervalMs = 2000;

/**
 * 'unsaved' counts as final and so ends polling, yet settle does not count it as completed and
 * recoverAgentImageRun does not skip it.
 */
export const isFinalTask = (task: StoredGenerationTask): boolean => isAt(task, 'saved', 'failed', 'unsaved');

const publicError = (error: unknown) => publicStatusText(errorMessage(error, '操作失败，请稍后重试'));
/**
 * Tasks can share a request: three pictures from one request give one id, three single requests
 * give three. The Set keeps the order of the tasks.
 */
const requestIds = ({ run }: RunWork) => [...new Set(run.tasks.map(requestIdOf))];

/** Has pictures made: their records are written first, and each request leaves once. */
export async function startAgentImageRun(
  action: AgentImageAction,
  assets: readonly AgentAsset[],
  context: AgentRunContext,
  id: string,
  conversationId: string,
): Promise<AgentImageRun> {
  const urls = checkAgentImageAction(action, assets);
  const outputDir = agentRunOutputDir(context.outputDir, id);
  const createdAt = new Date(context.clock.now()).toISOString();
  const tasks = agentRunRecords({ id, conversationId, action, urls, outputDir, createdAt }, context);
  const run = { id, conversationId, action: { ...action }, createdAt, state: 'preparing', tasks, outputDir } as const;
  const work: RunWork = { run, context };
  publishAgentRun(work, {});
  try {
    if (isOnNewerRoad(action.model)) await checkCapability(work);
    publishAgentRun(work, { state: 'running' });
  } catch (error) {
    // No request has left at this point, so the run can end as 'failed' with nothing to look up.
    // If the account has changed, this throws and the failure is not published.
    assertAgentRunCurrent(context);
    publishAgentRun(work, { state: 'failed', error: publicError(error) });
    return work.run;
  }
  for (const requestId of requestIds(work)) await sendRequest(work, requestId);
  return settle(work);
}

async function checkCapability({ run, context }: RunWork): Promise<void> {
  const capabilities = await context.apiClient.getGenerationV2Capabilities();
  assertAgentRunCurrent(context);
  // All tasks are checked before the first request leaves, so one refused selection fails the
  // whole run and not half of it.
  for (const { regenerateRequest } of run.tasks) {
    requireGenerationV2ImageSelection(capabilities, 'poster', regenerateRequest?.payload ?? {});
  }
}

async function sendRequest(work: RunWork, requestId: string): Promise<void> {
  const { apiClient } = work.context;
  const [task] = tasksOfRequest(work, requestId);
  // The first task speaks for the request, since the submission state is written for the whole
  // request. Any state other than 'unconfirmed' bars sending, which keeps a request from leaving
  // twice.
  if (task?.generationSubmissionState !== 'unconfirmed' || !task.regenerateRequest) return;
  const { submitMethod, payload } = task.regenerateRequest;
  let hasLeft = false;
  // The record turns 'unknown' before any reply is there. If the reply is then lost, the stored
  // state leads to a lookup and not to a second sending. hasLeft is set last, so it stays false if
  // the record can't be changed.
  const onBody = () => {
    const sent = { generationSubmissionState: 'unknown', status: '提交中', message: '正在提交原请求' } as const;
    changeTasks(work, requestId, sent);
    hasLeft = true;
  };
  try {
    const submit = submitMethod === 'generation-v2' ? apiClient.submitGenerationV2 : apiClient.submitGeneration;
    const reply = await submit(payload, onBody);
    assertAgentRunCurrent(work.context);
    await applyAgentRunReply(work, requestId, reply);
    await pollAgentRunRequest(work, requestId);
  } catch (error) {
    // A change of account during the work also lands here. This check throws again, so it is not
    // recorded as a failure of the request.
    assertAgentRunCurrent(work.context);
    changeTasks(work, requestId, { progress: 0, ...stateAfterFailure(error, hasLeft) });
  }
}

/** What has left may have been charged: it is only looked up from now on. */
function stateAfterFailure(error: unknown, hasLeft: boolean): Partial<StoredGenerationTask> {
  // This test comes first and overrides hasLeft. Where it is false, a lost connection after onBody
  // gives 'unknown' and a later lookup; the same error before onBody gives 'unconfirmed'.
  if (hasNeverLeft(error)) {
    return { generationSubmissionState: 'rejected', status: '生成失败', message: publicError(error) };
  }
  const message = hasLeft ? '正在恢复连接' : publicError(error);
  if (generationV2ErrorCode(error) === 'QUOTE_CHANGED') {
    return { generationSubmissionState: 'quote_changed', status: '报价变化', message };
  }
  return hasLeft
    ? { generationSubmissionState: 'unknown', status: '等待恢复', message }
    : { generationSubmissionState: 'unconfirmed', status: '准备失败', message };
}

async function pollAgentRunRequest(work: RunWork, requestId: string): Promise<void> {
  const { apiClient, clock } = work.context;
  for (let attempt = 0; attempt < agentRunQueryAttempts; attempt += 1) {
    const [task] = tasksOfRequest(work, requestId);
    // The tasks are read anew in each round, because the last reply may have finished them.
    // Without a task id there is nothing to query, which also ends polling after a lookup that
    // found no task.
    if (!task?.taskId || tasksOfRequest(work, requestId).every(isFinalTask)) return;
    if (attempt > 0) await clock.pause(agentRunQueryIntervalMs);
    assertAgentRunCurrent(work.context);
    const { taskId, generationRoute: route } = task;
    const reply = await apiClient.queryTask(taskId, route, route === 'v2' ? 'image_gpt_2_5' : undefined);
    assertAgentRunCurrent(work.context);
    await applyAgentRunReply(work, requestId, reply);
  }
}

function settle(work: RunWork): AgentImageRun {
  const { tasks } = work.run;
  // Saved, failed, saved makes the run 'failed'; saved, open, saved makes it 'needs_recovery',
  // because one open task outweighs the rest.
  const isFinal = tasks.every(isFinalTask);
  const state = tasks.every((task) => isAt(task, 'saved')) ? 'completed' : 'failed';
  publishAgentRun(work, isFinal ? { state, error: '' } : { state: 'needs_recovery', error: '正在生成' });
  return work.run;
}

/** Goes on with a run that was left. Nothing is sent: requests are looked up, tasks are queried. */
export async function recoverAgentImageRun(run: AgentImageRun, context: AgentRunContext): Promise<AgentImageRun> {
  assertAgentRunCurrent(context);
  // Each task must belong to this account, mode and run. This is settled before anything is
  // published, so a foreign run stays as it was.
  const isOwn = run.tasks.every(
    ({ storageAccountScope, businessMode, details }) =>
      storageAccountScope === context.account.accountScope &&
      businessMode === context.businessMode &&
      details?.agentRunId === run.id,
  );
  refuseUnless(isOwn, '原任务账号或轮次不一致');
  const work: RunWork = { run, context };
  publishAgentRun(work, { state: 'running', error: '' });
  for (const requestId of requestIds(work)) {
    const tasks = tasksOfRequest(work, requestId);
    if (tasks.every((task) => isAt(task, 'saved', 'failed'))) continue;
    try {
      // A task id found by the lookup is written to the tasks, and the polling below picks it up
      // from there.
      if (!tasks[0]?.taskId) await lookUpRequest(work, requestId);
      // Images that could not be saved are fetched once more.
      changeTasks(work, requestId, (task) => (isAt(task, 'unsaved') ? { status: '待保存结果' } : {}));
      // Unsaved tasks had to be given another status first: as final tasks they would let polling
      // return without a query.
      await pollAgentRunRequest(work, requestId);
    } catch (error) {
      // A failure of one request is noted on its own tasks and the loop goes on with the next;
      // only a run that is no longer current stops it.
      assertAgentRunCurrent(context);
      changeTasks(work, requestId, { status: '等待恢复', message: publicError(error) });
    }
  }
  return settle(work);
}
