import type { ApiClient } from '../../api/client/create-client.ts';
import type { BusinessMode } from '../../base/business-mode.ts';
import type { StoredGenerationTask } from '../../base/stored-generation-task.ts';
import { settleWithConcurrency } from '../concurrency.ts';
import { mayHaveLeft } from '../image-requests/pending-request.ts';
import { pageFolderOf, rememberOutputDir, shownFolderOf } from '../output-folders.ts';
import { pageTasks } from '../store/page-tasks.ts';
import { isTaskRunning, isUnsaved } from '../store/task-records.ts';
import { loadGenerationTasks, patchGenerationTask } from '../store/task-store.ts';
import { imagesOfReply } from './reply-images.ts';
import { pressedSave } from './save-press.ts';
import { saveTaskResults } from './save-task-results.ts';
import { saveNow, whilePressed } from './saving-turns.ts';

/** Paid requests of a page, with what can be done about them. */
interface RequestsOfPage {
  pending: () => readonly StoredGenerationTask[];
  changeFolder: (id: string, folder: string) => void;
  /** Tries at once to save what the service has made. */
  recoverPending: (ids: readonly string[]) => Promise<unknown>;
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

/**
 * The seller chooses another folder for a page. What could not be saved comes there at once, and what is still being made
 * for the folder in which that failed goes there, too: it may be waiting for a dead drive. All else stays where it belongs.
 */
export function chooseOutputDir(page: string, folder: string, { apiClient, businessMode }: PageOfSeller): void {
  rememberOutputDir(page, businessMode, folder);
  const kept = [...keepers].filter((keeper) => keeper.page === page && keeper.businessMode === businessMode);
  const keptIds = new Set(kept.flatMap(({ pending }) => pending().map(({ id }) => id)));
  const listed = pageTasks(page, businessMode).filter((task) => isOpen(task) && !keptIds.has(task.id));
  const roads = [...kept, listedRequests(listed, apiClient)].map((road) => ({
    ...road,
    sent: road.pending().filter(mayHaveLeft),
  }));
  const left = new Set(roads.flatMap(({ sent }) => sent.filter(couldNotBeSaved).map(pageFolderOf)));
  for (const { sent, changeFolder, recoverPending } of roads) {
    const moving = sent.filter((task) => left.has(pageFolderOf(task)));
    for (const task of moving) {
      changeFolder(task.id, shownFolderOf(task));
      // It may wait for its turn on the other drive.
      saveNow(task.taskId ?? '');
    }
    const made = moving.filter((task) => couldNotBeSaved(task) || task.generationOriginalResultImages?.length);
    if (made.length > 0) void recoverPending(made.map(({ id }) => id));
  }
}

/** The Agent looks after its own. */
const isOpen = (task: StoredGenerationTask) => (isTaskRunning(task) || isUnsaved(task)) && !task.details?.agentRunId;

/** The folder is noted at the end of a try: the next one may be going on. */
const couldNotBeSaved = (task: StoredGenerationTask) => isUnsaved(task) || task.details?.保存目录 !== undefined;

/** On a slow line none would arrive in time if all came at once. */
const mostAtOnce = 3;

/** Of these only the list of tasks knows. What was never sent, such as a record that sums up others, has nothing to save. */
function listedRequests(
  tasks: readonly StoredGenerationTask[],
  apiClient: Pick<ApiClient, 'queryTask'>,
): RequestsOfPage {
  const press = pressedSave(apiClient, false);
  async function save({ id }: StoredGenerationTask): Promise<void> {
    const task = loadGenerationTasks().find((one) => one.id === id);
    // The choice before this one may have brought it.
    if (!task || !isOpen(task)) return;
    const { generationOriginalResultImages: results = task.resultImages } = task;
    await saveTaskResults(task, undefined, { press, sources: [() => imagesOfReply(task, { result_urls: results })] });
  }
  return {
    pending: () => tasks,
    changeFolder: (id, outputDir) => void patchGenerationTask(id, { outputDir }),
    recoverPending(ids) {
      const wanted = tasks.filter(({ id }) => ids.includes(id));
      return settleWithConcurrency(wanted, mostAtOnce, (task) => whilePressed(task.taskId ?? '', () => save(task)));
    },
  };
}
