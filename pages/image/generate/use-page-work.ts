/*
 * Ties the page's work object to the life of a React component. The hook builds the work from the
 * current account, client and market, starts it and lets it follow the task store while mounted,
 * and returns it together with a view that renders again when the work's store changes. Options
 * reach the work through page.
 */
import { useLayoutEffect, useMemo } from 'react';
import { useStore } from 'zustand';
import { currentAccountScope } from '../../core/base/account-scope.ts';
import { pageParts } from '../../core/tasks/image-requests/page-parts.ts';
import * as tasks from '../../core/tasks/store/task-store.ts';
import { uploadFiles } from '../../core/tasks/uploads/upload-files.ts';
import { useLatest } from '../../forms/use-latest.ts';
import { createPageWork } from './page-work.ts';
import type { PageWorkParts, PageWorkSetup } from './page-work-base.ts';

const parts: PageWorkParts = { ...pageParts, upload: uploadFiles };

type PageWorkOptions = Pick<PageWorkSetup, 'apiClient' | 'businessMode'> & ReturnType<PageWorkSetup['page']>;

/** The page's paid work, for as long as the account and the market stay. */
export function usePageWork(options: PageWorkOptions) {
  const page = useLatest(options);

  const account = currentAccountScope();
  const { apiClient, businessMode } = options;
  // A new account, client or market builds a new work. The effect below depends on work, so the
  // old one is stopped before the new one starts.
  const work = useMemo(
    () => createPageWork({ account, apiClient, businessMode, page, parts }),
    [account, apiClient, businessMode, page],
  );

  useLayoutEffect(() => {
    // Listening begins before start, so a change event fired while the work starts already reaches
    // followTasks. The cleanup needs this same function reference to remove the listener.
    window.addEventListener(tasks.taskStoreChangeEvent, work.followTasks);
    work.start();
    return () => {
      window.removeEventListener(tasks.taskStoreChangeEvent, work.followTasks);
      work.stop();
    };
  }, [work]);

  return { work, view: useStore(work.view) };
}
