import type { StoredGenerationTask } from '../../base/stored-generation-task.ts';
import { isAt } from '../../base/task-states.ts';
import { mayHaveLeft } from '../image-requests/pending-request.ts';
import { folderOfParts } from './summed-up.ts';
import { isTaskRunning, isUnsaved } from './task-records.ts';

/**
 * Several clones of one press have a record that sums them up. It is told by theirs alone and written with them, so it also
 * ends when they come back after a crash, or late, whoever saves them.
 */

const summaryRole = 'split_summary';

export const summaryDetails = { taskRole: summaryRole, 计费展示: '见独立子任务' };

export const cloneDetails = (summaryId: string, index: number) => ({
  parentRequestId: summaryId,
  sourceIndex: String(index),
  taskRole: 'split_child',
});

type SummaryState = Pick<StoredGenerationTask, 'status' | 'progress' | 'message' | 'resultImages' | 'outputDir'>;

/**
 * What has changed about the summaries of a list. Of those that have ended only one that had failed may change: the service
 * has a clone after all, or the seller saves again what could not be saved. What he has closed says nothing about it.
 */
export function changedSummaries(tasks: readonly StoredGenerationTask[]): { id: string; state: SummaryState }[] {
  const summaries = tasks.filter((task) => task.details?.taskRole === summaryRole && !isAt(task, 'saved', 'partly'));
  return summaries.flatMap((summary) => {
    const clones = tasks
      .filter(({ details }) => details?.parentRequestId === summary.id)
      .sort((one, other) => placeOf(one) - placeOf(other));
    const state = summaryOf(clones);
    const isMade = isAt(state, 'saved', 'unsaved') && clones.length === Number(summary.outputCount);
    if (![summary, ...clones].some(isTaskRunning) && !isMade) return [];
    const fields = Object.keys(state) as (keyof SummaryState)[];
    const isNew = fields.some((field) => JSON.stringify(state[field]) !== JSON.stringify(summary[field]));
    return isNew ? [{ id: summary.id, state }] : [];
  });
}

const placeOf = ({ details }: StoredGenerationTask) => Number(details?.sourceIndex);

export function summaryOf(clones: readonly StoredGenerationTask[]): SummaryState {
  const count = clones.length;
  const saved = clones.filter(isSaved);
  const unsaved = clones.filter(isUnsaved);
  const running = clones.filter((clone) => !isSaved(clone) && !isAt(clone, 'unsaved', 'failed', 'cancelled'));
  const lost = running.filter((clone) => isAt(clone, 'lost'));
  const made = saved.length + unsaved.length;
  const resultImages = clones.flatMap((clone) => clone.resultImages ?? []);
  const pictures = resultImages.length > 0 ? { resultImages, ...folderOfParts(clones) } : {};

  if (running.length > lost.length) {
    const ended = clones.length - running.length + lost.length;
    const sent = clones.filter(({ taskId }) => taskId).length;
    const isLeaving = clones.some(mayHaveLeft);
    if (ended + sent === 0 && isLeaving) {
      return { status: '提交任务', progress: 40, message: `已上传 ${count + 1} 个文件` };
    }
    if (ended + sent === 0) return {};
    const progress = Math.min(Math.round(55 + (35 * ended) / count), 95);
    const message = ended > 0 ? `已处理 ${ended}/${count} 张` : `已提交 ${sent}/${count} 个复刻任务`;
    return { ...pictures, status: lost.length > 0 ? '等待恢复' : '生成中', progress, message };
  }
  if (lost.length > 0) {
    const message = made > 0 ? `已生成 ${made}/${count} 张，其他任务正在处理` : `${lost.length} 个任务正在恢复连接`;
    return { ...pictures, status: '等待恢复', progress: 95, message };
  }
  if (made === 0) return { status: '提交失败', progress: 100, message: firstFailure(clones) };
  if (saved.length === count) {
    return { ...pictures, status: '已完成', progress: 100, message: `已自动保存 ${count} 张图片` };
  }
  if (made === count) {
    const status = saved.length > 0 ? '保存部分失败' : '保存失败';
    return { ...pictures, status, progress: 100, message: unsaved[0]?.message };
  }
  return { ...pictures, status: '部分失败', progress: 100, message: `部分失败：已生成 ${made}/${count} 张` };
}

/** For a moment a clone is done and has no picture yet. */
const isSaved = (clone: StoredGenerationTask) =>
  isAt(clone, 'saved', 'partly') && (clone.resultImages ?? []).length > 0;

function firstFailure(clones: readonly StoredGenerationTask[]): string {
  const failed = clones.find((clone) => isAt(clone, 'failed', 'cancelled'));
  return failed?.message ? `图片 ${placeOf(failed) + 1}：${failed.message}` : '生成失败，请稍后重试';
}
