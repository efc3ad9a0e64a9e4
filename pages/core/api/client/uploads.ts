import { putToSignedUrl } from '../uploads/direct-upload.ts';
import { uploadViaServerProxy } from '../uploads/server-upload.ts';
import { uploadVideoToolsFile } from '../uploads/video-tool-upload.ts';
import { type Body, limitedTo, refusable, type Send } from './send.ts';

interface VideoToolsFile {
  fileName: string;
  contentType: string;
  size: number;
  kind: string;
}

export const uploadMethods = (send: Send) => ({
  fetchUploadConfig: () => send.get('/client/upload/config'),
  prepareUpload: (body: Body) => send.post('/client/upload/prepare', body, { ...refusable, ...limitedTo(180) }),
  uploadToOss: (url: string, file: Blob, headers: Record<string, unknown> = {}) =>
    putToSignedUrl(url, file, headers, send.network()),
  uploadViaServer: (url: string, file: Blob, kind: string) => postFile(send, url, file, kind),
  completeUpload: (body: Body) => send.post('/client/upload/complete', body, { ...refusable, ...limitedTo(180) }),

  prepareVideoToolsUpload: async ({ fileName, contentType, size, kind }: VideoToolsFile) =>
    send.post('/client/video/tools/upload/prepare', { fileName, contentType, size, kind }, limitedTo(30)),
  uploadVideoToolsFile: (url: string, file: Blob, headers: Record<string, unknown> = {}, signal?: AbortSignal) =>
    uploadVideoToolsFile(url, file, headers, signal, send.network()),
  completeVideoToolsUpload: async ({ objectKey }: { objectKey: string }) =>
    send.post('/client/video/tools/upload/complete', { objectKey }, limitedTo(30)),
});

/**
 * The service's settings may name an absolute address for files. The sign-in goes along only over https or to the
 * service itself.
 */
export async function postFile(send: Send, url: string, file: Blob, kind: string): Promise<unknown> {
  const isPath = !/^https?:\/\//i.test(url);
  const isSafe = isPath || /^https:/i.test(url) || originOf(url) === originOf(send.baseUrl);
  return uploadViaServerProxy(
    isPath ? send.address(url) : url,
    file,
    kind,
    isSafe ? send.accessToken : '',
    send.network(),
  );
}

/** The base of a page that is served for development has none. */
const originOf = (address: string) => (URL.canParse(address) ? new URL(address).origin : '');
