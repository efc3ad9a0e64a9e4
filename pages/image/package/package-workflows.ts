import { createImageWorkflow, type ImageWorkflow } from '../../core/tasks/image-requests/workflow-controller.ts';
import { byStep as forEachStep, type PackageStep, packageStepOrder, packageSteps } from './package-steps.ts';
import { type PackageWorkBase, pageId } from './package-work-base.ts';
import { preparePackageResult } from './prepare-package-result.ts';

/** The requests on the newer road: each step has a workflow and a ledger of its own. */
export function createPackageWorkflows(work: PackageWorkBase) {
  const { account, apiClient, businessMode, view } = work;
  const draftRevisionRef = { current: 0 };
  const pairOf = (step: PackageStep) => ({ page: pageId, workspace: packageSteps[step].workspace });
  let isAlive = false;

  const byStep: Record<PackageStep, ImageWorkflow> = forEachStep((step) => {
    const settings = {
      apiClient,
      businessMode,
      pendingWorkflow: pairOf(step),
      capabilityWorkflowId: packageSteps[step].capability,
      draftRevisionRef,
      prepareResult: preparePackageResult,
      keepsUnsent: true,
    };
    const options = () => ({ ...settings, session: work.session() });
    const workflow = createImageWorkflow({ account, settings, options, parts: work });
    workflow.subscribe(() =>
      view.setState(({ workflows }) => ({ workflows: { ...workflows, [step]: workflow.view() } })),
    );
    return workflow;
  });

  return {
    byStep,
    pairOf,
    draftRevisionRef,
    isAlive: () => isAlive,

    start(): void {
      isAlive = true;
      for (const step of packageStepOrder) byStep[step].start();
    },
    stop(): void {
      isAlive = false;
      for (const step of packageStepOrder) byStep[step].stop();
    },

    /**
     * What was quoted for the form as it was is void. Counted once for all steps: this follows every key press. A package
     * that is leaving leaves whole.
     */
    formChanged(): void {
      if (packageStepOrder.some((step) => byStep[step].view().isSending)) return;
      draftRevisionRef.current += 1;
      for (const step of packageStepOrder) {
        if (byStep[step].view().review) byStep[step].operations.invalidateQuote();
      }
    },
  };
}

export type PackageWorkflows = ReturnType<typeof createPackageWorkflows>;
