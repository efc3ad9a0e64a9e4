/*
 * Brings a video to the service in two stages. `uploadToolVideo` asks for an upload address, sends
 * the file there and reports it complete, which yields the asset id that `readToolVideo` takes.
 * That one starts a preparation and polls it until it is ready, has failed, is no longer wanted or
 * runs out of time. Both throw rather than return a partial result.
 */
import type { ApiClient } from '../core/api/client/create-client.ts';
import { refuseMovedFile } from '../core/api/uploads/moved-file.ts';
import { readFirstText } from '../core/base/read-first.ts';
import { Refusal } from '../core/base/refusal.ts';
import { recordOrEmpty } from '../core/base/reply-readers.ts';
import { refuseUnless } from '../core/contracts/refuse-unless.ts';
import type { Clock } from '../core/tasks/clock.ts';
import { isFinalToolHttpError } from './job-states.ts';
import { parseVideoToolJob, type VideoToolJob, videoToolEnvelope } from './tool-jobs.ts';

/** Straight to storage, whatever its size: the file never lies in memory as a whole. Gives the id of the upload. */
export async function uploadToolVideo(client: ApiClient, file: File, signal: AbortSignal): Promise<string> {
  // `File.type` is '' when the browser can't tell the type; the upload is then announced as MP4.
  const contentType = file.type || 'video/mp4';
  const prepared = await client.prepareVideoToolsUpload({
    ...{ fileName: file.name, contentType, size: file.size },
    kind: 'video',
  });
  const url = readFirstText(prepared, ['uploadUrl', 'upload_url']);
  const objectKey = readFirstText(prepared, ['objectKey', 'object_key']);
  refuseUnless(url !== '' && objectKey !== '', '服务端未返回上传地址');
  await client
    .uploadVideoToolsFile(url, file, recordOrEmpty(recordOrEmpty(prepared).headers), signal)
    .catch(async (cause) => {
      // Comes first so that a refusal about the file itself takes precedence over the general
      // network message.
      await refuseMovedFile(file);
      throw new Refusal('视频上传失败，请检查网络后重试', { cause });
    });
  // Has to follow the transfer: the asset id comes from the reply to this call, not from the
  // upload.
  const assetId = readFirstText(await client.completeVideoToolsUpload({ objectKey }), ['asset_id', 'assetId']);
  refuseUnless(assetId !== '', '素材上传完成后未返回可用资产引用');
  return assetId;
}

const pauseMs = 2_000;
/** Five minutes. */
const mostQueries = 150;

/** Lets the service read the video. Only then is known what each tool costs. */
export async function readToolVideo(
  client: ApiClient,
  assetId: string,
  clientRequestId: string,
  { clock, assertWanted }: { clock: Clock; assertWanted: () => void },
): Promise<VideoToolJob> {
  const request = { asset_id: assetId, client_request_id: clientRequestId };
  let preparation = parseVideoToolJob(videoToolEnvelope(await client.prepareVideoTool(request)));
  for (let query = 0; query < mostQueries && preparation.status !== 'ready'; query++) {
    refuseUnless(preparation.status !== 'failed', '视频无法读取，请更换视频');
    await clock.pause(pauseMs);
    // The caller may have moved on during the pause; asking here spares a request.
    assertWanted();
    // An error that isn't final uses up one query and keeps the last known state, so a passing
    // fault doesn't end the wait.
    const reply = await client.getVideoToolPreparation(preparation.id).catch((error: unknown) => {
      if (isFinalToolHttpError(error)) throw error;
      return undefined;
    });
    if (reply !== undefined) preparation = parseVideoToolJob(videoToolEnvelope(reply));
  }
  refuseUnless(preparation.status === 'ready', '读取视频超时，请重新读取');
  return preparation;
}
