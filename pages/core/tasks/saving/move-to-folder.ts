import type { ApiClient } from '../../api/client/create-client.ts';
import type { BusinessMode } from '../../base/business-mode.ts';
import type { StoredGenerationTask } from '../../base/stored-generation-task.ts';
import { settleWithConcurrency } from '../concurrency.ts';
import { mayHaveLeft } from '../image-requests/pending-request.ts';
import { pageFolderOf, rememberOutputDir, shownFolderOf } from '../output-folders.ts';
import { pageTasks } from '../store/page-tasks.ts';
import { isTaskRunning, isUnsaved } from '../store/task-records.ts';
import { amendGenerationTask, loadGenerationTasks, patchGenerationTask } from '../store/task-store.ts';
import { imagesOfReply } from './reply-images.ts';
import { pressedSave, type SavePress } from './save-press.ts';
import { saveTaskResults } from './save-task-results.ts';
import { saveNow, whilePressed } from './saving-turns.ts';

/** Paid requests of a page, with what can be done about them. */
interface RequestsOfPage {
  pending: () => readonly StoredGenerationTask[];
  changeFolder: (id: string, folder: string) => void;
  /** Brings what the service has made, whoever is trying the same by himself. */
  save: (id: string, press: SavePress) => Promise<unknown>;
}

interface Keeper extends RequestsOfPage {
  page: string;
  businessMode: BusinessMode;
}

const keepers = new Set<Keeper>();

/** For whoever keeps requests in a ledger or journal, while he looks after them. Gives what ends it. */
export function joinMoves(keeper: Keeper): () => void {
  keepers.add(keeper);
  return () => void keepers.delete(keeper);
}

interface PageOfSeller {
  apiClient: Pick<ApiClient, 'queryTask'>;
  businessMode: BusinessMode;
}

/** On a slow line none would arrive in time if all came at once. */
const mostAtOnce = 3;

/**
 * The seller chooses another folder for a page. What could not be saved comes there at once, and what is still being made
 * for the folder in which that failed goes there, too: it may be waiting for a dead drive. All else stays where it belongs,
 * also a picture that could not be downloaded: he may be at the next product.
 */
export function chooseOutputDir(page: string, folder: string, { apiClient, businessMode }: PageOfSeller): void {
  rememberOutputDir(page, businessMode, folder);
  const own = [...keepers].filter((keeper) => keeper.page === page && keeper.businessMode === businessMode);
  const kept = own.flatMap((keeper) => keeper.pending().map((task) => ({ task, keeper })));
  const keptIds = new Set(kept.map(({ task }) => task.id));
  const listed = pageTasks(page, businessMode).filter(({ id }) => !keptIds.has(id));
  const open = [...kept, ...listed.map((task) => ({ task, keeper: taskList }))].filter(({ task }) => isOpen(task));
  const left = new Set(open.flatMap(({ task }) => (speaksAgainstFolder(task) ? pageFolderOf(task) : [])));
  const moving = open.filter(({ task }) => left.has(pageFolderOf(task)));
  for (const { task, keeper } of moving) keeper.changeFolder(task.id, shownFolderOf(task));
  const made = moving.filter(({ task }) => couldNotBeSaved(task) || task.generationOriginalResultImages !== undefined);
  const press = pressedSave(apiClient, true);
  void settleWithConcurrency(made, mostAtOnce, ({ task, keeper }) => keeper.save(task.id, press));
  // Others may wait for their turn on the other drive.
  for (const { task } of moving) saveNow(task.taskId ?? '');
}

/**
 * It has left, and its pictures aren't there. So a record that sums up others isn't meant, which was never sent itself. The
 * Agent looks after its own.
 */
const isOpen = (task: StoredGenerationTask) =>
  mayHaveLeft(task) && (isTaskRunning(task) || isUnsaved(task)) && !task.details?.agentRunId;

/** The folder is noted at the end of a try: the next one may be going on. */
const couldNotBeSaved = (task: StoredGenerationTask) => isUnsaved(task) || task.details?.保存目录 !== undefined;

const speaksAgainstFolder = (task: StoredGenerationTask) => couldNotBeSaved(task) && !task.isUnfetched;

const listedTask = (id: string) => loadGenerationTasks().find((task) => task.id === id);

/** Of most requests of the older road only the list of tasks knows. */
const taskList: Omit<RequestsOfPage, 'pending'> = {
  changeFolder(id, outputDir) {
    // Others leave alone for a while what was just written: what could not be saved would be fetched twice. What is still in
    // work keeps its time, or nobody would go on with it after a restart.
    const write = isUnsaved(listedTask(id) ?? {}) ? patchGenerationTask : amendGenerationTask;
    write(id, { outputDir });
  },

  async save(id, press) {
    await whilePressed(listedTask(id)?.taskId ?? '', async () => {
      const task = listedTask(id);
      // The choice before this one may have brought it.
      if (!task || !isOpen(task)) return;
      const { generationOriginalResultImages: results = task.resultImages } = task;
      const sources = [() => imagesOfReply(task, { result_urls: results })];
      await saveTaskResults(task, undefined, { press, sources });
    });
  },
};
