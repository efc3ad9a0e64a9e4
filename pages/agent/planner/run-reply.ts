/*
 * Turns one reply of the service into changes of the records that share a request, then saves the
 * images it brings. Status, task id and points are read from the v2 reply or by the general
 * readers, and stored through changeTasks before any saving begins. Saving then goes record by
 * record, and each picks its image by resultIndex. The run in RunWork is replaced with every
 * change, so the records are looked up anew by request id.
 */
import { pointFromResponse, recordOrEmpty } from '../../core/base/reply-readers.ts';
import { resultUrlsFromResponse } from '../../core/base/result-addresses.ts';
import { isTaskDone, isTaskFailed } from '../../core/base/status-words.ts';
import type { StoredGenerationTask } from '../../core/base/stored-generation-task.ts';
import { taskIdFromResponse, taskStatusFromResponse } from '../../core/base/task-replies.ts';
import { generationV2ErrorCode } from '../../core/contracts/generation-v2/error-code.ts';
import type { GenerationV2Body } from '../../core/contracts/generation-v2/request/canonical-body.ts';
import { assertGenerationV2Task, type GenerationV2TaskReply } from '../../core/contracts/generation-v2/task-reply.ts';
import { buildGenerationV2TerminalReceipt } from '../../core/contracts/generation-v2/terminal-receipt.ts';
import { refuseUnless } from '../../core/contracts/refuse-unless.ts';
import { publicTaskFailureMessage } from '../../core/tasks/public-texts.ts';
import { saveOutcomeMessage } from '../../core/tasks/saving/save-results.ts';
import { inSavingTurn } from '../../core/tasks/saving/saving-turns.ts';
import { assertAgentRunCurrent, changeTasks, publishAgentRun, type RunWork, tasksOfRequest } from './run-context.ts';

/** Takes over what the service says about one request, and saves the images that it brings. */
export async function applyAgentRunReply(work: RunWork, requestId: string, reply: unknown): Promise<void> {
  const tasks = tasksOfRequest(work, requestId);
  // Records of one request were built with the same route and references and get their task id
  // together, so the first can speak for all.
  const [first] = tasks;
  refuseUnless(first !== undefined, '原请求记录缺失');
  // Stays undefined for records without the v2 route, and that choice decides below which status
  // words apply.
  const newer =
    first.generationRoute === 'v2'
      ? assertGenerationV2Task(reply, first.taskId, 'image_gpt_2_5', requestId)
      : undefined;
  const status = newer?.status ?? taskStatusFromResponse(reply, '');
  const hasFailed = newer ? status === 'failed' : isTaskFailed(status);
  const isDone = newer ? status === 'completed' : isTaskDone(status);
  const references = first.details?.agentReferenceUrls?.split('\n') ?? [];
  // A reference address repeated in the reply would otherwise be saved as a result and shift the
  // positions that resultIndex counts on.
  const results = resultUrlsFromResponse(reply).filter((url) => !references.includes(url));
  // An older reply without an id falls back to the recorded one, so a known id isn't lost.
  const taskId = newer?.task_id ?? (taskIdFromResponse(reply) || first.taskId);
  const charged = String(
    newer?.charged_points ?? (pointFromResponse(reply, chargedNames) || first.chargedPoints || ''),
  );
  const receipt = newer?.terminal && terminalReceipt(newer, first, taskId);

  // Stored before the saving starts, so an interrupted save leaves a record that already knows its
  // task id and that the service has finished.
  changeTasks(work, requestId, {
    ...(taskId && { taskId }),
    ...(newer && { generationQueryPath: newer.query_path }),
    // Shared points are given to each image once it is known how many there are.
    chargedPoints: tasks.length === 1 ? charged : undefined,
    status: hasFailed ? '生成失败' : isDone ? '待保存结果' : '生成中',
    progress: hasFailed || isDone ? 100 : 55,
    message: hasFailed ? failureMessage(reply, newer) : isDone ? '服务端已完成，正在保存图片' : '原任务正在生成',
    ...(receipt && { generationTerminalReceipt: { ...receipt } }),
  });
  // Addresses are saved whenever there are some. A finished task without any is set to wait for
  // recovery instead of failing, as its images may follow later.
  if (results.length > 0) await saveImages(work, requestId, results, pointsPerImage(charged, tasks, results));
  else if (isDone) changeTasks(work, requestId, { status: '等待恢复', message: '图片正在同步' });
}

const chargedNames = ['charged_points', 'chargedPoints'];

function terminalReceipt(reply: GenerationV2TaskReply, { regenerateRequest }: StoredGenerationTask, taskId?: string) {
  // The receipt is built from the payload that was sent, which has the v2 form only with this
  // submit method.
  if (regenerateRequest?.submitMethod !== 'generation-v2') return undefined;
  return buildGenerationV2TerminalReceipt(reply, regenerateRequest.payload as unknown as GenerationV2Body, taskId);
}

function failureMessage(reply: unknown, newer: GenerationV2TaskReply | undefined): string {
  // A v2 error code goes ahead of the general message, except for the refunded timeout, which has
  // a sentence of its own.
  const code = newer && generationV2ErrorCode(newer);
  if (code === 'TIMEOUT_REFUNDED') return '生成超时，服务端已完成退点结算';
  return code || publicTaskFailureMessage(recordOrEmpty(reply));
}

function pointsPerImage(charged: string, tasks: readonly unknown[], results: readonly string[]): string {
  // Splits by images received, not images ordered: 12 points for three records with two results
  // give 6.00 to each image, and the record without an image gets 0 in saveImages. A single
  // record, or a charge that isn't a plain number, keeps the text as it is.
  const isShared = tasks.length > 1 && /^\d+(?:\.\d+)?$/.test(charged);
  return isShared ? (Number(charged) / results.length).toFixed(2) : charged;
}

async function saveImages(work: RunWork, requestId: string, results: readonly string[], points: string): Promise<void> {
  const { save, keepPreviews } = work.context;
  publishAgentRun(work, { state: 'saving' });
  for (const { id, resultIndex = 0, outputDir = '' } of tasksOfRequest(work, requestId)) {
    // changeTasks visits every record of the request; the others get no changes here beyond a new
    // updatedAt.
    const change = (changes: Partial<StoredGenerationTask>) =>
      changeTasks(work, requestId, (task) => (task.id === id ? changes : {}));
    const url = results[resultIndex];
    // Only this image fails when its position has no address; the loop goes on with the rest.
    if (!url) {
      change({ status: '生成失败', progress: 100, chargedPoints: '0', message: '服务端未返回该张图片的结果' });
      continue;
    }
    // The service's address is recorded before the download, so it is still there if the saving
    // fails.
    const unsaved = { chargedPoints: points, generationOriginalResultImages: [url], resultImages: [url] };
    change({ ...unsaved, status: '保存中', progress: 95 });
    // A run that is taken up again finds the file that it has saved already.
    const file = { images: [url], outputDir, baseName: id, onlyOnce: true };
    const outcome = await inSavingTurn({ taskId: requestId, outputDir }, () => save(file));
    // The account or page may have changed during the save; this throws before previews are kept
    // under the account's scope.
    assertAgentRunCurrent(work.context);
    // Without a local preview, the service's address is shown.
    const shown = [outcome.previewImages[0] || url];
    keepPreviews(id, shown, work.context.account.accountScope);
    const message = saveOutcomeMessage(outcome, '张图片');
    change({ resultImages: shown, status: outcome.complete ? '已完成' : '保存失败', progress: 100, message });
  }
}
