/*
 * Saves the results of a task in this computer's list once more and returns the line to show. A
 * task made of parts is split up, and each part comes back through the same entry function; v2
 * tasks go to their own modules. For the rest, the images already recorded are tried first and the
 * service is asked only if they don't suffice. After each wait the code checks that the account is
 * still current, and the list is read again where it may have changed meanwhile.
 */
import type { StoredGenerationTask } from '../../core/base/stored-generation-task.ts';
import { isAt, keptFailure } from '../../core/base/task-states.ts';
import { refuseUnless } from '../../core/contracts/refuse-unless.ts';
import { settleWithConcurrency } from '../../core/tasks/concurrency.ts';
import { restoreCompletedStoredTask } from '../../core/tasks/older-requests/restore-task.ts';
import { initialOutputDir } from '../../core/tasks/output-folders.ts';
import { endOfSaving } from '../../core/tasks/saving/part-of-order.ts';
import { ownResults } from '../../core/tasks/saving/reply-images.ts';
import { copyUnlessMissing } from '../../core/tasks/saving/result-files.ts';
import { saveOutcomeMessage } from '../../core/tasks/saving/save-results.ts';
import { saveTaskResults } from '../../core/tasks/saving/save-task-results.ts';
import { hasComeSince, whilePressed } from '../../core/tasks/saving/saving-turns.ts';
import { normalizeStoredTaskForRecovery } from '../../core/tasks/saving/stored-task-spec.ts';
import { folderOfParts, partsToSave } from '../../core/tasks/store/summed-up.ts';
import { isUnsaved } from '../../core/tasks/store/task-records.ts';
import { loadGenerationTasks, patchGenerationTask } from '../../core/tasks/store/task-store.ts';
import { queryStoredTask, taskQueryRouteFromRecord } from '../../core/tasks/task-route.ts';
import { inOrderOfCreation } from '../cards/use-stored-tasks.ts';
import { isUncut } from '../is-uncut.ts';
import { type HistoryWork, historyCopy, resavedText, storedTask } from './history-work.ts';
import { resaveHistoryRecord } from './resave-record.ts';
import { resaveHistoryV2Task } from './resave-v2-task.ts';
import { isV2ImageRequest } from './v2-request.ts';

const savedForOther = '账号已切换，请返回原账号查看保存结果';
/**
 * Upper limit for parts of one task that are saved side by side.
 */
const mostAtOnce = 3;

/** Saves the results of a task of this computer once more, without generating anything. Gives the line to show. */
export async function resaveHistoryTask(work: HistoryWork, task: StoredGenerationTask): Promise<string> {
  const { id, taskId, generationTerminalReceipt: receipt } = task;
  // Parts come before any question of route: the record of the whole only sums them up, and each
  // part may take a different way.
  const parts = partsToSave(task, loadGenerationTasks());
  if (parts.length > 0) return resaveParts(work, task, parts);
  if (isV2ImageRequest(task)) return resaveHistoryV2Task(work, task);
  // Not a v2 image request, but its receipt and route are v2: it is passed on in the shape of a
  // service item.
  if (taskId && receipt && taskQueryRouteFromRecord(taskId, task) === 'v2') {
    // resaveHistoryRecord works out id and route again from these fields alone, so task_id and
    // query_path have to go along.
    return resaveHistoryRecord(work, {
      task_id: taskId,
      query_path: task.generationQueryPath,
      client_request_id: id,
      model_id: receipt.model_id,
      output_count: receipt.output_count,
      workspace: task.workspace,
      business_mode: task.businessMode,
    });
  }

  const outputDir = task.outputDir || initialOutputDir(task.page ?? '', work.businessMode);
  // Results that were only found again are as the service made them: a collage has yet to be cut.
  const isAsMade = isAt(task, 'made') || isUncut(task, task.resultImages ?? []);
  // Undefined means that the service has to be asked, either because the known images are uncut or
  // because saving them wasn't enough.
  const message = isAsMade ? undefined : await saveKnownImages(work, task, outputDir);
  return message ?? saveFromService(work, task, outputDir);
}

