import type { PoseAssetKind, PoseAssetUploadReceipt } from '../../bridge/pose.ts';
import { bytesOf, fieldsOf } from '../bridge/read-arguments.ts';
import { replyText } from '../cloud/reply-text.ts';
import { asAccount, mostImageBytes, type PoseTransferContext, recordIn } from './transfer.ts';

const photoTypes = ['image/jpeg', 'image/png', 'image/avif'];
const typesByKind = new Map<unknown, string[]>([
  ['customer', photoTypes],
  ['reference', photoTypes],
  ['depth', ['image/png']],
]);
const longestReply = 65_536;

/** Puts a picture into the private store of the bound account. */
export async function uploadPoseAsset(
  request: unknown,
  context: Pick<PoseTransferContext, 'baseUrl' | 'accessToken' | 'fetch' | 'signal'>,
): Promise<PoseAssetUploadReceipt> {
  const { kind, mime, filename, bytes } = validateUpload(request);
  // The client sends only forms of its own package.
  const { FormData } = await import('undici');
  const form = new FormData();
  form.append('kind', kind);
  form.append('file', new Blob([new Uint8Array(bytes)], { type: mime }), filename);
  const response = await context.fetch(`${context.baseUrl}/client/pose/assets`, {
    method: 'POST',
    headers: asAccount(context),
    body: form,
    redirect: 'error',
    signal: context.signal,
  });
  if (!response.ok) {
    await response.body?.cancel();
    throw new Error(`姿势资产上传失败：HTTP ${response.status}`);
  }
  const text = await replyText(response);
  if (Buffer.byteLength(text) > longestReply) throw new Error('姿势资产上传响应过大');
  return readReceipt(recordIn(text), kind);
}

function validateUpload(request: unknown) {
  const { kind, mime, filename, bytes } = fieldsOf(request);
  const types = typesByKind.get(kind);
  if (!types) throw new Error('无效的姿势资产类型');
  if (!types.includes(String(mime))) throw new Error('不支持的姿势资产 MIME');
  if (!isFileName(filename)) throw new Error('无效的文件名');
  const picture = bytesOf(bytes);
  if (!picture || picture.length < 1 || picture.length > mostImageBytes) throw new Error('姿势资产字节数无效');
  return { kind: kind as PoseAssetKind, mime: String(mime), filename, bytes: picture };
}

const isFileName = (name: unknown): name is string =>
  // biome-ignore lint/suspicious/noControlCharactersInRegex: they are what is refused
  typeof name === 'string' && /^[^/\\\x00-\x1f]{1,128}$/.test(name) && name !== '.' && name !== '..';

function readReceipt(reply: Record<string, unknown> = {}, expected: PoseAssetKind): PoseAssetUploadReceipt {
  const { assetId, kind, size, mime, createdAt } = reply;
  const isReceipt =
    isText(assetId) &&
    assetId.length <= 128 &&
    kind === expected &&
    Number.isSafeInteger(size) &&
    Number(size) >= 1 &&
    typeof mime === 'string' &&
    isText(createdAt);
  if (!isReceipt) throw new Error('姿势资产上传响应无效');
  return { assetId, kind: expected, size: Number(size), mime, createdAt };
}

const isText = (value: unknown): value is string => typeof value === 'string' && value !== '';
