import { isOnNewerRoad } from '../../core/contracts/generation-v2/models.ts';
import { refuseUnless } from '../../core/contracts/refuse-unless.ts';
import type { PendingImageRequest } from '../../core/tasks/image-requests/pending-request.ts';
import {
  capabilityBeingRead,
  type ImageWorkflowCapability,
} from '../../core/tasks/image-requests/workflow-capability.ts';
import { createImageWorkflow } from '../../core/tasks/image-requests/workflow-controller.ts';
import type { ImageWorkflowOptions } from '../../core/tasks/image-requests/workflow-run.ts';
import type { OutfitLegacyPendingRequest, OutfitPage } from '../older-road/pending-outfit.ts';
import { createOutfitLegacyWorkflow } from '../older-road/workflow.ts';
import type { OutfitParameters } from '../outfit-models.ts';
import type { TwoRoadSetup } from './two-road-view.ts';

/** The two roads to paid pictures. */
export function createRoads(
  { account, apiClient, businessMode, state, parts }: TwoRoadSetup,
  page: OutfitPage,
  shared: Pick<Required<ImageWorkflowOptions>, 'draftRevisionRef' | 'notice'>,
  onChange: () => void,
) {
  const pendingWorkflow = { page, workspace: 'poster' };
  const settings = { apiClient, businessMode, pendingWorkflow, capabilityWorkflowId: 'poster' };
  const roadOptions = () => ({
    session: state().session,
    ...shared,
    onEvent: onChange,
    onPreview: onChange,
  });
  // There the next press sends the rest; the other page orders by itself what is missing.
  const keepsUnsent = page === 'pose_generation';
  const newer = createImageWorkflow({
    account,
    settings,
    options: () => ({ ...settings, ...roadOptions(), allTaskPreviews: true, keepsUnsent }),
    parts,
  });
  const older = createOutfitLegacyWorkflow({ account, apiClient, businessMode, page, options: roadOptions, parts });

  /** While the service is asked again, its last answer stays. */
  let known = newer.view().capability;
  newer.subscribe(() => {
    const { capability } = newer.view();
    if (capability !== capabilityBeingRead) known = capability;
  });

  /** What the road of the model offers. */
  const capabilityOf = (model: string): ImageWorkflowCapability =>
    isOnNewerRoad(model) ? known : older.capability(model);

  /** The tiers that the service names for a model; nothing where the model's own list holds. */
  function offeredTiers(model: string) {
    return isOnNewerRoad(model) && known.available ? known.resolutionOptions : undefined;
  }

  /** Whether the service takes pictures with these settings at the moment. */
  function assertOffered({ model, resolution, ratio }: OutfitParameters): void {
    const { available, message, resolutionOptions } = capabilityOf(model);
    refuseUnless(available, message);
    const tier = resolutionOptions.find(({ value, disabled }) => value === resolution && !disabled);
    const isOffered = tier?.ratioOptions.some(({ value }) => value === ratio) === true;
    refuseUnless(isOffered, '请选择当前服务支持的清晰度和比例');
  }

  /** The open requests of both roads. Throws while one of the two lists is damaged. */
  function readPending(): readonly (PendingImageRequest | OutfitLegacyPendingRequest)[] {
    return [
      ...parts.ledger.readImageRecoveryLedger(businessMode, account, pendingWorkflow),
      ...parts.journal.readOutfitLegacyPending(businessMode, account, page),
    ];
  }

  return {
    newer,
    older,
    roadOf: (model: string | undefined) => (isOnNewerRoad(model) ? newer : older),
    capabilityOf,
    offeredTiers,
    assertOffered,
    readPending,
  };
}
