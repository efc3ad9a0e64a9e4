import type { StoredGenerationTask } from '../../core/base/stored-generation-task.ts';
import { isAt, type TaskStatus } from '../../core/base/task-states.ts';
import { ecommerceSetSaveLayout } from '../../core/tasks/saving/save-layouts.ts';
import { saveMissing } from '../../core/tasks/saving/save-missing.ts';
import { pressedSave, type SavePress } from '../../core/tasks/saving/save-press.ts';
import { type SaveOutcome, saveOutcomeMessage } from '../../core/tasks/saving/save-results.ts';
import { type ImageSource, type SavedFields, saveTaskResults } from '../../core/tasks/saving/save-task-results.ts';
import { whilePressed } from '../../core/tasks/saving/saving-turns.ts';
import { leaveTakenFiles } from '../../core/tasks/saving/taken-files.ts';
import { isUnsaved } from '../../core/tasks/store/task-records.ts';
import { type DesignerBase, pageId } from './designer-base.ts';
import { resultsOf } from './image-results.ts';
import { isImageOf, regenerationGroupId } from './regeneration-group.ts';
import { pageStatusOf } from './set-progress.ts';
import { imageOf, slotsOfRecord } from './set-slots.ts';

/** Some reasons end with the advice that the page gives itself. */
const withoutAdvice = (reason: string) => reason.replace(/，可重新保存[^；]*/, '');

const unsavedText = (outcome: SaveOutcome) =>
  `图片已生成，${withoutAdvice(saveOutcomeMessage(outcome))}；预览已保留，可重新保存`;

