import type { StoredGenerationTask } from '../../core/base/stored-generation-task.ts';
import { isUnsent } from '../../core/tasks/image-requests/pending-request.ts';
import { createAddMaterials } from './add-materials.ts';
import { createAnalysisRun } from './analysis-run.ts';
import { createDesignerBase, type DesignerSetup } from './designer-base.ts';
import { isSending } from './designer-state.ts';
import { createOlderSetRun } from './older-set-run.ts';
import { createPageChoices } from './page-choices.ts';
import { createParking } from './parking.ts';
import { createPerImageWorkflow } from './per-image-workflow.ts';
import { createRecovery } from './recovery.ts';
import { parseRegenerationPreview } from './regeneration-group.ts';
import { createSetSaver } from './save-set.ts';
import { createSetTaskFollower } from './set-task-follower.ts';
import { createSetView } from './set-view.ts';
import { createSetStart } from './start-set.ts';
import { createWholeSetTasks } from './whole-set-results.ts';
import { createWholeSetWorkflow } from './whole-set-workflow.ts';

/**
 * The work of the page for product sets. It goes on while the page is hidden, and what a restart finds of it lies in
 * records: of images in the list of tasks and the ledger of the newer road, of an analysis in a store of its own.
 */
export function createDesignerWork(setup: DesignerSetup) {
  const base = createDesignerBase(setup);
  const view = createSetView(base);
  const saver = createSetSaver(base);
  const perImageWorkflow = createPerImageWorkflow(base, view);
  const wholeSetWorkflow = createWholeSetWorkflow(base);
  const older = createOlderSetRun(base, view, saver);
  const wholeSets = createWholeSetTasks(base, saver);
  const follower = createSetTaskFollower(base, wholeSets);
  const parking = createParking(base, follower);
  const analysis = createAnalysisRun(base, follower, parking);
  const choices = createPageChoices(base);
  const recovery = createRecovery(base, { view, follower, parking, older, wholeSets });
  const { isSubmitting } = analysis;

  base.view.subscribe((now, before) => {
    choices.keepChanges(now, before);
    // Images that were never sent look otherwise once nothing leaves any more.
    if (isSending(now) !== isSending(before)) view.follow();
  });

  return {
    view: base.view,
    ownerKey: base.ownerKey,
    businessMode: base.businessMode,
    remarked: base.remarked,
    saidOfPhotos: base.saidOfPhotos,
    saidOfOtherFiles: base.saidOfOtherFiles,
    ...choices,
    ...createAddMaterials(base, choices),
    ...createSetStart(base, { perImageWorkflow, older, parking, isSubmitting }),
    startAnalysis: analysis.startAnalysis,
    stopForegroundWait: analysis.stopForegroundWait,
    saveChosenSlots: saver.saveChosenSlots,
    saveWholeSet: () => wholeSetWorkflow.operations.saveSelected(),
    followTasks: view.follow,
    takeLateAnswer: recovery.takeLateAnswer,
    sweepParked: recovery.sweepParked,
    resumeOlderRouteRegenerations: recovery.resumeOlderRouteRegenerations,

    start(): void {
      base.open();
      perImageWorkflow.start();
      wholeSetWorkflow.start();
      recovery.restore();
      void choices.loadCapabilities();
      void recovery.sweepParked();
    },
    stop(): void {
      choices.keepDraft();
      base.close();
      follower.letGo();
      perImageWorkflow.stop();
      wholeSetWorkflow.stop();
    },

    sendUnsent: perImageWorkflow.sendUnsent,

    /** What was never sent, of whichever set. */
    async cancelUnsent(): Promise<void> {
      for (const { view: workflow, operations } of [perImageWorkflow, wholeSetWorkflow]) {
        if (workflow().pending.some(isUnsent)) await operations.cancelPending();
      }
    },

    restoreTaskRecord(task: StoredGenerationTask): void {
      if (wholeSetWorkflow.isWholeSet(task)) {
        base.set({ currentSetId: task.id, shownGroup: task.id, isWholeTask: true, saved: undefined });
        wholeSetWorkflow.operations.selectTask(task);
        return;
      }
      view.show(task.id);
      const fallback = parseRegenerationPreview(task) ? '原单张结果已恢复' : '已恢复任务记录';
      if (!base.state().message) base.remark(fallback, ['currentSetId']);
    },

    async resaveShownSet(): Promise<void> {
      const saved = new Set((await saver.resaveShown()).map(({ id }) => id));
      // The ledger of the newer road lets go of what is saved by now.
      const ids = perImageWorkflow.view().pending.flatMap(({ id }) => (saved.has(id) ? id : []));
      if (ids.length > 0) await perImageWorkflow.operations.recoverPending(ids);
    },

    /** A set goes with its images, also with those that the list has dropped: what was left unsent is given up. */
    deleteSetTask(id: string): void {
      const { loadGenerationTasks, writeGenerationTasks, droppedGenerationTasks, closeGenerationTask } = base.tasks;
      const isOfSet = (task: StoredGenerationTask) => [task.id, task.generationBatchId].includes(id);
      writeGenerationTasks(loadGenerationTasks().filter((task) => !isOfSet(task)));
      for (const task of droppedGenerationTasks().filter(isOfSet)) closeGenerationTask(task.id);
    },
  };
}

export type DesignerWork = ReturnType<typeof createDesignerWork>;
