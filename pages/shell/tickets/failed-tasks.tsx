/*
 * Offers the failed tasks of the local store as buttons and hands the pressed one to the parent,
 * which sends the ticket. The list is a copy in state, refreshed from the store while the page is
 * active.
 */
import { useEffect, useState } from 'react';
import { isTaskFailed } from '../../core/base/status-words.ts';
import type { StoredGenerationTask } from '../../core/base/stored-generation-task.ts';
import { publicTaskCode } from '../../core/tasks/public-texts.ts';
import { loadGenerationTasks, taskStoreChangeEvent } from '../../core/tasks/store/task-store.ts';
import { SectionHead } from '../../ui/index.ts';
import s from './tickets.module.css';

const mostShown = 6;

/**
 * Filtered before it is cut: six failed tasks are found even when many others stand between them.
 */
const failedTasks = () =>
  loadGenerationTasks()
    .filter(({ status }) => isTaskFailed(status ?? ''))
    .slice(0, mostShown);

type FailedTasksProps = { active: boolean; disabled: boolean; onChoose: (task: StoredGenerationTask) => void };

/** The work that failed last: one press makes a ticket of it. */
export function FailedTasks({ active, disabled, onChoose }: FailedTasksProps) {
  const [tasks, setTasks] = useState(failedTasks);

  // An inactive page doesn't listen, so it reads once on becoming active to catch up with what it
  // missed, and then on each change of the store.
  useEffect(() => {
    if (!active) return;
    const read = () => setTasks(failedTasks());
    read();
    window.addEventListener(taskStoreChangeEvent, read);
    return () => window.removeEventListener(taskStoreChangeEvent, read);
  }, [active]);

  if (tasks.length === 0) return null;
  return (
    <section className={s.failed}>
      <SectionHead title="最近失败任务" />
      <div>
        {tasks.map((task) => (
          <button key={task.id} type="button" disabled={disabled} onClick={() => onChoose(task)}>
            <span className="cut">{task.title || '生成任务'}</span>
            <span className="hint cut">{publicTaskCode(task.taskId) || task.status} · 点击提交工单</span>
          </button>
        ))}
      </div>
    </section>
  );
}
