import type { ApiClient } from '../../core/api/client/create-client.ts';
import { desktopBridge } from '../../core/base/desktop.ts';
import { type Fields, isRecord } from '../../core/base/read-first.ts';
import { Refusal } from '../../core/base/refusal.ts';
import { recordOrEmpty } from '../../core/base/reply-readers.ts';
import { refuseUnless } from '../../core/contracts/refuse-unless.ts';
import { hasControl } from '../../core/contracts/web-address.ts';
import { errorStatusOf } from '../../core/tasks/image-requests/request-messages.ts';
import {
  downloadFinalPoseSource,
  mannequinCondition,
  sniffPoseImageType,
  uploadPoseReference,
} from '../../pose/index.ts';

/** A picture of a pose that the seller has given to the service. */
export interface OwnPose {
  assetId: string;
  name: string;
  previewUrl: string;
}

/** Throws once nobody wants the poses any longer; asked around every wait. */
export type AssertWanted = () => void;

const mostPages = 100;
const itemsPerPage = 20;

export const isPoseId = (id: unknown): id is string => typeof id === 'string' && /^[\w-]{1,80}$/.test(id);

/** A service that doesn't know the kind refuses it, and has the poses in its general list. */
export const isUnknownKind = (error: unknown): boolean => [400, 422].includes(errorStatusOf(error));

/** All items of a list that comes in pages. */
async function collectOwnPosePages(
  readPage: (cursor?: string) => Promise<unknown>,
  assertWanted: AssertWanted,
): Promise<unknown[]> {
  const seen = new Set<string>();
  const collected: unknown[] = [];
  let cursor: string | undefined;
  for (let page = 0; page < mostPages; page += 1) {
    assertWanted();
    const { items, nextCursor } = recordOrEmpty(await readPage(cursor));
    assertWanted();
    refuseUnless(Array.isArray(items) && items.length <= itemsPerPage, '我的姿势列表无效');
    collected.push(...items);
    if ((nextCursor ?? '') === '') return collected;
    const isNext =
      typeof nextCursor === 'string' && nextCursor.length <= 2048 && !hasControl(nextCursor) && !seen.has(nextCursor);
    refuseUnless(isNext, '我的姿势分页异常');
    seen.add(nextCursor);
    cursor = nextCursor;
  }
  throw new Refusal('我的姿势数量过多，请分批整理');
}

type PoseApi = Pick<ApiClient, 'listPoseAssets' | 'listPoseUploadedReferences'>;

/** The seller's own pictures of poses, each once: uploads first, then what has become a pose. */
export async function listOwnPoses(api: PoseApi, assertWanted: AssertWanted): Promise<OwnPose[]> {
  const poses = new Map<string, OwnPose>();
  const add = ({ referenceAssetId: assetId, referencePreviewUrl: previewUrl }: Fields) => {
    const isUsable = isPoseId(assetId) && typeof previewUrl === 'string' && /^https:\/\//i.test(previewUrl);
    refuseUnless(isUsable, '我的姿势素材信息无效');
    if (!poses.has(assetId)) poses.set(assetId, { assetId, name: `我的姿势 ${assetId.slice(-8)}`, previewUrl });
  };
  const uploads = await collectOwnPosePages(api.listPoseUploadedReferences, assertWanted);
  for (const item of uploads.filter(isRecord)) if (item.status === 'uploaded') add(item);

  for (const kind of [mannequinCondition.conditionKind, undefined]) {
    let hasPages = false;
    const readPage = async (cursor?: string) => {
      const reply = await api.listPoseAssets(cursor, kind);
      hasPages = true;
      return reply;
    };
    const assets = await collectOwnPosePages(readPage, assertWanted).catch((error: unknown): unknown[] => {
      if (kind && !hasPages && isUnknownKind(error)) return [];
      throw error;
    });
    for (const item of assets.filter(isRecord)) if (item.status === 'ready' && item.referencePreviewUrl) add(item);
  }
  return [...poses.values()];
}

const extensions: Readonly<Record<string, string>> = { 'image/png': 'png', 'image/jpeg': 'jpg', 'image/avif': 'avif' };

/** The picture of one of them. It is looked up first: it may have been deleted since it was chosen. */
export async function importOwnPose(api: PoseApi, assetId: string, assertWanted: AssertWanted): Promise<File> {
  refuseUnless(isPoseId(assetId), '我的姿势素材编号无效');
  const poses = await listOwnPoses(api, assertWanted);
  const isListed = poses.some((pose) => pose.assetId === assetId);
  refuseUnless(isListed, '我的姿势素材已失效，请刷新列表');
  const downloadAsset = desktopBridge()?.poseDownloadAsset;
  if (!downloadAsset) throw new Refusal('我的姿势素材下载尚未就绪');
  const bytes = await downloadFinalPoseSource(assetId, { downloadAsset }).catch((cause: unknown) => {
    assertWanted();
    throw new Refusal('我的姿势图片暂时无法导入，请刷新后重试', { cause });
  });
  assertWanted();
  try {
    const type = sniffPoseImageType(bytes);
    return new File([bytes], `${assetId}.${extensions[type]}`, { type });
  } catch (cause) {
    throw new Refusal('我的姿势图片格式无效，请重新上传', { cause });
  }
}

/** Gives pictures of poses to the service. After a failure the next listing shows those that arrived. */
export async function uploadCustomPoses(
  { uploadPoseAsset }: Pick<ApiClient, 'uploadPoseAsset'>,
  files: readonly File[],
  assertWanted: AssertWanted,
): Promise<void> {
  refuseUnless(files.length > 0, '请选择姿势参考图');
  for (const file of files) {
    assertWanted();
    await uploadPoseReference(file, { uploadAsset: uploadPoseAsset });
    assertWanted();
  }
}
