import { publicText } from '../../core/api/error-texts/customer-message.ts';
import type { StoredGenerationTask } from '../../core/base/stored-generation-task.ts';
import { isAt } from '../../core/base/task-states.ts';
import { parkedTaskAction } from '../../core/base/task-status.ts';
import { gpt25FixedPoints } from '../../core/contracts/generation-v2/quote.ts';
import { estimatedPointsForPage } from '../../core/tasks/cost-labels.ts';
import { isUnsent } from '../../core/tasks/image-requests/pending-request.ts';
import type { ImageWorkflowView } from '../../core/tasks/image-requests/workflow-run.ts';
import { formatExactPoints } from '../../core/tasks/points.ts';
import type { BadgeState, Tone } from '../../ui/index.ts';
import type { DesignerState, SetPageStatus } from './designer-state.ts';
import type { SetChoices } from './set-choices.ts';
import { countSlots, pageStatusOf } from './set-progress.ts';

const words: Readonly<Record<SetPageStatus, { label: string; badge: BadgeState; tone?: Tone }>> = {
  idle: { label: '待提交', badge: 'none' },
  submitting: { label: '提交中', badge: 'run' },
  analyzing: { label: '分析中', badge: 'run' },
  analysis_failed: { label: '分析失败', badge: 'fail', tone: 'danger' },
  analysis_success: { label: '分析成功', badge: 'done' },
  generating: { label: '生成中', badge: 'run' },
  partial_success: { label: '部分成功', badge: 'fail', tone: 'danger' },
  generation_failed: { label: '生成失败', badge: 'fail', tone: 'danger' },
  save_failed: { label: '保存失败', badge: 'fail', tone: 'danger' },
  all_success: { label: '成功', badge: 'done', tone: 'success' },
};

/** The state of the work in a word, with the number of images that are there while some are missing. */
export function setStatusLabel(state: DesignerState): { badge: BadgeState; label: string } {
  const slotCount = Object.keys(state.slots).length;
  const { done, ...slots } = countSlots(state.slots);
  // The last images are there before their files are.
  const isMoving = slots.isMoving || state.status === 'generating';
  const isAboutSet = !['submitting', 'analyzing', 'analysis_failed', 'analysis_success'].includes(state.status);
  const isPartial = isAboutSet && done > 0 && done < slotCount;
  // One of them couldn't be made anew.
  const isWhole = state.status === 'generation_failed' && done > 0;
  const standing = isPartial ? 'partial_success' : isWhole ? 'all_success' : state.status;
  const status = isMoving && isAboutSet ? 'generating' : standing;
  const { label, badge } = words[status];
  const isCounted = status === 'generating' || status === 'partial_success';
  return { badge, label: isCounted ? `${label} ${done}/${state.spec?.count ?? slotCount}` : label };
}

/** The state of a record among earlier ones. */
export function recordStatusLabel(
  task: StoredGenerationTask,
  status = pageStatusOf(task),
): { badge: BadgeState; label: string } {
  if (status !== 'idle') return words[status];
  const isCancelled = isAt(task, 'cancelled');
  return { badge: isCancelled ? 'cancelled' : 'wait', label: isCancelled ? '已取消' : (task.status ?? '') };
}

/** The seller may stop waiting for the answer. */
export const isWaiting = ({ pending }: DesignerState): boolean => parkedTaskAction(pending) === 'cancel_wait';

/** Nothing where the head of the page says the same, unless something can be done about it. */
export function workMessage(state: DesignerState): string {
  const isSaid = state.message === setStatusLabel(state).label && !isWaiting(state);
  return isSaid ? '' : publicText(state.message);
}

export const toneOf = ({ status }: DesignerState): Tone | undefined => words[status].tone;

/** The shown work goes on. */
export const isAtWork = ({ status }: DesignerState): boolean => words[status].badge === 'run';

/** What a workflow says beside the page. Of requests that go their way the page speaks itself. */
export function workflowMessage({ message, hasFailed, about, pending, busy }: ImageWorkflowView): string {
  const isAboutUnsent = pending.some((request) => isUnsent(request) && about.includes(request.id)) && !busy;
  return (hasFailed && about.length === 0) || isAboutUnsent ? publicText(message) : '';
}

/** What the service will take for so many images, as far as the page can tell. */
export function estimatedPoints(
  { model, resolution }: Pick<SetChoices, 'model' | 'resolution'>,
  count: number,
): string {
  if (model === 'image_gpt_2_5') return formatExactPoints(gpt25FixedPoints(count));
  const price = Number(estimatedPointsForPage('poster', undefined, undefined, resolution, model));
  return formatExactPoints((price * count).toFixed(2));
}
