import { currentAccountScope } from '../../base/account-scope.ts';
import { type Fields, readFirst, readFirstText } from '../../base/read-first.ts';
import { Refusal } from '../../base/refusal.ts';
import { recordOrEmpty } from '../../base/reply-readers.ts';
import { retry } from '../../base/retry.ts';
import type { uploadMethods } from '../client/uploads.ts';
import { type UploadedAssetRef, uploadedAssetRef } from './reply-fields.ts';
import { cachedUploadConfig, formatByteLimit, type UploadConfig } from './settings.ts';
import { withContentType } from './storage-headers.ts';
import { endsUpload, isUnauthorizedError, isUnsupportedKindError, uploadFailureError } from './upload-errors.ts';

const directUploadRounds = 2;
const uploadPutAttempts = 3;
const uploadCompleteAttempts = 3;
const serverUploadAttempts = 3;

const uploadRetryDelay = (attempt: number) => Math.min(250 * attempt, 750);

type UploadClient = Pick<
  ReturnType<typeof uploadMethods>,
  'fetchUploadConfig' | 'prepareUpload' | 'uploadToOss' | 'completeUpload' | 'uploadViaServer'
>;

export interface UploadOptions {
  /** Upload settings that the caller has read already. */
  config?: unknown;
  /** Further kinds to offer when the service refuses the first. */
  prepareKinds?: readonly string[];
  /** Refuse a file above the service's limits before anything is sent. */
  respectDirectSizeLimits?: boolean;
}

/**
 * Brings one file to the service: by the road that the service prefers, then by the other one. A failure that the same
 * file would meet again ends the upload at once.
 */
export async function uploadMaterialFile(
  client: UploadClient,
  file: File,
  kind: string,
  options: UploadOptions = {},
): Promise<UploadedAssetRef> {
  const account = currentAccountScope();
  /** Nobody waits for it any more, and the line belongs to whoever signs in next. */
  const isSignedOut = () => currentAccountScope() !== account;
  const stop = (error: unknown) => isSignedOut() || endsUpload(error);

  const config = await cachedUploadConfig(client, options.config);
  const kinds = [...new Set([kind, ...(options.prepareKinds ?? [])].map((name) => name.trim()).filter(Boolean))];
  const isTooLargeForServer = Boolean(options.respectDirectSizeLimits) && exceedsServerLimit(file, kind, config);

  let failure: unknown;
  const goOnAfter = (error: unknown) => {
    if (stop(error)) throw uploadFailureError(error);
    failure = error;
  };

  const overServer = () => uploadViaServerWithRetry(client, config.serverUploadUrl, file, kind, stop);
  const direct = async () => {
    const preparation = await prepareUploadWithKinds(client, preparationRequest(file), kinds);
    const url = readFirstText(preparation, ['uploadUrl', 'upload_url']);
    const objectKey = readFirstText(preparation, ['objectKey', 'object_key']);
    if (!url || !objectKey) throw new Refusal('服务端未返回上传地址');
    const headers = uploadPutHeaders(preparation, file);
    try {
      await retry({ attempts: uploadPutAttempts, pauseMs: uploadRetryDelay, stop: isSignedOut }, () =>
        client.uploadToOss(url, file, headers),
      );
    } catch (error) {
      if (isSignedOut()) throw error;
      // Whatever the storage says, a newly signed address may mend it.
      failure = error;
      return undefined;
    }
    const uploadId = readFirst(preparation, ['uploadId', 'upload_id']);
    const completion = { objectKey, object_key: objectKey, uploadId, upload_id: uploadId };
    return retry({ attempts: uploadCompleteAttempts, pauseMs: uploadRetryDelay, stop }, async () =>
      uploadedAssetRef(await client.completeUpload(completion), preparation),
    );
  };

  const serverRoad = config.serverEnabled && !isTooLargeForServer ? [overServer] : [];
  const directRoad = config.directEnabled ? Array<typeof direct>(directUploadRounds).fill(direct) : [];
  const roads = [...(config.preferredMode === 'server_proxy' ? serverRoad : []), ...directRoad, ...serverRoad];
  for (const road of roads) {
    const asset = await road().catch(goOnAfter);
    if (asset) return asset;
  }
  if (isTooLargeForServer) throw new Refusal('素材超过服务器代理上传上限，直传当前不可用，请稍后重试');
  throw uploadFailureError(failure);
}

/** Whether only the direct road can take the file. Throws when that road can't take it either. */
function exceedsServerLimit(file: File, kind: string, config: UploadConfig): boolean {
  const isMedia = isVideoOrAudioUpload(file, kind);
  const directLimit = isMedia ? config.directVideoMaxBytes : config.directMaxBytes;
  const serverLimit = isMedia ? config.videoMaxBytes : config.maxBytes;
  if (directLimit === undefined) return false;
  if (directLimit !== null && file.size > directLimit) {
    throw new Refusal(`素材超过服务器直传上限（${formatByteLimit(directLimit)}）`);
  }
  if (typeof serverLimit !== 'number' || file.size <= serverLimit) return false;
  if (!config.directEnabled || directLimit === null) throw new Refusal('素材超过服务器代理上传上限，直传当前不可用');
  return true;
}

function isVideoOrAudioUpload(file: Blob, kind: string): boolean {
  return /^(?:video|audio)\//i.test(file.type) || /(?:^|[_-])(?:video|audio)(?:$|[_-])/i.test(kind);
}

/** The service reads the names in either spelling. */
function preparationRequest(file: File): Fields {
  const contentType = file.type || 'application/octet-stream';
  return { filename: file.name, fileName: file.name, contentType, content_type: contentType, size: file.size };
}

export function uploadPutHeaders(preparation: unknown, file: Blob): Fields {
  const headers = recordOrEmpty(recordOrEmpty(preparation).headers);
  return withContentType(headers, readFirstText(preparation, ['contentType', 'content_type']) || file.type);
}

export function uploadViaServerWithRetry(
  client: Pick<UploadClient, 'uploadViaServer'>,
  url: string,
  file: File,
  kind: string,
  stop = endsUpload,
): Promise<UploadedAssetRef> {
  return retry({ attempts: serverUploadAttempts, pauseMs: uploadRetryDelay, stop }, async () =>
    uploadedAssetRef(await client.uploadViaServer(url, file, kind)),
  );
}

/** Prepares an upload as the first kind that the service accepts. */
export async function prepareUploadWithKinds(
  client: Pick<UploadClient, 'prepareUpload'>,
  request: Fields,
  kinds: readonly string[],
): Promise<unknown> {
  let refusal: unknown;
  for (const kind of kinds) {
    try {
      return await client.prepareUpload({ ...request, kind });
    } catch (error) {
      if (isUnauthorizedError(error) || !isUnsupportedKindError(error)) throw error;
      refusal = error;
    }
  }
  throw refusal;
}
