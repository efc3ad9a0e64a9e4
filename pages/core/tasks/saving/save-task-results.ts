import { currentAccountScope, isAccountScopeCurrent, taskAccountScope } from '../../base/account-scope.ts';
import { TaskQueryRecoveryError } from '../../base/request-errors.ts';
import { isTaskDone } from '../../base/status-words.ts';
import type { StoredGenerationTask } from '../../base/stored-generation-task.ts';
import { initialOutputDir } from '../output-folders.ts';
import { makesFilms, pageFacts } from '../page-facts.ts';
import type { ResultImages } from '../slicing/result-images.ts';
import { cacheResultImages } from '../store/preview-cache.ts';
import { patchGenerationTask } from '../store/task-store.ts';
import { imagesOfReply } from './reply-images.ts';
import { type CopyName, resultFiles } from './result-files.ts';
import { pressedSave, type SavePress } from './save-press.ts';
import { type SaveOutcome, saveOutcomeMessage, saveResultsForPreview } from './save-results.ts';
import { inSavingTurn } from './saving-turns.ts';

/** What is noted about a task once its results were saved, or as many of them as could be. */
type SavedFields = Partial<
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
  >
>;

export type ImageSource = () => Promise<ResultImages>;

export interface SavingOptions {
  /** In place of those that the task's record makes of the reply. */
  images?: ResultImages;
  /** The same, from the first of these where they can be had and saved: files may be gone since, and addresses run out. */
  sources?: readonly ImageSource[];
  /** The seller asks for the files once more. */
  copy?: CopyName | undefined;
  /** The seller has pressed save: the files come at once, and where their folder is gone he is asked for another one. */
  press?: SavePress | undefined;
  /** Saved by itself, and the turn of the task has come already. */
  atOnce?: boolean;
  /** Gives way to `press`. */
  asksForFolder?: boolean;
  /** What the record says of the outcome, in the words of its page. */
  describe?: (outcome: SaveOutcome, outputDir: string) => SavedFields;
  /** For a reply that should have results and has none yet. */
  withoutResults?: string | undefined;
  /** Writes that into the record. */
  note?: (fields: SavedFields) => void;
  /** Besides: whether anybody still waits for it. */
  isWanted?: () => boolean;
  save?: typeof saveResultsForPreview;
  keepPreviews?: typeof cacheResultImages;
}

/**
 * The one way from a finished reply to the seller's files: for every page, for what comes back after a crash, and for what
 * is saved again. Cuts the results, saves them below the task's folder, and notes in its record how it went. All that
 * decides about the files lies in the record, so a save that was cut short is completed and not repeated. Gives nothing
 * when nobody waits for it any longer, such as after a change of account.
 */
export async function saveTaskResults(
  task: StoredGenerationTask,
  reply: unknown,
  options: SavingOptions = {},
): Promise<SaveOutcome | undefined> {
  const { taskId = '' } = task;
  const { isWanted = () => true, press, atOnce = press !== undefined } = options;
  const account = currentAccountScope();
  const isCurrent = () => isAccountScopeCurrent(account) && isWanted();
  if (taskAccountScope(task) !== account.accountScope) return undefined;

  const saving = async () => (isCurrent() ? saveFiles(task, reply, options, isCurrent) : undefined);
  const saved = await (atOnce ? saving() : inSavingTurn(task, saving));
  if (!saved || !isCurrent()) return undefined;

  const { outcome, outputDir } = saved;
  const { previewImages: resultImages } = outcome;
  const { describe = () => savedState(outcome, task), keepPreviews = cacheResultImages } = options;
  const { note = (fields: SavedFields) => void patchGenerationTask(task.id, fields) } = options;
  const fields: SavedFields = { progress: 100, resultImages, outputDir, ...describe(outcome, outputDir) };
  note(
    isFirstSaveOfReport(task)
      ? { ...fields, details: { ...task.details, ...fields.details, ...pathsOf(outcome) } }
      : fields,
  );
  keepPreviews(task.id, resultImages, account.accountScope);
  if (taskId && task.resultIndex === undefined) keepPreviews(taskId, resultImages, account.accountScope);
  return outcome;
}

/** Copies that the seller makes later are none of the report's files. */
const isFirstSaveOfReport = ({ page, status = '' }: StoredGenerationTask) =>
  pageFacts(page).reportsFiles === true && !isTaskDone(status);

const pathsOf = ({ savedPaths }: SaveOutcome) => ({ 已保存路径: savedPaths.filter(Boolean).join('\n') });

/** Nothing: nobody waits for it any longer. */
async function saveFiles(
  task: StoredGenerationTask,
  reply: unknown,
  options: SavingOptions,
  isCurrent: () => boolean,
): Promise<{ outcome: SaveOutcome; outputDir: string } | undefined> {
  const { copy, withoutResults = '结果同步中', save = saveResultsForPreview } = options;
  const { press = options.asksForFolder ? pressedSave() : undefined } = options;
  const { sources = [async () => options.images ?? imagesOfReply(task, reply)] } = options;
  const ownFolder = task.outputDir || initialOutputDir(task.page ?? '', task.businessMode);
  let outputDir = press ? await press.folderFor(ownFolder) : ownFolder;
  let outcome: SaveOutcome | undefined;
  for (const [place, source] of sources.entries()) {
    const isLast = place === sources.length - 1;
    const images = await source().catch((error) => (isLast ? Promise.reject(error) : undefined));
    if (!isCurrent()) return undefined;
    if (!images) continue;
    if (images.length === 0) throw new TaskQueryRecoveryError(task.taskId ?? '', withoutResults);
    const saveIn = (folder: string) => save(resultFiles({ ...task, outputDir: folder }, images, copy));
    let saved = await saveIn(outputDir);
    const other = saved.lacksFolder && isCurrent() && (await press?.otherFolder({ ...task, outputDir }));
    if (other && isCurrent()) {
      outputDir = other;
      saved = await saveIn(other);
    }
    if (!outcome || saved.savedCount >= outcome.savedCount) outcome = saved;
    if (outcome.complete || outcome.lacksFolder || !isCurrent()) break;
  }
  return outcome && { outcome, outputDir };
}

export function savedState(outcome: SaveOutcome, task: StoredGenerationTask) {
  const { savedCount, complete, failureMessage, previewImages } = outcome;
  if (savedCount === 0) {
    return { status: '保存失败', message: failureMessage || `已恢复 ${previewImages.length} 个结果，本地保存失败` };
  }
  const unit = makesFilms(task) ? '个视频' : '张图片';
  return { status: complete ? '已完成' : '保存部分失败', message: saveOutcomeMessage(outcome, unit) };
}
