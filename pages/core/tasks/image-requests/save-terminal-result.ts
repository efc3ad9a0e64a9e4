import type { Fields } from '../../base/read-first.ts';
import type { StoredGenerationTask } from '../../base/stored-generation-task.ts';
import { record } from '../../contracts/record.ts';
import { refuseUnless } from '../../contracts/refuse-unless.ts';
import { imagesOfReply } from '../saving/reply-images.ts';
import { isSavableImageList } from '../saving/savable-images.ts';
import type { SavePress } from '../saving/save-press.ts';
import { type SaveOutcome, saveOutcomeMessage } from '../saving/save-results.ts';
import { saveTaskResults } from '../saving/save-task-results.ts';
import { inSavingTurn } from '../saving/saving-turns.ts';
import type { ResultImages } from '../slicing/result-images.ts';
import { Unfetched } from '../unfetched.ts';
import type { ImageRequestCoordinator } from './coordinator.ts';
import type { PendingImageRequest } from './pending-request.ts';
import type { ImageRequestEvent } from './request-events.ts';
import { errorMessageOf } from './request-messages.ts';
import { earlierOutcome, savedResultFields } from './saved-results.ts';
import { isInTaskList } from './task-store-match.ts';
import { type TerminalOutputs, terminalOutputsOfReply } from './terminal-outputs.ts';
import type { WorkflowRun } from './workflow-run.ts';

/**
 * Brings finished requests to their end: the pictures into the seller's folder, the outcome into the list of tasks, and
 * only then the request out of its ledger. Whatever fails on the way is tried again later with the stored results.
 */