async function resaveParts(
  work: HistoryWork,
  whole: StoredGenerationTask,
  parts: readonly StoredGenerationTask[],
): Promise<string> {
  // One part that fails doesn't stop the others; its error shows up as a status in `ends`.
  const ends = await settleWithConcurrency(parts, mostAtOnce, (before) =>
    whilePressed(before.taskId ?? '', async () => {
      // Read again, as the part may have changed or left the list while it waited for its turn. If
      // so, nothing is done here and the run still counts as fulfilled.
      const part = storedTask(before.id);
      // Whoever followed it until now may have saved it.
      if (part && !hasComeSince(before, part)) await resaveHistoryTask(work, part);
    }),
  );
  // Has to come before the list is read and patched, so that nothing is written for an account
  // that is no longer current.
  if (!work.isCurrent()) return savedForOther;
  const now = storedTask(whole.id) ?? whole;
  // The parts have been rewritten by their own saving, so the earlier `parts` are out of date.
  // Sorting them fixes the order of the images joined below.
  const saved = inOrderOfCreation(partsToSave(now, loadGenerationTasks()));
  // Both checks are needed. A part that saves only some of its files returns a text instead of
  // throwing and so is fulfilled; isUnsaved looks at what its record says.
  const isComplete = ends.every(({ status }) => status === 'fulfilled') && !saved.some(isUnsaved);
  const message = resavedText(isComplete);
  // After a partial failure the record of the whole stays as it was, and just the returned line
  // tells of it.
  if (isComplete) {
    // A condition that is false spreads nothing, so that field keeps its value. Two parts with 2
    // and 1 images give the whole a list of 3.
    patchGenerationTask(whole.id, {
      // Its page may not be open, which says more.
      ...(isUnsaved(now) && { status: '已完成', message }),
      ...folderOfParts(saved),
      ...(saved.length > 0 && { resultImages: saved.flatMap(({ resultImages = [] }) => resultImages) }),
    });
  }
  return message;
}

/** Undefined when there is nothing to save, or when some of it is gone and the service has to help. */
async function saveKnownImages(
  work: HistoryWork,
  task: StoredGenerationTask,
  outputDir: string,
): Promise<string | undefined> {
  const { businessMode, isCurrent } = work;
  const { id, taskId, page = '', resultImages = [] } = task;
  // Without recorded images the caller goes straight to the service.
  if (resultImages.length === 0) return undefined;
  const outcome = await saveTaskResults({ ...task, outputDir }, undefined, {
    press: work.press,
    images: resultImages,
    copy: copyUnlessMissing(task, historyCopy(businessMode, page, taskId || id)),
    describe(saved) {
      // A failure kept from before outlives a complete save: the status stays that failure, and
      // the message still tells how the saving went.
      const failure = keptFailure(task);
      const message = saveOutcomeMessage(saved);
      return saved.complete && !failure ? endOfSaving(task, message) : { status: failure || '保存失败', message };
    },
  });
  if (!outcome || !isCurrent()) return savedForOther;
  // The service is asked only if files are missing, the folder isn't the problem and there is a
  // task id to ask with. With one of four images gone and id t1 this gives undefined; without an
  // id the partial outcome is final.
  return outcome.complete || outcome.lacksFolder || !taskId ? saveOutcomeMessage(outcome) : undefined;
}

async function saveFromService(work: HistoryWork, stored: StoredGenerationTask, outputDir: string): Promise<string> {
  // Without a task id there is nothing to query, so the run ends here.
  refuseUnless(Boolean(stored.taskId), '这条历史记录没有可恢复的任务号');
  const task = normalizeStoredTaskForRecovery(stored);
  const { id, taskId, resultIndex } = task;
  const reply = await queryStoredTask(work.apiClient, task);
  if (!work.isCurrent()) return '账号已切换，请返回原账号重新保存';
  // Results in the reply that belong to another record of the same task don't count.
  refuseUnless(ownResults(task, reply).length > 0, '暂时无法获取生成结果，请稍后刷新记录再保存');
  // The same names as before: the images that were still there aren't saved a second time.
  const copy = copyUnlessMissing(task, historyCopy(work.businessMode, task.page ?? '', stored.taskId ?? id));
  // The folder chosen by the caller is passed in with the task, as the record itself may have
  // none.
  const isComplete = await restoreCompletedStoredTask({ ...task, outputDir }, reply, { copy, press: work.press });
  if (!work.isCurrent()) return savedForOther;
  // Keeps the id and result index that normalizing settled on. It comes after the account check,
  // so a switch during saving leaves the list alone here.
  patchGenerationTask(id, { taskId, resultIndex });
  return resavedText(isComplete);
}
