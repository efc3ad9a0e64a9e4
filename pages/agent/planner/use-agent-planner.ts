/*
 * Ties a planner to a React page and hands out its methods and view state as one workspace object.
 * The planner is made anew when the client, account, business mode or preview changes, and
 * useStore renders again when its state does. One effect enters the planner; a second takes over a
 * handoff and looks after the runs while the page is active.
 */
import { useEffect, useMemo } from 'react';
import { useStore } from 'zustand';
import type { ApiClient } from '../../core/api/client/create-client.ts';
import { currentAccountScope } from '../../core/base/account-scope.ts';
import type { BusinessMode } from '../../core/base/business-mode.ts';
import type { LoginSession } from '../../core/base/login-session.ts';
import { pageClock } from '../../core/tasks/clock.ts';
import { initialOutputDir } from '../../core/tasks/output-folders.ts';
import { saveResultsForPreview } from '../../core/tasks/saving/save-results.ts';
import { cacheResultImages } from '../../core/tasks/store/preview-cache.ts';
import { upsertGenerationTask } from '../../core/tasks/store/task-store.ts';
import { uploadFiles } from '../../core/tasks/uploads/upload-files.ts';
import type { AgentWorkspaceState } from '../workspace-state.ts';
import { createAgentPlanner } from './planner.ts';
import type { PlannerParts } from './planner-base.ts';
import type { AgentPreviewProvider } from './turn-request.ts';

const lookAfterPauseMs = 15_000;

const pageParts = (businessMode: BusinessMode): PlannerParts => ({
  storage: localStorage,
  runStorage: sessionStorage,
  clock: pageClock,
  upload: uploadFiles,
  // A function, so the folder is looked up when it is needed and not when the planner is made.
  outputDir: () => initialOutputDir('multi_image', businessMode),
  store: upsertGenerationTask,
  save: saveResultsForPreview,
  keepPreviews: cacheResultImages,
});

/**
 * Either a preview provider or a client with its session; the type rules out having a preview
 * without one of the two shapes.
 */
type AgentPlannerOptions = { businessMode?: BusinessMode; active?: boolean } & (
  | { preview: AgentPreviewProvider }
  | { preview?: undefined; apiClient: ApiClient; session: LoginSession }
);

export function useAgentPlanner(options: AgentPlannerOptions): AgentWorkspaceState {
  const { businessMode = 'domestic', active = true, preview } = options;
  const apiClient = options.preview ? undefined : options.apiClient;
  const account = currentAccountScope();
  // biome-ignore lint/correctness/useExhaustiveDependencies: refreshed balances are no other sign-in
  const planner = useMemo(() => {
    // A changed session alone makes no new planner, so this one keeps the session it was created
    // with.
    const owner = options.preview ? { preview: options.preview } : { ...options, account, businessMode };
    return createAgentPlanner(owner, pageParts(businessMode));
  }, [apiClient, account, businessMode, preview]);
  const { waiting, capabilityError, error, ...view } = useStore(planner.view);

  // Has to stand before the next effect: React runs them in order, and the conversations must be
  // loaded before shown looks for a handoff.
  useEffect(() => planner.enter(), [planner]);
  useEffect(() => {
    // An inactive page has no timer. On becoming active it looks after the runs at once, then
    // every 15 seconds.
    if (!active) return;
    planner.shown();
    planner.lookAfter();
    const timer = setInterval(planner.lookAfter, lookAfterPauseMs);
    return () => clearInterval(timer);
  }, [planner, active]);

  // An error from an action hides the notice about missing models, and planning concerns just the
  // conversation on show, though others may be waiting too.
  return {
    ...planner,
    ...view,
    error: error || capabilityError,
    planning: waiting.includes(view.activeId),
    current: view.conversations.find(({ id }) => id === view.activeId),
  };
}
