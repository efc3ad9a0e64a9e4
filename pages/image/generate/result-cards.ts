import { messageForSeller } from '../../core/api/error-texts/message-for-seller.ts';
import { TaskQueryRecoveryError } from '../../core/base/request-errors.ts';
import type { StoredGenerationTask } from '../../core/base/stored-generation-task.ts';
import { isAt, keptFailure } from '../../core/base/task-states.ts';
import { givesPartialResults, staysOnOneCard } from '../../core/contracts/image-models/catalogue.ts';
import { pointsOfReply } from '../../core/tasks/older-requests/older-replies.ts';
import { latestImages } from '../../core/tasks/saving/latest-images.ts';
import { cameOfOrder, endOfSaving, missingText } from '../../core/tasks/saving/part-of-order.ts';
import { mostOrderedPictures, requestReferences } from '../../core/tasks/saving/reply-images.ts';
import { pressedSave, type SavePress } from '../../core/tasks/saving/save-press.ts';
import { reasonOfFailure, type SaveOutcome, saveOutcomeMessage } from '../../core/tasks/saving/save-results.ts';
import { saveTaskResults } from '../../core/tasks/saving/save-task-results.ts';
import { hasComeSince, whilePressed } from '../../core/tasks/saving/saving-turns.ts';
import { pageTasks } from '../../core/tasks/store/page-tasks.ts';
import { isUnsaved } from '../../core/tasks/store/task-records.ts';
import { type PageWorkBase, pageId } from './page-work-base.ts';
import { resultImageUrls } from './result-addresses.ts';
import { perImagePoints, tasksOfImages } from './split-into-tasks.ts';

/** The pictures have come with a reply, or the seller has asked for them. */
type Saving = { reply: unknown; press?: undefined } | { press: SavePress; reply?: undefined };

type SplitOutcome = Pick<SaveOutcome, 'previewImages' | 'savedPaths' | 'failureMessage' | 'isUnfetched'>;

