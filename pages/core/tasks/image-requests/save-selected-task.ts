/*
 * A press saves the selected task by one of two routes, chosen inside the `whilePressed` callback.
 * A request still in the ledger goes through the coordinator's recovery, and the events that come
 * back are handed to the follow-up. One that has left is saved from the images its own task holds,
 * without asking for the reply again. On that second route `describe` leaves the outcome in two
 * variables, from which `note` builds the record for `keep`.
 */
import { Refusal } from '../../base/refusal.ts';
import type { StoredGenerationTask } from '../../base/stored-generation-task.ts';
import { record } from '../../contracts/record.ts';
import { refuseUnless } from '../../contracts/refuse-unless.ts';
import type { SavePress } from '../saving/save-press.ts';
import { saveOutcomeMessage } from '../saving/save-results.ts';
import { saveTaskResults } from '../saving/save-task-results.ts';
import { isBeingSaved, saveNow, whilePressed } from '../saving/saving-turns.ts';
import type { TaskList } from '../saving/taken-files.ts';
import type { ResultImages } from '../slicing/result-images.ts';
import { isUnsaved } from '../store/task-records.ts';
import type { ImageRequestCoordinator } from './coordinator.ts';
import type { FollowUp } from './follow-up.ts';
import type { PendingImageRequest } from './pending-request.ts';
import { sameText } from './request-steps.ts';
import type { ResultSaver } from './save-terminal-result.ts';
import type { WorkflowRun } from './workflow-run.ts';

/** Saves the pictures of the task that the seller has selected, whether its request is still in the ledger or not. */
export function createSelectedTaskSaver(
  run: WorkflowRun,
  saver: ResultSaver,
  followUp: FollowUp,
  coordinator: () => ImageRequestCoordinator,
) {
  async function saveSelectedTask(press: SavePress): Promise<void> {
    const task = run.selected();
    if (!task) throw new Refusal('请先选择需要保存的任务');
    const { id, taskId = '' } = task;
    saveNow(taskId);
    // A recovery that is under way without a save of this task ends the press with a message. Once
    // a save is running, the press goes on to `whilePressed` instead.
    if (followUp.isRecovering(id) && !isBeingSaved(taskId)) {
      run.tell('正在查询和保存原任务结果');
      return;
    }
    await whilePressed(taskId, async () => {
      run.assertCurrent();
      // Looked up only now, not when the press began, so the route follows the ledger as it stands
      // at this moment.
      const request = run.readLedger().find((pending) => pending.id === id);
      await (request
        ? savePending(request, task, press)
        : saveStoredTask(task, press, run, (saved) => {
            run.tasks.upsertGenerationTasks([saved]);
            saver.showTaskPreview(saved, saved.resultImages ?? []);
          }));
    });
  }

  /** `selected`: as the page shows it; its folder may be another one, and its task may not have been known yet. */
  async function savePending(
    request: PendingImageRequest,
    selected: StoredGenerationTask,
    press: SavePress,
  ): Promise<void> {
    const { outputDir = '', taskId } = selected;
    // `recover` is given nothing but the id, so the folder has to be in the ledger before it
    // starts. A blank folder never replaces the recorded one.
    if (outputDir.trim() && outputDir !== request.outputDir) run.record({ ...request, outputDir });
    const events = await coordinator().recover([request.id]);
    const handling = { coordinator: coordinator(), holdsClaim: Boolean(taskId), press };
    await followUp.handleImageRequestEvents(events, handling);
  }

  return saveSelectedTask;
}

/** The request has left its ledger; what the task holds is saved once more. `keep` gets the task as it is then. */
export async function saveStoredTask(
  task: StoredGenerationTask,
  press: SavePress,
  run: Pick<WorkflowRun, 'isCurrent' | 'assertCurrent' | 'save' | 'keepPreviews'> & {
    tasks: TaskList;
    tell: (message: string) => void;
  },
  keep: (saved: StoredGenerationTask) => void,
): Promise<void> {
  const { generationPreparedResultImages: prepared = [], resultImages = [], outputDir, details } = task;
  // Prepared images go before the plain results. The copy matters: `processingNotice` is set on
  // this array below, and must not end up on the task's own list.
  const images: ResultImages = [...(prepared.length > 0 ? prepared : resultImages)];
  refuseUnless(images.length > 0 && Boolean(outputDir), '当前任务缺少结果或保存目录');
  const shownCount = record(task.regenerateRequest?.payload.params)?.display_output_count;
  // With a `display_output_count` of 4 and 3 images the save is refused; without a number there,
  // one image or more will do.
  const isWhole = typeof shownCount !== 'number' || shownCount === images.length;
  refuseUnless(isWhole, '母图结果数量不完整，系统会继续查询原结果');
  if (details?.裁切提示) images.processingNotice = details.裁切提示;

  const { generationOriginalResultImages: originals = [] } = task;
  let isSaved = false;
  let isComplete = false;
  // Originals serve as a second source only where they match the images one to one. Four tiles cut
  // from 1 original fail this, as 1 is not 4.
  const areOthers = originals.length === images.length && !sameText(originals, images);
  await saveTaskResults(task, undefined, {
    // After the first save the images are the saved files, and those may have been deleted.
    sources: [images, ...(areOthers ? [originals] : [])].map((source) => async () => source),
    copy: { baseName: task.id },
    press,
    // One saved file is enough for `isSaved`, which lets new file fields into the record; the
    // status needs `isComplete`.
    describe(saved) {
      isSaved = saved.savedCount > 0;
      isComplete = saved.complete;
      return { progress: task.progress, message: saveOutcomeMessage(saved, '张图片') };
    },
    note({ message = '', isUnfetched, ...files }) {
      // Read afresh, so that changes made to the record during the save aren't overwritten with
      // the older `task`.
      const record = run.tasks.loadGenerationTasks().find(({ id }) => id === task.id) ?? task;
      const isPartial = record.generationTerminalReceipt?.partial_success === true;
      const status = isPartial ? '部分完成' : '已完成';
      // What lay there before stays where nothing new does.
      keep({
        ...record,
        ...(isSaved && files),
        ...(isComplete && isUnsaved(record) && { status }),
        message,
        isUnfetched,
      });
      run.tell(message);
    },
    isWanted: run.isCurrent,
    tasks: run.tasks,
    save: run.save,
    keepPreviews: run.keepPreviews,
  });
  run.assertCurrent();
}
