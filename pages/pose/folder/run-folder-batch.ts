/*
 * Takes a planned batch and moves its jobs towards accepted, failed, queued or submit_unknown. A
 * job is first looked up in the pending records, and its photo is uploaded and its request sent
 * only when nothing there says that it may have left. The jobs run side by side and share one
 * `batch` value, which is replaced and saved with each change. When the account or page changes, a
 * job that was stopped before its request left goes back to queued, while an accepted one is still
 * written down.
 */
import type { ApiClient } from '../../core/api/client/create-client.ts';
import { messageForSeller } from '../../core/api/error-texts/message-for-seller.ts';
import type { PoseCapabilities } from '../../core/api/pose/requests.ts';
import { refuseUnless } from '../../core/contracts/refuse-unless.ts';
import { settleWithConcurrency } from '../../core/tasks/concurrency.ts';
import { refuseUnreadablePictures } from '../../core/tasks/uploads/unreadable-pictures.ts';
import { photoFileOf } from '../requests/pending-records.ts';
import type { PosePendingStore } from '../requests/pending-store.ts';
import { isRefusedForGood } from '../requests/refusals.ts';
import type { PoseRequestInput } from '../requests/request-body.ts';
import { type SendingParts, sendPoseRequest } from '../requests/send-request.ts';
import {
  matchFolderPhotos,
  type PoseFolderBatch,
  type PoseFolderBatchStore,
  type PoseFolderJob,
} from './folder-batch.ts';
import type { ScannedPhoto } from './folder-photos.ts';

interface FolderRun extends SendingParts {
  plan: PoseFolderBatch;
  files: readonly ScannedPhoto[];
  store: Pick<PoseFolderBatchStore, 'save'>;
  api: Pick<ApiClient, 'quotePose' | 'queryPoseTask' | 'uploadPoseAsset'>;
  pending: PosePendingStore;
  capabilities: PoseCapabilities;
  /**
   * Called before the change is saved. After the page has changed it is called only for a job that
   * has a main task.
   */
  onProgress(batch: PoseFolderBatch, job: PoseFolderJob): void;
}

const jobsAtOnce = 5;
const recovering = '正在恢复连接';

/**
 * Sends every job that the service hasn't taken yet, and looks up those that may have left. Each change is written down, so
 * that the batch goes on from there after whatever ends it.
 */