/** What the page does with results beyond saving them: its words, and a card for each image. */
export function createResultCards(work: PageWorkBase) {
  const { tasks, view } = work;
  const savingIds = () => view.getState().savingIds;

  /** The last reply of a request of the older road. */
  async function saveReply(task: StoredGenerationTask, reply: unknown): Promise<void> {
    const images = imagesOfTask(task, reply);
    if (images.length === 0) throw new TaskQueryRecoveryError(task.taskId ?? '', '结果同步中');
    await saveImageResults({ ...task, generationOriginalResultImages: images }, images, { reply });
  }

  /** Never fails: the results stay with their task, and can be saved again. */
  async function saveImageResults(
    task: StoredGenerationTask,
    images: readonly string[],
    saving: Saving,
  ): Promise<void> {
    const { id } = task;
    if (!work.isWanted() || savingIds().includes(id)) return;
    view.setState({ savingIds: [...savingIds(), id] });
    try {
      await save(task, images, saving);
    } catch (error) {
      if (work.isWanted()) noteFailure(task, images, messageForSeller(error, '本地保存失败，请重新保存'));
    } finally {
      view.setState({ savingIds: savingIds().filter((saving) => saving !== id) });
      // The seller may have saved it from its card meanwhile.
      splitFoundTasks();
    }
  }

  async function save(task: StoredGenerationTask, images: readonly string[], { reply, press }: Saving): Promise<void> {
    const { id } = task;
    const before = press && work.storedTask(id);
    /** A copy takes nothing from a picture that is there, also when it can't be made. */
    const isCopy = isAt(before ?? {}, 'saved', 'partly');
    const outputDir = task.outputDir || work.outputDir();
    const counted = withMissing(task, images.length);
    const missing = missingText(counted);
    const keptStatus = missing ? '' : keptFailure(task);
    const saving = {
      status: keptStatus || '保存中',
      progress: 95,
      resultImages: [...images],
      outputDir,
      ...(missing && { details: counted.details }),
      message: `已显示 ${images.length} 张图片，正在并行保存`,
    } satisfies Partial<StoredGenerationTask>;
    work.keepPreviews(id, images, work.account.accountScope);
    if (!isCopy) tasks.patchGenerationTask(id, saving);
    work.showMessageFor(id, saving.message);

    const chargedPoints = pointsOfReply(reply).chargedPoints || task.chargedPoints;
    const outcome = await saveTaskResults({ ...task, outputDir }, reply, {
      press,
      sources: [press ? async () => images : latestImages(work.apiClient, task, reply, work.clock, imagesOfTask)],
      // What isn't there yet may be fetched by others just now: the same names keep it from lying there twice.
      ...(isCopy && { copy: { baseName: `${work.businessMode}_${pageId}` } }),
      describe(saved): Partial<StoredGenerationTask> {
        if (isCopy && saved.savedCount === 0) return { ...before };
        const message = saveOutcomeMessage(saved, '张图片');
        const end = saved.complete ? endOfSaving(counted, message) : { status: '保存部分失败' as const, message };
        return { chargedPoints, ...end, ...(keptStatus && { status: keptStatus }) };
      },
      note: (fields) => void tasks.patchGenerationTask(id, fields),
      isWanted: work.isWanted,
      tasks,
      save: work.save,
      keepPreviews: work.keepPreviews,
    });
    if (!outcome) return;
    const { complete, failureMessage, previewImages } = outcome;
    const isOneCard = previewImages.length <= 1 || staysOnOneCard(task.selectedClientModel);
    if (!isOneCard) splitIntoImageTasks({ ...counted, outputDir: outcome.outputDir, chargedPoints }, outcome);
    const doneText = isOneCard ? '本地处理完成，已自动保存到输出目录' : missing || '本地处理完成，已拆分为独立图片任务';
    work.showMessageFor(
      isOneCard ? id : `${id}-1`,
      complete ? doneText : failureMessage || '本地保存部分失败',
      !complete,
    );
  }

  /** What was saved without the page, as after a restart, gets its cards as soon as the page sees it, or says what is missing. */
  function splitFoundTasks(): void {
    if (!work.isWanted()) return;
    for (const task of pageTasks(pageId, work.businessMode, tasks.loadGenerationTasks())) {
      const { id, resultIndex, resultImages: images = [] } = task;
      // The history reads back what it has written of a set of the newer road.
      const isFound = isAt(task, 'saved', 'partly') && resultIndex === undefined && task.generationRoute !== 'v2';
      if (!isFound || images.length === 0 || savingIds().includes(id)) continue;
      const counted = withMissing(task, images.length);
      if (images.length > 1 && !staysOnOneCard(task.selectedClientModel)) {
        const outcome = { previewImages: images, savedPaths: [...images], failureMessage: '' };
        splitIntoImageTasks(counted, outcome);
      } else if (isAt(task, 'saved') && missingText(counted)) {
        tasks.patchGenerationTask(id, { details: counted.details, ...endOfSaving(counted, '') });
      }
    }
  }

  function splitIntoImageTasks(
    task: StoredGenerationTask,
    { previewImages: images, savedPaths, failureMessage, isUnfetched }: SplitOutcome,
  ): void {
    const pointsEach = perImagePoints(task.chargedPoints, images.length);
    const reason = reasonOfFailure(failureMessage);
    const records = tasksOfImages(task, { images, savedPaths, pointsEach, reason, isUnfetched });
    for (const { id, resultImages = [] } of records) {
      work.keepPreviews(id, resultImages, work.account.accountScope);
    }
    work.putFirst(records, (id) => id === task.id || id.startsWith(`${task.id}-`));
  }

  function noteFailure(task: StoredGenerationTask, images: readonly string[], text: string): void {
    const status = (!missingText(withMissing(task, images.length)) && keptFailure(task)) || '保存失败';
    tasks.patchGenerationTask(task.id, { status, progress: 100, resultImages: [...images], message: text });
    work.showMessageFor(task.id, text, true);
  }

  /**
   * The seller asks for the files: of all images of the submission that aren't saved yet, else of those that the page
   * shows. Gives the ids of their tasks.
   */
  async function saveCurrent(): Promise<string[]> {
    const { current } = view.getState();
    const unsaved = current ? work.unsavedOfSubmission(current.id) : [];
    const wanted = (unsaved.length > 0 ? unsaved : [current ?? []].flat()).filter((task) => task.resultImages?.length);
    if (wanted.length === 0) work.show('暂无可保存图片');
    const idle = wanted.filter(({ id }) => !savingIds().includes(id));
    const press = pressedSave(work.apiClient);
    const save = async (pressed: StoredGenerationTask) => {
      const { id, resultImages = [] } = pressed;
      const task = work.storedTask(id);
      if (!task || hasComeSince(pressed, task)) return;
      // The page may show the folder of the next product by now. Only a copy comes there.
      const outputDir = isUnsaved(task) ? task.outputDir : work.outputDir();
      await saveImageResults({ ...task, outputDir }, resultImages, { press });
    };
    await Promise.all(idle.map((task) => whilePressed(task.taskId ?? '', () => save(task))));
    return idle.map(({ id }) => id);
  }

  return { saveReply, saveCurrent, splitFoundTasks };
}

/** A request for one image stands for that one alone. */
function imagesOfTask(task: StoredGenerationTask, reply: unknown): string[] {
  const results = resultImageUrls(reply, requestReferences(task));
  return results.slice(0, task.resultIndex === undefined ? mostOrderedPictures : 1);
}

export type ResultCards = ReturnType<typeof createResultCards>;

/** Notes in the record that not all images came. Only with some models does a generation that has failed count as partial, too. */
function withMissing(task: StoredGenerationTask, images: number): StoredGenerationTask {
  const { selectedClientModel, outputCount, details } = task;
  // Of an order that has a record for each image, each knows it already.
  if (missingText(task)) return task;
  const isFewer = Number(outputCount) > images;
  const isPartial = givesPartialResults(selectedClientModel)
    ? isFewer || isAt(task, 'failed', 'partly')
    : isFewer && !isAt(task, 'failed');
  return isPartial ? { ...task, details: { ...details, [cameOfOrder]: `${images}/${outputCount}` } } : task;
}
