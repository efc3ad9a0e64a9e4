import { useEffect, useMemo } from 'react';
import { useStore } from 'zustand';
import { accountScopeOf, currentAccountScope } from '../../core/base/account-scope.ts';
import { saveResultsForPreview } from '../../core/tasks/saving/save-results.ts';
import { useLatest } from '../../forms/use-latest.ts';
import type { WorkspacePageProps } from '../../forms/workspace-page.ts';
import { useConfirm } from '../../ui/index.ts';
import type { PoseView } from './pose-view.ts';
import { createPoseWorkspace, type PoseWorkspace } from './pose-workspace.ts';

type PoseWorkspaceOptions = Pick<WorkspacePageProps, 'apiClient' | 'session' | 'active' | 'businessMode'> & {
  outputDir: string;
};

/** The page's work, for as long as the account stays, and when it asks the service by itself. */
export function usePoseWorkspace({ apiClient, session, active, businessMode, outputDir }: PoseWorkspaceOptions) {
  const confirm = useConfirm();
  const isSignedIn = accountScopeOf(session) !== '';
  const page = useLatest({ active, isSignedIn, businessMode, outputDir, confirm });

  const account = currentAccountScope();
  const work = useMemo(
    () =>
      createPoseWorkspace({
        account,
        apiClient,
        storage: localStorage,
        save: saveResultsForPreview,
        page,
      }),
    [account, apiClient, page],
  );
  const view = useStore(work.view);
  useEffect(() => work.open(), [work]);
  useFollowing(work, view, { isSignedIn, isShown: active && isSignedIn, outputDir });
  return { work, view, isSignedIn };
}

interface PageState {
  isSignedIn: boolean;
  isShown: boolean;
  outputDir: string;
}

/** What is paid for is followed and saved whichever page shows. All else waits for the seller. */
function useFollowing(work: PoseWorkspace, view: PoseView, { isSignedIn, isShown, outputDir }: PageState): void {
  const { mode, currentTask, taskItems, previewRequest } = view;
  const { confirmedSelection, readyPoses, preparations, uploadingReferences } = view;
  useEffect(() => (isSignedIn ? work.followTasks() : undefined), [work, isSignedIn]);
  useEffect(() => (isShown ? work.refreshWhileShown() : undefined), [work, isShown]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: each mode has models and poses of its own
  useEffect(() => {
    if (isShown) work.loadMode();
  }, [work, isShown, mode]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: whatever has ended is saved
  useEffect(() => {
    if (isSignedIn) work.saveFinishedTasks();
  }, [work, isSignedIn, currentTask, taskItems, outputDir]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: every change of the choice changes what is shown
  useEffect(() => work.showChosenPoses(), [work, isShown, mode, confirmedSelection, readyPoses]);

  const isOutdated = previewRequest !== undefined && !previewRequest.isCurrentResult();
  useEffect(() => {
    if (isOutdated) work.closeResultPreview();
  }, [work, isOutdated]);

  const isPreparing = preparations.length > 0;
  // biome-ignore lint/correctness/useExhaustiveDependencies: every change begins a new wait
  useEffect(
    () => (isShown && isPreparing ? work.followPreparations() : undefined),
    [work, isShown, isPreparing, preparations.length, uploadingReferences],
  );
}
