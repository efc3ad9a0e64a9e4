/*
 * Shows the stored tasks of the package page and, if some belong to the newer road, the buttons
 * that save their results and reports again. The task list comes from the store by page and
 * business mode, while the form's products only help to decide whether there is something to
 * report. Picking a task in the waterfall hands it to `work` and remembers it here for the save
 * button.
 */
import { useState } from 'react';
import { useStore } from 'zustand';
import type { StoredGenerationTask } from '../../core/base/stored-generation-task.ts';
import { isUnsaved } from '../../core/tasks/store/task-records.ts';
import { droppedGenerationTasks } from '../../core/tasks/store/task-store.ts';
import type { WorkspacePageProps } from '../../forms/workspace-page.ts';
import { TaskMediaWaterfall } from '../../tasks/cards/task-media-waterfall.tsx';
import { useStoredTasks } from '../../tasks/cards/use-stored-tasks.ts';
import { Button, Fold, SectionHead } from '../../ui/index.ts';
import s from './package-page.module.css';
import type { PackageParts } from './package-parts.ts';
import { isBusy } from './package-work.ts';
import { pageId } from './package-work-base.ts';
import { storedPackageTasks, withDropped } from './stored-package.ts';

type PackageHistoryProps = PackageParts & Pick<WorkspacePageProps, 'apiClient' | 'businessMode'>;

/** The requests of earlier packages. The reports of the newer road are made from them. */
export function PackageHistory({ work, form, apiClient, businessMode }: PackageHistoryProps) {
  const tasks = useStoredTasks(pageId, businessMode);
  const busy = useStore(work.view, isBusy);
  const [chosen, setChosen] = useState<StoredGenerationTask>();
  // Set to true while rendering, which makes React render again at once; the `!isOpen` guard keeps
  // that from looping. It is not set back to false here.
  const [isOpen, setOpen] = useState(false);
  // Its card has the button that saves it again.
  if (!isOpen && tasks.some(isUnsaved)) setOpen(true);
  // The selector gives a plain boolean, so typing in the form renders this part again only when
  // the answer changes.
  const hasNewer = useStore(form.state, ({ products }) => {
    const reported = withDropped(tasks, droppedGenerationTasks(), products);
    return storedPackageTasks(reported, businessMode).length > 0;
  });
  // This return has to stay below all hooks, whose order must be the same in each render.
  if (tasks.length === 0 && !hasNewer) return null;

  const restore = (task: StoredGenerationTask, images: readonly string[]) => {
    // Tasks of another route are ignored, and the one chosen before stays chosen.
    if (task.generationRoute !== 'v2') return;
    setChosen(task);
    work.restore(task, images);
  };
  // The report button reads the products when it is pressed, so it gets the current ones without
  // following them.
  return (
    <section className={s.history}>
      {hasNewer && (
        <SectionHead
          title="新模型素材包任务 · 按原任务保存与恢复"
          end={
            <span className={s.moves}>
              {chosen && (
                <Button size="s" disabled={busy} onClick={() => void work.saveAgain(chosen)}>
                  重新保存选中任务
                </Button>
              )}
              <Button size="s" onClick={() => void work.writeReports(form.state.getState().products)}>
                按实际结果保存报告
              </Button>
            </span>
          }
        />
      )}
      {tasks.length > 0 && (
        <Fold lazy startsOpen={isOpen} title={hasNewer ? '任务记录' : '素材包任务'} summary={`${tasks.length} 个任务`}>
          <TaskMediaWaterfall
            apiClient={apiClient}
            businessMode={businessMode}
            page={pageId}
            limit={tasks.length}
            onRestore={restore}
          />
        </Fold>
      )}
    </section>
  );
}
