/*
 * Joins a batch, its workflow and the React page. The batch is made first because the workflow
 * needs its event handler; the stores then redraw the page when rows or the running state change.
 */
import { useEffect, useRef, useState } from 'react';
import { useStore } from 'zustand';
import { currentAccountScope } from '../../core/base/account-scope.ts';
import { pageParts } from '../../core/tasks/image-requests/page-parts.ts';
import { uploadFiles } from '../../core/tasks/uploads/upload-files.ts';
import type { WorkspacePageProps } from '../../forms/workspace-page.ts';
import { useBuyerShowWorkflow } from './buyer-show-workflow.ts';
import { createBuyerBatch } from './run-buyer-batch.ts';

type BuyerBatchOptions = Pick<WorkspacePageProps, 'apiClient' | 'session' | 'businessMode'>;

/** The rows of the page and the paid work that they wait for. */
export function useBuyerBatch({ apiClient, session, businessMode }: BuyerBatchOptions) {
  // The initializer runs once per mounted page, so rows survive redraws. The account and the other
  // inputs are those of the first render.
  const [batch] = useState(() => {
    const parts = { ...pageParts, upload: uploadFiles };
    return createBuyerBatch({ account: currentAccountScope(), apiClient, businessMode, parts });
  });
  const draftRevisionRef = useRef(0);
  const workflow = useBuyerShowWorkflow({
    ...{ apiClient, session, businessMode, draftRevisionRef },
    page: 'buyer_show_batch',
    onEvent: batch.onEvent,
  });

  // Returns the function that ends the watch, which React calls on unmount.
  useEffect(() => batch.followRecords(), [batch]);

  return { batch, workflow, rows: useStore(batch.rows), view: useStore(batch.view) };
}
