import { isRecord } from '../../core/base/read-first.ts';
import { refuseUnless } from '../../core/contracts/refuse-unless.ts';
import { mannequinCondition } from '../assets/pose-condition.ts';
import type { PoseStorage } from '../requests/pending-storage.ts';
import type { PosePendingStore } from '../requests/pending-store.ts';
import { type PoseSource, runKeyOf } from '../requests/pose-sources.ts';
import type { PoseFolderPhoto, ScannedPhoto } from './folder-photos.ts';

/** One picture: a photo of the folder in one of the chosen poses. */
export interface PoseFolderJob {
  clientRequestId: string;
  photoKey: string;
  poseIndex: number;
  source: PoseSource;
  status: 'queued' | 'uploading' | 'quoting' | 'submitting' | 'accepted' | 'submit_unknown' | 'failed';
  mainTaskId?: string;
  /** For the seller; '' when there is none. */
  error: string;
}

/** The settings that hold for the whole folder once it has begun. */
export interface FolderSettings {
  modelId: string;
  sizeTier: string;
  generationMode: string;
  aspectRatio: string;
}

export const settingsOf = ({ modelId, sizeTier, generationMode, aspectRatio }: FolderSettings): FolderSettings => ({
  modelId,
  sizeTier,
  generationMode,
  aspectRatio,
});

export interface PoseFolderBatch extends FolderSettings {
  version: 1;
  batchId: string;
  accountScope: string;
  photos: PoseFolderPhoto[];
  /** Photo by photo, each in the order of the poses. */
  jobs: PoseFolderJob[];
  /** By photo: what it is called in the private store. */
  customerAssetIds: Record<string, string>;
  conditionKind: 'mannequin';
}

export const mostPoses = 10;

interface FolderPlan extends FolderSettings {
  accountScope: string;
  photos: readonly ScannedPhoto[];
  poseSources: readonly PoseSource[];
  newRequestId(): string;
}

export function planFolderBatch({ photos, poseSources, newRequestId, ...settings }: FolderPlan): PoseFolderBatch {
  const { accountScope, modelId, sizeTier, generationMode, aspectRatio } = settings;
  const isWhole = photos.length > 0 && poseSources.length > 0 && poseSources.length <= mostPoses;
  refuseUnless(isWhole && Boolean(modelId && aspectRatio), '文件夹批量参数不完整');
  const keys = poseSources.map(({ templateId, conditionReceiptId }) => runKeyOf({ templateId, conditionReceiptId }));
  const areReady = keys.every((key) => !key.endsWith(':')) && new Set(keys).size === keys.length;
  refuseUnless(areReady, '姿势来源须为不同的已就绪人偶或模板');
  const batchId = newRequestId();
  const jobs = photos.flatMap(({ key: photoKey }) =>
    poseSources.map(
      (source, poseIndex): PoseFolderJob => ({
        clientRequestId: newRequestId(),
        photoKey,
        poseIndex,
        source,
        status: 'queued',
        error: '',
      }),
    ),
  );
  refuseUnless(
    new Set(jobs.map(({ clientRequestId }) => clientRequestId)).size === jobs.length,
    '文件夹批量请求标识重复',
  );
  return {
    version: 1,
    batchId,
    accountScope,
    photos: photos.map(({ file: _, ...photo }) => photo),
    jobs,
    customerAssetIds: {},
    modelId,
    sizeTier,
    generationMode,
    aspectRatio,
    conditionKind: mannequinCondition.conditionKind,
  };
}

/** The files of a batch by photo; throws when they come from another folder, or one that has changed since. */
export function matchFolderPhotos({ photos }: PoseFolderBatch, scanned: readonly ScannedPhoto[]): Map<string, File> {
  refuseUnless(photos.length === scanned.length, '请重新选择原文件夹，照片数量不一致');
  const byKey = new Map(scanned.map((photo) => [photo.key, photo]));
  const isSame = photos.every((photo) => {
    const found = byKey.get(photo.key);
    return (['path', 'size', 'type', 'sha256'] as const).every((field) => found?.[field] === photo[field]);
  });
  refuseUnless(isSame, '文件夹内容与上次批次不一致，请选择原始文件夹');
  return new Map(scanned.map(({ key, file }) => [key, file]));
}

/** Jobs whose price had changed leave under a new id. */
export function reissueQuoteChangedJobs(
  batch: PoseFolderBatch,
  pending: Pick<PosePendingStore, 'find' | 'clear' | 'readAll'>,
  newRequestId: () => string,
): PoseFolderBatch {
  const isOutdated = ({ status, mainTaskId, clientRequestId }: PoseFolderJob) =>
    status === 'failed' && !mainTaskId && pending.find(clientRequestId)?.status === 'quote_changed';
  if (!batch.jobs.some(isOutdated)) return batch;
  const used = new Set([
    ...batch.jobs.map(({ clientRequestId }) => clientRequestId),
    ...pending.readAll().map(({ body }) => body.clientRequestId),
  ]);
  const jobs = batch.jobs.map((job): PoseFolderJob => {
    if (!isOutdated(job)) return job;
    const clientRequestId = newRequestId();
    refuseUnless(Boolean(clientRequestId) && !used.has(clientRequestId), '文件夹重试请求标识重复');
    used.add(clientRequestId);
    pending.clear(job.clientRequestId);
    return { ...job, clientRequestId, status: 'queued', error: '' };
  });
  return { ...batch, jobs };
}

export const folderBatchKey = (accountScope: string) => `pose:folder-batch:${accountScope}`;

/** The account's one batch. It lives until the seller begins a new one. */
export function createPoseFolderBatchStore(accountScope: string, storage: PoseStorage) {
  const key = folderBatchKey(accountScope);
  /** Undefined: what is stored can't be read. */
  const parse = (): PoseFolderBatch | null | undefined => {
    const text = storage.getItem(key);
    if (text === null) return null;
    try {
      const batch: unknown = JSON.parse(text);
      const isOwn = isRecord(batch) && batch.version === 1 && batch.accountScope === accountScope;
      return isOwn && Array.isArray(batch.jobs) && Array.isArray(batch.photos)
        ? (batch as unknown as PoseFolderBatch)
        : undefined;
    } catch {
      return undefined;
    }
  };
  return {
    read: (): PoseFolderBatch | null => parse() ?? null,
    /** Its photos may have been paid for, so no new batch may take its place unasked. */
    isDamaged: (): boolean => parse() === undefined,
    save(batch: PoseFolderBatch): void {
      refuseUnless(batch.accountScope === accountScope, '文件夹批次账号不匹配');
      storage.setItem(key, JSON.stringify(batch));
    },
    clear: (): void => storage.removeItem(key),
  };
}

export type PoseFolderBatchStore = ReturnType<typeof createPoseFolderBatchStore>;
