/*
 * Gives a page its outfit workspace, by running the shared two-road hook for 'outfit_batch' with a
 * creator that finds poses through `detectOutfitPoseSignature`.
 */
import type { WorkspacePageProps } from '../../forms/workspace-page.ts';
import { detectOutfitPoseSignature } from '../poses/detect-pose.ts';
import type { TwoRoadSetup } from '../workspace/two-road-view.ts';
import { useTwoRoadWork } from '../workspace/use-two-road-work.ts';
import { createOutfitWorkspace } from './outfit-workspace.ts';

/**
 * Made once, outside the hook, so each render passes the same function.
 */
const create = (setup: TwoRoadSetup) => createOutfitWorkspace(setup, detectOutfitPoseSignature);

export const useOutfitWorkspace = (props: Pick<WorkspacePageProps, 'apiClient' | 'session' | 'businessMode'>) =>
  useTwoRoadWork(props, 'outfit_batch', create);
