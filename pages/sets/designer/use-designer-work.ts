/*
 * Ties the designer's work, which lives outside React, to the life of the page. `useDesignerWork`
 * builds the work, connects it to window events and timers while mounted, and disconnects and
 * stops it on cleanup. `useDesigner` then reads single values from the work's store.
 */
import { useLayoutEffect, useMemo } from 'react';
import { useStore } from 'zustand';
import { currentAccountScope } from '../../core/base/account-scope.ts';
import { refuseFullDisk } from '../../core/base/full-disk.ts';
import { pageParts } from '../../core/tasks/image-requests/page-parts.ts';
import * as tasks from '../../core/tasks/store/task-store.ts';
import { uploadFiles } from '../../core/tasks/uploads/upload-files.ts';
import { useLatest } from '../../forms/use-latest.ts';
import type { DesignerParts, DesignerSetup } from './designer-base.ts';
import type { DesignerState } from './designer-state.ts';
import { createDesignerWork, type DesignerWork } from './designer-work.ts';
import { lateAnswerEvent } from './pending-task.ts';

const parkedPauseMs = 15_000;
const regenerationPauseMs = 30_000;

const parts: DesignerParts = {
  ...pageParts,
  // A getter, so `localStorage` is touched when the work asks for it and not while the module
  // loads.
  get storage() {
    return localStorage;
  },
  upload: uploadFiles,
  refuseFullDisk,
  announceLateAnswer: () => window.dispatchEvent(new Event(lateAnswerEvent)),
};

type DesignerOptions = Pick<DesignerSetup, 'apiClient' | 'businessMode'> & ReturnType<DesignerSetup['page']>;

/** The page's work, for as long as the account and the market stay. Parts of the page ask it for what they show. */
export function useDesignerWork(options: DesignerOptions): DesignerWork {
  // Options outside the memo's list, such as the session, reach the work through this holder, so a
  // change in them doesn't build new work.
  const page = useLatest(options);

  const account = currentAccountScope();
  const { apiClient, businessMode } = options;
  const work = useMemo(
    () => createDesignerWork({ account, apiClient, businessMode, page, parts }),
    [account, apiClient, businessMode, page],
  );

  // Listeners are attached before `start`, so an event sent during the start is heard. Cleanup
  // must take away the same function references, and new work runs this whole effect again.
  useLayoutEffect(() => {
    window.addEventListener(tasks.taskStoreChangeEvent, work.followTasks);
    window.addEventListener(lateAnswerEvent, work.takeLateAnswer);
    work.start();
    const timers = [
      setInterval(work.sweepParked, parkedPauseMs),
      setInterval(work.resumeOlderRouteRegenerations, regenerationPauseMs),
    ];
    return () => {
      window.removeEventListener(tasks.taskStoreChangeEvent, work.followTasks);
      window.removeEventListener(lateAnswerEvent, work.takeLateAnswer);
      for (const timer of timers) clearInterval(timer);
      work.stop();
    };
  }, [work]);

  return work;
}

/** What the page shows of its work. Only a new value draws its reader again. */
export function useDesigner<Value>(work: DesignerWork, read: (state: DesignerState) => Value): Value {
  return useStore(work.view, read);
}
