import { type Fields, isRecord } from '../../../base/read-first.ts';
import { allowedKeys, isPresent } from '../../record.ts';
import { refuseUnless } from '../../refuse-unless.ts';
import { assetUrl } from '../../web-address.ts';
import { isChoice } from './fields.ts';

/** A picture, video or sound that the service already has. */
export type UploadedMaterial = { url: string } | { asset_id: string };
export type MaterialReference = { role: string } & UploadedMaterial;

/** Texts that would name a file, inline data or an address in place of an uploaded material. */
const notAnId = /^(?:file:|data:|https?:|[a-z]:[\\/]|[\\/])/i;

export function refs(value: unknown, roles: readonly string[]): MaterialReference[] {
  const list = value ?? [];
  refuseUnless(Array.isArray(list), '素材引用必须是数组');
  return list.map((element: unknown) => {
    refuseUnless(isRecord(element), '素材引用格式不正确');
    allowedKeys(element, ['role', 'asset_id', 'url']);
    const { role } = element;
    refuseUnless(isChoice(role, roles), '素材角色不受支持');
    return { role, ...uploadedMaterial(element) };
  });
}

/** A material whose role follows from the field that holds it. */
export function workflowAsset(value: unknown): UploadedMaterial {
  refuseUnless(isRecord(value), '专用素材引用格式不正确');
  allowedKeys(value, ['asset_id', 'url']);
  return uploadedMaterial(value);
}

function uploadedMaterial(value: Fields): UploadedMaterial {
  const hasUrl = isPresent(value, 'url');
  refuseUnless(hasUrl !== isPresent(value, 'asset_id'), '每个素材必须且只能提供一个 asset_id 或 url');
  if (hasUrl) return { url: assetUrl(value.url) };
  const id = typeof value.asset_id === 'string' ? value.asset_id.trim() : '';
  refuseUnless(id !== '' && !notAnId.test(id), '素材 ID 无效，请重新上传');
  return { asset_id: id };
}
