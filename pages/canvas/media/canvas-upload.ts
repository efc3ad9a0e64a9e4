/*
 * Sends one file to cloud storage in three calls: it asks for an upload address, puts the file
 * there, then reports completion and reads the final address from the receipt. Before that the
 * file is checked, and for a video the duration is read. Replies may spell their fields in
 * camelCase or snake_case, so both are read, and several fields are sent both ways.
 */
import type { ApiClient } from '../../core/api/client/create-client.ts';
import { refuseMovedFile } from '../../core/api/uploads/moved-file.ts';
import { mergedReplyData } from '../../core/api/uploads/reply-fields.ts';
import { withKnownEnding } from '../../core/api/uploads/sent-file.ts';
import { withContentType } from '../../core/api/uploads/storage-headers.ts';
import { firstTextField, recordOrEmpty } from '../../core/base/reply-readers.ts';
import { readVideoDuration } from '../../core/tasks/uploads/read-video-duration.ts';
import { refuseUnreadablePictures } from '../../core/tasks/uploads/unreadable-pictures.ts';
import { isCloudAddress } from '../document/node-reading.ts';

export type CanvasUploadKind = 'reference' | 'image' | 'video' | 'audio';

export interface CanvasUpload {
  url: string;
  /** '' when the service has named none. */
  assetId: string;
  /** Of a video. */
  durationSeconds?: number;
}

type UploadClient = Pick<ApiClient, 'prepareUpload' | 'uploadToOss' | 'completeUpload'>;

/** Brings a file to the service. Stops with the next step once `isCurrent` says no. */
export async function uploadCanvasMedia(
  client: UploadClient,
  given: File,
  isCurrent: () => boolean,
  kind: CanvasUploadKind = 'reference',
  readDuration = readVideoDuration,
): Promise<CanvasUpload> {
  // Checks on both sides of a step: before it, so that nothing starts for a closed canvas, and
  // after it, so that a late result isn't used. A step that is already running isn't broken off.
  const whileCurrent = async <Result>(step: () => Promise<Result>): Promise<Result> => {
    checkCurrent();
    const result = await step();
    checkCurrent();
    return result;
  };
  function checkCurrent(): void {
    if (!isCurrent()) throw new Error('账号或画布已切换，本次上传已停止');
  }

  const isPicture = kind === 'image' || kind === 'reference';
  // Comes first, so that a file that can't be read is refused before the service is asked for an
  // upload address.
  await whileCurrent(() => (isPicture ? refuseUnreadablePictures([given]) : refuseMovedFile(given)));
  const file = withKnownEnding(given);
  const durationSeconds = kind === 'video' ? await whileCurrent(() => readDuration(file)) : undefined;
  const contentType = file.type || 'application/octet-stream';
  const description = { filename: file.name, fileName: file.name, kind, contentType, content_type: contentType };
  const prepared = recordOrEmpty(await whileCurrent(() => client.prepareUpload({ ...description, size: file.size })));
  const address = firstTextField(prepared, ['uploadUrl', 'upload_url']);
  const objectKey = firstTextField(prepared, ['objectKey', 'object_key']);
  if (!isCloudAddress(address) || !objectKey) throw new Error('服务端未返回完整的直传凭据，请重新上传');

  const asked = firstTextField(prepared, ['contentType', 'content_type']);
  // A type that the reply names goes before the file's own: a signed address can be bound to it,
  // and storage may refuse another one.
  const headers = withContentType(recordOrEmpty(prepared.headers), asked || file.type);
  await whileCurrent(() => client.uploadToOss(address, file, headers));

  // Optional. Without one, both spellings are left out of the completion call.
  const uploadId = prepared.uploadId ?? prepared.upload_id;
  const receipt = mergedReplyData(
    await whileCurrent(() =>
      client.completeUpload({
        objectKey,
        object_key: objectKey,
        ...(uploadId ? { uploadId, upload_id: uploadId } : {}),
      }),
    ),
  );
  const url = firstTextField(receipt, ['url', 'asset_url', 'assetUrl', 'public_url', 'publicUrl']);
  if (!isCloudAddress(url)) throw new Error('参考图上传未返回可用云端地址');
  const assetId = firstTextField(receipt, ['asset_id', 'assetId']);
  // Compared with undefined, so a duration of 0 is kept. For other kinds than video the field is
  // absent.
  return { url, assetId, ...(durationSeconds !== undefined && { durationSeconds }) };
}
