import { type Fields, isRecord } from '../../base/read-first.ts';
import { record } from '../record.ts';
import { refuseUnless } from '../refuse-unless.ts';
import { hasBlankOrControl } from '../web-address.ts';
import { type GenerationV2Model, isGenerationV2Model } from './models.ts';
import { GENERATION_V2_QUERY_PATH_TEMPLATE } from './paths.ts';

type GenerationV2TaskStatus = 'submitted' | 'running' | 'needs_review' | 'completed' | 'failed';

export type GenerationV2TaskReply = Fields & {
  model_id: GenerationV2Model;
  client_request_id?: string;
  task_id: string;
  query_path: string;
  terminal: boolean;
  status: GenerationV2TaskStatus;
  data: Fields;
};

/** The numbers that `data` may carry beside a status. */
const unfinished = { terminal: false, codes: [0, 1] };
const states = new Map<unknown, { terminal: boolean; codes: readonly unknown[] }>([
  ['submitted', unfinished],
  ['running', unfinished],
  // The service hasn't confirmed yet that it took the request: only asking again tells.
  ['needs_review', unfinished],
  ['completed', { terminal: true, codes: [2] }],
  ['failed', { terminal: true, codes: [3] }],
]);

/** The only address at which a task of this route may be asked about. */
export function generationV2QueryPath(taskId: unknown): string {
  // Half a character pair can't be written into an address.
  const valid = typeof taskId === 'string' && /^v2_\P{Surrogate}+$/u.test(taskId) && !hasBlankOrControl(taskId);
  refuseUnless(valid, '专用任务标识无效，不能改用旧查询接口');
  return GENERATION_V2_QUERY_PATH_TEMPLATE.replace('{task_id}', () => encodeURIComponent(taskId));
}

/** Accepts the answer to a submit or a query only for the task, the model and the request that were asked about. */
export function assertGenerationV2Task(
  reply: unknown,
  expectedTaskId?: string,
  expectedModel?: string,
  expectedRequestId?: string,
): GenerationV2TaskReply {
  const { data, ...task } = record(reply) ?? {};
  const identified =
    task.success === true &&
    isGenerationV2Model(task.model_id) &&
    (!expectedModel || task.model_id === expectedModel) &&
    (expectedRequestId === undefined || task.client_request_id === expectedRequestId) &&
    typeof task.task_id === 'string' &&
    task.query_path === generationV2QueryPath(task.task_id) &&
    (!expectedTaskId || task.task_id === expectedTaskId) &&
    typeof task.terminal === 'boolean' &&
    isRecord(data);
  refuseUnless(identified, '专用任务响应不完整或身份不一致，请保留原请求标识并恢复查询；不要重新生成');
  const state = states.get(task.status);
  const consistent = state !== undefined && state.terminal === task.terminal && state.codes.includes(data.status);
  refuseUnless(consistent, '任务状态暂未同步');
  return reply as GenerationV2TaskReply;
}
