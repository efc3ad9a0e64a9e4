/*
 * Connects the page to the task store and to the follower of the account's batches. Store events
 * lead to a delayed reading that refreshes the records and lets the follower look, while a
 * separate interval has it look after the tasks. Both effects start over when the kind or business
 * mode changes.
 */
import { useEffect, useMemo, useState } from 'react';
import { useStore } from 'zustand';
import { currentAccountScope } from '../../core/base/account-scope.ts';
import { pageParts } from '../../core/tasks/image-requests/page-parts.ts';
import * as tasks from '../../core/tasks/store/task-store.ts';
import { uploadFiles } from '../../core/tasks/uploads/upload-files.ts';
import { useLatest } from '../../forms/use-latest.ts';
import type { WorkspacePageProps } from '../../forms/workspace-page.ts';
import { followerOf } from './batch-follower.ts';
import type { BatchTaskType } from './batch-lines.ts';
import { type BatchWorkParts, createBatchWork } from './batch-work.ts';

const lookAfterPauseMs = 15_000;
/** A batch changes its list hundreds of times while it leaves, and nobody can read that fast. */
const readPauseMs = 200;

const readRecords = () => ({ tasks: tasks.loadGenerationTasks(), dropped: tasks.droppedGenerationTasks() });

/**
 * Made once outside the hook, so each render passes on the same object.
 */
const parts: BatchWorkParts = { ...pageParts, upload: uploadFiles };

interface BatchWorkOptions extends Pick<WorkspacePageProps, 'apiClient' | 'session' | 'businessMode'> {
  taskType: BatchTaskType;
  isPreparing: boolean;
}

/** The page's batches. A run goes on when its tab is closed; lost lines and notices are the business of all such pages. */
export function useBatchWork({ apiClient, session, businessMode, taskType, isPreparing }: BatchWorkOptions) {
  // Read through a ref, so a renewed session reaches running work without a new one being created
  // by the memo below.
  const latestSession = useLatest(session);

  const account = currentAccountScope();
  const work = useMemo(() => {
    const follower = followerOf(account, () => ({ apiClient, parts, storage: localStorage }));
    return createBatchWork({ apiClient, businessMode, parts, follower, session: latestSession });
  }, [account, apiClient, businessMode, latestSession]);
  const { follower } = work;

  const [records, setRecords] = useState(readRecords);

  useEffect(() => {
    let timer: ReturnType<typeof setTimeout> | undefined;
    const read = () => {
      // Cleared first, so that a store change caused by the look below can plan the next reading.
      timer = undefined;
      setRecords(readRecords());
      follower.look({ businessMode, taskType, isPreparing });
    };
    const readSoon = () => {
      // The first change starts the timer and the following ones join it: changes at 0, 50 and 190
      // ms give one reading at 200 ms.
      timer ??= setTimeout(read, readPauseMs);
    };
    read();
    window.addEventListener(tasks.taskStoreChangeEvent, readSoon);
    return () => {
      window.removeEventListener(tasks.taskStoreChangeEvent, readSoon);
      // Otherwise a planned reading would still look with the former kind or business mode.
      clearTimeout(timer);
    };
  }, [follower, businessMode, taskType, isPreparing]);

  useEffect(() => {
    // Runs at once and then every 15 seconds, without waiting for the previous call to end.
    const lookAfter = () => void follower.lookAfter({ businessMode, taskType });
    lookAfter();
    const timer = setInterval(lookAfter, lookAfterPauseMs);
    return () => clearInterval(timer);
  }, [follower, businessMode, taskType]);

  return {
    work,
    ...records,
    view: useStore(work.view),
    notice: useStore(follower.notices).find((notice) => notice.businessMode === businessMode),
  };
}
