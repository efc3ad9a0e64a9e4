import type { StoredGenerationTask } from '../../base/stored-generation-task.ts';
import type { TaskStore } from '../store/task-store.ts';

/** The task that the page speaks of. Its record goes on meanwhile, and may be saved from its card. */
export function createSelection({ loadGenerationTasks }: Pick<TaskStore, 'loadGenerationTasks'>) {
  let selected: StoredGenerationTask | undefined;
  /** Where the page names another one than the record. */
  let outputDir: string | undefined;
  const recordOf = ({ id }: StoredGenerationTask) => loadGenerationTasks().find((task) => task.id === id);

  return {
    selectedId: () => selected?.id,

    select(task: StoredGenerationTask): void {
      selected = task;
      outputDir = recordOf(task)?.outputDir === task.outputDir ? undefined : task.outputDir;
    },

    /** As it is by now. */
    selected: (): StoredGenerationTask | undefined =>
      selected && { ...selected, ...recordOf(selected), ...(outputDir && { outputDir }) },
  };
}