const addressesOf = ({ generationOriginalResultImages: originals, resultImages = [] }: StoredGenerationTask) =>
  originals ?? resultImages;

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
    status?: TaskStatus;
    /** In place of the images: from the first of these where they can be had. */
    sources?: readonly ImageSource[];
    press?: SavePress;
    /** The files lie there already, and the seller asks for them once more. */
    isCopy?: boolean;
  }

  /** Writes down how it went. Never fails: images and their addresses stay with the record. */
  async function saveRecord(task: StoredGenerationTask, images: readonly string[], saving: Saving = {}): Promise<void> {
    const { id } = task;
    if (images.length === 0 || !base.isWanted() || savingIds().includes(id)) return;
    const { status = '已完成', sources = [async () => images], press, isCopy } = saving;
    base.set({ savingIds: [...savingIds(), id] });
    const describe = (outcome: SaveOutcome, outputDir: string): SavedFields => {
      const savedPaths = outcome.savedPaths.filter(Boolean);
      return {
        status: outcome.complete ? status : '保存失败',
        message: outcome.complete ? '生成结果已自动保存到本地' : unsavedText(outcome),
        details: {
          ...task.details,
          自动保存: outcome.complete ? '成功' : '失败',
          保存目录: outputDir,
          ...(savedPaths.length > 0 && { 已保存路径: savedPaths.join('\n') }),
        },
      };
    };
    await saveTaskResults({ ...task, outputDir: task.outputDir || base.outputDir() }, undefined, {
      sources,
      press,
      ...(isCopy && { copy: { baseName: `ecommerce_set_${id.replace(/[^\w-]/g, '_')}` } }),
      describe,
      note: (fields) => void base.tasks.patchGenerationTask(id, fields),
      isWanted: base.isWanted,
      tasks: base.tasks,
      save: base.save,
      keepPreviews: base.keepPreviews,
    }).finally(() => base.set({ savingIds: savingIds().filter((saved) => saved !== id) }));
  }

  /** The images have just come. Until their files are there, the record says so: a save that is cut off is repeated. */
  async function autoSaveSetRecord(
    task: StoredGenerationTask,
    images: readonly string[],
    saving?: Pick<Saving, 'status' | 'sources'>,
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

  /** Those that hold images of the shown set, and of what was made anew of it. */
  function shownRecords(): StoredGenerationTask[] {
    const { shownGroup } = base.state();
    const tasks = base.setDesignerTasks();
    const known = base.knownTasks();
    const isOfGroup = ({ id }: StoredGenerationTask) => regenerationGroupId(id, known) === shownGroup;
    // A set speaks for its images once they have left the list of tasks.
    const isAlone = ({ id }: StoredGenerationTask) => !tasks.some((image) => isImageOf(id, image));
    const hasImages = (task: StoredGenerationTask) =>
      pageStatusOf(task) !== 'generating' && imageOf(task) !== undefined;
    return tasks.filter((task) => hasImages(task) && isAlone(task) && isOfGroup(task));
  }

  /** The seller asks for the files of what is shown: of those that are missing, else of all. Gives the records. */
  async function resaveShown(): Promise<StoredGenerationTask[]> {
    const records = shownRecords();
    const unsaved = records.filter(isUnsaved);
    const shown = resultsOf(base.state().slots).map(({ source }) => source);
    const isShown = (task: StoredGenerationTask) =>
      resultsOf(slotsOfRecord(task)).some(({ source }) => shown.includes(source));
    const wanted = unsaved.length > 0 ? unsaved : records.filter(isShown);
    const press = pressedSave(base.apiClient);
    for (const { id, taskId = '' } of wanted) {
      const save = async () => {
        const task = base.storedTask(id);
        if (!task) return;
        // Its folder may be why it has to be saved again, unless only the download has failed.
        const outputDir = task.isUnfetched ? task.outputDir : base.outputDir();
        if (unsaved.length > 0) await resave({ ...task, outputDir }, { press });
        else await resave(task, { press, isCopy: true });
      };
      await whilePressed(taskId, save);
    }
    return wanted;
  }

  function resave(task: StoredGenerationTask, saving: Pick<Saving, 'press' | 'isCopy'>): Promise<void> {
    const { resultImages = [], generationOriginalResultImages: originals = resultImages, details } = task;
    const images = resultImages.length > 0 ? resultImages : originals;
    const generated = { status: details?.生成状态 || task.status };
    const status = isAt(generated, 'partly') ? '部分成功' : '已完成';
    return saveRecord(task, images, { ...saving, status, sources: [async () => images, async () => originals] });
  }

  /** Where the service has the image now. The known address stays where it can't be asked. */
  async function addressOfService(source: string, press: SavePress, task?: StoredGenerationTask): Promise<string> {
    if (!task?.taskId) return source;
    const images = await press.imagesOfService(task).catch(() => []);
    return images[addressesOf(task).indexOf(source)] ?? source;
  }

  /** Their records stay as they are: the seller may take single images as often as he likes. */
  async function saveChosenSlots(images: readonly ChosenImage[]): Promise<void> {
    const { shownGroup, saved: last } = base.state();
    if (images.length === 0 || last?.isRunning || !base.isWanted()) return;
    const running = { message: '保存中…', hasFailed: false, isRunning: true };
    base.set({ saved: running });
    /** Another set may show by then. */
    const note = (message: string, hasFailed = false) => {
      if (base.state().saved === running) base.set({ saved: { message, hasFailed, isRunning: false } });
    };
    const set = base.storedTask(shownGroup) ?? blankRecord(shownGroup || 'manual');
    const records = shownRecords();
    const recordOf = ({ source }: ChosenImage) => records.find((record) => addressesOf(record).includes(source));
    const press = pressedSave(base.apiClient);
    const save = async (addresses: readonly string[], before?: SaveOutcome) => {
      const files = {
        images: addresses,
        baseName: 'ecommerce_set',
        subDirs: ecommerceSetSaveLayout(set, images.length).subDirs,
        imageNumbers: images.map(({ index }) => index),
      };
      const saveIn = async (outputDir: string) => {
        const saved = await saveMissing({ ...files, outputDir }, before, base.save);
        for (const [place, image] of images.entries()) {
          leaveTakenFiles(recordOf(image) ?? set, saved.savedPaths.slice(place, place + 1), base.tasks);
        }
        return saved;
      };
      return (await press.saveIn({ ...set, outputDir: base.outputDir() }, saveIn)).outcome;
    };
    let outcome = await save(images.map(({ url }) => url));
    // The files that are shown may have been deleted since, and addresses run out.
    const others = [
      async () => images.map(({ source }) => source),
      () => Promise.all(images.map((image) => addressOfService(image.source, press, recordOf(image)))),
    ];
    for (const addresses of others) {
      if (!outcome.complete && !outcome.lacksFolder) outcome = await save(await addresses(), outcome);
    }
    const { complete, savedCount, failureMessage } = outcome;
    if (complete) note(`已保存 ${savedCount} 张图片到保存路径`);
    else note(`${withoutAdvice(failureMessage) || '保存失败，请检查保存路径'}；预览已保留，可再次保存`, true);
  }

  const blankRecord = (id: string): StoredGenerationTask => ({
    id,
    businessMode: base.businessMode,
    page: pageId,
    workspace: '商品套图',
  });

  return { autoSaveSetRecord, resaveShown, saveChosenSlots };
}

export type SetSaver = ReturnType<typeof createSetSaver>;
