/*
 * Brings back the request behind a stored picture task and the receipt of its results. `requestOf`
 * comes first: it gives the task id and body against which both a stored and a newly queried
 * receipt are checked. `storedReceipt` needs no call to the service, while `newReceipt` queries
 * the task again. `outputFields` turns either receipt into fields for the task's record.
 */
import { serverBusinessMode } from '../../core/base/business-mode.ts';
import { Refusal } from '../../core/base/refusal.ts';
import type { StoredGenerationTask } from '../../core/base/stored-generation-task.ts';
import {
  buildGenerationV2Body,
  type GenerationV2Body,
} from '../../core/contracts/generation-v2/request/canonical-body.ts';
import {
  assertGenerationV2TerminalReceipt,
  buildGenerationV2TerminalReceipt,
  type GenerationV2TerminalReceipt,
  generationV2TerminalReceiptHasResults,
} from '../../core/contracts/generation-v2/terminal-receipt.ts';
import { refuseUnless } from '../../core/contracts/refuse-unless.ts';
import { taskQueryRouteFromRecord } from '../../core/tasks/task-route.ts';
import type { HistoryWork } from './history-work.ts';

/** A picture of the newer road whose request is still known. */
export function isV2ImageRequest({ regenerateRequest }: StoredGenerationTask): boolean {
  return regenerateRequest?.submitMethod === 'generation-v2' && regenerateRequest.payload.model === 'image_gpt_2_5';
}

/** The request as it was sent, once it is certain that it is this record's. */
export function requestOf(task: StoredGenerationTask): { taskId: string; body: GenerationV2Body } {
  const { id, taskId, businessMode, regenerateRequest } = task;
  if (
    !taskId ||
    taskQueryRouteFromRecord(taskId, task) !== 'v2' ||
    regenerateRequest?.submitMethod !== 'generation-v2'
  ) {
    throw new Refusal('原图片任务缺少受理身份或规范请求，请从原工作流恢复');
  }
  const body = buildGenerationV2Body(regenerateRequest.payload, 'quote');
  // The body built from the stored payload is compared, not the payload itself: its request id
  // must be the record's own id, and its market the record's in the service's wording.
  const isOwn =
    body.model === 'image_gpt_2_5' &&
    body.client_request_id === id &&
    body.business_mode === serverBusinessMode(businessMode);
  refuseUnless(isOwn, '历史图片原请求身份不一致');
  return { taskId, body };
}

/** Undefined when the record has none that says all. */
export function storedReceipt(
  { generationTerminalReceipt: stored }: StoredGenerationTask,
  taskId: string,
  body: GenerationV2Body,
): GenerationV2TerminalReceipt | undefined {
  const receipt = stored && assertGenerationV2TerminalReceipt(stored, body, taskId);
  // A receipt without results counts as none, so the caller can't take it for a finished picture.
  return receipt && generationV2TerminalReceiptHasResults(receipt) ? receipt : undefined;
}

/** With addresses that work now. */
export async function newReceipt(
  { apiClient }: Pick<HistoryWork, 'apiClient'>,
  taskId: string,
  body: GenerationV2Body,
): Promise<GenerationV2TerminalReceipt> {
  return buildGenerationV2TerminalReceipt(await apiClient.queryTask(taskId, 'v2', 'image_gpt_2_5'), body, taskId);
}

/** The outputs of a receipt as a task's record keeps them. */
export function outputFields({ data: { outputs, result_urls: results } }: GenerationV2TerminalReceipt) {
  // An output's own index is kept, not its place among the completed ones: if 0 failed and 1
  // completed, this gives [1].
  const completed = outputs?.filter(({ status }) => status === 'completed').map(({ index }) => index);
  // Only a receipt without an outputs list falls back on its addresses, and then to index 0 alone.
  // An empty list stays empty, even if there are addresses.
  return { generationOutputs: outputs, generationResultIndexes: completed ?? (results.length > 0 ? [0] : []) };
}