export function createResultSaver(run: WorkflowRun) {
  /** By request: the images as its page has prepared them, such as cut tiles. */
  const preparedImages = new Map<string, ResultImages>();
  const announcedCharges = new Set<string>();

  /** With `press` the seller asks for the files, so they are written even where they have been saved before. */
  async function saveTerminalResult(
    { task: { id }, state, response }: ImageRequestEvent,
    coordinator: ImageRequestCoordinator,
    press?: SavePress,
  ): Promise<void> {
    run.assertCurrent();
    const request = run.readLedger().find((pending) => pending.id === id);
    if (!response || !request) return;
    if (!announcedCharges.has(id)) {
      announcedCharges.add(id);
      run.announceQuotaChange();
    }
    if (state === 'terminal_failed') {
      const failed: PendingImageRequest = { ...request, status: '生成失败' };
      run.tasks.upsertGenerationTasks([failed]);
      close(failed, coordinator);
      return;
    }

    const latest = () => run.readLedger().find((pending) => pending.id === id);
    const work: SavingWork = {
      task: request,
      isOpen: () => latest() !== undefined,
      note(changes) {
        // The seller may have chosen another folder meanwhile.
        const { outputDir } = latest() ?? work.task;
        work.task = { ...work.task, outputDir, ...changes };
        run.record(work.task);
      },
    };
    try {
      const results = terminalOutputsOfReply(request, response);
      if (results.images.length === 0) throw new Unfetched('服务端已完成但结果仍未就绪，系统将继续查询');
      const shownCount = record(request.regenerateRequest.payload.params)?.display_output_count;
      const expectedCount = typeof shownCount === 'number' ? shownCount : results.images.length;
      // When all of it lies in the folder already, only the end of the last try had failed.
      const earlier = press ? undefined : earlierOutcome(request, expectedCount);
      if (earlier) work.note(savedFields(work.task, earlier, response));
      const saving = () => savePictures(work, response, results, expectedCount, press);
      const outcome = earlier ?? (await (press ? saving() : inSavingTurn(request, saving)));
      if (!outcome) {
        // Others have saved it meanwhile, and closed its request.
        run.publish();
        return;
      }
      showTaskPreview(work.task, work.task.resultImages ?? []);
      if (outcome.complete) {
        run.tellSaved(work.task, response.partial_success !== true);
        close(work.task, coordinator);
      } else run.tell(work.task.message ?? '', true, { tasks: [id] });
    } catch (error) {
      run.assertCurrent();
      if (!work.isOpen()) {
        run.publish();
        return;
      }
      const message = `${errorMessageOf(error)}；原结果已保留，系统会重试保存`;
      work.note({ status: '保存失败', message, isUnfetched: error instanceof Unfetched });
      if (work.task.resultImages?.length) showTaskPreview(work.task, work.task.resultImages);
      run.tell(message, true, { tasks: [id] });
    }
  }

  async function savePictures(
    work: SavingWork,
    reply: Fields,
    results: TerminalOutputs,
    expectedCount: number,
    press: SavePress | undefined,
  ): Promise<SaveOutcome | undefined> {
    run.assertCurrent();
    if (!work.isOpen()) return undefined;
    // Written down with the next step, which comes at once when nothing has to be prepared.
    work.task = {
      ...work.task,
      generationOriginalResultImages: results.images,
      resultImages: results.images,
      generationOutputs: results.outputs,
      generationResultIndexes: results.indexes,
      status: '待保存结果',
    };
    // Cutting takes time, and may not give the same again: what is there already is taken.
    const earlier = [preparedImages.get(work.task.id), work.task.generationPreparedResultImages].find(
      (images) => images?.length === expectedCount,
    );
    let prepared = earlier ?? results.images;
    const prepareResult = run.options().prepareResult ?? (work.task.saveAs?.slice && imagesOfReply);
    if (!earlier && prepareResult) {
      work.note({});
      showTaskPreview(work.task, results.images);
      prepared = await prepareResult(work.task, reply);
      run.assertCurrent();
      if (!work.isOpen()) return undefined;
    }
    const images = wholeList(prepared, expectedCount, work.task.details?.裁切提示);
    preparedImages.set(work.task.id, images);
    const storable = isSavableImageList(images) ? [...images] : undefined;
    work.note({
      details: { ...work.task.details, ...(images.processingNotice && { 裁切提示: images.processingNotice }) },
      generationPreparedResultImages: storable,
      ...(storable && { resultImages: storable }),
    });
    showTaskPreview(work.task, images);
    const outcome = await saveTaskResults(work.task, reply, {
      images,
      press,
      atOnce: true,
      describe(saved, outputDir) {
        work.task = { ...work.task, outputDir };
        if (saved.complete || !earlier) return savedFields(work.task, saved, reply);
        // Its files may have been deleted since: the next try prepares them anew.
        preparedImages.delete(work.task.id);
        return savedFields({ ...work.task, generationPreparedResultImages: undefined }, saved, reply);
      },
      note: work.note,
      isWanted: () => run.isCurrent() && work.isOpen(),
      tasks: run.tasks,
      save: run.save,
      keepPreviews: run.keepPreviews,
    });
    run.assertCurrent();
    return outcome;
  }

  function close(task: PendingImageRequest, coordinator: ImageRequestCoordinator): void {
    const isListed = isInTaskList(task, run.tasks.loadGenerationTasks(), run.clock.now());
    refuseUnless(isListed, '任务结果尚未完整写入历史，原结果已保留并将重试保存');
    coordinator.acknowledgeTerminal(task);
    preparedImages.delete(task.id);
    run.publish();
  }

  /** The first task that has pictures is shown, and stays until the seller selects another one. */
  function showTaskPreview(task: StoredGenerationTask, images: readonly string[]): void {
    run.assertCurrent();
    if (isSavableImageList(images)) run.keepPreviews(task.id, images);
    const selectedId = run.selectedId();
    if (!selectedId || selectedId === task.id) run.select(task, images);
    else if (run.options().allTaskPreviews) run.options().onPreview?.(task, images);
  }

  return { saveTerminalResult, showTaskPreview };
}

function savedFields(task: PendingImageRequest, outcome: SaveOutcome, { partial_success: isPartial }: Fields) {
  const prefix = isPartial === true ? '服务端部分图片失败，已保留原始索引；' : '';
  const message = prefix + saveOutcomeMessage(outcome, '张图片');
  return { ...savedResultFields(task, outcome, isPartial === true), message };
}

/** The prepared images, when they are all there, with what was noticed while cutting them now or earlier. */
function wholeList(prepared: ResultImages, expectedCount: number, earlierNotice: string | undefined): ResultImages {
  const isFilled = prepared.length > 0 && prepared.every((image) => typeof image === 'string' && image.trim() !== '');
  refuseUnless(isFilled, '图片处理未返回可保存结果，请重试保存原结果');
  refuseUnless(prepared.length === expectedCount, '图片处理结果数量与原任务不一致，请重试处理原结果');
  const processingNotice = prepared.processingNotice || earlierNotice;
  return Object.assign([...prepared], processingNotice && { processingNotice });
}

/** A finished request on its way into the seller's folder: every step is written down as it is taken. */
interface SavingWork {
  task: PendingImageRequest;
  /** False once the seller has saved the pictures from their card. */
  isOpen(): boolean;
  note(changes: Partial<PendingImageRequest>): void;
}

export type ResultSaver = ReturnType<typeof createResultSaver>;
