/*
 * Ties an image workflow, which lives outside React, to a mounted page. The workflow is made from
 * the settings that define it, started and stopped by a layout effect, and its view is read as an
 * external store. Other options reach it through a getter, so they may change with a rendering
 * without ending the work.
 */
import { useLayoutEffect, useMemo, useSyncExternalStore } from 'react';
import { currentAccountScope } from '../core/base/account-scope.ts';
import { pageParts } from '../core/tasks/image-requests/page-parts.ts';
import { createImageWorkflow, type ImageWorkflow } from '../core/tasks/image-requests/workflow-controller.ts';
import type { ImageWorkflowOptions, ImageWorkflowView } from '../core/tasks/image-requests/workflow-run.ts';
import { useLatest } from './use-latest.ts';

export type ImageGenerationWorkflow = ImageWorkflowView & ImageWorkflow['operations'];

/** The paid image work of a page. It lasts as long as the page is mounted, the account stays and the settings do. */
export function useImageGenerationWorkflow(options: ImageWorkflowOptions): ImageGenerationWorkflow {
  const latest = useLatest(options);

  const account = currentAccountScope();
  const { apiClient, businessMode, capabilityWorkflowId, enabled = true, backgroundPolling = true } = options;
  const { page, workspace } = options.pendingWorkflow;
  const workflow = useMemo(() => {
    // Built from its two texts, so that a caller's new but equal object does not make a new
    // workflow.
    const pendingWorkflow = { page, workspace };
    const settings = { apiClient, businessMode, pendingWorkflow, capabilityWorkflowId, enabled, backgroundPolling };
    return createImageWorkflow({ account, settings, options: latest, parts: pageParts });
  }, [account, apiClient, businessMode, page, workspace, capabilityWorkflowId, enabled, backgroundPolling, latest]);

  // The effect inside useLatest is declared earlier and runs first, so start() already finds the
  // options of this rendering.
  useLayoutEffect(() => {
    workflow.start();
    return workflow.stop;
  }, [workflow]);

  // view() has to return the same object until something changes; otherwise React would render
  // again and again.
  return { ...useSyncExternalStore(workflow.subscribe, workflow.view), ...workflow.operations };
}
