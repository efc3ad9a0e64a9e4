/*
 * Saves the images of a task into the seller's folder and keeps the task's record, the page's
 * message and the previews in step with it. Results that arrive and the seller's own wish to save
 * both go through the same saving, which marks the task's id in the view so that it isn't saved
 * twice at once. The record gets the images before the files are written, so a failed saving can
 * be repeated. Several images are then split into a card each, unless the model keeps them on one.
 */
import { errorMessage } from '../../core/base/error-message.ts';
import type { StoredGenerationTask } from '../../core/base/stored-generation-task.ts';
import { givesPartialResults } from '../../core/contracts/image-models/catalogue.ts';
import { whileClaimed } from '../../core/tasks/image-requests/follow-up.ts';
import { pointsOfReply } from '../../core/tasks/older-request-run.ts';
import { type SaveOutcome, saveOutcomeMessage } from '../../core/tasks/saving/save-results.ts';
import { saveTaskResults } from '../../core/tasks/saving/save-task-results.ts';
import { type ImageWorkBase, pageId } from './image-work-base.ts';
import { modelIdForComposerFamily } from './model-choices.ts';
import { type ImageSource, keptFailure, perImagePoints, tasksOfImages } from './split-into-tasks.ts';

/**
 * What a caller hands over for one task. The images are given apart from the reply, which may be
 * absent.
 */
interface ResultsToKeep {
  images: readonly string[];
  /** The page's id of the task. */
  id: string;
  /** The service's id. */
  taskId: string | undefined;
  /**
   * Left out when the seller asks for the files; the saving then makes a new copy.
   */
  reply?: unknown;
  chargedPoints?: string;
  sources?: readonly ImageSource[];
}

/**
 * What the saving has worked out before the split, so that the cards get the same folder, words
 * and points as the task.
 */
interface SavedResults {
  sources: readonly ImageSource[];
  outputDir: string;
  /** '' when all images came. */
  partialText: string;
  /**
   * '' when neither the reply nor the caller names points; the split then takes those of the task.
   */
  charged: string;
}

