import type { StoredGenerationTask } from '../../core/base/stored-generation-task.ts';
import { thingsOfPress } from '../../core/tasks/store/own-things.ts';
import { createOlderRun } from './older-run.ts';
import { leftBehind, packageBatchIntact } from './package-batch.ts';
import type { PackageOrder } from './package-options.ts';
import { requestsOfPackage } from './package-signature.ts';
import { type PackageStep, packageStepOrder } from './package-steps.ts';
import { thingsOf } from './package-things.ts';
import {
  createPackageWorkBase,
  type PackageWorkSetup,
  type PackageWorkView,
  pendingRequests,
} from './package-work-base.ts';
import { createPackageWorkflows } from './package-workflows.ts';
import { writePackageReportsFromResults } from './stored-reports.ts';
import { createPackageSubmission } from './submit-package.ts';

/** The paid work of the package page, on both roads. It goes on while the page is hidden. */
export function createPackageWork(setup: PackageWorkSetup) {
  const work = createPackageWorkBase(setup);
  const workflows = createPackageWorkflows(work);
  const submission = createPackageSubmission(work, workflows);
  const runPackageOlderRoute = createOlderRun(work);

  const workflowOf = ({ details }: StoredGenerationTask) =>
    workflows.byStep[packageStepOrder.find((step) => step === details?.packageStep) ?? 'main_images'];

  return {
    view: work.view,
    start: workflows.start,
    stop: workflows.stop,
    formChanged: workflows.formChanged,

    async submit(order: PackageOrder): Promise<void> {
      if (isBusy(work.view.getState())) return;
      work.notice.press();
      await (order.options.model === 'legacy' ? runPackageOlderRoute(order) : submission.startPackageV2Run(order));
    },

    /** What a press makes: of a package of which something stayed behind, that alone. */
    thingsOfPress(order: PackageOrder): readonly string[] {
      const pending = order.options.model === 'legacy' ? [] : pendingRequests(work.view.getState());
      const rest = leftBehind(requestsOfPackage(order, work.businessMode, pending));
      return thingsOfPress(rest, thingsOf(order, work.businessMode));
    },

    writeReports: (products?: PackageOrder['products']) =>
      writePackageReportsFromResults(work, workflows.isAlive, products),

    async cancelUnsent(step: PackageStep): Promise<void> {
      work.notice.press();
      await workflows.byStep[step].operations.cancelPending();
    },

    /** Whether what was quoted is all that is left to send of its packages. */
    isBatchIntact(): boolean {
      const quoted = packageStepOrder.flatMap((step) => workflows.byStep[step].view().review?.tasks ?? []);
      try {
        return packageBatchIntact(quoted, submission.readLedgers(), work.tasks.loadGenerationTasks());
      } catch {
        return false; // a ledger can't be read
      }
    },

    sendsRest: submission.sendsRest,

    /** What the seller takes up again from its card. */
    restore(task: StoredGenerationTask, images: readonly string[]): void {
      workflowOf(task).operations.selectTask(task, images);
    },
    saveAgain: (task: StoredGenerationTask) => workflowOf(task).operations.saveSelected(),

    forgetRows(): void {
      work.notice.press();
      work.view.setState({ rows: [] });
    },
    notice: work.notice,
    show: work.show,
  };
}

export type PackageWork = ReturnType<typeof createPackageWork>;

/** A press would start a second package beside the first. */
export const isBusy = ({ isRunning, isPreparing, workflows }: PackageWorkView): boolean =>
  isRunning || isPreparing || packageStepOrder.some((step) => workflows[step].busy);

/** A package leaves whole: what is typed now would hold parts of it back. */
export const isLeaving = ({ workflows }: PackageWorkView): boolean =>
  packageStepOrder.some((step) => workflows[step].isSending);
