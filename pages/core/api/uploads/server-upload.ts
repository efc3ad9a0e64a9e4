/*
 * Sends a file as a multipart form to the service and turns each outcome into either the reply's
 * data or an error. The exchange runs under one time limit; after it the reply is parsed, reported
 * to the quota listeners, and only then judged by HTTP status and by its own refusal.
 */
import { race } from '../../base/race.ts';
import { ApiRequestError, transportError } from '../../base/request-errors.ts';
import { apiErrorMessage } from '../error-texts/cloud-failure.ts';
import { type Network, textOfReply } from '../transport/network.ts';
import { notifyQuotaChangedBy } from '../transport/quota-event.ts';
import { isRefusal, parseReply, refusal, unwrapApiEnvelope } from '../transport/reply-envelope.ts';

const postTimeoutMs = 180_000;

/** Posts a file to the service, which stores it itself, and gives the reply's data. */
export async function uploadViaServerProxy(
  url: string,
  file: Blob,
  kind: string,
  accessToken: string,
  network: Network,
): Promise<unknown> {
  const form = new FormData();
  form.append('file', file, (file instanceof File && file.name) || 'upload.bin');
  form.append('kind', kind);
  // No content type is set here: the client must write it itself, with the boundary of the form.
  const headers = accessToken ? { Authorization: `Bearer ${accessToken}` } : undefined;

  const limits = {
    timeoutMs: postTimeoutMs,
    aborted: () => transportError('request_aborted'),
    timedOut: () => new ApiRequestError(0, { code: 'request_timeout' }, '素材上传超时，请检查网络后重试'),
  };
  // The body is read inside the race, so a reply that stalls after its headers still runs into the
  // 180 s limit.
  const { response, text } = await race(limits, async (signal) => {
    const answer = await network.fetch(url, { method: 'POST', headers, body: form, signal });
    return { response: answer, text: await textOfReply(answer) };
  }).catch((error: unknown) => {
    throw error instanceof ApiRequestError ? error : transportError('network_error', { cause: error });
  });

  const reply = readReply(text);
  // This stands before the checks because they throw, and a failed call has to be reported too.
  notifyQuotaChangedBy('POST', reply, response.status);
  if (!response.ok) {
    const { status } = response;
    const message = `服务端中转上传失败（HTTP ${status}）：${apiErrorMessage(status, reply)}`;
    throw new ApiRequestError(status, reply, message);
  }
  if (isRefusal(reply)) throw refusal(reply);
  return unwrapApiEnvelope(reply);
}

function readReply(text: string): unknown {
  try {
    return text === '' ? {} : parseReply(text);
  } catch {
    // Text that can't be parsed is kept as a message, so that the error below can still draw on
    // it.
    return { message: text };
  }
}
