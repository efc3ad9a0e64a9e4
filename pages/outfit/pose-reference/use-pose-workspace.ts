/*
 * Connects the pose page to its workspace: the hook gives `create` to `useTwoRoadWork`, which
 * supplies the setup.
 */
import type { WorkspacePageProps } from '../../forms/workspace-page.ts';
import type { TwoRoadSetup } from '../workspace/two-road-view.ts';
import { useTwoRoadWork } from '../workspace/use-two-road-work.ts';
import type { ImportPose } from './build-batch.ts';
import { importOwnPose } from './own-poses.ts';
import { importPoseTemplate } from './pose-templates.ts';
import { createPoseWorkspace } from './pose-workspace.ts';

const create = (setup: TwoRoadSetup) => {
  const { apiClient } = setup;
  // Own poses are fetched by asset and others by template; `assertWanted` is passed on, so either
  // import can be told that it's no longer wanted.
  const importPose: ImportPose = (pose, assertWanted) =>
    pose.source === 'custom'
      ? importOwnPose(apiClient, pose.assetId, assertWanted)
      : importPoseTemplate(apiClient, pose.templateId, assertWanted);
  return createPoseWorkspace(setup, importPose);
};

export const usePoseGenerationWorkspace = (props: Pick<WorkspacePageProps, 'apiClient' | 'session' | 'businessMode'>) =>
  useTwoRoadWork(props, 'pose_generation', create);
