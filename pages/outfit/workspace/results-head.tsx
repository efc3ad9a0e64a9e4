/*
 * Heads the results with their count, a note and whatever controls the page passes in.
 */
import type { ReactNode } from 'react';
import type { StoredGenerationTask } from '../../core/base/stored-generation-task.ts';
import { isMadeGood } from '../../core/tasks/store/made-good.ts';
import { SectionHead } from '../../ui/index.ts';
import s from './results-head.module.css';

type ResultsHeadProps = { tasks: readonly StoredGenerationTask[]; note: string; children?: ReactNode };

/** Above the wall of results, once there are some. */
export function ResultsHead({ tasks, note, children }: ResultsHeadProps) {
  // Failures that were made good don't count: five tasks with two of those show 3. If no others
  // are left, the head disappears.
  const count = tasks.filter((task) => !isMadeGood(task)).length;
  if (count === 0) return null;
  return (
    <div className={s.head}>
      <SectionHead title="生成结果" note={`${count} · ${note}`} end={children} />
    </div>
  );
}