export async function runPoseFolderBatch(run: FolderRun): Promise<PoseFolderBatch> {
  const { plan, files, store, api, pending, capabilities, isCurrent, onProgress } = run;
  // Checked before the first save, so a run started for a page that is gone doesn't write over the
  // stored batch.
  refuseUnless(isCurrent(), '账号或页面已切换，批量已停止');
  const fileOf = matchFolderPhotos(plan, files);
  const photoOf = new Map(plan.photos.map((photo) => [photo.key, photo]));
  // The one current state, while `plan` stays as it was. Changes read and replace it without an
  // await in between, so jobs running at once don't overwrite each other's results.
  let batch = plan;
  const save = (change: Partial<PoseFolderBatch>) => {
    batch = { ...batch, ...change };
    store.save(batch);
  };
  // Stores the plan before any job starts. If the store throws here, the run ends with nothing
  // uploaded or sent.
  save({});

  // Replaces one job by its request id and leaves the others as they are. An unknown id throws
  // before anything is shown or saved.
  const change = (id: string, changes: Partial<PoseFolderJob>) => {
    const jobs = batch.jobs.map((job) => (job.clientRequestId === id ? { ...job, ...changes } : job));
    const changed = jobs.find(({ clientRequestId }) => clientRequestId === id);
    refuseUnless(changed !== undefined, '文件夹任务记录缺失');
    // Shown first: on a full store a paid job is followed by its card.
    if (isCurrent() || changed.mainTaskId) onProgress({ ...batch, jobs }, changed);
    save({ jobs });
  };

  /** Undefined: the photo was no longer wanted. */
  const uploads = new Map<string, Promise<string | undefined>>();
  // The page is checked again after the picture was read, because that takes time and an upload
  // would then be for nobody.
  const upload = async (photoKey: string) => {
    const file = fileOf.get(photoKey);
    refuseUnless(file !== undefined, '模特原图不在当前文件夹');
    await refuseUnreadablePictures([file]);
    if (!isCurrent()) return undefined;
    const { assetId } = await api.uploadPoseAsset('customer', file);
    refuseUnless(Boolean(assetId), '模特图上传未返回资产 ID');
    // Saved at once, so a later run takes this asset instead of uploading the photo again. The ids
    // are spread from `batch` after the await, which keeps those that other jobs added meanwhile.
    save({ customerAssetIds: { ...batch.customerAssetIds, [photoKey]: assetId } });
    return assetId;
  };
  // Jobs with the same photo share one upload: with three poses for a photo, the first job starts
  // it and the other two wait for the same promise. It is put in the map before any await, so two
  // jobs can't both start one. A failed upload stays there too and fails each of these jobs in
  // this run.
  const customerAsset = (photoKey: string): Promise<string | undefined> => {
    const known = batch.customerAssetIds[photoKey];
    const uploading = known ? Promise.resolve(known) : (uploads.get(photoKey) ?? upload(photoKey));
    uploads.set(photoKey, uploading);
    return uploading;
  };

  /** What the records say of a job that may have left already. False: it never did. */
  async function lookUp({ clientRequestId: id, status }: PoseFolderJob): Promise<boolean> {
    const record = pending.find(id);
    if (record?.status === 'quote_changed') {
      change(id, { status: 'failed', error: '报价已变化，请重新确认批次' });
    } else if (record?.status === 'accepted' && record.mainTaskId) {
      change(id, { status: 'accepted', mainTaskId: record.mainTaskId, error: '' });
    } else if (record) {
      // The record doesn't settle the job, so its task is asked for. Without a task the job stays
      // open and isn't sent again.
      const task = await pending.recover(id);
      if (task) change(id, { status: 'accepted', mainTaskId: task.mainTaskId, error: '' });
      else change(id, { status: 'submit_unknown', error: recovering });
    } else if (status === 'submit_unknown') {
      // No record is left, but the job itself says it may have left. Answering true keeps `runJob`
      // from sending it a second time.
      change(id, { status, error: recovering });
    } else return false;
    return true;
  }

  async function send({ clientRequestId, photoKey, source }: PoseFolderJob, batchIndex: number): Promise<void> {
    change(clientRequestId, { status: 'uploading', error: '' });
    const customerAssetId = await customerAsset(photoKey);
    if (!customerAssetId || !isCurrent()) return change(clientRequestId, { status: 'queued' });
    const { conditionKind, modelId, sizeTier, generationMode, aspectRatio, batchId } = batch;
    const settings = { conditionKind, modelId, sizeTier, generationMode, aspectRatio };
    // One job is one picture: a single pose source and a count of 1.
    const input: PoseRequestInput = { mode: 'image', ...settings, customerAssetId, count: 1, poseSources: [source] };
    const receipt = await sendPoseRequest(run, input, capabilities, {
      clientRequestId,
      batchId,
      batchIndex,
      photoFile: photoFileOf(photoOf.get(photoKey)),
      folderPhotoKey: photoKey,
      folderPhotoName: photoOf.get(photoKey)?.name ?? '模特图',
      onStep: (status) => change(clientRequestId, { status }),
    });
    // No receipt means that nothing was accepted, so the job waits for a later run.
    if (!receipt) return change(clientRequestId, { status: 'queued' });
    change(clientRequestId, { status: 'accepted', mainTaskId: receipt.mainTaskId, error: '' });
  }

  async function runJob(job: PoseFolderJob, batchIndex: number): Promise<void> {
    if (job.status === 'accepted' || !isCurrent()) return;
    try {
      if (!(await lookUp(job))) await send(job, batchIndex);
    } catch (error) {
      // The error may come after the service took the job, for example when saving the accepted
      // state failed. The record then counts for more than the error.
      const record = pending.find(job.clientRequestId);
      if (record?.status === 'accepted' && record.mainTaskId) {
        change(job.clientRequestId, { status: 'accepted', mainTaskId: record.mainTaskId, error: '' });
        return;
      }
      // Open only if the record says unknown and the error isn't a final refusal. A failed upload
      // has no record yet, so that job becomes failed.
      const isOpen = record?.status === 'submit_unknown' && !isRefusedForGood(error);
      change(job.clientRequestId, {
        status: isOpen ? 'submit_unknown' : 'failed',
        error: messageForSeller(error, '任务暂不可用'),
      });
    }
  }

  // The results aren't read, since `runJob` writes each outcome into `batch`.
  await settleWithConcurrency(plan.jobs, jobsAtOnce, runJob);
  return batch;
}
