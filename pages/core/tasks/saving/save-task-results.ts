import { currentAccountScope, isAccountScopeCurrent, taskAccountScope } from '../../base/account-scope.ts';
import { TaskQueryRecoveryError } from '../../base/request-errors.ts';
import type { StoredGenerationTask } from '../../base/stored-generation-task.ts';
import { isAt } from '../../base/task-states.ts';
import { initialOutputDir, shownFolderOf } from '../output-folders.ts';
import { makesFilms, pageFacts } from '../page-facts.ts';
import type { ResultImages } from '../slicing/result-images.ts';
import { cacheResultImages } from '../store/preview-cache.ts';
import * as taskStore from '../store/task-store.ts';
import { endOfSaving } from './part-of-order.ts';
import { imagesOfReply } from './reply-images.ts';
import { type CopyName, resultFiles } from './result-files.ts';
import { saveMissing } from './save-missing.ts';
import type { SavedInFolder, SavePress } from './save-press.ts';
import { type SaveOutcome, saveOutcomeMessage, saveResultsForPreview } from './save-results.ts';
import { inSavingTurn } from './saving-turns.ts';
import { leaveTakenFiles, type TaskList } from './taken-files.ts';

/** What is noted about a task once its results were saved, or as many of them as could be. */
export type SavedFields = Partial<
  Pick<
    StoredGenerationTask,
    | 'status'
    | 'progress'
    | 'message'
    | 'outputDir'
    | 'chargedPoints'
    | 'resultIndex'
    | 'resultImages'
    | 'details'
    | 'generationPreparedResultImages'
    | 'isUnfetched'
  >
>;

export type ImageSource = () => Promise<ResultImages>;

export interface SavingOptions {
  /** These and no others, in place of those that the task's record makes of the reply. */
  images?: ResultImages;
  /** The same, from the first of these where they can be had and saved: files may be gone since, and addresses run out. */
  sources?: readonly ImageSource[];
  /** The seller asks for the files once more. */
  copy?: CopyName | undefined;
  /**
   * The seller has pressed save: the files come at once, from the service where nobody else has them, and where their folder
   * is gone he is asked for another one.
   */
  press?: SavePress | undefined;
  /** Saved by itself, and the turn of the task has come already. */
  atOnce?: boolean;
  /** What the record says of the outcome, in the words of its page. */
  describe?: (outcome: SaveOutcome, outputDir: string) => SavedFields;
  /** For a reply that should have results and has none yet. */
  withoutResults?: string | undefined;
  /** Writes that into the record. */
  note?: (fields: SavedFields) => void;
  /** Besides: whether anybody still waits for it. */
  isWanted?: () => boolean;
  tasks?: TaskList;
  save?: typeof saveResultsForPreview;
  keepPreviews?: typeof cacheResultImages;
}

/** By record: the save that has brought all of its files last. What others were trying meanwhile changes nothing any more. */
const lastBrought = new Map<string, SaveOutcome>();

/** By record: how its files come into a folder that was chosen since. Not at once into two. */
const coming = new Map<string, Promise<unknown>>();

function beforeOthers<Result>(id: string, saving: Promise<Result>): Promise<Result> {
  coming.set(
    id,
    saving.catch(() => undefined),
  );
  return saving;
}

const afterOthers = <Result>(id: string, save: () => Promise<Result>): Promise<Result> =>
  beforeOthers(id, Promise.resolve(coming.get(id)).then(save));

/**
 * The one way from a finished reply to the seller's files: for every page, for what comes back after a crash, and for what
 * is saved again. Cuts the results, saves them below the task's folder, and notes in its record how it went. All that
 * decides about the files lies in the record, so a save that was cut short is completed and not repeated. Gives nothing
 * when nobody waits for it any longer: after a change of account, or once all files were saved otherwise meanwhile.
 */
