/*
 * Ties one long-lived work object to a React page. The work is built by `create` from the account,
 * client, mode and a state handle, is started and stopped by a layout effect, and publishes
 * through a store whose current value the hook returns for rendering.
 */
import { useLayoutEffect, useMemo } from 'react';
import { type StoreApi, useStore } from 'zustand';
import { currentAccountScope } from '../../core/base/account-scope.ts';
import { taskStoreChangeEvent } from '../../core/tasks/store/task-store.ts';
import { useLatest } from '../../forms/use-latest.ts';
import { useToolOutputDir } from '../../forms/use-tool-output-dir.ts';
import type { WorkspacePageProps } from '../../forms/workspace-page.ts';
import type { OutfitPage } from '../older-road/pending-outfit.ts';
import { pageParts } from './page-parts.ts';
import type { PageState, TwoRoadSetup } from './two-road-view.ts';

interface Work<View> {
  view: StoreApi<View>;
  start: () => void;
  stop: () => void;
  readTasks: () => void;
}

type PageProps = Pick<WorkspacePageProps, 'apiClient' | 'session' | 'businessMode'>;

/** The work of a page, for as long as the account and the market stay. `create` is the same in every rendering. */
export function useTwoRoadWork<View, Own extends Work<View>>(
  { apiClient, session, businessMode }: PageProps,
  page: OutfitPage,
  create: (setup: TwoRoadSetup) => Own & Work<View>,
) {
  const [outputDir, chooseOutputDir] = useToolOutputDir(page, { apiClient, businessMode });
  const state = useLatest<PageState>({ session, outputDir, chooseOutputDir });

  const account = currentAccountScope();
  // The session and output folder aren't dependencies themselves: the work reaches them through
  // `state`.
  const work = useMemo(
    () => create({ account, apiClient, businessMode, state, parts: pageParts }),
    [account, apiClient, businessMode, create, state],
  );

  // Listening begins before `start`, so a task event fired while starting still reaches
  // `readTasks`. That method is handed over unbound and must not rely on `this`.
  useLayoutEffect(() => {
    window.addEventListener(taskStoreChangeEvent, work.readTasks);
    work.start();
    return () => {
      window.removeEventListener(taskStoreChangeEvent, work.readTasks);
      work.stop();
    };
  }, [work]);

  return { work, view: useStore(work.view), outputDir };
}
