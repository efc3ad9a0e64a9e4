import { useRef } from 'react';
import { publicText } from '../../core/api/error-texts/customer-message.ts';
import { unsentOfDraft } from '../../core/tasks/image-requests/pending-request.ts';
import { rememberOutputDir } from '../../core/tasks/output-folders.ts';
import { useImageGenerationWorkflow } from '../../forms/use-image-generation-workflow.ts';
import type { WorkspacePageProps } from '../../forms/workspace-page.ts';
import { pageId } from './batch-settings.ts';
import type { BatchOrder, BatchWork } from './batch-work.ts';
import { buildDetailCollageRequests, prepareDetailCollageResult, sheetFault } from './collage-requests.ts';
import { lineOfTask } from './line-rows.ts';

interface SheetsOptions extends Pick<WorkspacePageProps, 'apiClient' | 'session' | 'businessMode'> {
  work: BatchWork;
  order: BatchOrder;
  /** The page makes films alone. */
  enabled: boolean;
}

/** Sheets on the newer road. They are followed whichever kind of batch the page shows. */
export function useSheets({ work, order, enabled, ...page }: SheetsOptions) {
  const draftRevisionRef = useRef(0);
  const workflow = useImageGenerationWorkflow({
    ...page,
    pendingWorkflow: { page: pageId, workspace: 'detail' },
    capabilityWorkflowId: 'detail',
    enabled,
    draftRevisionRef,
    prepareResult: prepareDetailCollageResult,
    keepsUnsent: true,
  });
  const { capability, busy, pending, message, hasFailed } = workflow;
  const unsent = busy ? [] : unsentOfDraft(pending);
  const fault = sheetFault(capability, order.settings);

  return {
    ...{ capability, busy, pending, fault, hasFailed },
    message: publicText(message),
    unsent,
    canStart: !busy && capability.available && fault === '',

    /** What was never sent goes first, as it was, into the folder that is chosen now. */
    async start(): Promise<void> {
      rememberOutputDir(pageId, page.businessMode, order.settings.outputDir);
      if (unsent.length > 0) work.show('detail', unsent.map(lineOfTask));
      const revision = draftRevisionRef.current;
      /** Lines of an older form are never sent, so the table stays with the newer one. */
      const begin: BatchWork['begin'] = (...lines) => {
        if (draftRevisionRef.current === revision) work.begin(...lines);
      };
      await workflow.beginQuote(() => buildDetailCollageRequests({ ...work, begin }, order, capability));
    },
    cancelUnsent: () => void workflow.cancelPending(),
    /** What is being prepared for an older form is not sent. */
    formChanged: workflow.invalidateQuote,
  };
}

export type Sheets = ReturnType<typeof useSheets>;