/** Brings results into the seller's folder and tells their task how it went. */
export function createResultSaver(work: ImageWorkBase) {
  const { tasks, view } = work;
  const savingIds = () => view.getState().savingIds;

  /** Never fails: the results stay with their task, and can be saved again. */
  async function saveImageResults(results: ResultsToKeep): Promise<void> {
    const { images, id } = results;
    const task = work.storedTask(id);
    // These returns come before the id is marked, so a refused second call can't remove the mark
    // of the saving under way.
    if (images.length === 0 || !work.isWanted() || savingIds().includes(id) || !task) return;
    // Set before anything is awaited, so a second call for the same task already finds it.
    view.setState({ savingIds: [...savingIds(), id] });
    try {
      await save(task, results);
    } catch (error) {
      if (work.isWanted()) noteFailure(task, images, errorMessage(error, '本地保存失败，请重新保存'));
    } finally {
      // Reads the list anew and takes out only its own id, as other tasks may have been added
      // meanwhile.
      view.setState({ savingIds: savingIds().filter((saving) => saving !== id) });
    }
  }

  async function save(task: StoredGenerationTask, results: ResultsToKeep): Promise<void> {
    const { images, id, reply, chargedPoints = '', sources = [] } = results;
    // A single image from a single source belongs to that source's request. Otherwise the id of
    // the whole result counts, and an empty one becomes undefined.
    const taskId = (images.length === 1 && sources.length === 1 && sources[0]?.taskId) || results.taskId || undefined;
    // The folder noted in the task goes first, so choosing another one for the next product
    // doesn't move these files.
    const outputDir = task.outputDir || work.outputDir();
    const partialText = partialTextOf(task, images.length);
    // A failure that the task already has stays its status, unless the words about a partial
    // result take its place.
    const keptStatus = partialText ? '' : keptFailure(task.status);
    work.keepPreviews(id, images, work.account.accountScope);
    const savingText = `已显示 ${images.length} 张图片，正在并行保存`;
    tasks.patchGenerationTask(id, {
      taskId,
      status: keptStatus || '保存中',
      progress: 95,
      resultImages: [...images],
      outputDir,
      message: savingText,
    });
    work.showFor(id, savingText);

    // Points in the reply go before those the caller knew.
    const charged = pointsOfReply(reply).chargedPoints || chargedPoints;
    const [source] = sources;
    const outcome = await saveTaskResults({ ...task, taskId, outputDir }, reply, {
      images: [...images],
      // Without a reply the seller has asked, and gets a new copy.
      copy: reply === undefined ? { baseName: `${work.businessMode}_${pageId}` } : undefined,
      // With three of four images and all three saved, the status is 部分完成 and the message 部分成功：成功
      // 3/4 张，已自动保存. If a file is missing, the message tells of the saving instead.
      describe: (saved) => ({
        status: keptStatus || stateOf(saved, partialText),
        ...(source && { resultIndex: source.resultIndex }),
        ...(charged && { chargedPoints: charged }),
        message: saved.complete && partialText ? `${partialText}，已自动保存` : saveOutcomeMessage(saved, '张图片'),
      }),
      note: (fields) => void tasks.patchGenerationTask(id, fields),
      isWanted: work.isWanted,
      save: work.save,
      keepPreviews: work.keepPreviews,
    });
    // Without an outcome neither cards nor a closing message follow.
    if (!outcome) return;
    const isOneCard = outcome.previewImages.length <= 1 || task.selectedClientModel === oneCardModel;
    if (!isOneCard) {
      splitIntoImageTasks({ ...task, taskId }, outcome, { sources, outputDir, partialText, charged });
      return;
    }
    const text = outcome.complete ? '本地处理完成，已自动保存到输出目录' : outcome.failureMessage || '本地保存部分失败';
    work.showFor(id, text, !outcome.complete);
  }

  function splitIntoImageTasks(
    task: StoredGenerationTask,
    { previewImages: images, savedPaths, complete, failureMessage }: SaveOutcome,
    { sources, outputDir, partialText, charged }: SavedResults,
  ): void {
    const savedText = partialText ? `${partialText}，已自动保存` : '生成完成，已自动保存';
    const message = complete ? savedText : failureMessage || '生成完成，部分保存失败';
    // The points of the whole order are divided among the images that are there.
    const pointsEach = perImagePoints(charged || task.chargedPoints, images.length);
    const isPartial = partialText !== '';
    const split = { sources, outputDir, images, savedPaths, message, isPartial, pointsEach };
    const records = tasksOfImages(task, split);
    for (const { id, resultImages = [] } of records) {
      work.keepPreviews(id, resultImages, work.account.accountScope);
    }
    // Picks the task itself and its own cards. The hyphen matters: a1 matches a1-2, but not a10.
    work.putFirst(records, (id) => id === task.id || id.startsWith(`${task.id}-`));
    const doneText = partialText || '本地处理完成，已拆分为独立图片任务';
    work.showFor(`${task.id}-1`, complete ? doneText : failureMessage || '本地保存部分失败', !complete);
  }

  function noteFailure(task: StoredGenerationTask, images: readonly string[], text: string): void {
    // A failure kept from before outlasts the failed saving, except with a partial result. The
    // images stay in the record for another try.
    const status = (!partialTextOf(task, images.length) && keptFailure(task.status)) || '保存失败';
    tasks.patchGenerationTask(task.id, { status, progress: 100, resultImages: [...images], message: text });
    work.showFor(task.id, text, true);
  }

  /** The seller asks for the files of the task that the page shows. */
  async function saveCurrent(): Promise<void> {
    const { current, savingIds: saving } = view.getState();
    const images = (current?.resultImages ?? []).filter(Boolean);
    if (!current || images.length === 0) {
      work.show('暂无可保存图片');
      return;
    }
    if (saving.includes(current.id)) return;
    const { id, taskId = '', chargedPoints, resultIndex } = current;
    // A task with a result index stands for one image, so its own id and index are handed on and
    // kept.
    const sources = resultIndex === undefined ? [] : [{ taskId, resultIndex }];
    const results = { images, id, taskId, chargedPoints: String(chargedPoints ?? ''), sources };
    // The saving runs under a claim on the service's id.
    await whileClaimed(taskId, () => saveImageResults(results));
  }

  return { saveImageResults, saveCurrent };
}

export type ResultSaver = ReturnType<typeof createResultSaver>;

/** This model's images stay together on one card. */
const oneCardModel = modelIdForComposerFamily('ombrix25');

/** '' when all images came. */
function partialTextOf(
  { selectedClientModel, status = '', outputCount }: StoredGenerationTask,
  images: number,
): string {
  // Only models that give partial results can be partial here. An absent output count becomes NaN,
  // which is never greater, so it alone doesn't make a result partial.
  const isPartial =
    givesPartialResults(selectedClientModel) &&
    (keptFailure(status) !== '' || status === '部分完成' || Number(outputCount) > images);
  return isPartial ? `部分成功：成功 ${images}/${outputCount} 张` : '';
}

/**
 * Missing files decide first: a partial result that wasn't saved completely also counts as 保存部分失败.
 */
function stateOf({ complete }: SaveOutcome, partialText: string): string {
  const savedStatus = partialText ? '部分完成' : '已完成';
  return complete ? savedStatus : '保存部分失败';
}
