import type { StoredGenerationTask } from '../../core/base/stored-generation-task.ts';
import { ecommerceSetSaveLayout } from '../../core/tasks/saving/save-layouts.ts';
import type { SaveOutcome } from '../../core/tasks/saving/save-results.ts';
import { type ImageSource, saveTaskResults } from '../../core/tasks/saving/save-task-results.ts';
import { whilePressed } from '../../core/tasks/saving/saving-turns.ts';
import { isUnsaved } from '../../core/tasks/store/task-records.ts';
import { type DesignerBase, pageId } from './designer-base.ts';
import { isImageOf } from './regeneration-group.ts';
import { hasEnded, imageOf } from './set-slots.ts';

const unsavedText = '图片已生成，本地保存失败；预览已保留，可重新保存';

/** An image of a set as the page has it. */
interface ChosenImage {
  index: number;
  /** The saved file, where there is one. */
  url: string;
  /** Where the service keeps it. */
  source: string;
}

/** Brings images into the seller's folder: each set has one of its own there, and each image is called by its number. */
export function createSetSaver(base: DesignerBase) {
  const savingIds = () => base.state().savingIds;

  interface Saving {
    /** What the record says once all files are there. */
    status?: string;
    /** Gives them once more, for when their turn has come. */
    latest?: ImageSource;
    /** The seller asks for the files once more. */
    isWanted?: boolean;
    /** Without it the images are those of the service, and have no other address. */
    sources?: readonly string[];
  }

  /** Writes down how it went. Never fails: images and their addresses stay with the record. */
  async function saveRecord(task: StoredGenerationTask, images: readonly string[], saving: Saving = {}): Promise<void> {
    const { id, details } = task;
    if (images.length === 0 || !base.isWanted() || savingIds().includes(id)) return;
    const { status = '已完成', isWanted = false, sources, latest = async () => images } = saving;
    const outputDir = task.outputDir || base.outputDir();
    base.set({ savingIds: [...savingIds(), id] });
    const describe = (outcome: SaveOutcome) => {
      const savedPaths = outcome.savedPaths.filter(Boolean);
      return {
        status: outcome.complete ? status : '保存失败',
        message: outcome.complete ? '生成结果已自动保存到本地' : unsavedText,
        details: {
          ...details,
          自动保存: outcome.complete ? '成功' : '失败',
          保存目录: outputDir,
          ...(savedPaths.length > 0 && { 已保存路径: savedPaths.join('\n') }),
        },
      };
    };
    await saveTaskResults({ ...task, outputDir }, undefined, {
      sources: [latest, ...(sources ? [async () => sources] : [])],
      atOnce: sources !== undefined,
      ...(isWanted && { copy: { baseName: `ecommerce_set_${id.replace(/[^\w-]/g, '_')}` } }),
      describe,
      note: (fields) => void base.tasks.patchGenerationTask(id, fields),
      isWanted: base.isWanted,
      save: base.save,
      keepPreviews: base.keepPreviews,
    }).finally(() => base.set({ savingIds: savingIds().filter((saved) => saved !== id) }));
  }

  /** The images have just come. Until their files are there, the record says so: a save that is cut off is repeated. */
  async function autoSaveSetRecord(
    task: StoredGenerationTask,
    images: readonly string[],
    saving?: Pick<Saving, 'status' | 'latest'>,
  ): Promise<void> {
    const { chargedPoints } = task;
    base.tasks.patchGenerationTask(task.id, {
      status: '保存中',
      progress: 95,
      resultImages: images,
      generationOriginalResultImages: images,
      ...(chargedPoints && { chargedPoints }),
      message: '生成完成，正在自动保存',
    });
    await saveRecord(task, images, saving);
  }

  /** The seller asks for the files of a set: of those that are missing, else of all. Gives the records. */
  async function resaveSetRecord(setId: string): Promise<StoredGenerationTask[]> {
    const tasks = base.setDesignerTasks();
    const images = tasks.filter((task) => isImageOf(setId, task) && hasEnded(task) && imageOf(task));
    const own = images.length > 0 ? images : tasks.filter(({ id }) => id === setId);
    const unsaved = own.filter(isUnsaved);
    const wanted = unsaved.length > 0 ? unsaved : own;
    for (const { id, taskId = '' } of wanted) {
      const save = async () => {
        const task = base.storedTask(id);
        if (!task) return;
        // Its folder may be why it has to be saved again.
        if (unsaved.length > 0) await resave({ ...task, outputDir: base.outputDir() }, false);
        else await resave(task, true);
      };
      await whilePressed(taskId, save);
    }
    return wanted;
  }

  function resave(task: StoredGenerationTask, isWanted: boolean): Promise<void> {
    const { resultImages = [], generationOriginalResultImages: sources = resultImages, details } = task;
    const images = resultImages.length > 0 ? resultImages : sources;
    const status = details?.生成状态 || (task.status === '部分成功' ? task.status : '已完成');
    return saveRecord(task, images, { status, isWanted, sources });
  }

  /** Changes no record: the seller may take single images as often as he likes. */
  async function saveChosenSlots(images: readonly ChosenImage[]): Promise<void> {
    const { currentSetId, saved: last } = base.state();
    if (images.length === 0 || last?.isRunning || !base.isWanted()) return;
    const running = { message: '保存中…', hasFailed: false, isRunning: true };
    base.set({ saved: running });
    /** Another set may show by then. */
    const note = (message: string, hasFailed = false) => {
      if (base.state().saved === running) base.set({ saved: { message, hasFailed, isRunning: false } });
    };
    const set = base.storedTask(currentSetId) ?? blankRecord(currentSetId || 'manual');
    const save = (chosen: readonly ChosenImage[], address: 'url' | 'source') =>
      base.save({
        images: chosen.map((image) => image[address]),
        outputDir: base.outputDir(),
        baseName: 'ecommerce_set',
        subDirs: ecommerceSetSaveLayout(set, chosen.length).subDirs,
        imageNumbers: chosen.map(({ index }) => index),
      });
    const first = await save(images, 'url');
    // The files that are shown may have been deleted since.
    const left = images.filter(({ url, source }, place) => !first.savedPaths[place] && url !== source);
    const again = left.length > 0 ? await save(left, 'source') : first;
    const count = first.savedCount + (again === first ? 0 : again.savedCount);
    if (count === images.length) note(`已保存 ${count} 张图片到保存路径`);
    else note(`${again.failureMessage || '保存失败，请检查保存路径'}；预览已保留，可再次保存`, true);
  }

  const blankRecord = (id: string): StoredGenerationTask => ({
    id,
    businessMode: base.businessMode,
    page: pageId,
    workspace: '商品套图',
  });

  return { autoSaveSetRecord, resaveSetRecord, saveChosenSlots };
}

export type SetSaver = ReturnType<typeof createSetSaver>;
