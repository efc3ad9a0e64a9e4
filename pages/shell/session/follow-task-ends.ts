import { isTaskRunning } from '../../core/tasks/store/task-records.ts';
import * as pageTasks from '../../core/tasks/store/task-store.ts';

type Store = Pick<pageTasks.TaskStore, 'loadGenerationTasks' | 'watchGenerationTasks'>;

/** Tells of each task that comes to its end, whoever has seen it first. Gives what ends this. */
export function followTaskEnds(onEnd: () => void, store: Store = pageTasks): () => void {
  const readRunning = () =>
    new Set(store.loadGenerationTasks().flatMap((task) => (isTaskRunning(task) ? task.id : [])));
  let running = readRunning();
  return store.watchGenerationTasks(() => {
    const before = running;
    running = readRunning();
    if (![...before].every((id) => running.has(id))) onEnd();
  });
}
