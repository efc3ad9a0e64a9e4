import type { ApiClient } from '../../api/client/create-client.ts';
import { withKnownEnding } from '../../api/uploads/sent-file.ts';
import { pageUploadConfig } from '../../api/uploads/settings.ts';
import { uploadMaterialFile } from '../../api/uploads/upload-material.ts';
import { uploadNamed } from '../../api/uploads/upload-named.ts';
import { currentAccountScope } from '../../base/account-scope.ts';
import { isHttpUrl } from '../../base/http-url.ts';
import { inBothSpellings } from '../../base/read-first.ts';
import { Refusal } from '../../base/refusal.ts';
import { replyText, responseRecord, stringFromResponse } from '../../base/reply-readers.ts';
import { refuseUnless } from '../../contracts/refuse-unless.ts';
import { fileRulesOf } from './file-rules.ts';
import { prepareUploadFile } from './shrink-image.ts';
import { refuseUnreadablePictures } from './unreadable-pictures.ts';

export interface UploadedFile {
  url: string;
  assetId?: string;
  imageId?: string;
}

type UploadClient = Parameters<typeof uploadMaterialFile>[0] & Pick<ApiClient, 'uploadRechargeProof'>;

/** What the files are for: "product", "reference", "scene", "model", "ticket_attachment" and the like. */
type UploadRole = string;

/** Nothing is generated from these: even a broken picture may say something. */
const freeRoles: ReadonlySet<UploadRole> = new Set(['recharge_proof', 'ticket_attachment']);

/** The file has arrived, but no request could name it. */
export const withoutAddress = '素材上传完成后未返回素材地址，请稍后重试';

export const isWithoutAddress = (error: unknown) => error instanceof Error && error.message === withoutAddress;

/** Brings files to the service, one after another, and gives their public addresses in the same order. */
export async function uploadFiles(
  client: UploadClient,
  files: readonly File[],
  role?: UploadRole,
  options?: { includeAssetIds?: false },
): Promise<string[]>;
export async function uploadFiles(
  client: UploadClient,
  files: readonly File[],
  role: UploadRole,
  options: { includeAssetIds: true },
): Promise<UploadedFile[]>;
export async function uploadFiles(
  client: UploadClient,
  files: readonly File[],
  role: UploadRole = 'product',
  { includeAssetIds = false } = {},
): Promise<string[] | UploadedFile[]> {
  if (files.length === 0) return [];
  const account = currentAccountScope();
  const isFree = freeRoles.has(role);
  if (!isFree) await refuseUnreadablePictures(files);
  const upload = role === 'recharge_proof' ? proofUpload(client) : await materialUpload(client, role);
  const uploaded: UploadedFile[] = [];
  for (const file of files) {
    // The line belongs to whoever signs in next.
    refuseUnless(isFree || currentAccountScope() === account, '账号已切换，原操作已停止');
    uploaded.push(await uploadNamed(file, () => upload(file)));
  }
  if (includeAssetIds) return uploaded;
  const addresses = uploaded.map(({ url }) => url);
  // Any other address is left out of the request, and the pictures that are paid for show an invented product.
  if (!isFree && !addresses.every(isHttpUrl)) throw new Error(withoutAddress);
  return addresses;
}

type Upload = (file: File) => Promise<UploadedFile>;

/** Payment proofs go as they are, of any type and size. */
function proofUpload(client: UploadClient): Upload {
  return async (file) => uploadedFile(await client.uploadRechargeProof(file), '付款凭证上传未返回素材地址，请稍后重试');
}

const videoExtensions = ['.mp4', '.mov', '.webm', '.m4v'];

async function materialUpload(client: UploadClient, role: UploadRole): Promise<Upload> {
  const config = await pageUploadConfig(client);
  const { maxBytes, extensions } = fileRulesOf(config);
  const options = { prepareKinds: prepareKindsOf(role), config };
  return async (given) => {
    const file = withKnownEnding(given);
    const extension = `.${file.name.split('.').at(-1)?.toLowerCase()}`;
    const hasVideoName = videoExtensions.includes(extension);
    if (!extensions.includes(extension) && !hasVideoName) {
      throw new Refusal('文件格式不支持，请更换服务端允许的文件后重试');
    }
    // Videos have limits of their own, which the upload itself knows.
    const isVideo = hasVideoName || role.includes('video') || file.type.startsWith('video/');
    const prepared = await prepareUploadFile(file, isVideo ? 0 : maxBytes);
    const reply = await uploadMaterialFile(client, prepared, role, options);
    return uploadedFile(reply, withoutAddress);
  };
}

const kindsByRole = new Map([
  ['video_reference', ['motion_reference', 'action_reference', 'video', 'reference']],
  ['ticket_attachment', ['attachment', 'product']],
  ['reference', ['reference_image', 'video_reference', 'video', 'product']],
  ['scene', ['product']],
  ['model', ['product']],
]);

/** The kinds under which the service may file an upload. It knows fewer of them than there are roles. */
const prepareKindsOf = (role: UploadRole) => [role, ...(kindsByRole.get(role) ?? []), 'image'];

function uploadedFile(reply: unknown, refusal: string): UploadedFile {
  const url = uploadedUrlFromResponse(reply).trim();
  if (!url) throw new Error(refusal);
  const assetId = replyText(reply, ['asset_id', 'assetId']);
  const imageId = replyText(reply, ['image_id', 'imageId']);
  return { url, ...(assetId && { assetId }), ...(imageId && { imageId }) };
}

const addressKeys = inBothSpellings('url', 'file_url', 'oss_url', 'public_url', 'asset_url');

/** The address of an upload: in its reply, in the reply's `data`, else in the other record. */
export function uploadedUrlFromResponse(reply: unknown, otherwise?: unknown): string {
  const found = [reply, responseRecord(reply).data, otherwise].map((record) => stringFromResponse(record, addressKeys));
  return found.find(Boolean) ?? '';
}