export async function saveTaskResults(
  task: StoredGenerationTask,
  reply: unknown,
  options: SavingOptions = {},
): Promise<(SaveOutcome & Pick<SavedInFolder, 'outputDir'>) | undefined> {
  const { taskId = '' } = task;
  const { isWanted = () => true, press, atOnce = press !== undefined } = options;
  const account = currentAccountScope();
  let brought = lastBrought.get(task.id);
  const isOwn = () => isAccountScopeCurrent(account) && isWanted();
  const isCurrent = () => isOwn() && lastBrought.get(task.id) === brought;
  if (taskAccountScope(task) !== account.accountScope) return undefined;

  const saveIn = async (outputDir: string) => {
    const saved = isCurrent() ? await saveFiles({ ...task, outputDir }, reply, options, isCurrent) : undefined;
    const isComplete = saved?.outcome.complete === true;
    // What a press has brought is news in any case.
    if (!isCurrent() && !(press && isComplete && isOwn())) return undefined;
    if (isComplete) {
      brought = saved.outcome;
      lastBrought.set(task.id, brought);
    }
    return saved;
  };
  const saving = async () => {
    const { outputDir = '' } = task;
    if (press?.hasChosen) return afterOthers(task.id, () => saveIn(outputDir));
    // Chosen on a card, for this press alone: it waits for none, for they may be trying a dead drive.
    if (press?.isAnswer(outputDir)) return beforeOthers(task.id, saveIn(outputDir));
    const saved = await saveIn(outputDir);
    const shown = saved?.outcome.lacksFolder && !press ? shownFolderOf(task) : '';
    // Nobody is asked where the program saves by itself: they belong into the folder that the page shows by now.
    return shown && shown !== outputDir ? afterOthers(task.id, () => saveIn(shown)) : saved;
  };
  const saved = await (atOnce ? saving() : inSavingTurn(task, saving));
  if (!saved || !isCurrent()) return undefined;

  const { outcome, outputDir } = saved;
  const { previewImages: resultImages, isUnfetched } = outcome;
  const { describe = () => savedState(outcome, task), keepPreviews = cacheResultImages } = options;
  const { note = (fields: SavedFields) => void taskStore.patchGenerationTask(task.id, fields) } = options;
  // Where nothing was saved, the seller may have chosen another folder meanwhile: that one stays.
  const isPlace = outcome.savedCount > 0 || press?.hasChosen === false || !task.outputDir;
  const place = isPlace && { outputDir };
  const fields: SavedFields = { progress: 100, resultImages, isUnfetched, ...place, ...describe(outcome, outputDir) };
  note(
    isFirstSaveOfReport(task)
      ? { ...fields, details: { ...task.details, ...fields.details, ...pathsOf(outcome) } }
      : fields,
  );
  keepPreviews(task.id, resultImages, account.accountScope);
  if (taskId && task.resultIndex === undefined) keepPreviews(taskId, resultImages, account.accountScope);
  return { ...outcome, outputDir };
}

/** Copies that the seller makes later are none of the report's files. */
const isFirstSaveOfReport = (task: StoredGenerationTask) =>
  pageFacts(task.page).reportsFiles === true && !isAt(task, 'saved', 'partly');

const pathsOf = ({ savedPaths }: SaveOutcome) => ({ 已保存路径: savedPaths.filter(Boolean).join('\n') });

/** Nothing: nobody waits for it any longer. */
async function saveFiles(
  task: StoredGenerationTask,
  reply: unknown,
  options: SavingOptions,
  isCurrent: () => boolean,
): Promise<SavedInFolder | undefined> {
  const { images, press } = options;
  const { sources = [async () => images ?? imagesOfReply(task, reply)] } = options;
  const known = saveFrom(sources, task, options, isCurrent);
  // With a reply, the service has just been asked.
  if (!press || !task.taskId || images || reply !== undefined) return known;
  const before = await known.catch(() => undefined);
  if (before?.outcome.complete || before?.outcome.lacksFolder || !isCurrent()) return before;
  const ofService = () => press.imagesOfService(task);
  const after = await saveFrom([ofService], task, options, isCurrent, before).catch(() => undefined);
  // Where it can't be asked, the outcome of the sources before it stands.
  return after ?? (isCurrent() ? known : undefined);
}

/** Tries one source after the other until all is saved. `saved`: what is there already. */
async function saveFrom(
  sources: readonly ImageSource[],
  task: StoredGenerationTask,
  { press, copy, withoutResults = '结果同步中', tasks = taskStore, save = saveResultsForPreview }: SavingOptions,
  isCurrent: () => boolean,
  saved?: SavedInFolder,
): Promise<SavedInFolder | undefined> {
  const outputDir = task.outputDir || initialOutputDir(task.page ?? '', task.businessMode);
  let failure: unknown;
  for (const source of sources) {
    failure = undefined;
    const images = await source().catch((error: unknown) => {
      failure = error;
    });
    if (!isCurrent()) return undefined;
    if (images?.length === 0) failure = new TaskQueryRecoveryError(task.taskId ?? '', withoutResults);
    const before = saved?.outcome;
    // Fewer than before aren't all of them.
    if (!images?.length || images.length < (before?.expectedCount ?? 0)) continue;
    const saveIn = async (folder: string) => {
      const outcome = await saveMissing(resultFiles({ ...task, outputDir: folder }, images, copy), before, save);
      leaveTakenFiles(task, outcome.savedPaths, tasks);
      // What nobody waits for any longer needs no other folder.
      return isCurrent() ? outcome : { ...outcome, lacksFolder: false };
    };
    const next = press
      ? await press.saveIn({ ...task, outputDir }, saveIn)
      : { outcome: await saveIn(outputDir), outputDir };
    if (!before || next.outcome.savedCount >= before.savedCount) saved = next;
    if (next.outcome.complete || next.outcome.lacksFolder || !isCurrent()) break;
  }
  if (failure && !saved?.outcome.savedCount) throw failure;
  return saved;
}

export function savedState(outcome: SaveOutcome, task: StoredGenerationTask): SavedFields {
  const { savedCount, complete, failureMessage, previewImages } = outcome;
  if (savedCount === 0) {
    return { status: '保存失败', message: failureMessage || `已恢复 ${previewImages.length} 个结果，本地保存失败` };
  }
  const message = saveOutcomeMessage(outcome, makesFilms(task) ? '个视频' : '张图片');
  return complete ? endOfSaving(task, message) : { status: '保存部分失败', message };
}
