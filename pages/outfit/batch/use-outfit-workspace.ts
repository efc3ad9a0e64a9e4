import { useEffect } from 'react';
import type { WorkspacePageProps } from '../../forms/workspace-page.ts';
import { detectOutfitPoseSignature } from '../poses/detect-pose.ts';
import type { TwoRoadSetup } from '../workspace/two-road-view.ts';
import { useTwoRoadWork } from '../workspace/use-two-road-work.ts';
import { createOutfitWorkspace } from './outfit-workspace.ts';

const create = (setup: TwoRoadSetup) => createOutfitWorkspace(setup, detectOutfitPoseSignature);

/** What nobody has heard of for long may be ordered once more, and only the time says so. */
const lookAfterPauseMs = 60_000;

export function useOutfitWorkspace(props: Pick<WorkspacePageProps, 'apiClient' | 'session' | 'businessMode'>) {
  const outfit = useTwoRoadWork(props, 'outfit_batch', create);
  const { readTasks } = outfit.work;
  useEffect(() => {
    const timer = setInterval(readTasks, lookAfterPauseMs);
    return () => clearInterval(timer);
  }, [readTasks]);
  return outfit;
}
