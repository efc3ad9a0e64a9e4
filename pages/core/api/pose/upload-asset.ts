import type { DesktopBridge } from '../../../../bridge/desktop-bridge.ts';
import type { PoseAssetKind, PoseAssetUploadReceipt } from '../../../../bridge/pose.ts';
import { refuseUnless } from '../../contracts/refuse-unless.ts';
import { withKnownEnding } from '../uploads/sent-file.ts';
import { uploadFailureError } from '../uploads/upload-errors.ts';

const mostBytes = 20 * 1024 ** 2;
/** The host takes no longer name. */
const longestName = 128;
const photoTypes = ['image/jpeg', 'image/png', 'image/avif'];

/** A private pose picture. The host uploads it for the account that is bound to the window. */
export async function uploadPoseAsset(
  bridge: Partial<DesktopBridge> | undefined,
  isSignedIn: boolean,
  kind: PoseAssetKind,
  given: File,
): Promise<PoseAssetUploadReceipt> {
  const file = withKnownEnding(given);
  const mime = file.type.toLowerCase();
  refuseUnless(isSignedIn, '请先登录后上传姿势素材');
  refuseUnless(file.size >= 1 && file.size <= mostBytes, '姿势图片不能超过 20 MiB');
  refuseUnless(kind === 'depth' ? mime === 'image/png' : photoTypes.includes(mime), '姿势图片格式不受支持');
  const upload = bridge?.poseUploadAsset;
  refuseUnless(upload !== undefined, '私有姿势上传尚未就绪');
  const bytes = new Uint8Array(await file.arrayBuffer());
  // The host names no reason, and has nothing to object to but the way there.
  const asset = await upload({ kind, filename: file.name.slice(-longestName), mime, bytes }).catch((error) => {
    throw uploadFailureError(error);
  });
  const isReceipt = Boolean(asset?.assetId) && asset.kind === kind && asset.size === file.size;
  refuseUnless(isReceipt, '私有姿势上传回执无效');
  return asset;
}
