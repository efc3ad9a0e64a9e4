/*
 * Brings tasks that make a whole set in one go to their end. A service reply is turned into slots
 * and results once in `resultsFor`, and two consumers use it: one shows progress on the page, the
 * other writes the outcome into the stored record and saves the images. The page is changed only
 * for the set it shows, while the record is written whether or not the set is on the page.
 */
import { isRecord } from '../../core/base/read-first.ts';
import type { StoredGenerationTask } from '../../core/base/stored-generation-task.ts';
import { hasEnded, type TaskStatus, wordOfStatus } from '../../core/base/task-states.ts';
import type { EcommerceSetPendingTask } from '../../core/contracts/ecommerce-set/pending-request.ts';
import type { DesignerBase } from './designer-base.ts';
import { resultsOf, setImageResults } from './image-results.ts';
import type { SetPromptItem } from './image-types.ts';
import type { SetSaver } from './save-set.ts';
import { endsTask, firstTextInLayers, replyStatus } from './service-replies.ts';
import { setDesignerErrorText } from './set-errors.ts';

/** Items of stored records are read as they come. */
export const isPromptItem = (item: unknown): item is SetPromptItem =>
  isRecord(item) && Number.isSafeInteger(item.index);

/** Tasks that make a whole set at once. Nothing starts them any more; those of earlier versions are brought to their end. */
export function createWholeSetTasks(base: DesignerBase, { autoSaveSetRecord }: SetSaver) {
  // A page with no current set takes any such task; otherwise the ids must match.
  const isShown = ({ localTaskId }: EcommerceSetPendingTask) =>
    base.state().currentSetId === '' || base.state().currentSetId === localTaskId;

  function resultsFor({ items, taskId }: EcommerceSetPendingTask, reply: unknown) {
    // Stored items without a safe integer `index` are dropped. If none are left, the rows on the
    // page stand in, and `count` follows whichever list was used.
    const own = items.filter(isPromptItem);
    const rows = own.length > 0 ? own : base.state().rows;
    const slots = setImageResults(reply, rows, taskId);
    const results = resultsOf(slots);
    const hasFailures = Object.values(slots).some(({ status }) => status === 'failed');
    return { own, count: rows.length, slots, results, hasFailures };
  }

  /** Shows how far the set is. */
  function applyWholeSetReply(record: EcommerceSetPendingTask, reply: unknown): void {
    if (!isShown(record)) return;
    const { own, count, slots, results, hasFailures } = resultsFor(record, reply);
    const { mode, imageCount, outputRatio: ratio, selectedModel: model, resolution, format, analysisId = '' } = record;
    const choices = { mode, count: imageCount, ratio, model, resolution, format };
    const spec = { resolution, count: imageCount, mode, format };
    // An image that is made anew belongs to it.
    const shownGroup = record.localTaskId ?? '';
    // Rows are replaced only if the record brought its own; spreading `false` adds nothing, so the
    // page keeps what it has.
    base.set({ ...choices, ...(own.length > 0 && { rows: own }), analysisId, shownGroup, slots, spec });
    // While the task runs, any number of images reads as progress: two results for three rows give
    // 2/3. The outcomes below are weighed only after the task has ended.
    if (!endsTask(reply)) base.showStatus('generating', `生成中，已完成 ${results.length}/${count} 张`);
    else if (results.length > 0 && hasFailures) {
      base.showStatus('partial_success', '部分图片生成失败，已成功的图片可正常保存');
    } else if (results.length > 0 && results.length === count) base.showStatus('all_success', '全部生成成功');
    else base.showStatus('generation_failed', setDesignerErrorText(reply, 'generation'));
  }

  /** Takes the end of a task down in its record, and saves the images once. */
  async function applyWholeSetReplyToRecord(record: EcommerceSetPendingTask, reply: unknown): Promise<void> {
    // Without a stored record there is nothing to write to, and no images are saved either.
    const task = record.localTaskId ? base.storedTask(record.localTaskId) : undefined;
    if (!task) return;
    const { count, results, hasFailures } = resultsFor(record, reply);
    // With three rows, three results and no failed slot make it whole; two results make it
    // partial, and none make it failed.
    const isWhole = results.length > 0 && results.length === count && !hasFailures;
    const outcome: TaskStatus = isWhole ? '已完成' : results.length > 0 ? '部分成功' : '失败';
    // Either word means that an earlier attempt to save came to an end. Anything else, such as a
    // save that broke off midway, counts as not saved and is tried again.
    const wasSaved = ['成功', '失败'].includes(task.details?.自动保存 ?? '');
    const sources = results.map(({ source }) => source);
    const points = firstTextInLayers(reply, ['charged_points', 'chargedPoints']);
    const partialText = results.length > 0 ? '部分图片生成失败' : setDesignerErrorText(reply, 'generation');
    // Image numbers start at 1 but are stored from 0, so images 1 and 3 become [0, 2]. If the
    // record was saved before, its status, images and message stay as they are.
    const changes = {
      taskId: record.taskId,
      progress: 100,
      generationOriginalResultImages: sources,
      generationResultIndexes: results.map(({ index }) => index - 1),
      ...(points && { chargedPoints: points }),
      outputDir: record.outputDir || task.outputDir,
      details: { ...task.details, 生成状态: outcome },
      ...(!wasSaved && { status: outcome, resultImages: sources, message: isWhole ? '全部生成成功' : partialText }),
    };
    // The outcome is stored before the save begins, so it doesn't depend on how the save goes.
    // `task` was read before this patch, which is why the changes are merged in again for the
    // save.
    base.tasks.patchGenerationTask(task.id, changes);
    if (!wasSaved) await autoSaveSetRecord({ ...task, ...changes }, sources, { status: outcome });
  }

  return {
    isShown,
    applyWholeSetReply,
    applyWholeSetReplyToRecord,

    /** The record in the list of tasks, while the page waits. */
    note({ localTaskId, taskId }: EcommerceSetPendingTask, changes: Partial<StoredGenerationTask>): void {
      // `changes` comes last and wins over the task id; an empty id is left out so that it can't
      // overwrite a stored one.
      if (localTaskId) base.tasks.patchGenerationTask(localTaskId, { ...(taskId && { taskId }), ...changes });
    },

    progressOf: (reply: unknown) => ({
      status: wordOfStatus(replyStatus(reply)),
      progress: 65,
      message: '整套任务查询中',
    }),

    /** Its record leads to the images, or says that there are none. */
    isSettled({ localTaskId = '' }: EcommerceSetPendingTask): boolean {
      // A record that is gone is not settled. One that has images is, even if its status hasn't
      // reached an end.
      const task = base.storedTask(localTaskId);
      return task !== undefined && (hasEnded(task) || (task.resultImages ?? []).length > 0);
    },
  };
}

export type WholeSetTasks = ReturnType<typeof createWholeSetTasks>;
