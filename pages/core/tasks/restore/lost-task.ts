import { isTaskDone } from '../../base/status-words.ts';
import type { StoredGenerationTask } from '../../base/stored-generation-task.ts';
import { isTaskRunning } from '../store/task-records.ts';

/** These look after their lost tasks themselves. */
const ownRecoveryPages = ['outfit_batch', 'pose_generation', 'pose_studio', 'video', 'hidden_watermark_remove'];

const savedByPage = ['待保存结果', '保存中', '保存失败'];

const lostWords = /核对|待恢复|恢复连接|恢复失败|查询中断|查询失败|查询暂停/;

/** Whoever follows a task writes to it more often than this. */
const quietMs = 45_000;

function mayBeLost({ page = '', status = '', ...task }: StoredGenerationTask): boolean {
  const isNewerRoute = task.generationRoute === 'v2' || task.regenerateRequest?.submitMethod === 'generation-v2';
  const hasResults = Boolean(task.resultImages?.length) && (isTaskDone(status) || savedByPage.includes(status));
  return !ownRecoveryPages.includes(page) && !task.details?.agentRunId && !isNewerRoute && !hasResults;
}

/** A task of the older route whose fate only the service knows, and that nobody has written to for a while. */
export function isLegacyRecoveryCandidate(task: StoredGenerationTask, now: number): boolean {
  const isLost = lostWords.test(task.status ?? '') || task.generationSubmissionState === 'unknown';
  const isQuiet = !(now - Date.parse(task.updatedAt ?? '') < quietMs);
  return mayBeLost(task) && isLost && isQuiet;
}

/** Left in work by an earlier sign-in, such as one that ended with the program: no page goes on with it by itself. */
export function wasLeftRunning(task: StoredGenerationTask, signedInAt: number): boolean {
  const isOlder = Date.parse(task.updatedAt ?? '') < signedInAt;
  return mayBeLost(task) && Boolean(task.taskId) && isTaskRunning(task) && isOlder;
}
