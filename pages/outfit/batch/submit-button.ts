import type { StoredGenerationTask } from '../../core/base/stored-generation-task.ts';
import { isUnsaved } from '../../core/tasks/store/task-records.ts';
import { type OutfitForm, totalOf } from './outfit-form.ts';
import { pairStates } from './pair-states.ts';

/**
 * What the main button says, and how many pictures a press pays for. Of a new allocation an earlier batch may be making some: a
 * press pays for the others only.
 */
export function submitButton(form: OutfitForm, pending: readonly StoredGenerationTask[], now: number) {
  const { newPairs, processingPairs } = pairStates(form, pending, now);
  const count = form.allocationDirty ? totalOf(form) : newPairs.length;
  const saving = pending
    .filter((task) => isUnsaved(task) && task.selectedClientModel === form.settings.model)
    .map(({ details }) => details?.outfitPairId);
  const areOnlyUnsaved = processingPairs.every(({ id }) => saving.includes(id));
  return { count, label: labelOf(form, count, processingPairs.length, areOnlyUnsaved) };
}

/** While nothing can be ordered, it says why. */
function labelOf(form: OutfitForm, count: number, processing: number, areOnlyUnsaved: boolean): string {
  if (count > 0) return `开始生成（${count} 张）`;
  if (form.allocationDirty) return '填写数量后开始生成';
  if (processing > 0) return areOnlyUnsaved ? '图片已生成，请重新保存' : '所选组合正在处理';
  if (form.pairs.length > 0) return allMade;
  return form.garments.length > 0 && form.models.length > 0 ? '填写数量后开始生成' : '添加衣服和模特';
}

export const allMade = '所选组合均已完成';
