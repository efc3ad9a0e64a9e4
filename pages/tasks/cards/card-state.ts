import { publicStatusText } from '../../core/api/error-texts/customer-message.ts';
import { safeUserMessage } from '../../core/api/error-texts/technical-text.ts';
import { isTaskDone, isTaskFailed } from '../../core/base/status-words.ts';
import type { StoredGenerationTask } from '../../core/base/stored-generation-task.ts';
import { isAt } from '../../core/base/task-states.ts';
import { videoModelLabel } from '../../core/base/video-options.ts';
import { imageModelDisplayName } from '../../core/contracts/image-models/catalogue.ts';
import { mayHaveLeft } from '../../core/tasks/image-requests/pending-request.ts';
import { makesFilms } from '../../core/tasks/page-facts.ts';
import { publicImageTaskStatus, publicTaskStatus } from '../../core/tasks/public-texts.ts';
import type { BadgeState } from '../../ui/index.ts';

/** What a card says about its task. */
interface TaskCardState {
  completed: boolean;
  cancelled: boolean;
  failed: boolean;
  /** The service has it, and the connection to it is being found again. */
  awaitingRecovery: boolean;
  /** The service hasn't taken it yet. */
  notAccepted: boolean;
  /** Nothing goes on until the seller does something. */
  needsSeller: boolean;
  statusText: string;
  /** '' unless failed. */
  failureText: string;
  badge: BadgeState;
}

/** Statuses at which a task stands until its page is told to go on. */
export const waitsForSeller = new Set(['等待继续生成', '价格已更新']);

export function taskCardState(task: StoredGenerationTask): TaskCardState {
  const { status = '', page, message } = task;
  const completed = isTaskDone(status);
  // The seller's own wish is no failure.
  const cancelled = isAt(task, 'cancelled') && !mayHaveLeft(task);
  const awaitingRecovery = isAwaitingRecovery(task);
  const failed = isTaskFailed(status) && !cancelled && !awaitingRecovery;
  const statusText = publicStatusText(statusWord(task, awaitingRecovery));
  const isWaiting = waitsForSeller.has(statusText);
  return {
    completed,
    cancelled,
    failed,
    awaitingRecovery,
    notAccepted: !task.taskId && (task.generationRoute === 'v2' || page === 'outfit_batch'),
    needsSeller: isWaiting || isAt(task, 'unsaved'),
    statusText,
    failureText: failed ? (message ? safeUserMessage(message) : statusText) : '',
    badge: badgeOf({ cancelled, failed, isWaiting, completed }),
  };
}

/** Where the service has been found to have it, its card shows it at work again. */
const isAwaitingRecovery = (task: StoredGenerationTask) => isAt(task, 'lost') && task.status !== '正在恢复连接';

function statusWord(task: StoredGenerationTask, awaitingRecovery: boolean): string {
  const { status = '', page } = task;
  if (awaitingRecovery || (page === 'outfit_batch' && isAt(task, 'lost'))) return '正在恢复连接';
  if (isAt(task, 'made')) return '保存中';
  return makesFilms(task) ? publicTaskStatus(status) : publicImageTaskStatus(status);
}

function badgeOf(state: { cancelled: boolean; failed: boolean; isWaiting: boolean; completed: boolean }): BadgeState {
  if (state.cancelled) return 'cancelled';
  if (state.failed) return 'fail';
  if (state.isWaiting) return 'wait';
  return state.completed ? 'done' : 'run';
}

export function taskModelLabel(task: StoredGenerationTask): string {
  const { selectedClientModel: model, details } = task;
  if (makesFilms(task)) return details?.model ?? (model ? videoModelLabel(model) : '');
  return model ? imageModelDisplayName(model) : '';
}

/**
 * Sent, and nobody knows whether the service has taken it. With a task id it has, whatever the state says; what it hasn't seen
 * for long has ended.
 */
const isOpen = (task: StoredGenerationTask) =>
  !task.taskId && task.generationSubmissionState === 'unknown' && !isAt(task, 'failed');

/** Generating again costs points anew, so nothing of the first request may be open. */
export function mayRegenerate(task: StoredGenerationTask): boolean {
  const { generationTerminalReceipt: receipt } = task;
  return (
    (isAt(task, 'saved', 'partly') || task.status === '生成失败') &&
    (!receipt || receipt.terminal === true) &&
    !isOpen(task)
  );
}

/** Whether the record may go: never while the service works on it, or may have taken it. */
export function mayRemoveTask(task: StoredGenerationTask): boolean {
  const { status, taskId } = task;
  return isAt(task, 'saved', 'partly') || (!isOpen(task) && (!taskId || status === '生成失败'));
}
