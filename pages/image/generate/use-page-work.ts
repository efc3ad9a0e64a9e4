import { useLayoutEffect, useMemo } from 'react';
import { useStore } from 'zustand';
import type { ApiClient } from '../../core/api/client/create-client.ts';
import { currentAccountScope } from '../../core/base/account-scope.ts';
import type { BusinessMode } from '../../core/base/business-mode.ts';
import type { LoginSession } from '../../core/base/login-session.ts';
import { pageParts } from '../../core/tasks/image-requests/page-parts.ts';
import * as tasks from '../../core/tasks/store/task-store.ts';
import { uploadFiles } from '../../core/tasks/uploads/upload-files.ts';
import { useLatest } from '../../forms/use-latest.ts';
import { createPageWork } from './page-work.ts';
import type { PageWorkParts } from './page-work-base.ts';

const parts: PageWorkParts = { ...pageParts, upload: uploadFiles };

interface PageWorkOptions {
  apiClient: ApiClient;
  session: LoginSession | null;
  businessMode: BusinessMode;
  outputDir: string;
  chooseOutputDir: (folder: string) => void;
}

/** The page's paid work, for as long as the account and the market stay. */
export function usePageWork(options: PageWorkOptions) {
  const page = useLatest(options);

  const account = currentAccountScope();
  const { apiClient, businessMode } = options;
  const work = useMemo(
    () => createPageWork({ account, apiClient, businessMode, page, parts }),
    [account, apiClient, businessMode, page],
  );

  useLayoutEffect(() => {
    window.addEventListener(tasks.taskStoreChangeEvent, work.followTasks);
    work.start();
    return () => {
      window.removeEventListener(tasks.taskStoreChangeEvent, work.followTasks);
      work.stop();
    };
  }, [work]);

  return { work, view: useStore(work.view) };
}
