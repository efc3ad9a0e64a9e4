import type { PoseAssetUploadReceipt } from '../../../bridge/pose.ts';
import { refuseUnless } from '../../core/contracts/refuse-unless.ts';
import { isWholeNumber } from '../../core/contracts/whole-number.ts';
import { refuseUnreadablePictures } from '../../core/tasks/uploads/unreadable-pictures.ts';
import { withPictureType } from '../../forms/images/picked-pictures.ts';

export const poseImageTypes = ['image/jpeg', 'image/png', 'image/avif'];
/** The service takes no larger pose picture. */
export const mostPoseBytes = 20 * 1024 ** 2;

/** Why the file can't be a picture of a pose; empty when it can. */
export function poseReferenceFileProblem({ type, size }: Pick<File, 'type' | 'size'>): string {
  if (!poseImageTypes.includes(type)) return '参考图仅支持 JPEG、PNG、AVIF';
  if (!isWholeNumber(size, 1, Number.MAX_SAFE_INTEGER)) return '参考图文件为空或大小无效';
  return size > mostPoseBytes ? '参考图不能超过 20 MiB' : '';
}

interface Upload {
  uploadAsset(kind: 'reference', file: File): Promise<Partial<PoseAssetUploadReceipt>>;
}

/** Brings a picture of a pose into the seller's private store. */
export async function uploadPoseReference(
  picked: File,
  { uploadAsset }: Upload,
): Promise<{ referenceAssetId: string }> {
  const file = withPictureType(picked);
  const problem = poseReferenceFileProblem(file);
  refuseUnless(!problem, problem);
  await refuseUnreadablePictures([file]);
  const { assetId, kind, size } = await uploadAsset('reference', file);
  refuseUnless(Boolean(assetId) && kind === 'reference' && size === file.size, '姿势原图上传回执无效');
  return { referenceAssetId: String(assetId) };
}

interface Download {
  /** The operation `poseDownloadAsset` of the bridge. */
  downloadAsset(request: { assetId: string }): Promise<unknown>;
  maxBytes?: number;
}

/** The bytes of a private picture, as a copy of their own. */
export async function downloadFinalPoseSource(
  assetId: string,
  { downloadAsset, maxBytes = mostPoseBytes }: Download,
): Promise<Uint8Array<ArrayBuffer>> {
  refuseUnless(Boolean(assetId?.trim()), '最终原图资产 ID 无效');
  const bytes = await downloadAsset({ assetId }).catch(() => {
    refuseUnless(false, '最终原图读取失败，请检查私有存储连接');
  });
  refuseUnless(bytes instanceof Uint8Array && bytes.length > 0, '最终原图为空或读取回执无效');
  refuseUnless(bytes.length <= maxBytes, '最终原图过大，无法进行端侧深度转换');
  return new Uint8Array(bytes);
}
