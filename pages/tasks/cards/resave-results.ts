/*
 * Saves the pictures of one task again and answers with the line for its card, or with undefined
 * when that line is to stay empty. A task with unsaved parts hands the work on to those parts, all
 * under the same press. Otherwise the folder is settled first. Then either the page's own onResave
 * takes over, or saveTaskResults gets the sources to try, a copy under another name and the
 * description of how the record goes on.
 */
import type { ApiClient } from '../../core/api/client/create-client.ts';
import { currentAccountScope, isAccountScopeCurrent, taskAccountScope } from '../../core/base/account-scope.ts';
import type { StoredGenerationTask } from '../../core/base/stored-generation-task.ts';
import { isAt } from '../../core/base/task-states.ts';
import { initialOutputDir } from '../../core/tasks/output-folders.ts';
import { endOfSaving } from '../../core/tasks/saving/part-of-order.ts';
import { imagesOfReply } from '../../core/tasks/saving/reply-images.ts';
import { copyUnlessMissing } from '../../core/tasks/saving/result-files.ts';
import { pressedSave, type SavePress } from '../../core/tasks/saving/save-press.ts';
import { type SaveOutcome, saveOutcomeMessage } from '../../core/tasks/saving/save-results.ts';
import { saveTaskResults } from '../../core/tasks/saving/save-task-results.ts';
import { unsavedPartsOf } from '../../core/tasks/store/summed-up.ts';
import { loadGenerationTasks } from '../../core/tasks/store/task-store.ts';
import { isUncut } from '../is-uncut.ts';

export type OnResave = (task: StoredGenerationTask, folder: string, press: SavePress) => unknown;

interface CardPage {
  apiClient: Pick<ApiClient, 'queryTask'>;
  onResave?: OnResave | undefined;
}

/** Saves what a card shows once more. Gives the line for the card; nothing when the work isn't wanted any longer. */
export async function resaveResults(
  task: StoredGenerationTask,
  images: readonly string[],
  cardPage: CardPage,
  press = pressedSave(cardPage.apiClient),
): Promise<string | undefined> {
  const account = currentAccountScope();
  if (taskAccountScope(task) !== account.accountScope) return undefined;
  const { id, page = '', businessMode } = task;
  const parts = unsavedPartsOf(id, loadGenerationTasks());
  if (parts.length > 0) {
    // The parts go one after the other and share the press. Each brings its own pictures; those
    // given for the whole are not used here.
    for (const part of parts) await resaveResults(part, part.resultImages ?? [], cardPage, press);
    return undefined;
  }
  const { onResave } = cardPage;
  const isAboutSaving = isAt(task, 'made', 'unsaved');

  let folder = task.outputDir || initialOutputDir(page, businessMode);
  if (isAt(task, 'unsaved')) {
    // It may be the reason.
    folder = await press.otherFolder({ ...task, outputDir: folder });
    // The seller may take long to choose, so the account is compared again with the one read at
    // the start. An empty folder ends the press as well.
    if (!folder || !isAccountScopeCurrent(account)) return undefined;
  }
  if (onResave) {
    await onResave(task, folder, press);
    return undefined;
  }

  const { generationOriginalResultImages: originals = [] } = task;
  const isSettled = isAt(task, 'saved', 'partly') || isAboutSaving;
  // The reports of packages are made of these.
  const filesOf = ({ savedPaths }: SaveOutcome, outputDir: string) =>
    task.generationRoute === 'v2' &&
    isAboutSaving && {
      details: { ...task.details, 保存目录: outputDir, 已保存路径: savedPaths.filter(Boolean).join('\n') },
    };
  const outcome = await saveTaskResults({ ...task, outputDir: folder }, undefined, {
    press,
    sources: [
      ...(isUncut(task, images) ? [] : [async () => images]),
      ...(originals.length > 0 ? [() => imagesOfReply(task, { result_urls: originals })] : []),
    ],
    copy: copyUnlessMissing(task, { baseName: `resave_${id.replace(/[^\w-]/g, '_')}`, isPlain: true }),
    describe(saved, outputDir) {
      const message = saveOutcomeMessage(saved);
      // A complete save ends as endOfSaving says, anything less as 保存失败. Where isSettled is false,
      // neither is used: the record gets the message and keeps its progress, so a copy saved in
      // between doesn't end the task.
      const settled = saved.complete ? endOfSaving(task, message) : { status: '保存失败' as const };
      return { message, ...(isSettled ? settled : { progress: task.progress }), ...filesOf(saved, outputDir) };
    },
  });
  return outcome && saveOutcomeMessage(outcome);
}
