import type { BusinessMode } from '../core/base/business-mode.ts';
import type { LoginSession } from '../core/base/login-session.ts';
import type { StoredGenerationTask, TaskDetails } from '../core/base/stored-generation-task.ts';
import { isOnNewerRoad } from '../core/contracts/generation-v2/models.ts';
import { type ImageModelId, imageModelDisplayName } from '../core/contracts/image-models/catalogue.ts';
import type { MultiImageReference } from '../core/contracts/multi-image/request-bodies.ts';
import { requestByModel } from '../core/contracts/multi-image/request-by-model.ts';
import type { OutfitParameters } from './outfit-models.ts';

/** The request of one picture, before it is sent. */
interface PictureTask {
  /** Also the service's name for it. */
  id: string;
  batchId: string;
  page: 'outfit_batch' | 'pose_generation';
  workspace: string;
  title: string;
  accountScope: string;
  businessMode: BusinessMode;
  session: LoginSession;
  outputDir: string;
  settings: OutfitParameters & { model: ImageModelId };
  /** The size or ratio that the model is asked for. */
  aspectRatio: string;
  prompt: string;
  /** What the seller gets with it (`thingKey`). */
  orderedThing: string;
  /** The addresses of the pictures that the prompt names by their place. */
  urls: readonly string[];
  /** Where the newer road takes them by another name. */
  imageRefs?: readonly MultiImageReference[];
  details: TaskDetails;
  /** The place of the picture within its batch: walls show the newest first, and a batch in its order. */
  place: number;
  /** When the batch was made, the same for all of it. */
  batchTime?: number | undefined;
}

/** What the records of both pages have in common, whatever the model. */
export function pictureTaskRecord(task: PictureTask): StoredGenerationTask {
  const { id, batchId, accountScope, businessMode, session, settings, urls, imageRefs, prompt } = task;
  const { model, resolution, ratio } = settings;
  const now = new Date((task.batchTime ?? Date.now()) - task.place).toISOString();
  return {
    id,
    storageAccountScope: accountScope,
    businessMode,
    page: task.page,
    workspace: task.workspace,
    title: task.title,
    outputCount: '1',
    status: '准备中',
    progress: 0,
    operator: session.actor_user_name || '当前账号',
    outputDir: task.outputDir,
    selectedClientModel: model,
    targetOutputSize: task.aspectRatio,
    ...(isOnNewerRoad(model) && { generationRoute: 'v2' }),
    generationBatchId: batchId,
    generationSubmissionState: 'unconfirmed',
    resultIndex: 0,
    regenerateRequest: requestByModel(model, {
      businessMode,
      sizeTier: resolution,
      aspectRatio: ratio,
      outputCount: 1,
      prompt,
      urls,
      clientRequestId: id,
      ...(imageRefs && { imageRefs }),
    }),
    details: {
      模型: imageModelDisplayName(model),
      比例: ratio,
      分辨率: resolution,
      orderedThing: task.orderedThing,
      ...task.details,
    },
    createdAt: now,
    updatedAt: now,
  };
}
