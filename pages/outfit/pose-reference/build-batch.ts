/*
 * Turns the planned pictures of one batch into generation tasks. The model is uploaded first, then
 * the pieces, then the poses, and each stage waits for the one before; the tasks are built only
 * when all uploads are there, in the order of `pictures`. `assertWanted` stands around each
 * upload, so a batch that is given up stops by its throwing.
 */
import { Refusal } from '../../core/base/refusal.ts';
import type { StoredGenerationTask } from '../../core/base/stored-generation-task.ts';
import { isOnNewerRoad } from '../../core/contracts/generation-v2/models.ts';
import { refuseUnless } from '../../core/contracts/refuse-unless.ts';
import { runWithConcurrency } from '../../core/tasks/concurrency.ts';
import { assertUsableReferenceUrl } from '../../core/tasks/image-requests/reference-addresses.ts';
import { makeClientRequestId } from '../../core/tasks/request-ids.ts';
import type { UploadedFile } from '../../core/tasks/uploads/upload-files.ts';
import { type Material, readPicture } from '../workspace/materials.ts';
import type { TwoRoadWork } from '../workspace/two-road-work.ts';
import { pieceNames } from './piece-names.ts';
import { type PoseEntry, poseEntryKey } from './pose-entry.ts';
import type { PoseForm, PoseGenerationSettings } from './pose-form.ts';
import { buildPoseGenerationTask, type ReferencePicture } from './pose-task.ts';

/** One picture of the batch. */
export interface PosePicture {
  /**
   * Pictures of one piece must share the same object: uploads are collected and found again by
   * identity, not by id.
   */
  garment: Material;
  pose: PoseEntry;
  /** Its place among those of its piece, from 1. */
  garmentOutputNumber: number;
}

interface PoseBatch {
  batchId: string;
  /** Of the form that it is made from (`orderOf`). */
  order: string;
  model: Material;
  pictures: readonly PosePicture[];
  settings: PoseGenerationSettings;
  outputDir: string;
}

export type ImportPose = (pose: PoseEntry, assertWanted: () => void) => Promise<File>;

/** Uploads the model, each piece and each pose once, and gives one request for each picture. */
export async function buildPoseBatch(
  work: TwoRoadWork<PoseForm>,
  importPose: ImportPose,
  { batchId, order, model, pictures, settings, outputDir }: PoseBatch,
  assertWanted: () => void,
): Promise<StoredGenerationTask[]> {
  const { apiClient, businessMode } = work;
  const garments = [...new Set(pictures.map(({ garment }) => garment))];
  // Poses are told apart by key, so equal ones in separate objects are uploaded once.
  const poses = new Map(pictures.map(({ pose }) => [poseEntryKey(pose), pose]));
  // Six pictures of two pieces in three poses need 1 + 2 + 3 = 6 uploads.
  const total = 1 + garments.length + poses.size;
  // Shared by uploads that run side by side, so it counts them as they finish.
  let uploaded = 0;

  async function upload(file: File, role: 'reference' | 'product', what: string): Promise<UploadedFile> {
    assertWanted();
    const [stored] = await work.upload(apiClient, [file], role, { includeAssetIds: true });
    // Asked again, as the batch may have been given up during the upload; it then neither counts
    // nor tells progress.
    assertWanted();
    assertUsableReferenceUrl(stored?.url);
    // Models on the newer road need an asset id besides the address; for the others the address is
    // enough.
    const isNamed = !isOnNewerRoad(settings.model) || Boolean(stored?.assetId?.trim());
    refuseUnless(isNamed, `${what}图片上传信息不完整，请重新准备后生成`);
    uploaded += 1;
    work.tellProgress(`已上传 ${uploaded}/${total} 张照片`);
    return stored as UploadedFile;
  }
  async function uploadMaterial(material: Material, role: 'reference' | 'product', what: string) {
    const { assetId, name } = material;
    const file = await readPicture(work.readAsset, material);
    const picture: ReferencePicture = { localAssetId: assetId, name, upload: await upload(file, role, what) };
    return picture;
  }

  const options = { assertCurrent: assertWanted };
  // Awaited alone: if the model is refused, no piece or pose has been uploaded yet.
  const modelPicture = await uploadMaterial(model, 'reference', '模特');
  const garmentPictures = new Map(
    await runWithConcurrency(
      garments,
      async (garment) => [garment, await uploadMaterial(garment, 'product', '服装')] as const,
      options,
    ),
  );
  // Import and upload of a pose are one job, so the concurrency limit holds for both together.
  const poseUploads = new Map(
    await runWithConcurrency(
      [...poses],
      async ([key, pose]) => [key, await upload(await importPose(pose, assertWanted), 'product', '姿势')] as const,
      options,
    ),
  );

  // Taken once after the uploads, so that all tasks of the batch carry the same time.
  const batchTime = work.clock.now();
  const names = pieceNames(work, garments, outputDir);
  return pictures.map(({ garment, pose, garmentOutputNumber }, index) => {
    // Read anew for each picture, since the session may have ended during the uploads. Without one
    // the whole batch is refused and no task is returned.
    const session = work.session();
    const garmentPicture = garmentPictures.get(garment);
    const poseUpload = poseUploads.get(poseEntryKey(pose));
    if (!session || !garmentPicture || !poseUpload) throw new Refusal('本批模特、服装或姿势信息不完整');
    return buildPoseGenerationTask({
      id: makeClientRequestId('pose-generation', session),
      batchId,
      order,
      index,
      batchTime,
      garmentOutputNumber,
      pose,
      model: modelPicture,
      garment: { ...garmentPicture, name: names.get(garment.assetId) ?? garment.name },
      poseUpload,
      businessMode,
      session,
      outputDir,
      settings,
    });
  });
}
