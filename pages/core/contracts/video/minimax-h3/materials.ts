import { checkForm, type FormRule, type VideoValidationResult } from '../../form-check.ts';
import { isPublicHttpUrl } from '../../web-address.ts';
import { isAssetIdText } from '../material-reference.ts';

export type H3ImageRole = 'first_frame' | 'last_frame' | 'reference_image';
export type H3MaterialRole = H3ImageRole | 'reference_video' | 'reference_audio';
/** First and last frame, or references of any kind: never both in one video. */
export type H3MaterialMode = 'frames' | 'references';

export interface H3Material {
  role: H3MaterialRole;
  status: 'local' | 'uploading' | 'failed' | 'ready';
  /** The user's file, as long as it isn't uploaded. */
  file?: File;
  asset_id?: string;
  image_id?: string;
  /** A local material has at most the preview address of this page, which begins with "blob:". */
  url?: string;
}

export interface MaterialCheckOptions {
  /** A draft may hold files that are uploaded before the request is built. */
  allowLocal?: boolean;
}

const limits: readonly [role: H3MaterialRole, maximum: number, code: string, message: string][] = [
  ['first_frame', 1, 'first_frame_limit', '首帧最多只能上传 1 张'],
  ['last_frame', 1, 'last_frame_limit', '尾帧最多只能上传 1 张'],
  ['reference_image', 9, 'reference_image_limit', '普通参考图最多 9 张，不能添加第10张'],
  ['reference_video', 3, 'reference_video_limit', '参考视频最多 3 个'],
  ['reference_audio', 3, 'reference_audio_limit', '参考音频最多 3 个'],
];
const roles = limits.map(([role]) => role);
const frameRoles: readonly H3MaterialRole[] = ['first_frame', 'last_frame'];
const localImageTypes = ['image/jpeg', 'image/png', 'image/webp'];

export function validateH3Materials(
  mode: H3MaterialMode,
  materials: readonly H3Material[],
  options: MaterialCheckOptions = {},
): VideoValidationResult {
  return checkForm(h3MaterialRules(mode, materials, options));
}

export function h3MaterialRules(
  mode: H3MaterialMode,
  materials: readonly H3Material[],
  { allowLocal = false }: MaterialCheckOptions,
): FormRule[] {
  if (mode !== 'frames' && mode !== 'references') return [[true, 'material_mode_invalid', '素材模式无效']];
  const count = (role: H3MaterialRole) => materials.filter((material) => material.role === role).length;
  const known = materials.filter(({ role }) => roles.includes(role));
  const frames = known.filter(({ role }) => frameRoles.includes(role));
  return [
    [known.length < materials.length, 'material_role_invalid', '素材角色无效'],
    ...limits.map(([role, maximum, code, message]): FormRule => [count(role) > maximum, code, message]),
    [
      mode === 'frames' && frames.length < known.length,
      'material_mode_conflict',
      '首尾帧模式不能包含参考图片、视频或音频',
    ],
    [mode === 'references' && frames.length > 0, 'material_mode_conflict', '多模态参考模式不能包含首尾帧'],
    ...materials.map((material) => readinessRule(material, allowLocal)),
  ];
}

function readinessRule(material: H3Material, allowLocal: boolean): FormRule {
  if (material.status === 'local' && allowLocal) {
    return [!isFittingLocalFile(material), 'material_local_invalid', '本地素材文件无效或类型不受支持'];
  }
  if (material.status === 'uploading') return [true, 'material_uploading', '素材仍在上传，请等待上传完成'];
  if (material.status === 'failed') return [true, 'material_failed', '存在上传失败的素材，请删除或重新上传'];
  return [
    material.status !== 'ready' || !isSafeMaterialReference(material),
    'material_reference_invalid',
    '素材必须使用服务端 ID 或安全的 HTTP(S) 地址',
  ];
}

function isFittingLocalFile({ role, file, asset_id, image_id, url }: H3Material): boolean {
  return (
    file instanceof File &&
    file.name !== '' &&
    fitsRole(file.type, role) &&
    !asset_id &&
    !image_id &&
    (!url || url.startsWith('blob:'))
  );
}

function fitsRole(mediaType: string, role: H3MaterialRole): boolean {
  if (role === 'reference_video') return mediaType.startsWith('video/');
  if (role === 'reference_audio') return mediaType.startsWith('audio/');
  return localImageTypes.includes(mediaType);
}

/** A material goes by exactly one name: two could mean two different files. */
export function isSafeMaterialReference({ role, asset_id, image_id, url }: H3Material): boolean {
  if ([asset_id, image_id, url].filter((name) => typeof name === 'string' && name !== '').length !== 1) return false;
  if (url) return isPublicHttpUrl(url);
  if (image_id && (role === 'reference_video' || role === 'reference_audio')) return false;
  return isAssetIdText(asset_id || image_id);
}

export type MaterialIdentity = { asset_id: string } | { image_id: string } | { url: string };

export function referenceIdentity({ asset_id, image_id, url }: H3Material): MaterialIdentity {
  if (asset_id) return { asset_id };
  return image_id ? { image_id } : { url: url ?? '' };
}
