import type { TaskStep } from '../core/tasks/older-requests/older-task-steps.ts';
import type { Ends, PressCounts } from '../core/tasks/older-requests/older-tasks.ts';

/** What a page says of a press on the older road, while its pictures come and once they are there. */
export interface OrderWords {
  starting: string;
  /** Where the page doesn't say what the record of the picture says. */
  steps?: Partial<Record<TaskStep, string>>;
  /** `taskId` once the service has named one. */
  accepted: (count: number, taskId?: string) => string;
  /** The next press may come. */
  allAnswered?: string;
  made: (count: number) => string;
  done: (taskId: string) => string;
  /** Stands before the reason why a picture could not be saved. */
  unsaved?: string;
}

export function progressText(words: OrderWords, counts: PressCounts, total: number): string {
  const { accepted, answered, made, step } = counts;
  const ofStep = step && (words.steps?.[step.name] ?? step.record.message);
  const isAnswered = answered === total;
  if (accepted === 0) return ofStep || words.starting;
  // While some are still leaving, what one of them does is no news.
  if (isAnswered && step?.name === 'saving' && ofStep) return ofStep;
  if (isAnswered && made > 0) return words.made(made);
  return (isAnswered && words.allAnswered) || words.accepted(accepted, step?.record.taskId);
}

export function endText(words: OrderWords, ends: Ends, taskId = ''): string {
  const { saved, open, failed, isUnsaved } = ends;
  const reason = isUnsaved ? `${words.unsaved ?? '图片已生成，未能保存'}：${ends.reason}` : ends.reason;
  if (saved + open === 0) return reason;
  if (open + failed === 0) return words.done(taskId);
  const parts = [
    saved > 0 && `已自动保存 ${saved} 张`,
    open > 0 && `${open} 张处理中，结果会自动更新`,
    failed > 0 && `失败 ${failed} 张：${reason}`,
  ];
  return parts.filter(Boolean).join('，');
}
