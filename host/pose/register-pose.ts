/*
 * Connects the pose operations of a host to the code that carries them out. Transfers get the
 * service's address, the account and a time limit; the depth operations share one service and one
 * digest of its model; the detector's files get their own scheme. Everything is registered once,
 * and the work happens when a handler is called.
 */
import path from 'node:path';
import { poseOperations } from '../../bridge/pose.ts';
import { type HttpFetch, httpFetch } from '../cloud/http-client.ts';
import { hashFile } from '../files/hash-file.ts';
import type { Host } from '../host.ts';
import { downloadPoseAsset } from './asset-download.ts';
import { uploadPoseAsset } from './asset-upload.ts';
import { createPoseDepthBridge } from './depth-map.ts';
import { createPoseDepthService } from './depth-service.ts';
import { poseFolder, registerPoseResourceProtocol } from './pose-resources.ts';
import { downloadPoseTemplate } from './template-download.ts';

const longestTransfer = 120_000;

export function registerPose(host: Host): void {
  registerTransfers(host);
  registerPoseDepthHandlers(host);
  registerPoseResourceProtocol(host.platform);
}

function registerTransfers({ settings, serveForAccount }: Host): void {
  const baseUrl = settings.cloudApiBaseUrl;
  // Called anew for each download, because a timeout signal starts to count when it is made.
  // Unlike an upload, a download has 120 seconds in total, whether or not data is moving.
  const transfer = () => ({
    baseUrl,
    storageDomain: settings.storageDomain,
    fetch: httpFetch,
    signal: AbortSignal.timeout(longestTransfer),
  });
  serveForAccount(poseOperations.poseUploadAsset, async ({ accessToken, assertCurrent }, request) => {
    assertCurrent();
    // An own controller instead of `AbortSignal.timeout`, whose time can't be started again.
    const timeUp = new AbortController();
    const timer = setTimeout(() => timeUp.abort(), longestTransfer);
    // What moves arrives, however slow the line: only one that stands still is given up. After a sign-out this throws.
    const goOn = () => {
      assertCurrent();
      timer.refresh();
    };
    const fetch: HttpFetch = (address, init) => httpFetch(address, init, goOn);
    try {
      // The `await` matters: without it `finally` would clear the timer while the upload is still
      // running, and a line that stands still would never be given up.
      return await uploadPoseAsset(request, { baseUrl, accessToken, fetch, signal: timeUp.signal });
    } finally {
      clearTimeout(timer);
    }
  });
  serveForAccount(poseOperations.poseDownloadAsset, (account, request) =>
    downloadPoseAsset(request, { ...transfer(), ...account }),
  );
  serveForAccount(poseOperations.poseDownloadTemplate, (account, request) =>
    downloadPoseTemplate(request, { ...transfer(), ...account }),
  );
}

function registerPoseDepthHandlers({ platform, serveForAccount }: Host): void {
  const folder = poseFolder(platform);
  const modelPath = path.join(folder, 'depth_small_quant.onnx');
  const service = createPoseDepthService({
    workerUrl: new URL('depth-worker.js', import.meta.url),
    modelPath,
    wasmDir: path.join(folder, 'ort'),
    threads: 1,
  });
  platform.onQuit(service.close);
  let digest: Promise<string> | undefined;
  const modelSha256 = () => {
    // The promise is kept, not its result, so calls that come while the file is still being hashed
    // share that one pass.
    digest ??= hashFile(modelPath);
    return digest;
  };
  const { inspect, assess, prepareDepth } = createPoseDepthBridge({ infer: service.infer, modelSha256 });
  serveForAccount(poseOperations.poseInspect, (_account, image) => inspect(image));
  serveForAccount(poseOperations.poseAssess, (_account, request) => assess(request));
  serveForAccount(poseOperations.posePrepareDepth, (_account, image) => prepareDepth(image));
}
